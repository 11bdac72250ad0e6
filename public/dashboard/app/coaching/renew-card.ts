/** The home screen's card on where his coaching stands: frozen by his coach's account, by his coach, or running. */
import { html, type TemplateResult } from 'lit-html'
import { isFrozen } from '../../../../domain/calendar.ts'
import { press } from '../../../ui/button.ts'
import { date } from '../../../ui/dates.ts'
import { counted } from '../../../ui/numbers.ts'
import { showRenewal } from '../../money/renewal/renewal.ts'
import type { Place } from '../../place.ts'
import { app } from '../../state.ts'
import { openChat } from '../../talk/chat/button.ts'
import { coachFrozenReason } from './coach.ts'
import { contentIsLocked, daysLeft, isLastWeek, isRenewing } from './period.ts'
import { clientUnfreeze } from './unfreeze.ts'

export const renewCard: Place = { id: 'hl-renew', view }

/** Nothing holds him back from training: no freeze, and no end. */
export const coachingRuns = (): boolean =>
  !coachFrozenReason() && !isFrozen(app.clientData?.frozen_until) && !contentIsLocked()

function view(): TemplateResult {
  const reason = coachFrozenReason()
  const until = app.clientData?.frozen_until
  if (reason) return frozen('הליווי מוקפא עד להודעה חדשה', reason)
  if (isFrozen(until)) {
    const lift = html`<button class="button" @click=${press(clientUnfreeze)}>☀️ הפשר ליווי</button>`
    return frozen('הליווי שלך מוקפא', html`עד ${date(until!)}`, lift)
  }
  return running()
}

const frozen = (title: string, text: unknown, action?: TemplateResult) => html`
  <section id="hl-renew" class="card alarm cold">
    <div class="row wrap">
      <div class="grow"><h2 class="tone">❄️ ${title}</h2><p class="quiet">${text}</p></div>
      ${action ?? html`<span class="num huge" aria-hidden="true">❄️</span>`}
    </div>
  </section>`

export const RENEWING = 'הליווי מתחדש אוטומטית'

function running(): TemplateResult {
  if (isRenewing())
    return html`<section id="hl-renew" class="row wrap"><p class="grow">🔄 ${RENEWING}</p></section>`
  const days = app.clientData?.coaching_end ? Math.max(0, daysLeft(app.clientData)) : null
  const tone = days !== null && isLastWeek(days) ? 'tone bad' : ''
  return html`
    <section id="hl-renew" class="row wrap">
      <p class="grow">
        <span class="quiet">⏳ ${days === 1 ? 'נותר' : 'נותרו'} לסיום הליווי</span> <b class=${`num ${tone}`}>${days === null ? '— ימים' : counted(days, 'יום אחד', 'ימים')}</b>
      </p>
      ${renewLink('🔄 חדש ליווי ←', days ? 'button' : 'button main')}
    </section>`
}

/** Leads to what his coach offers; without a coach, to whoever answers him. */
export const renewLink = (text: string, look = 'button'): TemplateResult =>
  html`<button class=${look} @click=${press(() => (app.clientData?.coach_email ? showRenewal() : openChat()))}>${text}</button>`
