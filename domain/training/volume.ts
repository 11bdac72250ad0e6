/** How much a workout moved, in kilograms, and whether it kept to its time. */
import { kilosOf, readExercises, repsOf } from './logged-set.ts'

/**
 * Weight times repetitions of all sets of a log's exercises, of whatever type, ticked or not. Exact: who shows
 * or stores it rounds.
 */
export function calcVolume(exercises: unknown): number {
  let volume = 0
  for (const { sets } of readExercises(exercises))
    for (const { weight, reps } of sets) volume += Math.max(0, kilosOf(weight)) * repsOf(reps)
  return volume
}

/** The volume of a stored log: as stored, else that of its sets. */
export const volumeOf = (log: { total_volume?: number | null; exercises?: unknown }): number =>
  log.total_volume && log.total_volume > 0 ? log.total_volume : calcVolume(log.exercises)

const PACE_GRACE_MIN = 5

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
  return `⏱ האימון היה איטי מהמתוכנן: ${over === 1 ? 'דקה אחת' : `${over} דקות`} מעל הזמן (${dur} מתוך ${est}). השתדל לעמוד בזמנים בפעם הבאה.`
}
