/** What is pressed stays under the thumb, though the page moves around it. */
import { redraw } from './draw.ts'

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
