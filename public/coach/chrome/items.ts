/**
 * Where the panel's bars and sheets lead. A feature brings its item into the list of its place; what does not
 * exist yet has none, so that no button stands that does nothing.
 */
import { closeCard } from '../card/select-client.ts'
import { panel } from '../state.ts'
import { goHome } from './home.ts'
import { logout, openOwnApp } from './leave.ts'

export interface ChromeItem {
  icon: string
  label: string
  run(): unknown
  /** Not for everybody, or not yet. */
  shown?(): boolean
}

export const home: ChromeItem = {
  icon: '🏠',
  label: 'בית',
  run: () => (panel.activeEmail ? closeCard() : goHome()),
}
const ownApp: ChromeItem = {
  icon: '🏋️',
  label: 'החלף מצב — מתאמן',
  run: openOwnApp,
  shown: () => panel.isAlsoTrainee,
}
const signOut: ChromeItem = { icon: '🚪', label: 'התנתק', run: logout }

const shown = (items: readonly ChromeItem[]) => items.filter((item) => item.shown?.() ?? true)

/** On a desk, in the top bar. */
export const inTopBar = () => shown([ownApp, home, signOut])
/** In the sheet "ניהול" of the phone's bar. */
export const inManagement = () => shown([signOut])
