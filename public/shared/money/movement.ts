/** Renders a charge or payment in a trainee's account, for the trainee and the coach. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Tables } from '../../../backend/client/client.ts'
import { sumText } from '../../../domain/sums.ts'
import { date } from '../../ui/dates.ts'
import { listRow } from '../../ui/list-row.ts'

type DebtTransaction = Tables['client_debt_transactions']['row']

const marks: Readonly<Record<string, unknown>> = {
  pending: html` <b class="tone warn">⏳ ממתין</b>`,
  rejected: ' ✗ נדחה',
}

/** Formats an amount as "+150 ₪", with the sign to the left of the number. */
export const signed = (amount: number): TemplateResult =>
  html`<bdi dir="ltr">${amount < 0 ? '-' : '+'}${sumText(Math.abs(amount))}</bdi> ₪`

/** `receipt`: what is to be said about a payment's receipt. */
export function movement(row: DebtTransaction, actions?: unknown, receipt?: unknown): TemplateResult {
  const { type, status, category, description, note, txn_date, amount } = row
  const isCharge = type === 'charge'
  return listRow({
    title: [category, description].filter(Boolean).join(' · ') || (isCharge ? 'חיוב' : 'תשלום'),
    note: html`${txn_date ? date(txn_date) : '—'} · ${isCharge ? 'חיוב' : 'תשלום'}${marks[status] ?? nothing}`,
    more: receipt ? html`${note} ${receipt}` : note,
    value: signed(isCharge ? amount : -amount),
    gone: status === 'rejected',
    actions,
  })
}
