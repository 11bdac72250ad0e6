/** A trainee's payment schedule by month: order and totals. */
import { currentDay } from './calendar.ts'

interface Month {
  id: number
  seq: number
  /** The first day of the period that the month belongs to. */
  period: string
  period_start: string
  amount: number
  paid: boolean
  /** The id of the charge in the trainee's account that asks for the month. */
  charge_id: number | null
  is_dropped: boolean
}

/** True for a month that has begun and that nobody has paid, charged or dropped. */
const isOpenMonth = ({ paid, is_dropped, charge_id, period_start }: Month): boolean =>
  !paid && !is_dropped && charge_id === null && period_start <= currentDay()

const sortedMonths = <M extends Month>(months: readonly M[]): M[] =>
  months.toSorted(
    (one, other) =>
      one.period_start.localeCompare(other.period_start) || one.seq - other.seq || one.id - other.id,
  )

/**
 * Splits the schedule into the current period with all paid months, and the open months from before it. Leaves out earlier
 * months that the coach has dropped, or that a charge asks for.
 */
export function splitMonths<M extends Month>(months: readonly M[], hasPeriod: boolean) {
  const latest = hasPeriod
    ? months
        .map(({ period }) => period)
        .sort()
        .at(-1)
    : null
  const isCurrent = ({ paid, period }: M) => paid || period === latest
  const sorted = sortedMonths(months)
  return {
    current: sorted.filter(isCurrent),
    earlier: sorted.filter((month) => !isCurrent(month) && isOpenMonth(month)),
  }
}

/** Counts and sums the months. Adds in agorot to avoid rounding errors, and returns whole shekels for the cards. */
export function scheduleSums(months: readonly Month[]) {
  const sum = (some: readonly Month[]) =>
    Math.round(some.reduce((total, { amount }) => total + amount * 100, 0) / 100)
  const paid = months.filter((month) => month.paid)
  return { count: months.length, paidCount: paid.length, total: sum(months), paid: sum(paid) }
}
