/** A trainee's months: which are paid, what they come to, and what stands in his account twice. */

interface Month {
  id: number
  period_start: string
  period_end: string
  amount: number
  paid: boolean
  receipt_id: number | null
  /** Payments and receipts that the coach has told apart from it. */
  other_payments: readonly number[]
  other_receipts: readonly number[]
}

/** By their days: what is left of earlier periods stands before the present one. */
export const inOrder = <M extends Month & { seq: number }>(months: readonly M[]): M[] =>
  months.toSorted(
    (one, other) =>
      one.period_start.localeCompare(other.period_start) || one.seq - other.seq || one.id - other.id,
  )

/** Summed in hundredths; cards show whole shekels. */
export function scheduleSums(months: readonly Month[]) {
  const sum = (some: readonly Month[]) =>
    Math.round(some.reduce((total, { amount }) => total + amount * 100, 0) / 100)
  const paid = months.filter((month) => month.paid)
  return { count: months.length, paidCount: paid.length, total: sum(months), paid: sum(paid) }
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
 * Marking a month paid writes its receipt and its payment. The same amount may have been told before: reported by the
 * trainee, typed in by the coach, or on a receipt by hand. Whatever is dated within the marked month, is as large and
 * belongs to no month may be that money once more, unless the coach has said that it isn't. By the month's id.
 */
export function countedTwice<P extends Payment, R extends Receipt>(
  months: readonly Month[],
  ledger: readonly P[],
  receipts: readonly R[],
): Map<number, Twice<P, R>> {
  const ofMonths = new Set(months.map(({ receipt_id }) => receipt_id))
  const found = new Map<number, Twice<P, R>>()
  for (const month of months) {
    const { id, amount, paid, period_start, period_end } = month
    if (!paid || !amount) continue
    const isIn = (day: string) => period_start <= day && day < period_end
    const twice = {
      payments: ledger.filter(
        (row) =>
          row.type !== 'charge' &&
          row.status !== 'rejected' &&
          row.amount === amount &&
          isIn(row.txn_date) &&
          row.receipt_id === null &&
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
