/** What the app knows about earlier workouts, and in which exercises they hurt. */
import { currentDay } from '../calendar.ts'
import type { Deload } from './cycle-weeks.ts'
import { isSameSpelling } from './exercise-spelling.ts'
import { readExercises } from './logged-set.ts'

/** A stored workout. Lists of past workouts are sorted newest first. */
export interface PastWorkout {
  day_name: string | null
  exercises: unknown
}

export type PastLog = PastWorkout & { log_date: string; started_at?: string | null }

/** `exercise_key`: the name that the exercise had when the note was written. */
interface PainNote {
  exercise_key: string
  created_at: string
}

/** The history and settings from which suggestions are calculated. */
export interface TrainedBefore {
  /** The newest workouts. */
  logs: readonly PastLog[]
  /** The trainee's notes on pain in an exercise. Null until they have loaded. */
  pains?: readonly PainNote[] | null
  /** The newest workouts with the exercises that have such a note, however long ago. Null until they have loaded. */
  painfulLogs?: readonly PastLog[] | null
  /** The names of the plan's days, once it has loaded. */
  dayNames?: readonly string[]
  /** The goal of the trainee's cycle. */
  goal?: string | null
  deload?: Deload | null
  /** Some of this hasn't loaded yet. */
  isIncomplete?: boolean
}

/**
 * Returns the workouts that may have an exercise: the newest, and older ones if it has ever hurt. Null if those older ones
 * are needed, but haven't loaded.
 */
export function logsWith(name: string, before: TrainedBefore): readonly PastLog[] | null {
  const { logs, painfulLogs = [] } = before
  const pain = lastPain(name, before)
  if (!pain) return logs
  if (painfulLogs) return [...logs, ...painfulLogs]
  // If it has hurt since the last workout with it, that one is enough: no more than its weight is suggested.
  const last = logs.find((log) => hasExercise(log, name))
  return last && !isSince(last, pain) ? logs : null
}

/** Tells whether the trainee has noted pain in an exercise, and hasn't trained it since without a new note. */
export function isPainful(name: string, before: TrainedBefore): boolean {
  const pain = lastPain(name, before)
  return pain > 0 && !logsWith(name, before)?.some((log) => isSince(log, pain) && hasExercise(log, name))
}

const hasExercise = ({ exercises }: PastLog, name: string): boolean =>
  readExercises(exercises).some((other) => isSameSpelling(other.name, name))

/**
 * Returns when the trainee last noted pain in an exercise, in ms since 1970. 0 if never. Infinity until the notes have
 * loaded, because any exercise may hurt.
 */
export function lastPain(name: string, { pains = [] }: TrainedBefore): number {
  if (!pains) return Infinity
  const noted = pains.filter(({ exercise_key }) => isSameSpelling(exercise_key, name))
  return Math.max(0, ...noted.map(({ created_at }) => Date.parse(created_at)))
}

/** Tells whether a workout began after this moment, in ms since 1970. */
export function isSince({ log_date, started_at }: PastLog, moment: number): boolean {
  if (moment === Infinity) return false
  return started_at ? Date.parse(started_at) > moment : log_date > currentDay(new Date(moment))
}

/** Pain that comes later doesn't tell which weights hurt. In ms: until the next morning after an evening workout. */
const SOON = 20 * 3_600_000

/**
 * Tells whether an exercise hurt before anything of it was logged, so that the trainee left it out. `last`: the last workout
 * with it before the pain. `startTime`: the start of the present workout, in which it may still be done. `logs`: all workouts,
 * the newest first.
 */
export function wasLeftOut(
  last: PastLog | undefined,
  pain: number,
  startTime: number,
  logs: readonly PastLog[],
): boolean {
  if (!pain || pain >= startTime) return false
  if (!last?.started_at) return last?.log_date !== currentDay(new Date(pain))
  // An exercise that hurts the morning after it was trained was left out if that morning has a workout of its own.
  const newest = logs.find((log) => !isSince(log, pain))
  return (!!newest && newest.log_date !== last.log_date) || pain - Date.parse(last.started_at) > SOON
}
