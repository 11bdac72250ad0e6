/** Asks what a payment is for: "על מה?". */
import { html, nothing, type TemplateResult } from 'lit-html'
import { sumOf } from '../../../domain/accounting.ts'
import { purposeOf } from '../../../domain/schedule.ts'
import { date, monthYear } from '../../ui/dates.ts'
import { inShekels } from '../../ui/numbers.ts'
import { choice } from '../../ui/tabs.ts'
import type { DebtTransaction, Money } from '../money.ts'

/** The id of a month, or one of these words. */
export type Purpose = number | 'open' | 'ahead' | 'others' | 'new' | 'written_off'

interface Paid {
  amount: number | null
  /** The coach's answer. */
  purpose?: Purpose
}

const known = ({ payments, left_over }: Money, { amount }: Paid) => purposeOf(amount, payments, left_over)

/** Returns a month and the other debts if the payment could be for either. */
export function eitherOr(read: Money, paid: Paid): [Purpose, string][] | null {
  const { purpose } = known(read, paid)
  if (!purpose || purpose === 'open') return null
  return [
    [purpose.id, monthYear(purpose.period_start)],
    ['others', 'חיובים אחרים'],
  ]
}

/** Returns the newest write-off, unless the payment is larger than what is left of all written-off debts. */
function openWriteOff({ ledger }: Money, { amount }: Paid): DebtTransaction | undefined {
  const rows = (kind: string) => ledger.filter(({ origin, type }) => origin === 'write_off' && type === kind)
  const writeOffs = rows('payment')
  return amount && amount <= sumOf(writeOffs) - sumOf(rows('charge')) ? writeOffs[0] : undefined
}

function answers(read: Money, paid: Paid): [Purpose, string][] {
  const writeOff = openWriteOff(read, paid)
  const open: [Purpose, string][] = known(read, paid).isAllPaid ? [] : [['open', 'מה שפתוח']]
  return [
    ...(eitherOr(read, paid) ?? open),
    ['ahead', 'תשלום מראש'],
    ['new', 'משהו חדש, שלא חויב'],
    ...(writeOff ? [['written_off', `החוב שאופס ב-${date(writeOff.txn_date)}`] as [Purpose, string]] : []),
  ]
}

/** Returns the coach's answer. Without one, it is what is open if the amount fits, and otherwise undefined. */
export function purposeOn(read: Money, paid: Paid): Purpose | undefined {
  const { purpose, isAllPaid } = known(read, paid)
  const answer = answers(read, paid).find(([one]) => one === paid.purpose)
  return answer?.[0] ?? (purpose === 'open' && !isAllPaid ? 'open' : undefined)
}

export const purposeField = (
  read: Money,
  paid: Paid,
  type: (change: { purpose: Purpose }) => void,
): TemplateResult => html`
  ${known(read, paid).isAllPaid ? lastPayment(read) : nothing}
  ${choice<Purpose>({
    label: 'על מה?',
    chosen: purposeOn(read, paid),
    choices: answers(read, paid),
    choose: (purpose) => type({ purpose }),
  })}`

/** Shows the last payment, because the coach may be recording it a second time. */
function lastPayment({ ledger, receipts }: Money): TemplateResult | typeof nothing {
  const cancelled = new Set(receipts.filter((receipt) => receipt.cancelled_at).map(({ id }) => id))
  const last = ledger.find(
    ({ type, status, origin, amount, receipt_id }) =>
      type === 'payment' && status === 'approved' && !origin && amount > 0 && !cancelled.has(receipt_id ?? 0),
  )
  if (!last) return nothing
  return html`<p>הכול שולם. התשלום האחרון: <b class="num">${inShekels(last.amount)}</b>, ${date(last.txn_date)}</p>`
}

/** Returns the parameters that tell the database what the payment is for. Money paid ahead pays what will be open. */
export const purposeParameters = (purpose?: Purpose) => ({
  p_for_months: typeof purpose === 'number' ? [purpose] : purpose === 'others' ? [] : null,
  p_charge_as: purpose === 'new' || purpose === 'written_off' ? purpose : null,
})
