/** Whoever trains without a coach builds for himself: his workbench heads the home screen. */
import { html } from 'lit-html'
import { later } from '../../../ui/later.ts'
import { buildsForHimself } from '../../app/coaching/coach.ts'
import { contentIsLocked } from '../../app/coaching/period.ts'
import { goHomeScreen } from '../../go.ts'
import type { Place } from '../../place.ts'

const card = later(async () => (await import('./card.ts')).openWorkbench())

export const selfBuilder: Place = {
  id: 'fl-builder',
  // After the track's end the AI answers nobody, and the plan is locked.
  view: () =>
    buildsForHimself() && !contentIsLocked()
      ? html`<section id="fl-builder" class="card">${card()}</section>`
      : null,
}

/** From where his plan or his menu is missing. */
export const toWorkbench = { label: '⚡ בנה לעצמך', run: goHomeScreen }
