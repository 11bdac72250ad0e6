/**
 * A trainee's running account with the coach: the balance, its label and colour, and whether it is overdue. The trainee's
 * card and app compute balances here. The coach's list gets the same numbers from the database (`client_debts`).
 */
import { atNoon } from './calendar.ts'
import { number } from './numbers.ts'

export const DEBT_CHARGE_CATEGORIES = ['מנוי', 'אימון', 'ציוד', 'תפריט', 'תוסף', 'אחר'] as const
export const DEBT_PAYMENT_METHODS = ['מזומן', 'אשראי', 'ביט', 'העברה בנקאית', 'פייבוקס', 'אחר'] as const
/** Payment methods that a trainee can choose when reporting a payment. */
export const CLAIM_METHODS = ['ביט', 'מזומן', 'העברה בנקאית'] as const

/** A charge or payment in the account, with the fields that the balance needs. */
interface Movement {
  type: string
  amount: number | null
}

interface DatedMovement extends Movement {
  status: string
  txn_date: string
  created_at: string
}

/** Smaller sums aren't owed: 2,000 shekels for three months are 666.67 a month, and a coach who charges 667 leaves agorot. */
const LEAST = 1

/** Returns the debt. Charges raise it, all other types lower it. Adds in agorot to avoid rounding errors. */
export function balanceOf(approved: readonly Movement[]): number {
  const sum = approved.reduce(
    (total, { type, amount }) => total + (amount ?? 0) * 100 * (type === 'charge' ? 1 : -1),
    0,
  )
  return Math.abs(sum) < LEAST * 100 ? 0 : Math.round(sum) / 100
}

const OVERDUE = 30 * 86_400_000

/**
 * Summarises an account from its approved movements. A debt is overdue 30 days after the earliest charge, even if later
 * payments have covered that charge.
 */
export function getDebtInfo(movements: readonly DatedMovement[], now = Date.now()) {
  const approved = movements.filter(({ status }) => status === 'approved')
  const charges = approved.filter(({ type }) => type === 'charge')
  const balance = balanceOf(approved)
  const earliestChargeDate = charges.map(({ txn_date }) => txn_date).sort()[0] ?? null
  const since = earliestChargeDate ? now - atNoon(earliestChargeDate).getTime() : 0
  return {
    balance,
    charged: balanceOf(charges),
    paid: 0 - balanceOf(approved.filter(({ type }) => type !== 'charge')) || 0,
    lastChangeAt: approved.reduce<string | null>(
      (last, { created_at }) => (last && Date.parse(last) >= Date.parse(created_at) ? last : created_at),
      null,
    ),
    overdue: balance > 0 && since > OVERDUE,
  }
}

/** Debts above this many shekels are shown as large. */
export const LARGE_DEBT = 500

export function debtStatusColor(balance?: number | null): 'good' | 'accent' | 'bad' {
  if (!balance || balance <= 0) return 'good'
  return balance > LARGE_DEBT ? 'bad' : 'accent'
}

const labels = { good: '🟢 אין חוב', accent: '🟠 חוב קטן', bad: '🔴 חוב משמעותי' }

/** Names the credit of a trainee who has paid in advance: the next charges use it up, and nobody is asked for them. */
export function debtStatusLabel(balance?: number | null): string {
  const credit = Math.round(-(balance ?? 0))
  return labels[debtStatusColor(balance)] + (credit > 0 ? ` · זכות ${number(credit)} ₪` : '')
}

/** Names months that have begun and aren't marked as paid. They are no debt: they may have been paid in cash. */
export const OPEN_MONTHS = 'חודשים שלא סומנו'

/** Returns the debt to show, or 0 for a trainee who has paid in advance. */
export const openDebt = (balance: number): number => Math.max(0, balance)
