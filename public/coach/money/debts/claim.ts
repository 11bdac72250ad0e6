/** The payments that a trainee has reported, with buttons to approve or reject them. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { recordedTwin } from '../../../../domain/debts.ts'
import { choose } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { date } from '../../../ui/dates.ts'
import { eachRow } from '../../../ui/list-row.ts'
import { inShekels } from '../../../ui/numbers.ts'
import type { DebtTransaction } from '../../money.ts'
import './debts.css'

interface Answers {
  approve(claim: DebtTransaction): unknown
  reject(claim: DebtTransaction): unknown
}

export const claimsIn = (ledger: readonly DebtTransaction[]): DebtTransaction[] =>
  ledger.filter(({ status }) => status === 'pending')

const twinText = ({ receipt_id, amount, txn_date }: DebtTransaction): string =>
  receipt_id === null
    ? `כבר רשום תשלום של ${inShekels(amount)} מ-${date(txn_date)}`
    : `כבר הונפקה קבלה על ${inShekels(amount)} ב-${date(txn_date)}`

/**
 * Asks whether the reported payment is recorded already: approving it would count the money twice. Returns the decision that
 * follows from the answer, or null if the coach closes the question.
 */
export async function asReported(
  ledger: readonly DebtTransaction[],
  claim: DebtTransaction,
): Promise<'approved' | 'recorded' | null> {
  const twin = recordedTwin(ledger, claim)
  if (!twin) return 'approved'
  return choose(`זה אותו תשלום?\n${twinText(twin)}.`, [
    ['approved', 'לא, זה תשלום נוסף'],
    ['recorded', 'כן, אותו תשלום'],
  ])
}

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
      ${eachRow(claims, (claim, index) => claimRow(claim, recordedTwin(ledger, claim), answers, index === 0))}
    </section>`
}

function claimRow(
  claim: DebtTransaction,
  twin: DebtTransaction | undefined,
  answers: Answers,
  isFirst: boolean,
): TemplateResult {
  const { amount, category, txn_date, note } = claim
  return html`
    <div class="row wrap">
      <p class=${`grow ${note || twin ? 'wide' : ''}`}>
        <b class="num big">${inShekels(amount)}</b><br>
        <small class="quiet">${category ? `${category} · ` : nothing}${date(txn_date)}${note ? html` · <bdi>${note}</bdi>` : nothing}</small>
        ${twin ? html`<br><small class="tone warn">⚠️ ${twinText(twin)}</small>` : nothing}
      </p>
      <div class="row">
        <button class="button" @click=${press(() => answers.reject(claim))}>✗ דחה</button>
        <button class=${`button ${isFirst ? 'main' : ''}`} @click=${press(() => answers.approve(claim))}>✓ אשר</button>
      </div>
    </div>`
}
