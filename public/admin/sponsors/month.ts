/** The month for which sponsors' rewards are calculated, and the months to choose from. */
import { addMonths, currentDay } from '../../../domain/calendar.ts'
import { wholePage } from '../people.ts'
import { type Payment, payments } from './sponsors.ts'

/** "2026-12". Stays the same until the page is closed. */
export const chosenMonth = { month: currentDay().slice(0, 7) }

const BACK = 24

/**
 * Next month, which may be paid ahead, this month and two years back, and any other month with a payment. Newest first.
 */
export const months = (): string[] => {
  const first = `${currentDay().slice(0, 7)}-01`
  const found = Array.from({ length: BACK + 1 }, (_, back) => addMonths(first, 1 - back).slice(0, 7))
  const paid = (payments.of(wholePage) ?? []).map(({ pay_month }) => pay_month.slice(0, 7))
  return [...new Set([...found, ...paid])].sort().reverse()
}

/** "03.26" */
export const monthText = (day: string): string => `${day.slice(5, 7)}.${day.slice(2, 4)}`

export const inMonth = ({ pay_month }: Payment): boolean => pay_month.startsWith(chosenMonth.month)
