/** Shows the self-serve builder at the top of the home screen, for trainees without a coach. */
import { html } from 'lit-html'
import { jumpTo } from '../../../ui/fold.ts'
import { later } from '../../../ui/later.ts'
import { loading } from '../../../ui/loading.ts'
import { contentIsLocked } from '../../app/coaching/period.ts'
import { isSelfServe } from '../../coach.ts'
import { goHomeScreen } from '../../go.ts'
import type { AppSection } from '../../parts.ts'
import { plan, trainingPlanLocal } from '../../read.ts'
import { app } from '../../state.ts'

const card = later(async () => (await import('./card.ts')).openBuilder())

export const selfBuilder: AppSection = {
  id: 'fl-builder',
  // After the track has ended, the AI refuses requests and the plan is locked.
  view() {
    if (!isSelfServe() || contentIsLocked()) return null
    const isRead = plan.of(app) || plan.failure(app)
    return html`<div class=${`surface ${trainingPlanLocal().length ? '' : 'first-plan'}`}>${isRead ? card() : loading()}</div>`
  },
}

/** The button shown in place of a missing plan or menu. */
export const buildYourself = { label: '⚡ בנה לעצמך', run: goBuilder }

function goBuilder(): void {
  goHomeScreen()
  jumpTo('fl-builder')
}
