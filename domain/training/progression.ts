/**
 * Suggests the weights for a workout. `earlier-workouts.ts` finds the sets to build on, and `earlier-sets.ts` tells what they
 * say about a planned one. Then these rules apply:
 *
 * 1. The coach's weight counts from its change until the trainee has trained with it: 95 kg replace 80 once, and who then
 *    lifts 100 goes on from there. In a deload, after a rest or with pain, it counts only if it is lighter (`suggestion`).
 * 2. The goal "mass": after 90 kg and a weak day with 80, 90 count. After two weak days, they don't (`guideIn`).
 * 3. A step up follows when all planned repetitions are done: after 100 kg × 12 of 8–12 come 102.5 (`stepUp`).
 * 4. A failed step up is suggested once more. After 5 kg × 15, 6 × 7 and 6 × 8, the 5 kg return until all repetitions are
 *    done again (`afterFailure`).
 */
import {
  type Earlier,
  earlierSets,
  inHalves,
  type PlannedSet,
  RECENT,
  repsGoal,
  shareOf,
} from './earlier-sets.ts'
import { earlierWorkouts } from './earlier-workouts.ts'
import type { PlanDay } from './same-day.ts'
import { numberInKind, setKindOf } from './sets.ts'
import { lastPain, type TrainedBefore } from './trained-before.ts'

/** The app's suggestions for a set. 0 means no suggestion. */
export interface Suggestion {
  /** The weight to lift now: the same in the set's row, its timer, the exercise's tip and the log. */
  suggested_kg: number
  /** The upper end of a suggested range. */
  suggested_high: number
  /** What the trainee lifted the last time. */
  prev_weight: number
  prev_reps: number
  /** True when the app itself suggests a step up from that. */
  is_progression: boolean
}

export const NO_SUGGESTION: Suggestion = {
  suggested_kg: 0,
  suggested_high: 0,
  prev_weight: 0,
  prev_reps: 0,
  is_progression: false,
}

/**
 * Returns a function that adds suggestions to the sets of one of the day's exercises: the `nth` of those with its name.
 * `planned` has the sets of each.
 */
export function suggestionsFor(day: PlanDay, before: TrainedBefore, startTime: number) {
  const { goal, deload } = before
  const workoutsFor = earlierWorkouts(day, before, startTime)
  return <Planned extends PlannedSet>(
    name: string,
    planned: readonly (readonly Planned[])[],
    nth: number,
  ): (Planned & Suggestion)[] => {
    const sets = planned[nth]!
    const workouts = workoutsFor(name, planned, nth)
    if (!workouts) return sets.map((set) => ({ ...set, ...NO_SUGGESTION }))
    const { counted, hurts, mostFor } = workouts
    const suggested = sets.map((set, index) => {
      const number = numberInKind(sets, index)
      const earlier = earlierSets(set, number, counted)
      return { ...set, ...suggestion(set, earlier, { goal, deload, hurts, most: mostFor(set, number) }) }
    })
    return lastPain(name, before) ? withLightWarmUp(suggested) : suggested
  }
}

/** In an exercise that has hurt, no warm-up is heavier than the first set after it. */
function withLightWarmUp<Set extends PlannedSet & Suggestion>(sets: readonly Set[]): Set[] {
  const isWarmUp = (set: Set) => setKindOf(set) === 'warm_up'
  const most = sets.find((set) => !isWarmUp(set))?.suggested_kg ?? Infinity
  return sets.map((set) => (isWarmUp(set) ? { ...set, suggested_kg: Math.min(set.suggested_kg, most) } : set))
}

interface Limits extends Pick<TrainedBefore, 'goal' | 'deload'> {
  /** The exercise has hurt the last time. */
  hurts: boolean
  /** The weight that must not be exceeded. */
  most: number
}

/** `earlier`: newest first. */
function suggestion(
  set: PlannedSet,
  earlier: readonly Earlier[],
  { goal, deload, hurts, most }: Limits,
): Suggestion {
  const [newest] = earlier
  const coach = set.done_as ? 0 : set.recommended_kg
  // A weight of the coach counts from its change until the trainee has trained with it.
  const change = coach ? earlier.findIndex(({ recommended_kg }) => recommended_kg !== coach) : -1
  const since = change < 0 ? earlier : earlier.slice(0, change)
  const isTrained = !coach || since.length > 0
  // In a deload, after a rest or with pain, only a lighter one does.
  const isEased = !!deload || !!newest?.isRested || hurts
  const given = shareOf(coach, deload?.pct ?? 100)
  // One that only writes down the last weight, before a rest, isn't lighter.
  const isTooMuch =
    !!newest && isEased && (coach > newest.kilos || (coach === newest.kilos && given > newest.able))
  const counted = isTrained ? since : earlier
  const guide = isTrained || isTooMuch ? guideIn(counted, goal === 'mass') : undefined
  // If the last workout lacks the set, the one before it counts, not the neighbour.
  const last = (guide && earlier.find((set) => set.isOwn || set === guide)) ?? newest
  const mayRise = guide && !isEased && !guide.isGuess
  const again = mayRise && guide.isOwn ? afterFailure(set, counted) : 0
  const [low, high] = mayRise && !again ? stepUp(set, guide) : [0, 0]
  const suggested_kg = Math.min(again || low || guide?.able || given, most)
  const is_progression = low > 0 && guide === last && suggested_kg === low
  return {
    prev_weight: last?.done.kilos ?? 0,
    prev_reps: last?.done.reps ?? 0,
    is_progression,
    suggested_kg,
    suggested_high: is_progression ? high : 0,
  }
}

/** Returns the earlier set to build on. With the goal "mass", one weak day doesn't lower the weights, but two do. */
function guideIn(earlier: readonly Earlier[], isMass: boolean): Earlier | undefined {
  const sure = earlier.slice(0, RECENT).find(({ isSure }) => isSure)
  const newest = earlier.slice(0, isMass && !earlier[0]?.isLight ? 2 : 1)
  return newest
    .map((done) => (done.isSure || !sure || done.able < sure.able ? done : sure))
    .sort((a, b) => b.able - a.able)[0]
}

/**
 * Returns the weight to lift after a failed step up: the same once more, then the old one. 0 if the last set was no such
 * failure. With less than half of the planned repetitions, something else may be wrong, and only they count. Without any,
 * the old weight returns at once.
 */
function afterFailure(set: PlannedSet, earlier: readonly Earlier[]): number {
  const own = earlier.filter(({ isOwn }) => isOwn)
  const at = own.findIndex(({ isSure }) => isSure)
  const [last, before] = [own[0]!, own[at]]
  if (at < 1 || !before || last.done.kilos <= before.kilos) return 0
  if (last.able < before.able && 2 * last.done.reps < repsGoal(set)[0]) return last.isFailed ? before.able : 0
  const [step] = stepUp(set, before)
  const failures = own.slice(0, at).filter(({ able }) => able < step).length
  return failures > 1 ? before.able : failures && step
}

/** Returns the range of the next weight, or zeros if the trainee should stay with the last one. */
function stepUp(set: PlannedSet, { kilos, reps, able }: Earlier): [low: number, high: number] {
  const [least, most] = repsGoal(set)
  if (!kilos || able < kilos) return [0, 0]
  if (set.set_type === 'failure') {
    if (reps && reps < least) return [0, 0]
    // Light weights have no such small steps.
    const [low, high = 0] = [shareOf(kilos, 101), shareOf(kilos, 102)].filter((next) => next > kilos)
    if (low) return [low, high]
  }
  const isReached = most && reps >= most && set.set_type !== 'warm_up'
  return isReached ? [inHalves(kilos + stepFrom(kilos)), 0] : [0, 0]
}

/** Returns the next weight increase in kg. At 40 kg it drops from 2.5 kg to 1 kg, because from there it is 2.5 %. */
function stepFrom(kilos: number): number {
  if (kilos < 20) return 1
  return kilos < 40 ? 2.5 : shareOf(kilos, 2.5)
}

/** Returns the weight that the coach, a deload or a rest asks for in place of the last one. 0 if that one still applies. */
export const otherWeight = ({ prev_weight, suggested_kg, is_progression }: Suggestion): number =>
  prev_weight && !is_progression && suggested_kg !== prev_weight ? suggested_kg : 0
