/** Finds a plan day whose volume keeps falling, which may call for lighter weeks. */
import { currentDay, daysBetween } from '../calendar.ts'
import { recordsIn } from '../json.ts'
import { RESTED_AFTER } from './cycle-weeks.ts'
import { comparableVolumes, volumeOf } from './volume.ts'

interface Workout {
  day: string
  date: string
  total_volume: number
  exercises: unknown[]
}

interface Decline {
  day: string
  /** The date of the day's last workout. */
  date: string
  /** The drop in percent, from the first of the three workouts to the last. */
  drop: number
}

/** The smallest drop to report, in percent. */
const LEAST_DROP = 8

export const isRested = (lastWorkout: string | undefined, today: string): boolean =>
  !lastWorkout || daysBetween(lastWorkout, today) >= RESTED_AFTER

/**
 * Returns the plan day whose volume fell the most, among those where it fell from each of the last three workouts to
 * the next, in the exercises that all three have. Workouts with mostly other exercises don't count, as those before a new
 * plan, nor do those before a rest, because the trainee starts again with less. `logs` must be sorted newest first.
 */
export function detectDeload(
  logs: readonly {
    log_date: string
    day_name: string | null
    total_volume: number | null
    exercises: unknown
  }[],
  today = currentDay(),
): Decline | null {
  // One workout may have been sent in parts.
  const workouts = new Map<string, Workout>()
  for (const log of logs) {
    const [day, date] = [log.day_name ?? '', log.log_date]
    const { total_volume, exercises } = workouts.get(`${date} ${day}`) ?? { total_volume: 0, exercises: [] }
    workouts.set(`${date} ${day}`, {
      day,
      date,
      total_volume: total_volume + volumeOf(log),
      exercises: [...exercises, ...recordsIn(log.exercises)],
    })
  }
  let worst: Decline | null = null
  for (const day of new Set([...workouts.values()].map((workout) => workout.day))) {
    const compared: Workout[] = []
    for (const workout of workouts.values())
      if (workout.day === day && compared.length < 3 && comparableVolumes([...compared, workout]))
        compared.push(workout)
    const [last, middle, oldest] = compared
    const [volume, before, first] = comparableVolumes(compared)!
    if (!volume || !middle || !oldest || volume >= before! || before! >= first!) continue
    const { date } = last!
    if (isRested(date, today) || isRested(middle.date, date) || isRested(oldest.date, middle.date)) continue
    const drop = Math.round(((first! - volume) / first!) * 100)
    if (drop >= LEAST_DROP && drop > (worst?.drop ?? 0)) worst = { day, date, drop }
  }
  return worst
}
