/** Keeps a pressed button under the thumb while the page around it changes, and scrolls to what a press has opened. */
import { painted, redraw } from './draw.ts'

/** Runs `change`, renders the page, and scrolls so that `what` (an element or its selector) stays where it was. */
export function keepPosition(what: Element | string, change?: () => unknown): void {
  const element = () => (typeof what === 'string' ? document.querySelector(what) : what)
  const top = () => element()?.getBoundingClientRect().top ?? 0
  const before = top()
  change?.()
  redraw()
  const scrolls = element()?.closest('.sheet > .body, .live-workout .exercises') ?? window
  scrolls.scrollBy({ top: top() - before, behavior: 'instant' })
}

/**
 * Scrolls just far enough to show all of what was opened or added. It waits for the next paint: only then have the
 * lines above closed, and the page would scroll too far. What doesn't fit on the screen stays if its upper half shows.
 */
export async function showOpened(find: () => Element | null | undefined): Promise<void> {
  await painted()
  const element = find()
  if (!element) return
  const { top, height } = element.getBoundingClientRect()
  const { scrollMarginTop, scrollMarginBottom } = getComputedStyle(element)
  const above = Number.parseFloat(scrollMarginTop)
  const fits = above + height + Number.parseFloat(scrollMarginBottom) <= innerHeight
  if (fits || top < above || top > innerHeight / 2)
    element.scrollIntoView({ block: fits ? 'nearest' : 'start' })
}

/** Focuses the first field of something new, and scrolls all of it into view. */
export function fillInAtOnce(find: () => Element | null): void {
  redraw()
  find()?.querySelector<HTMLInputElement>('input')?.focus({ preventScroll: true })
  void showOpened(find)
}

/**
 * Returns a click listener for a button that moves its own row. The button stays in place, so it can be pressed again.
 */
export const keepUnderThumb = (work: () => void) => (event: Event) => {
  const button = event.currentTarget as HTMLElement
  keepPosition(button, work)
  // Moving an element takes its focus away. At the end of the list the button is disabled, so the opposite one gets it.
  const { previousElementSibling, nextElementSibling } = button
  const next = [button, previousElementSibling, nextElementSibling].find((other) =>
    other?.matches(':enabled'),
  )
  if (next instanceof HTMLElement) next.focus({ preventScroll: true })
}
