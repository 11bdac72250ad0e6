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
  lifted: readonly Lifted[]
}

/**
 * Lowers the weights that the trainee gave up because of pain. `hurtAt`: the index of the workout that hurt, or -1. In it,
 * a set counts at most as much as the lighter ones after it. Once the trainee has gone on, it counts at most as the newest
 * workout of its day, and older ones of any day at most as the newest workout.
 */
export function withoutPain(done: readonly Done[], hurtAt: number): readonly Done[] {
  if (hurtAt < 0) return done
  const eased = done.with(hurtAt, { ...done[hurtAt]!, lifted: withLessAfterPain(done[hurtAt]!.lifted) })
  return eased.map((workout, at) => {
    if (at < hurtAt) return workout
    const newer = eased
      .slice(0, at)
      .find(({ lifted, day }) => lifted.length && (at > hurtAt || day === workout.day))
    if (!newer) return workout
    const lifted = workout.lifted.map((set) =>
      atMost(set, earlierSets(set, set.number, [newer.lifted])[0]?.able),
    )
    return { ...workout, lifted }
  })
}

/**
 * Returns the coach's weights from before the pain, for a day that the trainee hasn't trained since. The coach may have
 * lowered them on another day only, such as the one from which this one was copied.
 */
export function givenBeforePain(done: readonly Done[], hurtAt: number): ReadonlySet<number> {
  const isTrained = done.slice(0, Math.max(0, hurtAt)).some(({ isOfDay }) => isOfDay)
  const before = hurtAt < 0 || isTrained ? [] : done.slice(hurtAt)
  return new Set(before.flatMap(({ lifted }) => lifted.flatMap(({ recommended_kg }) => recommended_kg || [])))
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
const atMost = (set: Lifted, ...kilos: (number | undefined)[]): Lifted => {
  const most = Math.min(...kilos.map((limit) => limit || Infinity))
  return most < shareOf(set.kilos, set.percent) ? { ...set, percent: (100 * most) / set.kilos } : set
}
