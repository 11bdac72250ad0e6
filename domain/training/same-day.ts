/** Tells which earlier workouts were of the same day of the plan. */
import { readExercises } from './logged-set.ts'

export interface PlanDay {
  dayName: string
  exercises: readonly { name: string }[]
}

/**
 * Returns a check for workouts of a day. Some coaches count the weeks in its name: "כל הגוף שבוע 13" goes on from "כל הגוף
 * שבוע 12". `dayNames`: the names of all days of the plan. Without them, only workouts of exactly this name count.
 */
export function sameDay(
  { dayName, exercises }: PlanDay,
  dayNames?: readonly string[],
): (workout: { day_name: string | null; exercises: unknown }) => boolean {
  const planned = new Set(exercises.map(({ name }) => name))
  return ({ day_name, exercises: stored }) => {
    if (day_name === dayName) return true
    if (!day_name || !dayNames || dayNames.includes(day_name) || !isRenumbered(day_name, dayName))
      return false
    // In either of them, some may have been left out, swapped, or replaced by the coach.
    const done = [...new Set(readExercises(stored).map(({ name }) => name))]
    return 2 * done.filter((name) => planned.has(name)).length > Math.min(done.length, planned.size)
  }
}

/** A number, or a date such as 24.12. */
const NUMBERS = /\d+(?:[./:-]\d+)*/g

/** Tells whether two names differ in one number only. */
function isRenumbered(name: string, other: string): boolean {
  const [words, otherWords] = [name, other].map((text) =>
    text.replace(NUMBERS, '#').replace(/\s+/g, ' ').trim(),
  )
  if (words !== otherWords) return false
  const numbers = other.match(NUMBERS) ?? []
  return (name.match(NUMBERS) ?? []).filter((number, index) => number !== numbers[index]).length === 1
}
