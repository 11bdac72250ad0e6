/** What becomes of a finished workout: its log, its records, and what is told of it. */
import { todayStr } from '../calendar.ts'
import { kilosOf, type LoggedExercise, type LoggedSet, readExercises, repsOf } from './logged-set.ts'
import { calc1RM } from './one-rep-max.ts'
import type { PastWorkout } from './progression.ts'
import { setTypeOf } from './sets.ts'
import { calcVolume, type Pace, volumeOf, workoutPace } from './volume.ts'
import { isFilled, type SessionExercise, type WorkoutSession } from './workout-session.ts'

/** The row that is saved, but for whose it is. */
export interface WorkoutLog {
  log_date: string
  day_name: string
  exercises: LoggedExercise[]
  notes: string
  total_volume: number
  /** One of a trainee's workouts is known by it: saving it again changes nothing. */
  started_at: string
  version: number
}

export interface FinishedWorkout {
  log: WorkoutLog
  /** Whole minutes from its start to the first press on "finish". */
  minutes: number
  pace: Pace | null
}

export function finishedWorkout(session: WorkoutSession, now = Date.now()): FinishedWorkout {
  const { dayName, estMin, startTime, endedAt = now, version = 1 } = session
  const minutes = Math.floor((endedAt - startTime) / 60_000)
  const exercises = loggedExercises(session.exercises)
  return {
    log: {
      log_date: todayStr(new Date(endedAt)),
      day_name: dayName,
      exercises,
      // Merged logs add up the minutes after these first words.
      notes: `משך אימון: ${minutes} דקות${estMin > 0 ? ` · יעד ${estMin} דקות` : ''}`,
      total_volume: Math.round(calcVolume(exercises)),
      started_at: new Date(startTime).toISOString(),
      version,
    },
    minutes,
    pace: workoutPace(estMin, minutes),
  }
}

/** Sets that were done or filled, of exercises that have any. None at all: there is nothing to save. */
export const loggedExercises = (exercises: readonly SessionExercise[]): LoggedExercise[] =>
  exercises
    .map(({ name, sets }) => ({
      name,
      sets: sets.filter(isFilled).map((set) => ({
        weight: withPoint(set.weight),
        reps: withPoint(set.reps),
        completed: set.completed,
        set_type: setTypeOf(set),
      })),
    }))
    .filter(({ sets }) => sets.length)

/** "72,5" is 72.5 to people. What reads the log later knows the point alone. */
const withPoint = (typed: string) => typed.trim().replace(',', '.')

/** A stored workout of the trainee. */
export interface StoredWorkout extends PastWorkout {
  total_volume?: number | null
  started_at?: string | null
}

/** What came before this workout. It may be stored already, and so may later ones when it had to wait for a line. */
export const workoutsBefore = <Row extends StoredWorkout>(history: readonly Row[], log: WorkoutLog): Row[] =>
  history.filter(({ started_at }) => !started_at || Date.parse(started_at) < Date.parse(log.started_at))

/** What the last workout of this day of the plan moved, in whole kilograms as the log has it; 0 without one. */
export function previousVolume(dayName: string, history: readonly StoredWorkout[]): number {
  const last = history.find((log) => log.day_name === dayName)
  return last ? Math.round(volumeOf(last)) : 0
}

export interface PersonalRecord {
  exercise: string
  /** Estimated kilograms for one repetition, to one decimal. */
  orm: number
}

/**
 * Exercises that went better than ever, in the order of the workout. One that stands in it twice has one
 * record. The first time that an exercise is logged is one too, so never ask with a history that was not read.
 */
export function personalRecords(
  exercises: readonly LoggedExercise[],
  history: readonly PastWorkout[],
): PersonalRecord[] {
  const before = history.flatMap((log) => readExercises(log.exercises))
  return [...new Set(exercises.map(({ name }) => name))].flatMap((exercise) => {
    const orm = getBestSetForExercise(exercises, exercise)?.orm ?? 0
    return orm > (getBestSetForExercise(before, exercise)?.orm ?? 0) ? [{ exercise, orm }] : []
  })
}

/** The set with the highest estimate under exactly this name, the first of equals. */
export function getBestSetForExercise(
  exercises: readonly LoggedExercise[],
  name: string,
): { set: LoggedSet; orm: number } | undefined {
  let best: { set: LoggedSet; orm: number } | undefined
  for (const exercise of exercises) {
    if (exercise.name !== name) continue
    for (const set of exercise.sets) {
      const orm = calc1RM(set.weight, set.reps)
      if (orm > (best?.orm ?? 0)) best = { set, orm }
    }
  }
  return best
}

/** The `data` of the notice in the coach's bell. `log_id` leads the coach from there to the workout. */
export const noticeData = (
  log_id: number,
  { log, minutes, pace }: FinishedWorkout,
  records: readonly PersonalRecord[],
) => ({
  log_id,
  day_name: log.day_name,
  duration_min: minutes,
  exercises_count: log.exercises.length,
  prs: records,
  ...(pace && { est_min: pace.est, pace_ok: pace.ok, over_min: pace.over }),
})

/** The notice on his phone. */
export function pushTexts(
  name: string,
  { log, minutes, pace }: FinishedWorkout,
  [record]: readonly PersonalRecord[],
): { title: string; body: string } {
  const kept = pace && (pace.ok ? ' · בזמן ✓' : ` · איטי ב-${pace.over} דק׳`)
  return {
    title: `${name} סיים אימון`,
    body: `${log.day_name} — ${minutes} דקות${kept ?? ''}${record ? ` 🏆 שיא ב${record.exercise}!` : ''}`,
  }
}

/** What the exercise's journal says of a record. */
export function recordNote({ exercise, orm }: PersonalRecord, exercises: readonly LoggedExercise[]): string {
  const best = getBestSetForExercise(exercises, exercise)
  const lifted = best && `${kilosOf(best.set.weight)}×${repsOf(best.set.reps)} `
  const estimate = `≈${Math.round(orm)} ק"ג 1RM`
  return `🏆 שיא חדש! ${lifted ? `${lifted}(${estimate})` : estimate}`
}

/** What the trainee shares of his records, the greatest first. */
export const recordsToShare = (records: readonly PersonalRecord[]): string => {
  const lines = greatestFirst(records).map(
    ({ exercise, orm }) => `${exercise} — ${Math.round(orm)} ק״ג (1RM משוער)`,
  )
  return `💥 שיא אישי חדש! ${lines.join(' · ')} 💪 #Zorvane`
}

export const greatestFirst = (records: readonly PersonalRecord[]): PersonalRecord[] =>
  records.toSorted((a, b) => b.orm - a.orm)
