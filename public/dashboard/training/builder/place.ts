/** Whoever trains without a coach builds for himself: his workbench heads the home screen. */
import { html } from 'lit-html'
import { later } from '../../../ui/later.ts'
import type { Place } from '../../place.ts'
import { app } from '../../state.ts'

const card = later(async () => (await import('./card.ts')).builderCard)

const isFreelancer = (): boolean => app.clientData?.client_type === 'freelancer'

export const selfBuilder: Place = {
  id: 'fl-builder',
  view: () => (isFreelancer() ? html`<section id="fl-builder" class="card">${card()}</section>` : null),
}
