/** Turns a finished workout into its log, its personal records, and the messages about it. */
import { currentDay } from '../calendar.ts'
import { counted } from '../numbers.ts'
import { kilosOf, type LoggedExercise, type LoggedSet, readExercises, repsOf } from './logged-set.ts'
import { oneRepMax } from './one-rep-max.ts'
import { sameDay } from './same-day.ts'
import { numberInKind, setKindOf, setTypeOf } from './sets.ts'
import { setsInShort } from './sets-notation.ts'
import type { PastWorkout } from './trained-before.ts'
import { comparableVolumes, type Pace, totalVolume, volumeOf, workoutPace } from './volume.ts'
import { isFilled, type SessionSet, trainedFor, type WorkoutSession } from './workout-session.ts'

/** The row to save, without the trainee's address. */
export interface WorkoutLog {
  log_date: string
  day_name: string
  exercises: LoggedExercise[]
  /** Whole minutes from the start to the end, without breaks of hours. */
  minutes: number
  notes: string
  total_volume: number
  /** Identifies the workout among the trainee's own, so that saving it twice creates one row. */
  started_at: string
  version: number
}

export interface FinishedWorkout {
  log: WorkoutLog
  pace: Pace | null
}

export function finishedWorkout(session: WorkoutSession, now = Date.now()): FinishedWorkout {
  const { dayName, estMin, startTime, endedAt = now, version = 1 } = session
  const minutes = Math.floor(trainedFor(session, now) / 60_000)
  const exercises = loggedExercises(session)
  return {
    log: {
      log_date: currentDay(new Date(endedAt)),
      day_name: dayName,
      exercises,
      minutes,
      // Begins with the minutes. Merging logs replaces exactly these words by the sum: change both together.
      notes: `משך אימון: ${minutes} דקות${estMin > 0 ? ` · יעד ${estMin} דקות` : ''}`,
      total_volume: Math.round(totalVolume(exercises)),
      started_at: new Date(startTime).toISOString(),
      version,
    },
    pace: workoutPace(estMin, minutes),
  }
}

/**
 * Returns the exercises with their completed or filled sets. Sets that were done before the exercise was replaced are
 * logged under the old name. An empty list means that there is nothing to save.
 */
export const loggedExercises = ({ exercises, deload }: WorkoutSession): LoggedExercise[] =>
  exercises.flatMap((exercise) => {
    const filled = exercise.sets
      .map((set, index) => ({ ...set, number: numberInKind(exercise.sets, index) }))
      .filter(isFilled)
    const nameOf = ({ done_as }: SessionSet) => done_as ?? exercise.name
    return [...new Set(filled.map(nameOf))].map((name) => ({
      name,
      // Of an exercise that was replaced halfway, only the sets until then.
      planned: setsInShort(exercise.sets.filter((set) => nameOf(set) === name)),
      sets: filled
        .filter((set) => nameOf(set) === name)
        .map((set) => ({
          weight: withPoint(set.weight),
          reps: withPoint(set.reps),
          completed: set.completed,
          set_type: setTypeOf(set),
          number: set.number,
          ...(deload && { deload_pct: deload.pct }),
          reps_min: set.reps_min,
          reps_max: set.reps_max,
          recommended_kg: set.recommended_kg,
        })),
    }))
  })

/** Replaces a decimal comma, as in "72,5". Everything that reads the log expects a point. */
const withPoint = (typed: string) => typed.trim().replace(',', '.')

/** A stored workout of the trainee. */
export interface StoredWorkout extends PastWorkout {
  total_volume?: number | null
  started_at?: string | null
}

/**
 * Returns the workouts that started before this one. The history may already contain this workout, and also later ones
 * if this one was saved late because the device was offline.
 */
export const workoutsBefore = <Row extends StoredWorkout>(history: readonly Row[], log: WorkoutLog): Row[] =>
  history.filter(({ started_at }) => !started_at || Date.parse(started_at) < Date.parse(log.started_at))

/**
 * Returns the volumes to compare, in whole kg: of the last similar workout on the same plan day, and of this one. The
 * first is 0 if this is the day's first workout. Returns null if all earlier ones had other exercises. Skips workouts
 * whose sets were only ticked: they have no volume. The lighter weeks of a deload are planned, so a workout in them is
 * never compared with one before them. `dayNames`: see `sameDay`.
 */
export function volumesToCompare(
  log: Pick<WorkoutLog, 'day_name' | 'exercises' | 'total_volume'>,
  history: readonly StoredWorkout[],
  dayNames?: readonly string[],
): readonly [previous: number, now: number] | null {
  const day = { dayName: log.day_name, exercises: readExercises(log.exercises) }
  const ofDay = history.filter(sameDay(day, dayNames))
  for (const earlier of ofDay) {
    if (isLight(log) && !isLight(earlier)) return null
    const [previous, now] = comparableVolumes([earlier, log]) ?? []
    if (previous) return [previous, now!]
  }
  return ofDay.some((earlier) => Math.round(volumeOf(earlier)) > 0) ? null : [0, log.total_volume]
}

/** Tells whether a deload lowered the weights of a workout. */
const isLight = ({ exercises }: Pick<PastWorkout, 'exercises'>): boolean =>
  readExercises(exercises).some(({ sets }) => sets.some(({ deload_pct = 100 }) => deload_pct < 100))

/** A number that is more than twice as high as any before: a typing mistake, as 925 kg for 92.5 or 120 repetitions for 12. */
export interface Doubt {
  exercise: string
  of: 'kilos' | 'reps'
  typed: number
  /** The highest of the other numbers. */
  highest: number
}

/** Returns the doubtful weights and repetitions, at most one of each for an exercise. */
export function doubtfulNumbers(
  exercises: readonly LoggedExercise[],
  history: readonly PastWorkout[],
): Doubt[] {
  const before = history.flatMap((log) => readExercises(log.exercises))
  return exercises.flatMap(({ name: exercise, sets }) => {
    const same = before.filter(({ name }) => name === exercise).flatMap((other) => other.sets)
    return [doubtfulWeight(sets, same), doubtfulReps(sets, same)].flatMap((doubt) =>
      doubt ? [{ exercise, ...doubt }] : [],
    )
  })
}

type DoubtfulNumber = Omit<Doubt, 'exercise'> | null

/** In the first workout with an exercise, the weight is compared with the other working sets. */
function doubtfulWeight(sets: readonly LoggedSet[], before: readonly LoggedSet[]): DoubtfulNumber {
  const [typed = 0] = heaviestFirst(sets)
  const [, second] = heaviestFirst(sets.filter((set) => setKindOf(set) === 'working'))
  const highest = heaviestFirst(before)[0] || second
  return highest && typed > 2 * highest ? { of: 'kilos', typed, highest } : null
}

/** Repetitions are compared with earlier and planned ones. In a timed set, the trainee may have typed seconds. */
function doubtfulReps(sets: readonly LoggedSet[], before: readonly LoggedSet[]): DoubtfulNumber {
  const counted = (of: readonly LoggedSet[]) => of.filter((set) => setTypeOf(set) !== 'timed')
  const planned = counted(sets).flatMap(({ reps_min = 0, reps_max = 0 }) => [reps_min, reps_max])
  const typed = Math.max(0, ...counted(sets).map(({ reps }) => repsOf(reps)))
  const highest = Math.max(0, ...planned, ...counted(before).map(({ reps }) => repsOf(reps)))
  return highest && typed > 2 * highest ? { of: 'reps', typed, highest } : null
}

const heaviestFirst = (sets: readonly LoggedSet[]): number[] =>
  sets.map(({ weight }) => kilosOf(weight)).sort((a, b) => b - a)

export interface PersonalRecord {
  exercise: string
  /** Estimated one-repetition maximum in kg, to one decimal. */
  orm: number
}

/**
 * Returns the personal records of a workout, in its order and at most one for each exercise name. The first log of an
 * exercise counts as a record. So never call this when the history failed to load.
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

/**
 * Returns the set with the highest estimate for exactly this exercise name; on a tie, the heaviest. The database chooses
 * the `best_sets` in the same way: change both together.
 */
export function getBestSetForExercise(
  exercises: readonly LoggedExercise[],
  name: string,
): { set: LoggedSet; orm: number } | undefined {
  let best: { set: LoggedSet; orm: number } | undefined
  for (const exercise of exercises) {
    if (exercise.name !== name) continue
    for (const set of exercise.sets) {
      const orm = oneRepMax(set.weight, set.reps)
      const isHeavier = orm === best?.orm && kilosOf(set.weight) > kilosOf(best.set.weight)
      if (orm > (best?.orm ?? 0) || isHeavier) best = { set, orm }
    }
  }
  return best
}

/** Returns the `data` of the coach's notification. The database adds the log's id. */
export const noticeData = ({ log, pace }: FinishedWorkout, records: readonly PersonalRecord[]) => ({
  day_name: log.day_name,
  duration_min: log.minutes,
  exercises_count: log.exercises.length,
  prs: records,
  ...(pace && { est_min: pace.planned, pace_ok: pace.ok, over_min: pace.over }),
})

/** Returns the texts of the push notification to the coach. */
export function pushTexts(
  name: string,
  { log, pace }: FinishedWorkout,
  [record]: readonly PersonalRecord[],
): { title: string; body: string } {
  const kept = pace && (pace.ok ? ' · בזמן ✓' : ` · איטי ב-${pace.over} דק׳`)
  return {
    title: `${name} סיים אימון`,
    body: `${log.day_name} — ${counted(log.minutes, 'דקה אחת', 'דקות')}${kept ?? ''}${record ? ` 🏆 שיא ב${record.exercise}!` : ''}`,
  }
}

/** Returns the text about a record for the exercise's journal. */
export function recordNote({ exercise, orm }: PersonalRecord, exercises: readonly LoggedExercise[]): string {
  const best = getBestSetForExercise(exercises, exercise)
  const lifted = best && `${kilosOf(best.set.weight)}×${repsOf(best.set.reps)} `
  const estimate = `≈${Math.round(orm)} ק"ג 1RM`
  return `🏆 שיא חדש! ${lifted ? `${lifted}(${estimate})` : estimate}`
}

/** Returns the text with which trainees share their records, highest first. */
export const recordsToShare = (records: readonly PersonalRecord[]): string => {
  const lines = strongestFirst(records).map(
    ({ exercise, orm }) => `${exercise} — ${Math.round(orm)} ק״ג (1RM משוער)`,
  )
  return `💥 שיא אישי חדש! ${lines.join(' · ')} 💪 #Zorvane`
}

export const strongestFirst = (records: readonly PersonalRecord[]): PersonalRecord[] =>
  records.toSorted((a, b) => b.orm - a.orm)
