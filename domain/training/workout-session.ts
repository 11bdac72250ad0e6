/** A workout in progress, from its start until its log is saved. */
import { type Deload, deloadCutSets } from './cycle-weeks.ts'
import { repsOf } from './logged-set.ts'
import { dayTitle, openDays, REST_TIME, type StoredDay } from './plan.ts'
import {
  computeOverloadTip,
  lastSessionReps,
  numberAt,
  type OverloadTip,
  type PastWorkout,
  progressionSuggestions,
  shareOf,
} from './progression.ts'
import { type SetRecord, setTypeOf, WORK_SECONDS } from './sets.ts'

export interface SessionSet extends Suggestion {
  reps_min: number
  reps_max: number
  set_type: string
  /** Length of a timed set; 0 for other sets. */
  work_seconds: number
  /** The weight that the coach recommends; 0 when there is none. */
  recommended_kg: number
  /** As typed by the trainee. Suggestions are never copied into it. */
  weight: string
  reps: string
  completed: boolean
}

/** The app's suggestions for a set. 0 means no suggestion. */
interface Suggestion {
  suggested_kg: number
  suggested_high: number
  /** The weight from the last workout, or the reduced weight during a deload. */
  prev_weight: number
  prev_reps: number
  /** True when the suggestion is higher than the last workout's weight. */
  is_progression: boolean
}

export interface SessionExercise {
  name: string
  description: string
  video_url: string
  demo_ex_id: number | null
  technique: string | null
  /** Seconds between sets. */
  restTime: number
  linked_next: boolean
  overloadTip: OverloadTip | null
  /** The suggestions were calculated before the history had loaded: see `suggestAgain`. */
  lacksHistory?: boolean
  sets: SessionSet[]
}

/** The state of the workout. The device stores this record as is. Times are in ms since 1970. */
export interface WorkoutSession {
  dayName: string
  /** Planned minutes; 0 when the coach planned none. */
  estMin: number
  /** Set during a deload, when weights are lower than usual. Missing in workouts stored by older versions. */
  deload?: Pick<Deload, 'week' | 'pct'> | null
  /** Also identifies the workout, so that saving it twice creates one log. */
  startTime: number
  /** When the trainee last changed a set or an exercise. */
  changedAt?: number
  /** Time away in ms, from breaks of hours. It isn't part of the workout. */
  away?: number
  /** The end: see `endOf`. Sets the log's day and minutes, even when it is saved later. */
  endedAt?: number
  /** Counts the saves. A newer version replaces the stored log, and an older one that arrives late doesn't. */
  version?: number
  /** Whole seconds left of the current rest. */
  restRemaining: number
  restEndsAt?: number
  exercises: SessionExercise[]
}

/** The history and settings from which suggestions are calculated. */
export interface TrainedBefore {
  /** Newest first. */
  logs: readonly PastWorkout[]
  /** The goal of the trainee's cycle. */
  goal?: string | null
  deload?: Deload | null
  /** The logs or the goal haven't loaded yet. */
  isIncomplete?: boolean
}

export function startSession(
  stored: StoredDay,
  before: TrainedBefore,
  startTime = Date.now(),
): WorkoutSession {
  const dayName = dayTitle(stored)
  const [day] = openDays([stored])
  const suggest = suggestionsFor(dayName, before)
  return {
    dayName,
    estMin: repsOf(day!.est_min),
    deload: before.deload && { week: before.deload.week, pct: before.deload.pct },
    startTime,
    restRemaining: 0,
    exercises: day!.exercises.map((exercise) => ({
      name: exercise.name,
      description: exercise.description,
      video_url: exercise.video_url,
      demo_ex_id: exercise.demo_ex_id,
      technique: exercise.technique ?? null,
      restTime: exercise.rest_time || REST_TIME,
      linked_next: exercise.linked_next,
      ...suggest(
        exercise.name,
        (before.deload?.cutSets ? deloadCutSets(exercise.sets) : exercise.sets).map(emptySet),
      ),
    })),
  }
}

/**
 * Replaces an exercise with another one. Keeps typed values, set types and ranges. Calculates new suggestions, and
 * drops the coach's recommended weight, which was meant for the old exercise.
 */
export const swapExercise = (
  old: SessionExercise,
  chosen: { id: number; name: string },
  dayName: string,
  before: TrainedBefore,
): SessionExercise => ({
  ...old,
  name: chosen.name,
  video_url: '',
  demo_ex_id: chosen.id,
  ...suggestionsFor(dayName, before)(
    chosen.name,
    old.sets.map((set) => ({ ...set, recommended_kg: 0 })),
  ),
})

/**
 * Calculates the suggestions that were made before the history had loaded. Keeps everything typed or ticked, and the
 * sets as they are.
 */
export const suggestAgain = (session: WorkoutSession, before: TrainedBefore): WorkoutSession => ({
  ...session,
  exercises: session.exercises.map((exercise) =>
    exercise.lacksHistory
      ? { ...exercise, ...suggestionsFor(session.dayName, before)(exercise.name, exercise.sets) }
      : exercise,
  ),
})

/** A longer time without a change, in ms, means that the trainee has left without finishing. */
const LONGEST_PAUSE = 3 * 3_600_000

/** Records a change by the trainee. */
export function changedNow(session: WorkoutSession, now = Date.now()): WorkoutSession {
  const pause = now - (session.changedAt ?? session.startTime)
  const away = (session.away ?? 0) + (pause > LONGEST_PAUSE ? pause : 0)
  return { ...session, changedAt: now, ...(away && { away }) }
}

/** Returns the end of a workout that is finished `now`: the last change, if the trainee left it hours ago. */
export const endOf = ({ changedAt = 0 }: WorkoutSession, now = Date.now()): number =>
  changedAt && now - changedAt > LONGEST_PAUSE ? changedAt : now

/** Tells whether a set is completed or has typed values. Only such sets are logged, or worth keeping a workout for. */
export const isFilled = (set: Pick<SessionSet, 'completed' | 'weight' | 'reps'>): boolean =>
  set.completed || !!set.weight.trim() || !!set.reps.trim()

export const filledSets = (session: WorkoutSession): number =>
  session.exercises.flatMap(({ sets }) => sets).filter(isFilled).length

/** Counts the sets that are completed but have no repetitions. They add no volume. */
export const setsWithoutReps = (session: WorkoutSession): number =>
  session.exercises.flatMap(({ sets }) => sets).filter(({ completed, reps }) => completed && !reps.trim())
    .length

type BareSet = Omit<SessionSet, keyof Suggestion>

function emptySet(set: SetRecord): BareSet {
  const set_type = setTypeOf(set)
  return {
    reps_min: set.reps_min ?? 0,
    reps_max: set.reps_max ?? 0,
    set_type,
    work_seconds: repsOf(set.work_seconds) || (set_type === 'timed' ? WORK_SECONDS : 0),
    recommended_kg: set.recommended_kg ?? 0,
    weight: '',
    reps: '',
    completed: false,
  }
}

/** Returns a function that adds suggestions to an exercise's sets, and a tip to the exercise. */
function suggestionsFor(dayName: string, { logs, goal, deload, isIncomplete }: TrainedBefore) {
  const allWeights = progressionSuggestions(dayName, logs, goal)
  const allReps = lastSessionReps(dayName, logs)
  const anchors = new Map(Object.entries(deload?.anchor ?? {}))

  return (
    name: string,
    sets: readonly BareSet[],
  ): Pick<SessionExercise, 'overloadTip' | 'lacksHistory' | 'sets'> => {
    const weights = allWeights.get(name) ?? []
    const reps = allReps.get(name) ?? []
    // The reduced weight of a deload applies to all sets, warm-ups included, and gets no progression.
    const lighter = shareOf(Number(anchors.get(name.trim()) ?? 0), deload?.pct ?? 0)
    return {
      overloadTip: computeOverloadTip(sets, reps, weights),
      lacksHistory: isIncomplete,
      sets: sets.map((set, index) => {
        const prev_weight = lighter || numberAt(weights, index)
        const is_progression = !lighter && prev_weight > 0 && set.set_type === 'failure'
        return {
          ...set,
          prev_weight,
          prev_reps: numberAt(reps, index),
          is_progression,
          suggested_kg: is_progression ? shareOf(prev_weight, 101) : set.recommended_kg,
          suggested_high: is_progression ? shareOf(prev_weight, 102) : 0,
        }
      }),
    }
  }
}
