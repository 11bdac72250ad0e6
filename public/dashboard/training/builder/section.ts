/** Shows the self-serve builder at the top of the home screen, for trainees without a coach. */
import { html } from 'lit-html'
import { later } from '../../../ui/later.ts'
import { contentIsLocked } from '../../app/coaching/period.ts'
import { isSelfServe } from '../../coach.ts'
import { goHomeScreen } from '../../go.ts'
import type { AppSection } from '../../parts.ts'

const card = later(async () => (await import('./card.ts')).openBuilder())

export const selfBuilder: AppSection = {
  id: 'fl-builder',
  // After the track has ended, the AI refuses requests and the plan is locked.
  view: () =>
    isSelfServe() && !contentIsLocked()
      ? html`<section id="fl-builder" class="card">${card()}</section>`
      : null,
}

/** The button shown in place of a missing plan or menu. */
export const buildYourself = { label: '⚡ בנה לעצמך', run: goHomeScreen }
