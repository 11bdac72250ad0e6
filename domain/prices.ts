/** Plan types with their months, and what a trainee pays. Amounts are shekels. */
import { _addMonths } from './calendar.ts'
import { numbersIn, recordIn, textOf } from './json.ts'

/** The plan type is stored as these words. One that is missing here is a manual plan: its end is set by hand. */
export const PLAN_MONTHS: Readonly<Record<string, number>> = {
  'ליווי חודשי': 1,
  'ליווי 3 חודשים': 3,
  'ליווי 4 חודשים': 4,
  'ליווי חצי שנה': 6,
  'ליווי שנתי': 12,
}

export const planMonths = (planType: string | null | undefined): number =>
  planType && Object.hasOwn(PLAN_MONTHS, planType) ? PLAN_MONTHS[planType]! : 0

/** The last day of a period that starts on `start`; null where it is set by hand. */
export function planEnd(
  start: string | null | undefined,
  planType: string | null | undefined,
): string | null {
  const months = planMonths(planType)
  return start && months ? _addMonths(start, months) : null
}

/** A coach's price list: plan type to the price of the whole package. */
type PriceList = Readonly<Record<string, number>>

/** As it is stored on the coach's row. A price that was emptied is none; 0 is one. */
export const readPrices = (stored: unknown): Record<string, number> =>
  numbersIn(Object.fromEntries(Object.entries(recordIn(stored)).filter(([, price]) => textOf(price) !== '')))

/** The list price of one month, unrounded; null for a manual plan or one without a price. */
export function listPricePerMonth(planType: string | null | undefined, prices: PriceList): number | null {
  const months = planMonths(planType)
  const price = months ? prices[planType!] : undefined
  return price === undefined ? null : price / months
}

/** A price of the trainee's own goes before the list, and 0 is a price: coaching without payment. */
export const pricePerMonth = (
  own: number | null | undefined,
  planType: string | null | undefined,
  prices: PriceList,
): number | null => own ?? listPricePerMonth(planType, prices)
