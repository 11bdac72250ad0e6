/** A workout's volume in kg, and its pace compared with the planned time. */
import { counted } from '../numbers.ts'
import { kilosOf, readExercises, repsOf } from './logged-set.ts'

/**
 * Sums weight times repetitions over all sets of a log, whatever their type and even if not completed. The result is
 * not rounded: round it when you show or store it.
 */
export function totalVolume(exercises: unknown): number {
  let volume = 0
  for (const { sets } of readExercises(exercises))
    for (const { weight, reps } of sets) volume += Math.max(0, kilosOf(weight)) * repsOf(reps)
  return volume
}

/** Returns the stored volume of a log, or calculates it when none is stored. */
export const volumeOf = (log: { total_volume?: number | null; exercises?: unknown }): number =>
  log.total_volume && log.total_volume > 0 ? log.total_volume : totalVolume(log.exercises)

/** Tells whether two workouts had the same exercises with the same planned sets. Otherwise their volumes differ anyway. */
export const isSameWork = (a: unknown, b: unknown): boolean => workOf(a) === workOf(b)

const workOf = (exercises: unknown): string =>
  JSON.stringify(
    [...new Set(readExercises(exercises).map(({ name, planned }) => `${name} ${planned}`))].sort(),
  )

const PACE_GRACE_MIN = 5

export interface Pace {
  /** Planned minutes. */
  planned: number
  minutes: number
  /** Minutes over the planned time. */
  over: number
  /** True when the workout took at most `PACE_GRACE_MIN` minutes longer than planned. */
  ok: boolean
}

/** Compares the duration with the planned minutes. Returns null when the coach planned no time. */
export function workoutPace(planned: number, minutes: number): Pace | null {
  if (!(planned > 0)) return null
  const over = Math.max(0, minutes - planned)
  return { planned, minutes, over, ok: over <= PACE_GRACE_MIN }
}

export function paceText({ planned, minutes, over, ok }: Pace): string {
  if (!over)
    return `⚡ הספק מעולה! סיימת ${minutes === 1 ? 'בדקה אחת' : `ב-${minutes} דקות`} מתוך ${planned}.`
  if (ok) return `✅ עמדת בזמנים: ${counted(minutes, 'דקה אחת', 'דקות')} מתוך ${planned}.`
  return `⏱ האימון היה איטי מהמתוכנן: ${counted(over, 'דקה אחת', 'דקות')} מעל הזמן (${minutes} מתוך ${planned}). השתדל לעמוד בזמנים בפעם הבאה.`
}
