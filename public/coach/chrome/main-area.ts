/**
 * The main area shows the lobby or the open trainee's card. Both places, `lobby` and `card`, stay on the
 * page, so that the lobby can be drawn while a card covers it.
 */
import { renderBottomBar } from './bottom-bar.ts'

const place = (name: 'lobby' | 'card') => document.getElementById(name)

/** Shows what was drawn into the place `card`. */
export const showCard = (): void => show('card')
export const showLobby = (): void => show('lobby')
export const lobbyIsShown = (): boolean => place('lobby')?.hidden === false

/** Whoever works through the lobby's lists comes back to the line that he left. */
let lobbyScroll = 0

function show(name: 'lobby' | 'card'): void {
  const other = name === 'lobby' ? 'card' : 'lobby'
  if (lobbyIsShown()) lobbyScroll = scrollY
  place(name)?.toggleAttribute('hidden', false)
  place(other)?.toggleAttribute('hidden', true)
  renderBottomBar()
  scrollTo({ top: name === 'lobby' ? lobbyScroll : 0, behavior: 'instant' })
}
