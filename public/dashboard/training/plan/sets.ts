/** Describes an exercise's sets in words. Plans store them in several formats. */
import type { StoredDay, StoredExercise } from '../../../../domain/training/plan.ts'
import { type SetRecord, secondsOf, setTypeOf } from '../../../../domain/training/sets.ts'

/** Only old plans have `reps`. */
type PlanSet = SetRecord & { reps?: number | string | null }

/** Counts all sets, including warm-ups. In a text, the first number counts: "4x8-12" has 4 sets. */
export function setCount(sets: StoredExercise['sets']): number {
  if (Array.isArray(sets)) return sets.length
  return typeof sets === 'number' ? sets : Number(/\d+/.exec(sets ?? '')?.[0] ?? 0)
}

export type PlanExercise = StoredExercise & { muscle_group?: string | null }

/** Returns the number of sets for each muscle group, in the order in which the plan uses the groups. */
export function weeklyMuscleSets(
  days: readonly StoredDay[],
  groupOf: (exercise: PlanExercise) => string,
): Map<string, number> {
  const sums = new Map<string, number>()
  for (const exercise of days.flatMap((day) => day.exercises ?? [])) {
    const group = groupOf(exercise)
    sums.set(group, (sums.get(group) ?? 0) + setCount(exercise.sets))
  }
  return sums
}

const TYPES: Readonly<Record<string, readonly [label: string, tone: string]>> = {
  warm_up: ['חימום', 'cold'],
  working: ['עבודה', ''],
  failure: ['כשל', 'accent'],
  drop: ['דרופ', 'plum'],
  timed: ['זמן', 'good'],
}

/** An unknown type shows its own name. */
export const setLabel = (set: PlanSet): string => TYPES[setTypeOf(set)]?.[0] ?? setTypeOf(set)
export const setTone = (set: PlanSet): string => TYPES[setTypeOf(set)]?.[1] ?? ''

/** "8–12 חז׳ · 60 ק"ג" */
export function setText(set: PlanSet): string {
  const { reps_min: least, reps_max: most, recommended_kg: weight } = set
  const reps = least && most && least !== most ? `${least}–${most}` : most || least || set.reps
  const work = setTypeOf(set) === 'timed' ? `⏱ ${secondsOf(set)} שנ׳` : reps ? `${reps} חז׳` : ''
  return [work, Number(weight) > 0 ? `${weight} ק"ג` : ''].filter(Boolean).join(' · ')
}
