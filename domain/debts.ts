/**
 * A trainee's account with the coach, as the pages show it. The balance comes from the database (`private.accounts`), the same
 * for the trainee's card, the lists and the trainee's app.
 */
import { sumOf } from './accounting.ts'
import { atNoon, daysBetween } from './calendar.ts'
import { number } from './numbers.ts'

/** Charges for coaching can ask for months of the payment schedule. */
export const COACHING = 'מנוי'
export const DEBT_CHARGE_CATEGORIES = [COACHING, 'אימון', 'ציוד', 'תפריט', 'תוסף', 'אחר'] as const
export const DEBT_PAYMENT_METHODS = ['מזומן', 'אשראי', 'ביט', 'העברה בנקאית', 'פייבוקס', 'אחר'] as const
/** Payment methods that a trainee can choose when reporting a payment. */
export const CLAIM_METHODS = ['ביט', 'מזומן', 'העברה בנקאית'] as const

interface Movement {
  type: string
  status: string
  amount: number
  created_at: string
}

/** Returns what was charged and paid in all, and when the account changed last. Only approved movements count. */
export function historyOf(ledger: readonly Movement[]) {
  const approved = ledger.filter(({ status }) => status === 'approved')
  return {
    charged: sumOf(approved.filter(({ type }) => type === 'charge')),
    paid: sumOf(approved.filter(({ type }) => type !== 'charge')),
    lastChangeAt: approved.reduce<string | null>(
      (last, { created_at }) => (last && Date.parse(last) >= Date.parse(created_at) ? last : created_at),
      null,
    ),
  }
}

/** A shekel may be missing: three months for 2,000 shekels cost 666.67 each, and people pay 667. */
export const isSameSum = (one: number, other: number): boolean => Math.abs(one - other) < 1

interface Payment extends Omit<Movement, 'created_at'> {
  txn_date: string
  origin: string | null
  /** The trainee has reported it. */
  is_reported: boolean
  receipt_id: number | null
  /** The row was written together with its receipt. */
  by_receipt: boolean
}

/** For how many days before the trainee's report the coach may have recorded the same payment. */
const SOON = 14

/**
 * Returns the payment in the account that may be a reported one: the coach has recorded the same sum. Of several, returns the
 * one nearest to the report. It may have been recorded weeks after it.
 */
export function recordedTwin<P extends Payment>(
  ledger: readonly P[],
  { amount, txn_date }: Pick<P, 'amount' | 'txn_date'>,
): P | undefined {
  const offsets = ledger.filter(({ type, by_receipt }) => type === 'charge' && by_receipt)
  const isCancelled = (row: P) =>
    offsets.some(({ receipt_id }) => row.by_receipt && receipt_id === row.receipt_id)
  const distance = (row: P) => Math.abs(daysBetween(txn_date, row.txn_date))
  return ledger
    .filter((row) => row.type === 'payment' && row.status === 'approved' && !row.origin && !row.is_reported)
    .filter((row) => isSameSum(row.amount, amount) && daysBetween(row.txn_date, txn_date) <= SOON)
    .filter((row) => !isCancelled(row))
    .toSorted((one, other) => distance(one) - distance(other))[0]
}

const OVERDUE = 30 * 86_400_000

/** A debt is overdue 30 days after the oldest charge that isn't paid (`owed_since`). */
export const isOverdue = (
  { balance, owed_since }: { balance: number; owed_since: string | null },
  now = Date.now(),
): boolean => balance > 0 && !!owed_since && now - atNoon(owed_since).getTime() > OVERDUE

/** Debts above this many shekels are shown as large. */
export const LARGE_DEBT = 500

export function debtStatusColor(balance?: number | null): 'good' | 'orange' | 'bad' {
  if (!balance || balance <= 0) return 'good'
  return balance > LARGE_DEBT ? 'bad' : 'orange'
}

const labels = { good: '🟢 אין חוב', orange: '🟠 חוב קטן', bad: '🔴 חוב משמעותי' }

/** Names the credit of a trainee who has paid in advance: the next charges use it up, and nobody is asked for them. */
export function debtStatusLabel(balance?: number | null): string {
  const credit = Math.round(-(balance ?? 0))
  return labels[debtStatusColor(balance)] + (credit > 0 ? ` · זכות ${number(credit)} ₪` : '')
}

/** Names months that have begun and aren't marked as paid. They are no debt: they may have been paid in cash. */
export const OPEN_MONTHS = 'חודשים שלא סומנו'

/** Returns the debt to show, or 0 for a trainee who has paid in advance. */
export const openDebt = (balance: number): number => Math.max(0, balance)
