/** Report on a coach's revenue from each trainee over time, and on how many of each month's newcomers remain. */
import { atNoon, currentDay } from './calendar.ts'
import { hasPeriod, isActive } from './coaching-period.ts'

interface Trainee {
  email: string
  client_type: string | null
  name: string | null
  /** First day of the first coaching period. Renewals change `coaching_start`, but never this date. */
  coached_since: string | null
  coaching_start: string | null
  coaching_end: string | null
  created_at: string
  sessions_remaining: number | null
}

interface Worth {
  email: string
  name: string | null
  revenue: number
  months: number
  isActive: boolean
  /** The month in which the trainee joined, "2026-12"; empty when unknown. */
  cohort: string
}

export interface Cohort {
  month: string
  size: number
  active: number
  revenue: number
}

interface Report {
  trainees: Worth[]
  revenue: number
  months: number
  active: number
  /** Newest month first. */
  cohorts: Cohort[]
  /** The five trainees with the highest revenue. */
  top: Worth[]
}

const firstDay = ({ coached_since, coaching_start }: Pick<Trainee, 'coached_since' | 'coaching_start'>) =>
  coached_since || coaching_start

const sum = <Row>(rows: readonly Row[], value: (row: Row) => number): number =>
  rows.reduce((total, row) => total + value(row), 0)

/** Builds the report. Ignores revenue from people who are not in `list`. */
export function lifetimeValue(
  list: readonly Trainee[],
  revenues: readonly { client_email: string | null; amount: number | null }[],
  now = new Date(),
): Report {
  const brought = new Map<string, number>()
  for (const { client_email, amount } of revenues)
    if (client_email) brought.set(client_email, (brought.get(client_email) ?? 0) + (Number(amount) || 0))
  const today = currentDay(now)
  const trainees = list.map((trainee): Worth => {
    const { email, name, created_at } = trainee
    return {
      email,
      name,
      revenue: brought.get(email) ?? 0,
      months: servedMonths(trainee, now),
      isActive: isActive(trainee, today),
      cohort: (firstDay(trainee) || created_at || '').slice(0, 7),
    }
  })
  const months = [...new Set(trainees.map(({ cohort }) => cohort))].filter(Boolean).sort().reverse()
  return {
    trainees,
    revenue: sum(trainees, ({ revenue }) => revenue),
    months: sum(trainees, ({ months }) => months),
    active: trainees.filter(({ isActive }) => isActive).length,
    cohorts: months.map((month) => {
      const members = trainees.filter(({ cohort }) => cohort === month)
      return {
        month,
        size: members.length,
        active: members.filter(({ isActive }) => isActive).length,
        revenue: sum(members, ({ revenue }) => revenue),
      }
    }),
    top: [...trainees].sort((one, other) => other.revenue - one.revenue).slice(0, 5),
  }
}

/** Returns the months from the trainee's first day to the last day or today. A month that has begun counts in full. */
export function servedMonths(
  trainee: Pick<Trainee, 'client_type' | 'coached_since' | 'coaching_start' | 'coaching_end' | 'created_at'>,
  now = new Date(),
): number {
  const { coaching_end, created_at } = trainee
  const first = firstDay(trainee)
  const start = first ? atNoon(first) : created_at ? new Date(created_at) : now
  const hasEnded = hasPeriod(trainee) && coaching_end && coaching_end.slice(0, 10) < currentDay(now)
  const end = hasEnded ? atNoon(coaching_end) : now
  const months = (end.getFullYear() - start.getFullYear()) * 12 + end.getMonth() - start.getMonth()
  return Math.max(0, months - (end.getDate() < start.getDate() ? 1 : 0)) + 1
}
