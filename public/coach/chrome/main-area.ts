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

function show(name: 'lobby' | 'card'): void {
  const other = name === 'lobby' ? 'card' : 'lobby'
  place(name)?.toggleAttribute('hidden', false)
  place(other)?.toggleAttribute('hidden', true)
  renderBottomBar()
  scrollTo({ top: 0, behavior: 'instant' })
}
