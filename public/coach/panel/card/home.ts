/** The way back to the lobby. */
import { redraw } from '../../../ui/draw.ts'
import { leaveCard } from '../../card.ts'
import { rememberOpenClient } from '../../last-open.ts'
import { refreshClients } from '../../list/trainees/trainees.ts'
import { panel } from '../../state.ts'

/** Whoever works through the lobby's lists comes back to the line that he left. */
let lobbyScroll = 0

export const noteLobbyScroll = (): void => {
  if (panel.lobby) lobbyScroll = scrollY
}

/**
 * Leaves the card without asking (whoever opened it asks before, and saves what is pending) and shows the
 * lobby with what is true now. In the lobby it scrolls up.
 */
export function goHome(): void {
  const left = panel.activeEmail
  rememberOpenClient(null)
  void leaveCard()
  if (panel.lobby) {
    scrollTo({ top: 0 })
    return
  }
  panel.lobby = {}
  redraw()
  document.getElementById('main-area')?.focus({ preventScroll: true })
  scrollTo({ top: lobbyScroll, behavior: 'instant' })
  void refreshClients(left)
}
