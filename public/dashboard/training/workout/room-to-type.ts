/** The height in pixels up to which the buttons below the list share one line. */
const LOW = 560
/** A phone's keyboard leaves less than this share of the height. A browser's own bars take less. */
const ABOVE_KEYBOARD = 0.75

/**
 * Fits the workout into the space above a phone's keyboard, with the current set and the next one in view. Some phones
 * shrink the page for the keyboard, others cover it. The list scrolls only for typing: scrolled for a button, it would
 * move away from under the thumb. Returns a function that ends this.
 */
export function roomToType(): () => void {
  const seen = window.visualViewport
  const screen = document.querySelector<HTMLElement>('.live-workout')
  if (!seen || !screen) return () => {}

  const showRow = () =>
    screen.querySelector('input:focus')?.closest('.set')?.scrollIntoView({ block: 'nearest' })
  let tallest = 0
  const fit = () => {
    if (seen.scale > 1.01) return // the trainee has zoomed in
    tallest = Math.max(tallest, seen.height)
    screen.style.setProperty('--seen', `${seen.height}px`)
    screen.style.setProperty('--above', `${seen.offsetTop}px`)
    screen.classList.toggle('low', seen.height <= LOW)
    screen.classList.toggle('typing', seen.height < ABOVE_KEYBOARD * tallest)
    showRow()
  }
  fit()
  seen.addEventListener('resize', fit)
  seen.addEventListener('scroll', fit)
  // Without an on-screen keyboard, a visible field needs no scrolling.
  if (matchMedia('(pointer: coarse)').matches) screen.addEventListener('focusin', showRow)
  return () => {
    seen.removeEventListener('resize', fit)
    seen.removeEventListener('scroll', fit)
  }
}
