/** Renders the history of a coach's AI credits: what each movement was for, its time, and the balance after it. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Tables } from '../../../backend/client/client.ts'
import { number } from '../../../domain/numbers.ts'
import { dateTime } from '../../ui/dates.ts'
import './ledger.css'

type Movement = Tables['token_usage']['row']

const TU_KIND_LABEL: Readonly<Record<string, string>> = {
  plan: '🏋️ תוכנית אימון',
  nutrition: '🥗 תפריט תזונה',
  autopilot: '🤖 מאמן אוטומטי',
  purchase: '💰 רכישה',
  admin_grant: '🎁 מענק',
  admin_set: '⚙️ קביעת יתרה',
  subscription: '📅 מנוי מאמן אוטומטי',
}

/** A positive `amount` was spent, so it is shown with a minus. Free work shows "+0". Refunded charges keep their row. */
export const movementRow = ({
  kind,
  label,
  amount,
  balance_after,
  created_at,
  refunded_at,
}: Movement): TemplateResult => html`
  <li class="item credit-movement">
    <span class="text">
      <b>${TU_KIND_LABEL[kind] ?? html`<bdi>${kind}</bdi>`}</b>
      <small>${label ? html`<bdi>${label}</bdi> · ` : nothing}<bdi>${dateTime(created_at)}</bdi></small>
    </span>
    <span class="text after">
      <b class=${`num tone ${amount > 0 ? 'bad' : 'good'}`} dir="ltr">${amount > 0 ? '−' : '+'}${number(Math.abs(amount))}</b>
      ${balance_after === null ? nothing : html`<small>יתרה: ${number(balance_after)}</small>`}
      ${refunded_at ? html`<small class="tone good">הוחזרו</small>` : nothing}
    </span>
  </li>`
