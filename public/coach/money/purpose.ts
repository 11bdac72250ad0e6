/** Asks what a payment is for: "על מה?". */
import type { TemplateResult } from 'lit-html'
import { sumOf } from '../../../domain/accounting.ts'
import { purposeOf } from '../../../domain/schedule.ts'
import { choose } from '../../ui/ask.ts'
import { date, monthYear } from '../../ui/dates.ts'
import type { Dialog } from '../../ui/dialog.ts'
import { choice } from '../../ui/tabs.ts'
import type { DebtTransaction, Money } from '../money.ts'

/** The id of a month, or one of these words. */
export type Purpose = number | 'open' | 'others' | 'new' | 'written_off'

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

/** Returns the newest write-off, until all that was written off is paid after all. */
function openWriteOff({ ledger }: Money): DebtTransaction | undefined {
  const rows = (kind: string) => ledger.filter(({ origin, type }) => origin === 'write_off' && type === kind)
  const writeOffs = rows('payment')
  return sumOf(writeOffs) - sumOf(rows('charge')) >= 1 ? writeOffs[0] : undefined
}

function answers(read: Money, paid: Paid): [Purpose, string][] {
  const writeOff = openWriteOff(read)
  return [
    ...(eitherOr(read, paid) ?? [['open', 'מה שפתוח'] as [Purpose, string]]),
    ['new', 'משהו חדש, שלא חויב'],
    ...(writeOff ? [['written_off', `החוב שאופס ב-${date(writeOff.txn_date)}`] as [Purpose, string]] : []),
  ]
}

/** Returns the coach's answer. Without one, it is what is open if the amount fits, and otherwise undefined. */
export const purposeOn = (read: Money, paid: Paid): Purpose | undefined =>
  answers(read, paid).find(([purpose]) => purpose === paid.purpose)?.[0] ??
  (known(read, paid).purpose === 'open' ? 'open' : undefined)

export const purposeField = (
  read: Money,
  paid: Paid,
  type: (change: { purpose: Purpose }) => void,
): TemplateResult =>
  choice<Purpose>({
    label: 'על מה?',
    chosen: purposeOn(read, paid),
    choices: answers(read, paid),
    choose: (purpose) => type({ purpose }),
  })

/** Returns the parameters that tell the database what the payment is for. */
export const purposeParameters = (purpose?: Purpose) => ({
  p_for_months: typeof purpose === 'number' ? [purpose] : purpose === 'others' ? [] : null,
  p_charge_as: purpose === 'new' || purpose === 'written_off' ? purpose : null,
})

/**
 * Returns whether to record a payment. If it is for what is open, but nothing is, asks whether it is recorded already. If
 * so, closes the window.
 */
export async function mayRecord(read: Money, paid: Paid & { sheet?: Dialog }): Promise<boolean> {
  if (purposeOn(read, paid) !== 'open' || !known(read, paid).isAllPaid) return true
  const isRecorded = await choose('אין שום דבר פתוח. התשלום כבר רשום?', [
    [false, 'לא, שולם מראש'],
    [true, 'כן, אל תרשום'],
  ])
  if (isRecorded) void paid.sheet?.close()
  return isRecorded === false
}
