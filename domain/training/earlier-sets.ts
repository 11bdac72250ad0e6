/**
 * Tells what a trainee's earlier sets of an exercise say about a planned one:
 *
 * 1. Repetitions: fewer than planned stand for less weight. 100 kg × 6 are about 94.5 kg × 8 (`ableIn`).
 * 2. Sets without typed repetitions count as done as planned then, but never raise the weight (`tellingSets`).
 * 3. Each set builds on its own. If the last workout lacks the third, the second of that workout counts if it was lighter:
 *    after 30 kg in two sets, the third isn't 60 again (`earlierSets`).
 * 4. A test of strength gives way to the set beside it: after 80 kg × 8 and 110 kg × 1, both sets get 80 (`earlierSets`).
 *    So does a weight with "0" repetitions. If all sets have 0, 100 kg stand for about 79 kg × 8.
 */
import { sameEffort } from './one-rep-max.ts'
import { setKindOf, setTypeOf } from './sets.ts'

export interface PlannedSet {
  set_type: string
  reps_min: number
  reps_max: number
  /** The weight that the coach recommends; 0 when there is none. */
  recommended_kg: number
  /** Another exercise has replaced the one for which the coach's weight was meant. */
  done_as?: string
}

/** What a trainee did in a set, and what was planned for it then. 0 stands for a number that wasn't typed. */
export interface Lifted extends PlannedSet {
  /** Its index among the sets of its kind. */
  number: number
  kilos: number
  reps: number
  /** The share of its weight to lift now. */
  percent: number
  /** The set was part of a deload. */
  isLight: boolean
  /** Since then, the trainee hasn't done the exercise for weeks. */
  isRested: boolean
  /** What its weight would have been without a deload. */
  usual: number
  /** It never raises the weight: it was lifted on another day, or without typed repetitions. */
  isGuess?: true
  /** The trainee typed "0" repetitions: the weight was too heavy. */
  isFailed?: boolean
}

/** An earlier set, as it counts for a planned one. */
export interface Earlier extends Lifted {
  /** What the trainee did in the set itself, if another one of that workout counts in its place. */
  done: Pick<Lifted, 'kilos' | 'reps'>
  /** The weight that it stands for now. */
  able: number
  /** False if the workout lacks the set, so that its neighbour counts. */
  isOwn: boolean
  /** A set that isn't sure never raises the weight: a neighbour, or one with too few repetitions. */
  isSure: boolean
}

/** The newest workouts show how strong somebody is today. */
export const RECENT = 3

/**
 * Returns the earlier sets for a planned one, newest first: the first warm-up for the first warm-up, the second working
 * set for the second working set. `workouts` has the exercise's sets in each workout.
 */
export function earlierSets(
  planned: PlannedSet,
  number: number,
  workouts: readonly (readonly Lifted[])[],
): Earlier[] {
  const away = (done: Lifted) => Math.abs(done.number - number)
  const telling = tellingSets(planned, workouts)
  const strongest = Math.max(
    0,
    ...telling
      .slice(0, RECENT)
      .flat()
      .map((done) => ableIn(planned, done)),
  )
  const [ofType, ofKind] = [setTypeOf, setKindOf].map((of) =>
    telling.map((sets) => sets.filter((done) => of(done) === of(planned))),
  )
  return (ofType!.some(({ length }) => length) ? ofType! : ofKind!).flatMap((same) => {
    const [nearest] = same.sort((a, b) => away(a) - away(b))
    if (!nearest) return []
    // After a test of strength, with few repetitions, the set beside it counts.
    const enough = same.find((done) => isEnough(planned, done)) ?? nearest
    const isTooMuch = nearest.isFailed || ableIn(planned, enough) < ableIn(planned, nearest)
    const telling = isTooMuch ? enough : nearest
    const able = Math.min(ableIn(planned, telling), strongest)
    const isOwn = !away(nearest)
    const isSure = isOwn && isEnough(planned, nearest)
    return { ...telling, done: nearest, recommended_kg: nearest.recommended_kg, able, isOwn, isSure }
  })
}

/**
 * Leaves out sets without typed repetitions if another number was planned for them. If there are no others, they count as
 * done with the fewest that were planned.
 */
function tellingSets(planned: PlannedSet, workouts: readonly (readonly Lifted[])[]): Lifted[][] {
  const which = (counts: (done: Lifted) => unknown, all = workouts) =>
    all.map((sets) => sets.filter(counts)).filter(({ length }) => length)
  const telling = which((done) => done.reps || done.isFailed || isSameGoal(done, planned))
  if (telling.length) return telling
  const [least] = repsGoal(planned)
  const asPlanned = workouts.map((sets) =>
    sets.map((done): Lifted => {
      const reps = repsGoal(done)[0]
      const share = reps && reps < least ? sameEffort(1, reps, least) : 1
      return { ...done, percent: done.percent * share, isGuess: true }
    }),
  )
  return which((done) => repsGoal(done)[0], asPlanned)
}

/**
 * Returns the weight that a set stands for: its own if it had about the planned repetitions or more, else the one that
 * costs the same effort with the planned ones.
 */
function ableIn(planned: PlannedSet, done: Lifted): number {
  const kilos = shareOf(done.kilos, done.percent)
  const [least] = repsGoal(planned)
  return isEnough(planned, done) ? kilos : Math.floor(sameEffort(kilos, done.reps, least) * 2) / 2
}

/** One missing repetition doesn't make the weight too heavy. */
const isEnough = (planned: PlannedSet, { reps, isFailed }: Lifted): boolean =>
  !isFailed && (!reps || reps >= repsGoal(planned)[0] - 1)

export const shareOf = (kilos: number, percent: number): number =>
  percent === 100 ? kilos : inHalves((kilos * percent) / 100)

/** Rounds to the nearest half kilogram, because plates allow no finer steps. */
export const inHalves = (kilos: number): number => Math.round(kilos * 2) / 2

/** Returns how many repetitions are planned. Zeros for timed sets, which have no such goal. */
export function repsGoal({
  set_type,
  reps_min,
  reps_max,
}: Pick<PlannedSet, 'set_type' | 'reps_min' | 'reps_max'>): [least: number, most: number] {
  return set_type === 'timed' ? [0, 0] : [reps_min || reps_max, reps_max || reps_min]
}

export const isSameGoal = (a: PlannedSet, b: PlannedSet): boolean =>
  String(repsGoal(a)) === String(repsGoal(b))
