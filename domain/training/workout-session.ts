/** A workout in progress, from its start until its log is saved. */
import { type Deload, deloadCutSets } from './cycle-weeks.ts'
import { inHalves } from './earlier-sets.ts'
import { kilosOf, repsOf } from './logged-set.ts'
import { computeOverloadTip, type OverloadTip } from './overload-tip.ts'
import { dayTitle, openDays, REST_TIME, type StoredDay } from './plan.ts'
import { NO_SUGGESTION, type Suggestion, suggestionsFor } from './progression.ts'
import { type SetRecord, setKindOf, setTypeOf, WORK_SECONDS } from './sets.ts'
import { isPainful, lastPain, type TrainedBefore } from './trained-before.ts'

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
  /** The name of the exercise when the set was done, if another one has replaced it since. */
  done_as?: string
}

export interface SessionExercise {
  name: string
  description: string
  video_url: string
  demo_ex_id: number | null
  cues: string | null
  technique: string | null
  /** Seconds between sets. */
  restTime: number
  linked_next: boolean
  overloadTip: OverloadTip | null
  /** The suggestions are missing, or were calculated before the history had loaded: see `suggestAgain`. */
  lacksHistory?: boolean
  sets: SessionSet[]
}

/** The state of the workout. The device stores this record as is. Times are in ms since 1970. */
export interface WorkoutSession {
  dayName: string
  /** Planned minutes; 0 when the coach planned none. */
  estMin: number
  /** Set during a deload, when weights are lower than usual. */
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

export function startSession(
  stored: StoredDay,
  before: TrainedBefore,
  startTime = Date.now(),
): WorkoutSession {
  const [day] = openDays([stored])
  const { deload } = before
  const session = {
    dayName: dayTitle(stored),
    estMin: repsOf(day!.est_min),
    deload: deload && { week: deload.week, pct: deload.pct },
    startTime,
    restRemaining: 0,
    exercises: day!.exercises.map((exercise) => ({
      name: exercise.name,
      description: exercise.description,
      video_url: exercise.video_url,
      demo_ex_id: exercise.demo_ex_id,
      cues: exercise.cues,
      technique: exercise.technique ?? null,
      restTime: exercise.rest_time || REST_TIME,
      linked_next: exercise.linked_next,
      lacksHistory: true,
      overloadTip: null,
      sets: (deload?.cutSets ? deloadCutSets(exercise.sets) : exercise.sets).map(emptySet),
    })),
  }
  return suggestAgain(session, before)
}

/**
 * Replaces an exercise with another one. Sets that are done stay sets of the old one. The others keep their type and
 * range, but not the weights, neither the coach's nor one that is already typed: they were meant for the old exercise.
 */
export function swapExercise(
  session: WorkoutSession,
  index: number,
  chosen: { id: number; name: string },
  before: TrainedBefore,
): WorkoutSession {
  const swapped = (old: SessionExercise): SessionExercise => ({
    ...old,
    name: chosen.name,
    video_url: '',
    demo_ex_id: chosen.id,
    cues: null,
    lacksHistory: true,
    sets: old.sets.map((set) => ({
      ...set,
      ...(set.completed || set.reps.trim()
        ? { done_as: set.done_as ?? old.name }
        : { weight: '', recommended_kg: 0 }),
    })),
  })
  const exercises = session.exercises.map((exercise, i) => (i === index ? swapped(exercise) : exercise))
  return suggestAgain({ ...session, exercises }, before)
}

/** Changes a set. Once it is empty, it belongs to the exercise that has replaced the old one. */
export function changedSet(
  session: WorkoutSession,
  index: number,
  number: number,
  change: Partial<SessionSet>,
): WorkoutSession {
  const changed = (old: SessionSet): SessionSet => {
    const { done_as, ...set } = { ...old, ...change }
    return done_as ? { ...set, ...(isFilled(set) ? { done_as } : { recommended_kg: 0 }) } : set
  }
  const exercises = session.exercises.with(index, {
    ...session.exercises[index]!,
    sets: session.exercises[index]!.sets.map((set, i) => (i === number ? changed(set) : set)),
  })
  return { ...session, exercises }
}

/** Calculates missing suggestions. Keeps everything typed or ticked, and the sets as they are. */
export function suggestAgain(session: WorkoutSession, before: TrainedBefore): WorkoutSession {
  const suggest = suggestionsFor(session, before, session.startTime)
  const exercises = session.exercises.map((exercise, _, all) => {
    if (!exercise.lacksHistory) return exercise
    const same = all.filter(({ name }) => name === exercise.name)
    const planned = same.map(({ sets }) => sets)
    const hurts = isPainful(exercise.name, before)
    const pain = lastPain(exercise.name, before)
    const isNew = pain >= session.startTime && pain < Infinity
    const suggested = suggest(exercise.name, planned, same.indexOf(exercise))
    const eased = hurts ? followingTyped(suggested) : suggested
    const sets = isNew ? followingDone(eased, planned.flat(), exercise.name) : eased
    const overloadTip = before.deload || hurts ? null : computeOverloadTip(sets)
    return { ...exercise, sets, overloadTip, lacksHistory: before.isIncomplete }
  })
  return { ...session, exercises }
}

/**
 * After pain in this workout, no set suggests more than what the trainee has lifted in it, or than the warm-up if they
 * haven't begun. `named`: also the sets of other exercises with this name.
 */
function followingDone(sets: SessionSet[], named: readonly SessionSet[], name: string): SessionSet[] {
  const isOther = ({ done_as = name }: SessionSet) => done_as !== name
  const done = named.filter((set) => isFilled(set) && !isOther(set))
  const known = done.length ? done : sets.filter((set) => setKindOf(set) === 'warm_up')
  if (!known.length) return sets
  const most = Math.max(...known.map((set) => (!isOther(set) && kilosOf(set.weight)) || set.suggested_kg))
  return sets.map((set) => ({
    ...set,
    suggested_kg: Math.min(set.suggested_kg, kilosOf(set.weight) ? Infinity : most),
  }))
}

/** If the trainee took less than suggested, the next sets suggest less in proportion. */
function followingTyped(sets: readonly SessionSet[]): SessionSet[] {
  const shares: Record<string, number> = {}
  return sets.map((set) => {
    const kind = setKindOf(set)
    const share = shares[kind] ?? 1
    const typed = set.done_as ? 0 : kilosOf(set.weight)
    if (typed && set.suggested_kg) shares[kind] = Math.min(1, typed / set.suggested_kg)
    return share < 1 ? { ...set, suggested_kg: inHalves(set.suggested_kg * share) } : set
  })
}

/** Renews an exercise's suggestions after the trainee has typed a weight, if the exercise hurts. */
export function easedAfterTyping(
  session: WorkoutSession,
  index: number,
  before: TrainedBefore,
): WorkoutSession {
  const exercise = session.exercises[index]!
  if (!isPainful(exercise.name, before)) return session
  const exercises = session.exercises.with(index, { ...exercise, lacksHistory: true })
  return suggestAgain({ ...session, exercises }, before)
}

/** A longer time without a change, in ms, means that the trainee has left without finishing. */
const LONGEST_PAUSE = 3 * 3_600_000

/** Records a change by the trainee. */
export function changedNow(session: WorkoutSession, now = Date.now()): WorkoutSession {
  const pause = now - (session.changedAt ?? session.startTime)
  const away = (session.away ?? 0) + (pause > LONGEST_PAUSE ? pause : 0)
  return { ...session, changedAt: now, ...(away && { away }) }
}

/** Returns the end of a workout that is finished `now`: the last change, if the trainee left it hours ago. */
export const endOf = ({ startTime, changedAt = startTime }: WorkoutSession, now = Date.now()): number =>
  now - changedAt > LONGEST_PAUSE ? changedAt : now

/** Returns how long the trainee has trained, in ms, without breaks of hours. */
export const trainedFor = (session: WorkoutSession, now = Date.now()): number =>
  // Negative if the device's clock was set back during the workout.
  Math.max(0, (session.endedAt ?? endOf(session, now)) - session.startTime - (session.away ?? 0))

/** Tells whether a set is completed or has typed values. Only such sets are logged, or worth keeping a workout for. */
export const isFilled = (set: Pick<SessionSet, 'completed' | 'weight' | 'reps'>): boolean =>
  set.completed || !!set.weight.trim() || !!set.reps.trim()

export const filledSets = (session: WorkoutSession): number =>
  session.exercises.flatMap(({ sets }) => sets).filter(isFilled).length

/** Counts the sets that are completed but have no repetitions. They add no volume. */
export const setsWithoutReps = (session: WorkoutSession): number =>
  session.exercises.flatMap(({ sets }) => sets).filter(({ completed, reps }) => completed && !reps.trim())
    .length

function emptySet(set: SetRecord): SessionSet {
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
    ...NO_SUGGESTION,
  }
}
