/** A trainee's payment schedule by month: order, totals, and money that was probably recorded twice. */

import { addDays, currentDay } from './calendar.ts'

interface Month {
  id: number
  seq: number
  total: number
  period_start: string
  period_end: string
  amount: number
  paid: boolean
  receipt_id: number | null
  /** Ids of payments and receipts that the coach has marked as other money, not this month's. */
  other_payments: readonly number[]
  other_receipts: readonly number[]
  /** Ids of payments that were recorded before the month was marked, and paid it. */
  paid_with: readonly number[]
  /** The id of the charge in the trainee's account that asks for the month. */
  charge_id: number | null
  is_dropped: boolean
}

const isUnsettled = ({ paid, is_dropped, charge_id }: Month): boolean =>
  !paid && !is_dropped && charge_id === null

/** True for a month that has begun and that nobody has marked as paid, charged or dropped. `private.is_open` is the same. */
const isOpenMonth = (month: Month): boolean => isUnsettled(month) && month.period_start <= currentDay()

const sortedMonths = <M extends Month>(months: readonly M[]): M[] =>
  months.toSorted(
    (one, other) =>
      one.period_start.localeCompare(other.period_start) || one.seq - other.seq || one.id - other.id,
  )

/**
 * Splits the schedule into the current period with all paid months, and the open months from before it. The period begins
 * with its latest first month. Leaves out earlier months that the coach has dropped, or that a charge asks for.
 */
export function splitMonths<M extends Month>(months: readonly M[], hasPeriod: boolean) {
  const begins = hasPeriod
    ? months.reduce(
        (day, { seq, period_start }) => (seq === 1 && period_start > day ? period_start : day),
        '',
      )
    : '9999'
  const isCurrent = ({ paid, period_start }: M) => paid || period_start >= begins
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

/**
 * Returns the months that a new charge may be for at another price: the month of its date or about to begin, or all that are left of
 * that month's period. None for a charge over their price, because it stands for its months already.
 */
export function repricedMonths<M extends Month>(
  months: readonly M[],
  charge: { id: number; amount: number; txn_date: string },
): M[] {
  if (months.some(({ charge_id }) => charge_id === charge.id)) return []
  const { txn_date, amount } = charge
  const open = sortedMonths(months).find(
    (month) =>
      isUnsettled(month) && addDays(month.period_start, -14) <= txn_date && txn_date < month.period_end,
  )
  if (!open) return []
  const left = months.filter(
    (month) => isUnsettled(month) && month.total === open.total && month.period_start >= open.period_start,
  )
  const distance = (some: M[]) => Math.abs(Math.log2(amount / scheduleSums(some).total))
  const nearest = distance([open]) < distance(left) ? [open] : left
  return distance(nearest) < 1 ? nearest : [] // less than double, more than half
}

interface Payment {
  id: number
  type: string
  status: string
  amount: number
  txn_date: string
  receipt_id: number | null
}

interface Receipt {
  id: number
  amount: number
  receipt_date: string
  cancelled_at: string | null
}

interface Twice<P, R> {
  payments: P[]
  receipts: R[]
}

/**
 * Finds payments and receipts that may record a paid month's money a second time. Returns them by the month's id.
 * Marking a month as paid creates its receipt and payment. But the trainee may have reported the same money before, or
 * the coach may have entered it or written a receipt by hand. A record counts as a possible duplicate when it has the
 * same amount, is dated within the month and belongs to no month, unless the coach has marked it as other money.
 */
export function possibleDuplicates<P extends Payment, R extends Receipt>(
  months: readonly Month[],
  ledger: readonly P[],
  receipts: readonly R[],
): Map<number, Twice<P, R>> {
  const payingMonths = new Set(months.flatMap(({ paid_with }) => paid_with))
  const ofMonths = new Set([
    ...months.map(({ receipt_id }) => receipt_id),
    ...ledger.filter(({ id }) => payingMonths.has(id)).map(({ receipt_id }) => receipt_id),
  ])
  const found = new Map<number, Twice<P, R>>()
  for (const month of months) {
    const { id, amount, paid, receipt_id, paid_with, period_start, period_end } = month
    if (!paid || !amount) continue
    // Another payment has replaced the one that was cancelled or deleted.
    if (receipts.some((row) => row.id === receipt_id && row.cancelled_at)) continue
    if (paid_with.some((payment) => !ledger.some((row) => row.id === payment))) continue
    const isIn = (day: string) => period_start <= day && day < period_end
    const twice = {
      payments: ledger.filter(
        (row) =>
          row.type !== 'charge' &&
          row.status !== 'rejected' &&
          row.amount === amount &&
          isIn(row.txn_date) &&
          row.receipt_id === null &&
          !payingMonths.has(row.id) &&
          !month.other_payments.includes(row.id),
      ),
      receipts: receipts.filter(
        (row) =>
          !row.cancelled_at &&
          row.amount === amount &&
          isIn(row.receipt_date) &&
          !ofMonths.has(row.id) &&
          !month.other_receipts.includes(row.id),
      ),
    }
    if (twice.payments.length || twice.receipts.length) found.set(id, twice)
  }
  return found
}
