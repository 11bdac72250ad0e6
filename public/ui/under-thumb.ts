/** Keeps what is pressed under the thumb while the page moves around it, and shows what a press has opened. */
import { painted, redraw } from './draw.ts'

/** `what` stays where it is while this changes, or while what has changed before is drawn: an element, or its selector. */
export function inPlace(what: Element | string, change?: () => unknown): void {
  const element = () => (typeof what === 'string' ? document.querySelector(what) : what)
  const top = () => element()?.getBoundingClientRect().top ?? 0
  const before = top()
  change?.()
  redraw()
  const scrolls = element()?.closest('.sheet > .body') ?? window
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

/** A listener for a button that moves what it stands in, so that it can be pressed again. */
export const underThumb = (work: () => void) => (event: Event) => {
  const button = event.currentTarget as HTMLElement
  inPlace(button, work)
  // What was moved on the page has lost the focus. Where the way ends, the way back gets it.
  const { previousElementSibling, nextElementSibling } = button
  const next = [button, previousElementSibling, nextElementSibling].find((other) =>
    other?.matches(':enabled'),
  )
  if (next instanceof HTMLElement) next.focus({ preventScroll: true })
}
