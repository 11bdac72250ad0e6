/** Plan types, their length in months, and the price a trainee pays. Amounts are in shekels. */
import { amounts } from './amounts.ts'
import { addMonths } from './calendar.ts'
import { lookUp, numbersIn, recordIn, textOf } from './json.ts'

/**
 * Months by plan type. The database stores the plan type as these Hebrew words. Any other type is a manual plan:
 * the coach sets its end date.
 */
export const PLAN_MONTHS: Readonly<Record<string, number>> = amounts.planMonths

export const planMonths = (planType: string | null | undefined): number => lookUp(PLAN_MONTHS, planType) ?? 0

/** Returns the end date of a period that starts on `start`, or null for a manual plan. */
export function planEnd(
  start: string | null | undefined,
  planType: string | null | undefined,
): string | null {
  const months = planMonths(planType)
  return start && months ? addMonths(start, months) : null
}

/** A coach's price list: the price of the whole package, not of one month, by plan type. */
type PriceList = Readonly<Record<string, number>>

/** Reads the price list stored in the coach's row. Leaves out emptied prices, but keeps 0, which is a valid price. */
export const readPrices = (stored: unknown): Record<string, number> =>
  numbersIn(Object.fromEntries(Object.entries(recordIn(stored)).filter(([, price]) => textOf(price) !== '')))

/** Returns the unrounded list price of one month, or null for a manual plan or a plan without a price. */
export function listPricePerMonth(planType: string | null | undefined, prices: PriceList): number | null {
  const months = planMonths(planType)
  const price = months ? prices[planType!] : undefined
  return price === undefined ? null : price / months
}

/** Prefers the trainee's own monthly price to the price list. An own price of 0 means free coaching. */
export const pricePerMonth = (
  own: number | null | undefined,
  planType: string | null | undefined,
  prices: PriceList,
): number | null => own ?? listPricePerMonth(planType, prices)
