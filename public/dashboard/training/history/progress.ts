/** Compares workouts over time: the strength curve of an exercise. */
import { readExercises } from '../../../../domain/training/logged-set.ts'
import { oneRepMax } from '../../../../domain/training/one-rep-max.ts'

interface Logged {
  log_date: string
  exercises: unknown
}

export interface Point {
  date: string
  /** The estimated one-rep maximum in kg, rounded. */
  value: number
}

/**
 * Returns the best value of each workout, by the exercise's logged name. Includes only exercises from at least two
 * workouts, the most frequent first. `logs` must be sorted newest first.
 */
export function strengthSeries(logs: readonly Logged[]): Map<string, Point[]> {
  const series = new Map<string, Point[]>()
  const oldestFirst = logs.toReversed().sort((a, b) => a.log_date.localeCompare(b.log_date))
  for (const { log_date: date, exercises } of oldestFirst)
    for (const { name, sets } of readExercises(exercises)) {
      const best = Math.max(0, ...sets.map(({ weight, reps }) => oneRepMax(weight, reps)))
      if (!best) continue
      const points = series.get(name)
      if (points) points.push({ date, value: Math.round(best) })
      else series.set(name, [{ date, value: Math.round(best) }])
    }
  const offered = [...series].filter(([, points]) => points.length >= 2)
  return new Map(offered.sort(([, a], [, b]) => b.length - a.length))
}
