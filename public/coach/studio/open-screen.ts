/** Opens a screen of the studio in place of the lobby or an open card. */
import { redraw } from '../../ui/draw.ts'
import { showScreen } from '../card.ts'
import { goHome, noteLobbyScroll } from '../go-home.ts'
import { rememberOpenClient } from '../last-open.ts'
import { mayLeaveCard } from '../select-client.ts'
import { panel } from '../state.ts'

interface Screen {
  view(): unknown
  /** Called when the screen opens, and when the user returns to the page: others may have booked or cancelled. */
  load(): unknown
}

let opened: Screen | null = null

/** Returns false if the coach stays on the card because of unsaved changes. */
export async function openScreen(screen: Screen): Promise<boolean> {
  if (!(await mayLeaveCard())) return false
  noteLobbyScroll()
  rememberOpenClient(null)
  showScreen(screen.view, goHome)
  opened = screen
  void screen.load()
  redraw()
  scrollTo({ top: 0, behavior: 'instant' })
  document.querySelector<HTMLElement>('#main-area h1')?.focus({ preventScroll: true })
  return true
}

document.addEventListener('visibilitychange', () => {
  if (!document.hidden && panel.screen) void opened?.load()
})
