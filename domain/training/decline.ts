/** Finds a plan day whose volume keeps falling, which may call for lighter weeks. */
import { currentDay, daysBetween } from '../calendar.ts'
import { volumeOf } from './volume.ts'

interface Decline {
  day: string
  /** The date of the day's last workout. */
  date: string
  /** The drop in percent, from the first of the three workouts to the last. */
  drop: number
}

/** The smallest drop to report, in percent. */
const LEAST_DROP = 8

/** After so many days without a workout, the trainee has rested already. */
const RESTED_AFTER = 21

export const isRested = (lastWorkout: string | undefined, today: string): boolean =>
  !lastWorkout || daysBetween(lastWorkout, today) >= RESTED_AFTER

/**
 * Returns the plan day whose volume fell the most, among those where it fell from each of the last three workouts to
 * the next. `logs` must be sorted newest first.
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
  const days = new Map<string | null, Map<string, number>>()
  for (const log of logs) {
    const dates = days.get(log.day_name) ?? new Map<string, number>()
    days.set(log.day_name, dates.set(log.log_date, (dates.get(log.log_date) ?? 0) + volumeOf(log)))
  }
  let worst: Decline | null = null
  for (const [day, dates] of days) {
    const [date = ''] = dates.keys()
    const [newest = 0, middle = 0, oldest = 0] = dates.values()
    if (!newest || newest >= middle || middle >= oldest || isRested(date, today)) continue
    const drop = Math.round(((oldest - newest) / oldest) * 100)
    if (drop >= LEAST_DROP && drop > (worst?.drop ?? 0)) worst = { day: day ?? '', date, drop }
  }
  return worst
}
