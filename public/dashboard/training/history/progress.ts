/** Compares workouts over time: the strength curve of an exercise, and a plan day whose volume keeps falling. */
import { readExercises } from '../../../../domain/training/logged-set.ts'
import { oneRepMax } from '../../../../domain/training/one-rep-max.ts'
import { volumeOf } from '../../../../domain/training/volume.ts'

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

interface Decline {
  day: string
  /** The drop in percent, from the first of the three workouts to the last. */
  drop: number
}

/** The smallest drop to report, in percent. */
const LEAST_DROP = 8

/**
 * Returns the plan day whose volume fell the most, among those where it fell from each of the last three workouts to
 * the next.
 */
export function detectDeload(
  logs: readonly { day_name: string | null; total_volume: number | null; exercises: unknown }[],
): Decline | null {
  const days = new Map<string | null, number[]>()
  for (const log of logs) days.set(log.day_name, [...(days.get(log.day_name) ?? []), volumeOf(log)])
  let worst: Decline | null = null
  for (const [day, [newest = 0, middle = 0, oldest = 0]] of days) {
    if (!newest || newest >= middle || middle >= oldest) continue
    const drop = Math.round(((oldest - newest) / oldest) * 100)
    if (drop >= LEAST_DROP && drop > (worst?.drop ?? 0)) worst = { day: day ?? '', drop }
  }
  return worst
}
