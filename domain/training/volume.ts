/** How much a workout moved, in kilograms, and whether it kept to its time. */
import { kilosOf, repsOf, type TypedExercise } from './logged-set.ts'

/** Weight times repetitions of all sets, of whatever type, ticked or not. Exact: who shows or stores it rounds. */
export function calcVolume(exercises: readonly TypedExercise[] | null | undefined): number {
  let volume = 0
  for (const { sets } of exercises ?? [])
    for (const { weight, reps } of sets ?? []) volume += Math.max(0, kilosOf(weight)) * repsOf(reps)
  return volume
}

interface Log {
  total_volume?: number | null
  exercises?: readonly TypedExercise[] | null
}

/** The volume of a stored log: as stored, else that of its sets. */
export const volumeOf = ({ total_volume, exercises }: Log): number =>
  total_volume && total_volume > 0 ? total_volume : calcVolume(exercises)

export const PACE_GRACE_MIN = 5

export interface Pace {
  /** Planned minutes. */
  est: number
  dur: number
  /** Minutes beyond the plan. */
  over: number
  /** In time, or late by no more than the grace. */
  ok: boolean
}

/** Null where the coach planned no time. */
export function workoutPace(est: number, dur: number): Pace | null {
  if (!(est > 0)) return null
  const over = Math.max(0, dur - est)
  return { est, dur, over, ok: over <= PACE_GRACE_MIN }
}

export function paceText({ est, dur, over, ok }: Pace): string {
  if (!over) return `⚡ הספק מעולה! סיימת ב-${dur} דקות מתוך ${est}.`
  if (ok) return `✅ עמדת בזמנים: ${dur} דקות מתוך ${est}.`
  return `⏱ האימון היה איטי מהמתוכנן: ${over} דקות מעל הזמן (${dur} מתוך ${est}). השתדל לעמוד בזמנים בפעם הבאה.`
}
