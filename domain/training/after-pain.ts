/** Keeps weights that hurt from coming back after the trainee has gone down. */
import { earlierSets, type Lifted, type PlannedSet, repsGoal, shareOf } from './earlier-sets.ts'
import { sameEffort } from './one-rep-max.ts'
import { setKindOf } from './sets.ts'

/** A workout's sets of an exercise. */
export interface Done {
  /** Identifies the day on which it was done. */
  day: string | null
  isOfDay: boolean
  /** From `likeness`. */
  alike: number
  /** The coach's weights for it then. */
  given: readonly number[]
  lifted: readonly Lifted[]
  /** The same for all exercises with its name, if the day has it several times. */
  named: readonly Lifted[]
}

/** Where the trainee noted pain. */
export interface Pain {
  /** The index of the workout that hurt. */
  at: number
  /** Nothing was logged when it hurt, so that `at` is the workout before. Its warm-up is taken for the one that hurt. */
  isLeftOut: boolean
  /** The trainee hasn't done the exercise since. */
  hurts: boolean
}

/** Returns the weight that a set must not exceed. `number`: its index among the sets of its kind. */
export type MostFor = (set: PlannedSet, number: number) => number

/**
 * Lowers the weights that the trainee gave up because of pain. In the workout that hurt, a set counts at most as much as the
 * lighter ones after it. Once the trainee has gone on, it counts at most as the newest workout of its day, and older ones of
 * any day at most as the newest workout. A warm-up after which the trainee stopped is the limit for all sets.
 */
export function afterPain(
  done: readonly Done[],
  { at, isLeftOut, hurts }: Pain,
): { done: readonly Done[]; mostFor: MostFor } {
  const since = done.slice(0, at)
  const { lifted = [], named = [] } = done[at] ?? {}
  const hurtOf = (sets: readonly Lifted[]) =>
    isLeftOut ? sets.filter((set) => !isWork(set)) : withLessAfterPain(sets)
  // If the day has the exercise twice, the warm-up of the first is also that of the second.
  const hurt = [lifted, named].map(hurtOf).find(({ length }) => length) ?? []
  const heaviest = Math.max(0, ...hurt.map(({ kilos, percent }) => shareOf(kilos, percent)))
  const limit: MostFor = (set, number) =>
    newestOf(set, number, [...since.map(({ lifted }) => lifted), hurt]) ?? heaviest
  const before = done.slice(at).map((workout, index) => {
    if (index || isLeftOut) return lowered(workout, limit)
    const ofDay = since.filter(({ day }) => day === workout.day).map(({ lifted }) => lifted)
    return lowered({ ...workout, lifted: hurt }, (set, number) => newestOf(set, number, ofDay) ?? Infinity)
  })
  const outdated = givenBeforePain(done, at)
  // A warm-up alone doesn't tell what to lift after it, and would hide what other days tell.
  const worked = before.filter(({ lifted }) => lifted.some(isWork))
  return {
    done: [...since, ...(worked.length ? worked : before)],
    mostFor: (set, number) =>
      hurts || outdated.includes(set.recommended_kg) ? limit(set, number) : Infinity,
  }
}

const isWork = (set: PlannedSet): boolean => setKindOf(set) !== 'warm_up'

/** Returns the weight that follows from the newest workout with such a set. */
const newestOf = (
  set: PlannedSet,
  number: number,
  workouts: readonly (readonly Lifted[])[],
): number | undefined => workouts.flatMap((lifted) => earlierSets(set, number, [lifted]))[0]?.able

const lowered = (workout: Done, mostFor: MostFor): Done => ({
  ...workout,
  lifted: workout.lifted.map((set) => atMost(set, mostFor(set, set.number))),
})

/**
 * Returns the coach's weights from before the pain, for a day on which the trainee hasn't lifted any since. The coach may
 * have lowered them on another day only, such as the one from which this one was copied.
 */
function givenBeforePain(done: readonly Done[], hurtAt: number): readonly number[] {
  const isTrained = done
    .slice(0, hurtAt)
    .some(({ isOfDay, lifted }) => isOfDay && lifted.some((set) => isWork(set) && set.kilos && !set.isLight))
  return isTrained ? [] : done.slice(hurtAt).flatMap(({ given }) => given)
}

const withLessAfterPain = (lifted: readonly Lifted[]): Lifted[] =>
  lifted.map((set, at) => {
    const later = lifted.slice(at + 1).filter((next) => next.kilos && setKindOf(next) === setKindOf(set))
    return atMost(set, ...later.map((next) => shareOf(next.kilos / plannedShare(set, next), set.percent)))
  })

/** Returns the share of a set's weight that was planned for a later one, up to 1. */
function plannedShare(set: PlannedSet, later: PlannedSet): number {
  if (set.recommended_kg && later.recommended_kg)
    return Math.min(1, later.recommended_kg / set.recommended_kg)
  return Math.min(1, sameEffort(1, repsGoal(set)[0], repsGoal(later)[0]))
}

/** Lowers the weight for which a set speaks now. */
const atMost = (set: Lifted, ...kilos: number[]): Lifted => {
  const most = Math.min(...kilos)
  return most < shareOf(set.kilos, set.percent) ? { ...set, percent: (100 * most) / set.kilos } : set
}
