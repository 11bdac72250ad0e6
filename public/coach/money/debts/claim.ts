/** Renders a payment that a trainee has reported, with buttons to approve or reject it. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { press } from '../../../ui/button.ts'
import { date } from '../../../ui/dates.ts'
import { money as shekels } from '../../../ui/numbers.ts'
import type { DebtTransaction } from '../money.ts'

interface Answers {
  /** Highlights the approve button. True for the first reported payment. */
  isFirst: boolean
  warning?: string | null
  approve(): unknown
  reject(): unknown
}

export const claimRow = (
  { amount, category, txn_date, note }: DebtTransaction,
  { isFirst, warning, approve, reject }: Answers,
): TemplateResult => html`
  <div class="row wrap">
    <p class="grow">
      <b class="num big">${shekels(amount)}</b>${category ? ` · ${category}` : nothing}<br>
      <small class="quiet">${date(txn_date)}${note ? html` · <bdi>${note}</bdi>` : nothing}</small>
      ${warning ? html`<br><small class="tone warn">⚠️ ${warning}</small>` : nothing}
    </p>
    <div class="row">
      <button class="button" @click=${press(reject)}>✗ דחה</button>
      <button class=${`button ${isFirst ? 'main' : ''}`} @click=${press(approve)}>✓ אשר</button>
    </div>
  </div>`
