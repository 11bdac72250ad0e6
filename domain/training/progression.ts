/**
 * Suggestions for a workout from earlier ones: the weights and repetitions to build on, and a tip for the heaviest set.
 * Names of days and exercises must match exactly.
 */
import { counted } from '../numbers.ts'
import { kilosOf, type LoggedSet, readExercises, repsOf } from './logged-set.ts'

/** A stored workout. Lists of past workouts are sorted newest first. */
export interface PastWorkout {
  day_name: string | null
  exercises: unknown
}

/** One number for each logged set, by exercise name. */
type ByExercise = Map<string, number[]>

/**
 * Returns the weights to build on for a day of the plan, taken from the day's last workout. With the goal "mass" they
 * come from the heaviest workout of each exercise, so that one weak day doesn't lower the suggestions.
 */
export function progressionSuggestions(
  dayName: string,
  logs: readonly PastWorkout[],
  goal?: string | null,
): ByExercise {
  const best: ByExercise = new Map()
  const days = logs.filter((log) => log.day_name === dayName && hasNumbers(log))
  for (const log of goal === 'mass' ? days : days.slice(0, 1))
    for (const [name, weights] of numbersOf(log, (set) => kilosOf(set.weight)))
      if (Math.max(...weights) > Math.max(0, ...(best.get(name) ?? []))) best.set(name, weights)
  return best
}

/** Returns the repetitions of the day's last workout, even when the weights come from an earlier one. */
export const lastSessionReps = (dayName: string, logs: readonly PastWorkout[]): ByExercise =>
  numbersOf(
    logs.find((log) => log.day_name === dayName && hasNumbers(log)),
    (set) => repsOf(set.reps),
  )

/** False for a workout whose sets were only ticked off. The one before it then says what the trainee can do. */
const hasNumbers = ({ exercises }: PastWorkout): boolean =>
  readExercises(exercises).some(({ sets }) =>
    sets.some(({ weight, reps }) => kilosOf(weight) > 0 || repsOf(reps) > 0),
  )

/** Reads one number from each set. Leaves out exercises whose numbers are all 0. */
const numbersOf = (log: PastWorkout | undefined, read: (set: LoggedSet) => number): ByExercise =>
  new Map(
    readExercises(log?.exercises)
      .map(({ name, sets }) => [name, sets.map(read)] as const)
      .filter(([, numbers]) => numbers.some((number) => number > 0)),
  )

/**
 * Returns a percentage of a weight: less than 100 in a deload, slightly more for progress. Rounds to the nearest half
 * kilogram, because plates allow no finer steps.
 */
export const shareOf = (kilos: number, percent: number): number => Math.round((kilos * percent) / 50) / 2

/**
 * Returns the weight or repetitions of the set at this index. If there are none, for example because the set was added
 * since the last workout, returns those of that workout's last set.
 */
export const numberAt = (numbers: readonly number[], index: number): number =>
  [numbers[index], numbers.at(-1)].find((number) => number && number > 0) ?? 0

export interface OverloadTip {
  icon: string
  tone: 'good' | 'warn' | 'cold'
  text: string
}

interface Range {
  reps_min?: number
  reps_max?: number
}

/** Returns a tip for the heaviest set: more weight once the target repetitions are reached, else more repetitions. */
export function computeOverloadTip(
  sets: readonly Range[],
  reps: readonly number[],
  weights: readonly number[],
): OverloadTip | null {
  const heaviest = Math.max(0, ...weights)
  const index = weights.indexOf(heaviest)
  const range = sets[index] ?? sets.at(-1)
  const target = range?.reps_max || range?.reps_min || 0
  const least = range?.reps_min || target
  const done = numberAt(reps, index)
  if (!heaviest || !target || !done) return null

  if (done >= target) {
    const more = shareOf(heaviest + stepFrom(heaviest), 100) // 100 %: only rounds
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
      text: `בטופ סט (${heaviest} ק״ג) עוד לא בטווח — שמור משקל והתמקד בטכניקה עד ${counted(least, 'חזרה אחת', 'חזרות')}`,
    }
  return {
    icon: '💪',
    tone: 'cold',
    text: `אותו משקל בטופ סט (${heaviest} ק״ג) — שאף להגיע ל${target === 1 ? 'חזרה אחת' : `-${target} חזרות`}`,
  }
}

/** Returns the next weight increase in kg. At 40 kg it drops from 2.5 kg to 1 kg, because from there it is 2.5 %. */
function stepFrom(kilos: number): number {
  if (kilos < 20) return 1
  return kilos < 40 ? 2.5 : shareOf(kilos, 2.5)
}
