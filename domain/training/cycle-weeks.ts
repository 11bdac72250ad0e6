/** Weeks of a training cycle, and the lighter weeks of a deload. Both are counted by the calendar alone. */
import { daysBetween, todayStr } from '../calendar.ts'
import { numbersIn, recordIn, textOf } from '../json.ts'
import { setTypeOf } from './sets.ts'

export interface Cycle {
  training_cycle_start?: string | null
  /** Renewals don't move this one. */
  coached_since?: string | null
  coaching_start?: string | null
}

/** The day on which the trainee's cycle began, if anything tells it. The logs come newest first. */
export const cycleStart = (
  { training_cycle_start, coached_since, coaching_start }: Cycle,
  logs: readonly { log_date: string }[],
): string | undefined => training_cycle_start || coached_since || coaching_start || logs.at(-1)?.log_date

/** 0 for the first seven days; below 0 before the start. */
export const weekSince = (start: string, day = todayStr()): number => Math.floor(daysBetween(start, day) / 7)

/** The number that people read: the first week is 1, also while the start is yet to come. */
export const currentWeek = (start: string, today = todayStr()): number =>
  Math.max(1, weekSince(start, today) + 1)

/** Shares of the weights that were stored at the start of a deload: a week of rest, then the way back. */
export const DELOAD_FACTORS = [0.76, 0.85, 0.9, 0.95, 1] as const

export interface Deload {
  /** 0 is the week of rest. */
  week: number
  factor: number
  pct: number
  /** Only the week of rest has fewer sets. */
  cutSets: boolean
  /** Kilograms by the exercise's name, without outer blanks. */
  anchor: Record<string, number>
}

/** Of the `deload` in a trainee's row: the day on which it began, or empty. */
export const deloadStart = (stored: unknown): string => textOf(recordIn(stored).start_date)

/** Null when none was started, or when it is over. */
export function deloadState(stored: unknown, today = todayStr()): Deload | null {
  const start = deloadStart(stored)
  if (!start) return null
  const week = weekSince(start, today)
  const factor = DELOAD_FACTORS[week]
  if (!factor) return null
  const anchor = numbersIn(recordIn(stored).anchor)
  return { week, factor, pct: Math.round(factor * 100), cutSets: week === 0, anchor }
}

/** The sets of a week of rest: all warm-ups, then two fifths of the others, and never none of them. */
export function deloadCutSets<S extends { set_type?: string | null }>(sets: readonly S[]): S[] {
  const isWarmUp = (set: S) => setTypeOf(set) === 'warm_up'
  const work = sets.filter((set) => !isWarmUp(set))
  return [...sets.filter(isWarmUp), ...work.slice(0, Math.max(1, Math.round(work.length * 0.4)))]
}
