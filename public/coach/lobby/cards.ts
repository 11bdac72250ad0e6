/**
 * The lobby's cards of other features, from top to bottom. Each draws itself into the place of its name
 * whenever the lobby is drawn, and draws nothing there when it has nothing to say.
 */
import { renderIntakeForms } from '../intake/intake.ts'
import { renderPainAlerts } from '../pain/pain.ts'

export interface LobbyCard {
  place: string
  render(): unknown
}

export const lobbyCards: readonly LobbyCard[] = [
  { place: 'intake-forms', render: renderIntakeForms },
  { place: 'pain-alerts', render: renderPainAlerts },
]
