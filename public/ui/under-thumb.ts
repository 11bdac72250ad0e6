/** A button that moves what it stands in stays under the thumb, so that it can be pressed again. */
import { redraw } from './draw.ts'

export const underThumb = (work: () => void) => (event: Event) => {
  const button = event.currentTarget as HTMLElement
  const before = button.getBoundingClientRect().top
  work()
  redraw()
  const scrolls = button.closest('.sheet > .body') ?? window
  scrolls.scrollBy({ top: button.getBoundingClientRect().top - before, behavior: 'instant' })
  // What was moved on the page has lost the focus. Where the way ends, the way back gets it.
  const { previousElementSibling, nextElementSibling } = button
  const next = [button, previousElementSibling, nextElementSibling].find((other) =>
    other?.matches(':enabled'),
  )
  if (next instanceof HTMLElement) next.focus({ preventScroll: true })
}
