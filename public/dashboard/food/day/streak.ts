/** Counts the days in a row on which the trainee ate the whole menu. */
import { addDays } from '../../../../domain/calendar.ts'

interface EatenDay {
  log_date: string | null
  /** Meal names, without the prefix that the log adds. */
  meals: readonly string[] | null
}

const LONGEST = 400

/** `planned`: the meals of all kinds of days. An incomplete today doesn't end the streak, because it isn't over yet. */
export function nutritionStreak(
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
