/** Weeks of a training cycle, and the lighter weeks of a deload. Both count calendar weeks, even without workouts. */
import { currentDay, daysBetween } from '../calendar.ts'
import { recordIn, textOf } from '../json.ts'
import { setTypeOf } from './sets.ts'

export interface Cycle {
  training_cycle_start: string | null
  /** First day of the first coaching period. Renewals don't change it. */
  coached_since: string | null
  coaching_start: string | null
}

/** Returns the first day of the trainee's cycle, if known. `logs` must be sorted newest first. */
export const cycleStart = (
  { training_cycle_start, coached_since, coaching_start }: Cycle,
  logs: readonly { log_date: string }[],
): string | undefined => training_cycle_start || coached_since || coaching_start || logs.at(-1)?.log_date

/** Returns the full weeks since `start`: 0 for the first seven days, negative before the start. */
export const weekSince = (start: string, day: string): number => Math.floor(daysBetween(start, day) / 7)

/** Returns the week number to show. The first week is 1, and so is any day before the start. */
export const currentWeek = (start: string, today: string): number => Math.max(1, weekSince(start, today) + 1)

/** Weights in each week of a deload, as a share of the weights before it: one light week, then a gradual return. */
export const DELOAD_FACTORS = [0.76, 0.85, 0.9, 0.95, 1] as const

/** After so many days without a workout, the trainee has rested. */
export const RESTED_AFTER = 21
const RESTED_LONG_AFTER = 56

/** Returns the share of the last weights with which to start again after a rest, as around a deload. */
export function percentAfterRest(days: number): number {
  if (days < RESTED_AFTER) return 100
  return 100 * DELOAD_FACTORS[days < RESTED_LONG_AFTER ? 1 : 0]
}

export interface Deload {
  /** The first day. The weights follow the workouts before it. */
  start: string
  /** 0 for the light week. */
  week: number
  pct: number
  /** True in the light week, the only one with fewer sets. */
  cutSets: boolean
}

/** Returns the start day from the `deload` column of a trainee's row, or an empty text. */
export const deloadStart = (stored: unknown): string => textOf(recordIn(stored).start_date)

/** Returns the current state of a deload, or null when none is in progress. */
export function deloadState(stored: unknown, today = currentDay()): Deload | null {
  const start = deloadStart(stored)
  if (!start) return null
  const week = weekSince(start, today)
  const factor = DELOAD_FACTORS[week]
  if (!factor) return null
  return { start, week, pct: Math.round(factor * 100), cutSets: week === 0 }
}

/** Returns the sets for the light week: all warm-ups, then 40 % of the other sets, but at least one. */
export function deloadCutSets<S extends { set_type?: string | null }>(sets: readonly S[]): S[] {
  const isWarmUp = (set: S) => setTypeOf(set) === 'warm_up'
  const work = sets.filter((set) => !isWarmUp(set))
  return [...sets.filter(isWarmUp), ...work.slice(0, Math.max(1, Math.round(work.length * 0.4)))]
}
