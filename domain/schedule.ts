/** A trainee's payment schedule by month: order and totals, and what a new charge or payment can be for. */
import { sumOf } from './accounting.ts'
import { currentDay, daysBetween } from './calendar.ts'

interface Month {
  id: number
  seq: number
  total: number
  /** The first day of the coaching period that the month belongs to. */
  period: string
  period_start: string
  amount: number
  paid: boolean
  /** The id of the charge in the trainee's account that asks for the month. */
  charge_id: number | null
  /** True if that charge exists only because the month was paid. */
  wrote_charge: boolean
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

/**
 * Splits the schedule into the period that began on `start`, with all paid months, and the open months from before it.
 */
export function splitMonths<M extends Month>(months: readonly M[], start: string | null) {
  const isCurrent = ({ paid, period }: M) => paid || (start !== null && period >= start)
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
 * Returns the months that a new charge can ask for: open ones, and all of the period that began on `start`, but none that the
 * coach has charged by hand. Unpaid ones come first, and those that begin near today.
 */
export function chargeableMonths<M extends Month>(
  months: readonly M[],
  ledger: readonly { id: number; origin: string | null }[],
  start: string | null,
): M[] {
  const byHand = new Set(ledger.filter(({ origin }) => origin !== 'renewal').map(({ id }) => id))
  const distance = ({ period_start }: M) => Math.abs(daysBetween(currentDay(), period_start))
  return months
    .filter(
      (month) =>
        (isOpen(month) || month.period === start) &&
        (month.wrote_charge || !byHand.has(month.charge_id ?? 0)),
    )
    .sort((one, other) => Number(one.paid) - Number(other.paid) || distance(one) - distance(other))
}

/** A shekel may be missing: three months for 2,000 shekels cost 666.67 each, and people pay 667. */
const isSame = (one: number, other: number): boolean => Math.abs(one - other) < 1

/**
 * Tells what money of this amount is for. `leftOver` is money that has paid nothing yet; below 0, it is what the trainee owes for
 * other things than months.
 * - `open`: what is open. It is the sum of open months, of the other debts, or of both.
 * - a month: either this month or the other debts, which cost the same. Only the coach knows.
 * - null: no sum of what is open. `isAllPaid` tells whether nothing is.
 */
export function purposeOf<M extends Month>(amount: number | null, months: readonly M[], leftOver: number) {
  // In the order in which the database pays them.
  const open = sortedMonths(months.filter((month) => isOpen(month) && month.amount > 0)).toSorted(
    (one, other) => Number(one.charge_id === null) - Number(other.charge_id === null),
  )
  const others = leftOver <= -1 ? -leftOver : 0
  const isAllPaid = !open.length && !others
  if (!amount) return { purpose: null, isAllPaid }
  const month = open.find((one) => isSame(one.amount, amount))
  if (month && isSame(others, amount)) return { purpose: month, isAllPaid }
  const allLeft = sumOf(months.filter((month) => !month.paid && !month.is_dropped))
  const sums = open.flatMap((one, index) => {
    const sum = sumOf(open.slice(0, index + 1))
    return [one.amount, sum, sum + others]
  })
  const isSum = [others, allLeft, ...sums].some(
    (one) => isSame(one, amount) || (leftOver >= 1 && isSame(one - leftOver, amount)),
  )
  return { purpose: isSum ? ('open' as const) : null, isAllPaid }
}
