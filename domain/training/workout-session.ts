/** A workout in progress, from the press that starts it until its log is saved. */
import { type Deload, deloadCutSets } from './cycle-weeks.ts'
import { repsOf } from './logged-set.ts'
import { dayTitle, openDays, REST_TIME, type StoredDay } from './plan.ts'
import {
  calcProgressionSuggestions,
  computeOverloadTip,
  lastSessionReps,
  numberAt,
  type OverloadTip,
  type PastWorkout,
  shareOf,
} from './progression.ts'
import { type SetRecord, setTypeOf, WORK_SECONDS } from './sets.ts'

export interface SessionSet extends Suggestion {
  reps_min: number
  reps_max: number
  set_type: string
  /** 0: the set is not done against the clock. */
  work_seconds: number
  /** The coach's weight; 0 without one. */
  recommended_kg: number
  /** As typed. What is only suggested never gets here. */
  weight: string
  reps: string
  completed: boolean
}

/** What the app suggests for a set. 0 is nothing. */
interface Suggestion {
  suggested_kg: number
  suggested_high: number
  /** The weight that the trainee knows it by: last time's, or a deload's. */
  prev_weight: number
  prev_reps: number
  /** It suggests more than last time. */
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
  sets: SessionSet[]
}

/** Times are milliseconds since 1970. The whole record is stored on the device as it is. */
export interface WorkoutSession {
  dayName: string
  /** Planned minutes; 0: none are planned. */
  estMin: number
  /** Why it is lighter than usual, when it is. Workouts that were kept by older versions don't tell. */
  deload?: Pick<Deload, 'week' | 'pct'> | null
  /** Names the workout: one that is saved twice is still one. */
  startTime: number
  /** The first press on "finish". Day and minutes of the log are those of that press, however late it is saved. */
  endedAt?: number
  /** How often it was sent: one that is saved again replaces the log, and no late one replaces that. */
  version?: number
  /** Whole seconds of the rest that runs. */
  restRemaining: number
  restEndsAt?: number
  exercises: SessionExercise[]
}

/** What suggestions are worked out from. */
export interface TrainedBefore {
  /** Newest first. */
  logs: readonly PastWorkout[]
  /** Of the trainee's cycle. */
  goal?: string | null
  deload?: Deload | null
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
 * Another exercise in the place of one. What was typed stays, with types and ranges; what is suggested is
 * worked out for the new name, and the weight that the coach meant for the old one goes.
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

/** Done, or with something typed: such sets are logged, and are what a stored workout is kept for. */
export const isFilled = (set: Pick<SessionSet, 'completed' | 'weight' | 'reps'>): boolean =>
  set.completed || !!set.weight.trim() || !!set.reps.trim()

export const filledSets = (session: WorkoutSession): number =>
  session.exercises.flatMap(({ sets }) => sets).filter(isFilled).length

/** Ticked off, but nobody wrote how often the weight was lifted: such a set has no volume. */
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

/** Gives the sets of an exercise what its history suggests, and the exercise its tip. */
function suggestionsFor(dayName: string, { logs, goal, deload }: TrainedBefore) {
  const allWeights = calcProgressionSuggestions(dayName, logs, goal)
  const allReps = lastSessionReps(dayName, logs)
  const anchors = new Map(Object.entries(deload?.anchor ?? {}))

  return (name: string, sets: readonly BareSet[]): Pick<SessionExercise, 'overloadTip' | 'sets'> => {
    const weights = allWeights.get(name) ?? []
    const reps = allReps.get(name) ?? []
    // The lighter weight of a deload holds for all sets, warm-ups too, and nothing is added to it.
    const lighter = shareOf(Number(anchors.get(name.trim()) ?? 0), deload?.pct ?? 0)
    return {
      overloadTip: computeOverloadTip(sets, reps, weights),
      sets: sets.map((set, place) => {
        const prev_weight = lighter || numberAt(weights, place)
        const is_progression = !lighter && prev_weight > 0 && set.set_type === 'failure'
        return {
          ...set,
          prev_weight,
          prev_reps: numberAt(reps, place),
          is_progression,
          suggested_kg: is_progression ? shareOf(prev_weight, 101) : set.recommended_kg,
          suggested_high: is_progression ? shareOf(prev_weight, 102) : 0,
        }
      }),
    }
  }
}
