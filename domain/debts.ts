/**
 * A trainee's running account with his coach: what he owes, in what words and colour that is told, and since when.
 * Whoever shows a balance asks here, so that list, card and the trainee's own app say one number.
 */
import { _dnoon } from './calendar.ts'

export const DEBT_CHARGE_CATEGORIES = ['מנוי', 'אימון', 'ציוד', 'תפריט', 'תוסף', 'אחר'] as const
export const DEBT_PAYMENT_METHODS = ['מזומן', 'אשראי', 'ביט', 'העברה בנקאית', 'פייבוקס', 'אחר'] as const
/** How a trainee may say that he has paid. */
export const CLAIM_METHODS = ['ביט', 'מזומן', 'העברה בנקאית'] as const

/** One movement of the account, as far as its sums go. */
interface Movement {
  type: string
  amount: number | null
}

interface DatedMovement extends Movement {
  status: string
  txn_date: string
  created_at: string
}

/** Charges raise it, everything else lowers it. In hundredths, so that no cent is lost on the way. */
export function balanceOf(approved: readonly Movement[]): number {
  const sum = approved.reduce(
    (total, { type, amount }) => total + (amount ?? 0) * 100 * (type === 'charge' ? 1 : -1),
    0,
  )
  return Math.round(sum) / 100 || 0 // and no "-0"
}

/** By trainee, from approved movements of several. */
export function debtBalances(
  approved: readonly (Movement & { client_email: string })[],
): Map<string, number> {
  const accounts = new Map<string, Movement[]>()
  for (const movement of approved) {
    const account = accounts.get(movement.client_email)
    if (account) account.push(movement)
    else accounts.set(movement.client_email, [movement])
  }
  return new Map([...accounts].map(([email, movements]) => [email, balanceOf(movements)]))
}

const OVERDUE = 30 * 86_400_000

/**
 * Only approved movements count. Overdue counts from the earliest charge, even where later payments have covered it.
 */
export function getDebtInfo(movements: readonly DatedMovement[], now = Date.now()) {
  const approved = movements.filter(({ status }) => status === 'approved')
  const charges = approved.filter(({ type }) => type === 'charge')
  const balance = balanceOf(approved)
  const earliestChargeDate = charges.map(({ txn_date }) => txn_date).sort()[0] ?? null
  const since = earliestChargeDate ? now - _dnoon(earliestChargeDate).getTime() : 0
  return {
    balance,
    charged: balanceOf(charges),
    paid: 0 - balanceOf(approved.filter(({ type }) => type !== 'charge')) || 0,
    lastTxnAt: approved.reduce<string | null>(
      (last, { created_at }) => (last && Date.parse(last) >= Date.parse(created_at) ? last : created_at),
      null,
    ),
    overdue: balance > 0 && since > OVERDUE,
  }
}

/** From here on a debt is a large one. */
const LARGE_DEBT = 500

export function debtStatusColor(balance?: number | null): 'good' | 'accent' | 'bad' {
  if (!balance || balance <= 0) return 'good'
  return balance > LARGE_DEBT ? 'bad' : 'accent'
}

const labels = { good: '🟢 אין חוב', accent: '🟠 חוב קטן', bad: '🔴 חוב משמעותי' }
export const debtStatusLabel = (balance?: number | null): string => labels[debtStatusColor(balance)]

/** What he has paid in advance is told only where the account is opened. */
export const openDebt = (balance: number): number => Math.max(0, balance)
