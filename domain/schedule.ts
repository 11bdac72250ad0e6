/** A trainee's payment schedule by month: order and totals, and what a new charge or payment can be for. */
import { sumOf } from './accounting.ts'
import { currentDay, daysBetween } from './calendar.ts'
import { isSameSum } from './debts.ts'

interface Month {
  id: number
  seq: number
  total: number
  /** The number of the coaching period that the month belongs to. */
  period: number
  period_start: string
  amount: number
  paid: boolean
  /** The id of the charge in the trainee's account that asks for the month. */
  charge_id: number | null
  /** True if nobody asks for the month. Never true of one that is paid or charged. */
  is_dropped: boolean
}

const hasBegun = ({ period_start }: Month): boolean => period_start <= currentDay()

/** True if the trainee still has to pay the month: it has begun, or was charged in advance. */
const isOpen = (month: Month): boolean =>
  !month.paid && !month.is_dropped && (hasBegun(month) || month.charge_id !== null)

const sortedMonths = <M extends Month>(months: readonly M[]): M[] =>
  months.toSorted(
    (one, other) =>
      one.period_start.localeCompare(other.period_start) || one.seq - other.seq || one.id - other.id,
  )

/** Splits the schedule into the present period, with all paid months, and the open months from before it. */
export function splitMonths<M extends Month>(months: readonly M[], present: number | null) {
  const isCurrent = ({ paid, period }: M) => paid || (present !== null && period >= present)
  const sorted = sortedMonths(months)
  return {
    current: sorted.filter(isCurrent),
    earlier: sorted.filter((month) => !isCurrent(month) && isOpen(month)),
  }
}

/** Counts and sums the months. Adds in agorot to avoid rounding errors, and returns whole shekels for the cards. */
export function scheduleSums(months: readonly Month[]) {
  const paid = months.filter((month) => month.paid)
  const sum = (some: readonly Month[]) => Math.round(sumOf(some))
  return { count: months.length, paidCount: paid.length, total: sum(months), paid: sum(paid) }
}

/**
 * Returns the months that a new charge can ask for: open ones, and all of the present period, but none that the coach has
 * charged by hand. Unpaid ones come first, and those that begin near today.
 */
export function chargeableMonths<M extends Month>(
  months: readonly M[],
  ledger: readonly { id: number; origin: string | null }[],
  present: number | null,
): M[] {
  // A renewal has written the others, or a payment for a month that nobody had charged.
  const byHand = new Set(
    ledger.filter(({ origin }) => origin !== 'renewal' && origin !== 'month').map(({ id }) => id),
  )
  const distance = ({ period_start }: M) => Math.abs(daysBetween(currentDay(), period_start))
  return months
    .filter((month) => (isOpen(month) || month.period === present) && !byHand.has(month.charge_id ?? 0))
    .sort((one, other) => Number(one.paid) - Number(other.paid) || distance(one) - distance(other))
}

/**
 * Tells what money of this amount is for. It finds the months in the same way as the database (`private.take_payment`).
 * `leftOver` is money that has paid nothing yet; below 0, it is what the trainee owes for other things than months.
 * - `open`: what is open. The money pays months, the other debts, or both, and nothing remains of it.
 * - a month: either this month or the other debts, which cost the same. Only the coach knows.
 * - null: something would remain, or be paid in part. `isAllPaid` tells whether nothing is open.
 */
export function purposeOf<M extends Month>(amount: number | null, months: readonly M[], leftOver: number) {
  const unpaid = months.filter(({ paid, is_dropped }) => !paid && !is_dropped)
  const isAllPaid = leftOver > -1 && !unpaid.some((month) => isOpen(month) && month.amount > 0)
  if (!amount) return { purpose: null, isAllPaid }
  const money = leftOver + amount
  const due = sumOf(unpaid) <= money + 1 ? unpaid : unpaid.filter(isOpen)
  const inOrder = sortedMonths(due.filter((month) => month.amount > 0)).toSorted(
    (one, other) =>
      Number(isSameSum(other.amount, amount)) - Number(isSameSum(one.amount, amount)) ||
      Number(one.charge_id === null) - Number(other.charge_id === null),
  )
  if (isSameSum(money, 0)) {
    const month = inOrder.find((one) => isSameSum(one.amount, amount))
    return { purpose: month ?? ('open' as const), isAllPaid }
  }
  let left = Math.max(amount, money)
  let remains = money
  for (const month of inOrder) {
    if (left <= 0 || month.amount > left + 1) continue
    left -= month.amount
    remains -= month.amount
  }
  const isSum = remains < money && (isSameSum(remains, 0) || isSameSum(remains, leftOver))
  return { purpose: isSum ? ('open' as const) : null, isAllPaid }
}
