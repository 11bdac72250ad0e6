/** Days in a row on which he ate the whole menu. */
import { addDays } from '../../../../domain/calendar.ts'

interface EatenDay {
  log_date: string | null
  /** By name, without what marks them in the log. */
  meals: readonly string[] | null
}

const LONGEST = 400

/** `planned`: the meals of all kinds of days. Today is still going on: unfinished, it breaks nothing. */
export function nutriStreakDays(
  planned: readonly string[],
  days: readonly EatenDay[],
  today: string,
): number {
  const names = planned.filter(Boolean)
  if (!names.length) return 0
  const complete = new Set(
    days.filter(({ meals }) => names.every((name) => meals?.includes(name))).map(({ log_date }) => log_date),
  )
  let day = complete.has(today) ? today : addDays(today, -1)
  let streak = 0
  for (; streak < LONGEST && complete.has(day); streak++) day = addDays(day, -1)
  return streak
}
