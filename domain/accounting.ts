/** A coach's profit and loss: periods, and what came in and went out in each part of them. */
import { _addMonths, _dnoon, addDays, todayStr } from './calendar.ts'

export const ACCT_PERIODS = [
  ['1m', 'חודש אחרון'],
  ['3m', '3 חודשים'],
  ['6m', '6 חודשים'],
  ['12m', 'שנה אחרונה'],
  ['ytd', 'מתחילת השנה'],
] as const

export type AcctPeriod = (typeof ACCT_PERIODS)[number][0]

/** The first day that counts. A day missing from its month runs over, as everywhere. */
export const acctPeriodStart = (period: AcctPeriod, today = todayStr()): string =>
  period === 'ytd' ? `${today.slice(0, 4)}-01-01` : _addMonths(today, -Number.parseInt(period, 10))

interface Movement {
  day: string
  amount: number
}

export interface Stretch {
  /** Its first day. */
  from: string
  income: number
  expenses: number
}

/** In hundredths, so that no agora is lost on the way. */
export const sumOf = (amounts: readonly { amount: number }[]): number =>
  amounts.reduce((sum, { amount }) => sum + Math.round(amount * 100), 0) / 100

/** A stretch a month, or a week where the period is one month long. What is dated ahead has its stretch as well. */
export function stretchesOf(
  period: AcctPeriod,
  income: readonly Movement[],
  expenses: readonly Movement[],
  today = todayStr(),
): Stretch[] {
  const start = acctPeriodStart(period, today)
  const last = [today, ...income.map(({ day }) => day), ...expenses.map(({ day }) => day)].sort().at(-1)!
  const next = (from: string): string =>
    period === '1m' ? addDays(from, 7) : `${_addMonths(`${from.slice(0, 7)}-01`, 1)}`
  const stretches: Stretch[] = []
  for (let from = start; from <= last; from = next(from)) {
    const within = ({ day }: Movement) => day >= from && day < next(from)
    stretches.push({
      from,
      income: sumOf(income.filter(within)),
      expenses: sumOf(expenses.filter(within)),
    })
  }
  return stretches
}

/** Of a trainee, for what he brought so far. */
interface Served {
  coaching_start: string | null
  coaching_end: string | null
  created_at: string
}

/** Whole months from his first day to his last or today; who came this month counts as one. */
export function servedMonths({ coaching_start, coaching_end, created_at }: Served, now = new Date()): number {
  const start = coaching_start ? _dnoon(coaching_start) : created_at ? new Date(created_at) : now
  const end = coaching_end && coaching_end.slice(0, 10) < todayStr(now) ? _dnoon(coaching_end) : now
  const months = (end.getFullYear() - start.getFullYear()) * 12 + end.getMonth() - start.getMonth()
  return Math.max(0, months - (end.getDate() < start.getDate() ? 1 : 0)) + 1
}
