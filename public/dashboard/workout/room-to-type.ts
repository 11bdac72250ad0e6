/**
 * Some phones make the page smaller when the keyboard comes, and others lay it over the page. Either way the workout
 * ends above it, with the row in hand and the next one in sight.
 */
export function roomToType(): () => void {
  const seen = window.visualViewport
  const fit = () => {
    const screen = document.querySelector<HTMLElement>('.live-workout')
    if (!seen || !screen || seen.scale > 1.01) return // he has come closer with two fingers
    screen.style.setProperty('--seen', `${seen.height}px`)
    screen.style.setProperty('--above', `${seen.offsetTop}px`)
    const row = document.activeElement?.closest('.set')
    row?.scrollIntoView({ block: 'nearest' })
  }
  seen?.addEventListener('resize', fit)
  seen?.addEventListener('scroll', fit)
  return () => {
    seen?.removeEventListener('resize', fit)
    seen?.removeEventListener('scroll', fit)
  }
}
