/** Counts the days in a row on which the trainee ate the whole menu. */
import { dayKindsOf, isOfDay, type Meal } from '../../../../domain/nutrition/menu.ts'
import { runOfDays } from '../../../../domain/week.ts'

interface EatenDay {
  log_date: string | null
  /** Meal names, without the prefix that the log adds. */
  meals: readonly string[] | null
}

/** A day is complete with all meals of one kind of day. An incomplete today doesn't end the streak yet. */
export function nutritionStreak(menu: readonly Meal[], days: readonly EatenDay[], today: string): number {
  const kinds = dayKindsOf(menu, null)
  const wholeDays = (kinds.length ? kinds : ['any'])
    .map((kind) => menu.filter((meal) => meal.meal && isOfDay(meal, kind)))
    .filter(({ length }) => length)
  const isComplete = ({ meals }: EatenDay) =>
    wholeDays.some((planned) => planned.every(({ meal }) => meals?.includes(meal)))
  return runOfDays(new Set(days.filter(isComplete).map(({ log_date }) => log_date!)), today)
}
