/** The payments that a trainee has reported, with buttons to approve or reject them. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { press } from '../../../ui/button.ts'
import { date } from '../../../ui/dates.ts'
import { eachRow } from '../../../ui/list-row.ts'
import { inShekels } from '../../../ui/numbers.ts'
import type { DebtTransaction } from '../../money.ts'
import './debts.css'

interface Answers {
  approve(claim: DebtTransaction): unknown
  reject(claim: DebtTransaction): unknown
  /** Returns why the payment may already be recorded, or null. */
  warning?(claim: DebtTransaction): string | null
}

export const claimsIn = (ledger: readonly DebtTransaction[]): DebtTransaction[] =>
  ledger.filter(({ status }) => status === 'pending')

/** Renders nothing if no payment waits for an answer. */
export function waitingClaims(
  ledger: readonly DebtTransaction[],
  answers: Answers,
): TemplateResult | typeof nothing {
  const claims = claimsIn(ledger)
  if (!claims.length) return nothing
  return html`
    <section class="stack debt-claims">
      <h3>⏳ תשלומים ממתינים לאישור</h3>
      ${eachRow(claims, (claim, index) => claimRow(claim, answers, index === 0))}
    </section>`
}

function claimRow(claim: DebtTransaction, answers: Answers, isFirst: boolean): TemplateResult {
  const { amount, category, txn_date, note } = claim
  const warning = answers.warning?.(claim)
  return html`
    <div class="row wrap">
      <p class="grow">
        <b class="num big">${inShekels(amount)}</b><br>
        <small class="quiet">${category ? `${category} · ` : nothing}${date(txn_date)}${note ? html` · <bdi>${note}</bdi>` : nothing}</small>
        ${warning ? html`<br><small class="tone warn">⚠️ ${warning}</small>` : nothing}
      </p>
      <div class="row">
        <button class="button" @click=${press(() => answers.reject(claim))}>✗ דחה</button>
        <button class=${`button ${isFirst ? 'main' : ''}`} @click=${press(() => answers.approve(claim))}>✓ אשר</button>
      </div>
    </div>`
}
