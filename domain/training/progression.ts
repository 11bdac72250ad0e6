/**
 * What a workout suggests from those before it: the weights and repetitions to build on, a little more where a
 * set goes to failure, and a tip for the heaviest set. All names are compared as written.
 */
import { kilosOf, type LoggedSet, readExercises, repsOf } from './logged-set.ts'

/** As stored. Lists of them come newest first. */
export interface PastWorkout {
  day_name: string | null
  exercises: unknown
}

/** Numbers of an exercise's logged sets, by its name. */
type ByExercise = Map<string, number[]>

/**
 * The weights to build on, for a day of the plan: those of its last workout. Who gains mass builds on the
 * heaviest one of each exercise, so that a weak day does not pull him down.
 */
export function calcProgressionSuggestions(
  dayName: string,
  logs: readonly PastWorkout[],
  goal?: string | null,
): ByExercise {
  const best: ByExercise = new Map()
  const days = logs.filter((log) => log.day_name === dayName)
  for (const log of goal === 'mass' ? days : days.slice(0, 1))
    for (const [name, weights] of numbersOf(log, (set) => kilosOf(set.weight)))
      if (Math.max(...weights) > Math.max(0, ...(best.get(name) ?? []))) best.set(name, weights)
  return best
}

/** The repetitions of the day's last workout, whichever weights are built on. */
export const lastSessionReps = (dayName: string, logs: readonly PastWorkout[]): ByExercise =>
  numbersOf(
    logs.find((log) => log.day_name === dayName),
    (set) => repsOf(set.reps),
  )

/** Exercises with nothing but zeros tell nothing. */
const numbersOf = (log: PastWorkout | undefined, read: (set: LoggedSet) => number): ByExercise =>
  new Map(
    readExercises(log?.exercises)
      .map(({ name, sets }) => [name, sets.map(read)] as const)
      .filter(([, numbers]) => numbers.some((number) => number > 0)),
  )

/** A share of a weight, as plates allow it: to the nearest half kilogram, halves up. */
export const shareOf = (kilos: number, percent: number): number => Math.round((kilos * percent) / 50) / 2

/** The set's place in the list; sets that were not there last time go on from the last one. */
export const numberAt = (numbers: readonly number[], place: number): number =>
  [numbers[place], numbers.at(-1)].find((number) => number && number > 0) ?? 0

export interface OverloadTip {
  icon: string
  tone: 'good' | 'warn' | 'cold'
  text: string
}

interface Range {
  reps_min?: number
  reps_max?: number
}

/** What to try in the heaviest set: more weight once its range is reached, else more repetitions. */
export function computeOverloadTip(
  sets: readonly Range[],
  reps: readonly number[],
  weights: readonly number[],
): OverloadTip | null {
  const heaviest = Math.max(0, ...weights)
  const place = weights.indexOf(heaviest)
  const range = sets[place] ?? sets.at(-1)
  const target = range?.reps_max || range?.reps_min || 0
  const least = range?.reps_min || target
  const done = numberAt(reps, place)
  if (!heaviest || !target || !done) return null

  if (done >= target) {
    const more = shareOf(heaviest + stepFrom(heaviest), 100)
    return {
      icon: '📈',
      tone: 'good',
      text: `הגעת ליעד בטופ סט (${heaviest} ק״ג × ${done}) — נסה להגיע ל-${more} ק״ג`,
    }
  }
  if (done < least)
    return {
      icon: '🔧',
      tone: 'warn',
      text: `בטופ סט (${heaviest} ק״ג) עוד לא בטווח — שמור משקל והתמקד בטכניקה עד ${least} חזרות`,
    }
  return {
    icon: '💪',
    tone: 'cold',
    text: `אותו משקל בטופ סט (${heaviest} ק״ג) — שאף להגיע ל-${target} חזרות`,
  }
}

/** From 40 kg on the step grows with the weight, and begins smaller than just below. */
function stepFrom(kilos: number): number {
  if (kilos < 20) return 1
  return kilos < 40 ? 2.5 : shareOf(kilos, 2.5)
}
