/**
 * A trainee's account with the coach, as the pages show it. The balance comes from the database (`private.accounts`), the same
 * for the trainee's card, the lists and the trainee's app.
 */
import { sumOf } from './accounting.ts'
import { atNoon } from './calendar.ts'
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
