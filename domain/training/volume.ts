/** A workout's volume in kg, and its pace compared with the planned time. */
import { counted } from '../numbers.ts'
import { kilosOf, type LoggedExercise, readExercises, repsOf } from './logged-set.ts'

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

/**
 * Returns the volume of each workout, in whole kg, counting only the exercises that all of them have with the same
 * planned sets. So one that was left out or swapped doesn't look like a decline. Returns null if a workout has more other
 * exercises than shared ones, as after a change of the plan.
 */
export function comparableVolumes(
  workouts: readonly { total_volume?: number | null; exercises?: unknown }[],
): number[] | null {
  const done = workouts.map(({ exercises }) => readExercises(exercises))
  const works = done.map((exercises) => [...new Set(exercises.map(workOf))])
  const shared = works.reduce((common, work) => common.filter((one) => work.includes(one)))
  if (works.some((work) => work.length > 2 * shared.length)) return null
  return workouts.map((workout, index) => {
    const counted = done[index]!.filter((exercise) => shared.includes(workOf(exercise)))
    // A log's own volume counts as long as all of its exercises do.
    return Math.round(counted.length < done[index]!.length ? totalVolume(counted) : volumeOf(workout))
  })
}

const workOf = ({ name, planned }: LoggedExercise): string => `${name} ${planned}`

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
