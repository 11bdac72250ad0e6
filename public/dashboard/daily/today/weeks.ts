/** Compares this week with the last one in four measures. Weeks begin on Sunday. */
import { addDays } from '../../../../domain/calendar.ts'
import { type HabitDay, keptShare } from '../../../../domain/habits.ts'
import { number } from '../../../../domain/numbers.ts'
import { WATER } from '../../../../domain/nutrition/eaten.ts'
import { volumeOf } from '../../../../domain/training/volume.ts'
import { weekStartSunday } from '../../../../domain/week.ts'

export interface Logged {
  workouts: readonly { log_date: string; total_volume?: number | null; exercises?: unknown }[]
  steps: readonly { date: string; steps: number | null }[]
  habits: readonly (HabitDay & { date: string })[]
  food: readonly { log_date: string; meal_type: string | null; protein: number | null }[]
}

export interface Measure {
  name: string
  value: string
  change: string
  /** Empty when nothing can be compared yet. */
  tone: 'good' | 'bad' | ''
}

export const lastWeekStart = (today: string): string => addDays(weekStartSunday(today), -7)

interface Weeks {
  /** Whether the measure is a sum, and not an average. */
  isSum: boolean
  now: number
  last: number
  /** Something was logged this week, on a day that counts. */
  hasBegun: boolean
  /** Something was logged today, which doesn't count yet. */
  waitsForToday: boolean
}

type Dated = { date: string } | { log_date: string }
const dayOf = (row: Dated): string => ('date' in row ? row.date : row.log_date)

const sum = (values: readonly (number | null)[]): number =>
  values.reduce<number>((total, value) => total + (value ?? 0), 0)
const mean = (total: number, days: number): number => (days ? total / days : 0)

/**
 * Leaves out measures without data in both weeks. Today counts only in sums: while it runs, it would pull an average
 * down, and on Sunday morning it would be the whole average.
 */
export function compareWeeks({ workouts, steps, habits, food }: Logged, today: string): Measure[] {
  const start = weekStartSunday(today)
  const tomorrow = addDays(today, 1)
  function measure<Row extends Dated>(
    name: string,
    rows: readonly Row[],
    measured: (rows: Row[]) => number,
    shown: (value: number) => string,
    isSum = false,
  ): Measure[] {
    const between = (from: string, to: string) => rows.filter((row) => dayOf(row) >= from && dayOf(row) < to)
    const ofNow = between(start, isSum ? tomorrow : today)
    const now = measured(ofNow)
    const last = measured(between(lastWeekStart(today), start))
    const hasBegun = ofNow.length > 0
    const waitsForToday = !isSum && between(today, tomorrow).length > 0
    if (!now && !last && !waitsForToday) return []
    const value = hasBegun || isSum ? shown(now) : '—'
    return [{ name, value, ...changeOf({ isSum, now, last, hasBegun, waitsForToday }) }]
  }
  const stepsADay = (rows: typeof steps) => mean(sum(rows.map(({ steps }) => steps)), rows.length)
  const eaten = food.filter(({ meal_type }) => meal_type !== WATER) // a day with only water isn't one without protein
  const proteinADay = (rows: typeof food) =>
    mean(sum(rows.map(({ protein }) => protein)), new Set(rows.map(dayOf)).size)
  return [
    ...measure('🏋️ נפח אימונים', workouts, (rows) => Math.round(sum(rows.map(volumeOf))), whole, true),
    ...measure('🚶 צעדים (ממוצע יומי)', steps, stepsADay, short),
    ...measure(
      '💪 היצמדות להרגלים',
      habits,
      (rows) => (keptShare(rows) ?? 0) * 100,
      (share) => `${Math.round(share)}%`,
    ),
    ...measure('🥗 חלבון (ממוצע יומי, ג׳)', eaten, proteinADay, short),
  ]
}

const whole = (value: number): string => number(Math.round(value))

/** For example 7.35 → "7.4", 45.6 → "46". */
const short = (value: number): string => (value < 10 ? String(Math.round(value * 10) / 10) : whole(value))

/**
 * A sum still grows until the week is over, so it can't have fallen yet. An average can, once it has a day. Workouts
 * whose sets were only ticked have no volume.
 */
function changeOf({ isSum, now, last, hasBegun, waitsForToday }: Weeks): Pick<Measure, 'change' | 'tone'> {
  if (!last) return { change: 'שבוע ראשון', tone: '' }
  if (!hasBegun && waitsForToday) return { change: 'היום ייכנס לממוצע מחר', tone: '' }
  if (!hasBegun || (isSum && !now)) return { change: 'עוד לא נרשם השבוע', tone: '' }
  if (isSum && now < last) return { change: `${Math.round((now / last) * 100)}% מהשבוע שעבר`, tone: '' }
  const percent = Math.round(((now - last) / last) * 100)
  return percent >= 0 ? { change: `▲ +${percent}%`, tone: 'good' } : { change: `▼ ${percent}%`, tone: 'bad' }
}
