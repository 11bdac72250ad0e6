/** The way back to the lobby. */
import { leaveCard } from '../card/card.ts'
import { rememberOpenClient } from '../start/last-open.ts'
import { renderSidebar } from '../trainees/sidebar.ts'
import { loadClients } from '../trainees/trainees.ts'
import { lobbyIsShown, showLobby } from './main-area.ts'

/**
 * Leaves the card without asking (whoever opened it asks before, and saves what is pending) and shows the
 * lobby with what is true now. In the lobby it scrolls up.
 */
export function goHome(): void {
  rememberOpenClient(null)
  leaveCard()
  if (lobbyIsShown()) {
    scrollTo({ top: 0, behavior: 'smooth' })
  } else {
    showLobby()
    renderSidebar()
    void loadClients()
  }
}
