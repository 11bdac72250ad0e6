/** Returns from a card to the lobby. */
import { redraw } from '../ui/draw.ts'
import { leaveCard } from './card.ts'
import { rememberOpenClient } from './last-open.ts'
import { panel } from './state.ts'
import { refreshClients } from './trainees.ts'

/** The lobby's scroll position, restored on return: a coach who works through its lists continues at the same line. */
let lobbyScroll = 0

export const noteLobbyScroll = (): void => {
  if (panel.lobby) lobbyScroll = scrollY
}

/** Shows the lobby, or scrolls the open one to its top. Callers first ask about unsaved changes and save the rest. */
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
