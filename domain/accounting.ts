/** A coach's profit and loss: the periods to choose from, and income and expenses by week or month. */
import { addDays, addMonths, currentDay } from './calendar.ts'

export const ACCOUNTING_PERIODS = [
  ['1m', 'חודש אחרון'],
  ['3m', '3 חודשים'],
  ['6m', '6 חודשים'],
  ['12m', 'שנה אחרונה'],
  ['ytd', 'מתחילת השנה'],
] as const

export type AccountingPeriod = (typeof ACCOUNTING_PERIODS)[number][0]

/** Returns the period's first day. A day that the month lacks rolls over into the next month, as everywhere. */
export const accountingPeriodStart = (period: AccountingPeriod, today = currentDay()): string =>
  period === 'ytd' ? `${today.slice(0, 4)}-01-01` : addMonths(today, -Number.parseInt(period, 10))

interface Movement {
  day: string
  amount: number
}

interface Stretch {
  /** The first day of the week or month. */
  from: string
  income: number
  expenses: number
}

/** Adds in agorot to avoid rounding errors. */
export const sumOf = (amounts: readonly { amount: number }[]): number =>
  amounts.reduce((sum, { amount }) => sum + Math.round(amount * 100), 0) / 100

/** Sums income and expenses by calendar month, or by week for a period of one month. Includes rows dated ahead. */
export function sumsByPeriod(
  period: AccountingPeriod,
  income: readonly Movement[],
  expenses: readonly Movement[],
  today = currentDay(),
): Stretch[] {
  const start = accountingPeriodStart(period, today)
  let last = today
  for (const { day } of [...income, ...expenses]) if (day > last) last = day
  const next = (from: string): string =>
    period === '1m' ? addDays(from, 7) : addMonths(`${from.slice(0, 7)}-01`, 1)
  const stretches: Stretch[] = []
  for (let from = start, until: string; from <= last; from = until) {
    until = next(from)
    const within = ({ day }: Movement) => day >= from && day < until
    stretches.push({
      from,
      income: sumOf(income.filter(within)),
      expenses: sumOf(expenses.filter(within)),
    })
  }
  return stretches
}
