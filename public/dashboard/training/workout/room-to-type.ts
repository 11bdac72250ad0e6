/**
 * Some phones make the page smaller when the keyboard comes, and others lay it over the page. Either way the workout
 * ends above it, with the row in hand and the next one in sight. Only who types needs that room: a list that moved
 * for a button would slide it away from under the thumb.
 */
export function roomToType(): () => void {
  const seen = window.visualViewport
  const screen = document.querySelector<HTMLElement>('.live-workout')
  if (!seen || !screen) return () => {}

  const showRow = () =>
    screen.querySelector('input:focus')?.closest('.set')?.scrollIntoView({ block: 'nearest' })
  const fit = () => {
    if (seen.scale > 1.01) return // he has come closer with two fingers
    screen.style.setProperty('--seen', `${seen.height}px`)
    screen.style.setProperty('--above', `${seen.offsetTop}px`)
    showRow()
  }
  seen.addEventListener('resize', fit)
  seen.addEventListener('scroll', fit)
  // Where there is no such keyboard, a field in sight stays where it is.
  if (matchMedia('(pointer: coarse)').matches) screen.addEventListener('focusin', showRow)
  return () => {
    seen.removeEventListener('resize', fit)
    seen.removeEventListener('scroll', fit)
  }
}
