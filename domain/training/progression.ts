/**
 * Suggestions for a workout from earlier ones. Each planned set builds on one earlier set of its own type, and takes
 * both weight and repetitions from it. Names of days and exercises must match exactly.
 */
import { counted } from '../numbers.ts'
import type { Deload } from './cycle-weeks.ts'
import { kilosOf, type LoggedSet, readExercises, repsOf } from './logged-set.ts'
import { numberInType, setTypeOf } from './sets.ts'

/** A stored workout. Lists of past workouts are sorted newest first. */
export interface PastWorkout {
  day_name: string | null
  exercises: unknown
}

/** The history and settings from which suggestions are calculated. */
export interface TrainedBefore {
  logs: readonly (PastWorkout & { log_date: string; created_at: string; started_at?: string | null })[]
  /** The goal of the trainee's cycle. */
  goal?: string | null
  deload?: Deload | null
  /** When the plan was last saved. */
  planSavedAt?: string
  /** The logs or the goal haven't loaded yet. */
  isIncomplete?: boolean
}

interface PlannedSet {
  set_type: string
  reps_min: number
  reps_max: number
  /** The weight that the coach recommends; 0 when there is none. */
  recommended_kg: number
}

/** The app's suggestions for a set. 0 means no suggestion. */
export interface Suggestion {
  /** The weight to lift now: the same in the set's row, its timer and its log. */
  suggested_kg: number
  /** The upper end of a suggested range. */
  suggested_high: number
  /** What the trainee lifted before. */
  prev_weight: number
  prev_reps: number
  /** True when the app itself suggests more than the trainee lifted before. */
  is_progression: boolean
}

export const NO_SUGGESTION: Suggestion = {
  suggested_kg: 0,
  suggested_high: 0,
  prev_weight: 0,
  prev_reps: 0,
  is_progression: false,
}

/** The place of an exercise among those with its name in the day: `nth` of `count`. */
interface Repeated {
  nth: number
  count: number
}

/** Returns a function that adds suggestions to the sets of one of the day's exercises. */
export function suggestionsFor(dayName: string, { logs, goal, deload, planSavedAt = '' }: TrainedBefore) {
  const workouts = logs.map((log) => {
    const isBeforePlan = Date.parse(planSavedAt) > Date.parse(log.started_at ?? log.created_at)
    return { ...log, isBeforePlan, exercises: readExercises(log.exercises) }
  })
  const ofDay = workouts.filter(({ day_name }) => day_name === dayName)
  // A deload follows the workouts before it, or each week would lower the next one's weights. Those of other days count
  // too, because without any the trainee would get the full weights.
  const beforeDeload = [...ofDay, ...workouts].filter(({ log_date }) => deload && log_date < deload.start)

  return <Planned extends PlannedSet>(
    name: string,
    sets: readonly Planned[],
    { nth, count }: Repeated,
  ): (Planned & Suggestion)[] => {
    const setsIn = (past: typeof workouts) =>
      past.map(({ exercises, isBeforePlan }) => {
        const same = exercises.filter((other) => other.name === name)
        // If the trainee left one of them out, the log doesn't say which.
        const done = same.length < count ? undefined : same[nth]
        const sets = done?.sets ?? []
        return sets.map((set, index) => liftedIn(set, numberInType(sets, index), isBeforePlan))
      })
    const recent = setsIn(ofDay)
    const last = earlierSets(sets, goal === 'mass' && !deload ? heaviestFirst(recent) : recent)
    if (!deload) return sets.map((set, index) => ({ ...set, ...suggestion(set, last[index]) }))
    const full = earlierSets(sets, setsIn(beforeDeload))
    return sets.map((set, index) => ({ ...set, ...lighter(set, full[index], last[index], deload.pct) }))
  }
}

/** What a trainee did in a set. 0 stands for a number that wasn't typed. */
interface Lifted {
  type: string
  /** Its index among the sets of its type. */
  number: number
  kilos: number
  reps: number
  /** The plan was saved after this set. */
  isBeforePlan: boolean
  /** The set was part of a deload. */
  isLight: boolean
}

const NOTHING: Lifted = { type: '', number: 0, kilos: 0, reps: 0, isBeforePlan: false, isLight: false }

/** Trainees outgrow their plan. So a lighter weight of the coach only counts if the plan was saved since. */
const isLowered = ({ recommended_kg }: PlannedSet, { kilos, isBeforePlan }: Lifted): boolean =>
  isBeforePlan && recommended_kg > 0 && recommended_kg < kilos

function suggestion(set: PlannedSet, last = NOTHING): Suggestion {
  const coach = set.recommended_kg
  const isAsked = coach > last.kilos || isLowered(set, last)
  const is_progression = last.kilos > 0 && !isAsked && set.set_type === 'failure'
  return {
    prev_weight: last.kilos,
    prev_reps: last.reps,
    is_progression,
    suggested_kg: is_progression ? shareOf(last.kilos, 101) : isAsked ? coach : last.kilos,
    suggested_high: is_progression ? shareOf(last.kilos, 102) : 0,
  }
}

/** `full`: the set before the deload. `last`: the newest one, which counts for exercises that are new since then. */
function lighter(set: PlannedSet, full: Lifted | undefined, last = NOTHING, percent: number): Suggestion {
  const { kilos, reps } = full ?? last
  const usual = full && isLowered(set, full) ? set.recommended_kg : kilos
  return {
    ...NO_SUGGESTION,
    prev_weight: kilos,
    prev_reps: reps,
    suggested_kg: (full ? shareOf(usual, percent) : usual) || shareOf(set.recommended_kg, percent),
  }
}

/**
 * Returns the earlier set for each planned one: the first warm-up for the first warm-up, the second working set for the
 * second working set. `workouts` has the exercise's sets in each workout. The first workout with a suitable set counts,
 * because trainees only tick some sets off. A set that it lacks builds on its neighbour there, or on its own last one if
 * that was lighter. The light sets of a deload only count if there are no others.
 */
function earlierSets(
  planned: readonly PlannedSet[],
  workouts: readonly (readonly Lifted[])[],
): (Lifted | undefined)[] {
  return planned.map((set, index) => {
    const number = numberInType(planned, index)
    const away = (done: Lifted) => Math.abs(done.number - number)
    const guides = workouts.map((sets) =>
      sets.filter((done) => done.type === set.set_type && isGuide(done, set)),
    )
    const usual = guides.map((sets) => sets.filter(({ isLight }) => !isLight))
    const found = (usual.some(({ length }) => length) ? usual : guides).flatMap((same) => {
      // The neighbour of a missing set says nothing against a lighter weight of the coach.
      const [nearest] = same.sort((a, b) => away(a) - away(b))
      return nearest ? [away(nearest) ? { ...nearest, isBeforePlan: true } : nearest] : []
    })
    const [newest] = found
    const own = found.find((done) => !away(done))
    const first = own && newest && own.kilos < newest.kilos ? own : newest
    return (first && isLowered(set, first) && found.find(({ isBeforePlan }) => !isBeforePlan)) || first
  })
}

const liftedIn = (
  { set_type, weight, reps, number, is_light = false }: LoggedSet,
  position: number,
  isBeforePlan: boolean,
): Lifted => ({
  type: setTypeOf({ set_type }),
  number: number ?? position,
  kilos: kilosOf(weight),
  reps: repsOf(reps),
  isBeforePlan,
  isLight: is_light,
})

/**
 * False for a set that was only ticked off, and for a test of strength: a single repetition, or less than a third of the
 * planned ones.
 */
function isGuide({ kilos, reps }: Lifted, { reps_min, reps_max }: PlannedSet): boolean {
  const planned = reps_min || reps_max
  return reps ? planned <= 1 || reps >= Math.max(2, planned / 3) : kilos > 0
}

/**
 * Sorts workouts by the heaviest weight that was lifted more than once. With the goal "mass" suggestions follow the
 * heaviest workout, so that one weak day doesn't lower them.
 */
function heaviestFirst(workouts: readonly (readonly Lifted[])[]) {
  const heaviest = (sets: readonly Lifted[]) =>
    Math.max(0, ...sets.map(({ kilos, reps }) => (reps === 1 ? 0 : kilos)))
  return workouts.toSorted((a, b) => heaviest(b) - heaviest(a))
}

/**
 * Returns a percentage of a weight: less than 100 in a deload, slightly more for progress. Rounds to the nearest half
 * kilogram, because plates allow no finer steps.
 */
const shareOf = (kilos: number, percent: number): number => Math.round((kilos * percent) / 50) / 2

/** Returns the weight that the coach or a deload wants in place of the last one. 0 if that one still applies. */
export const otherWeight = ({ prev_weight, suggested_kg, is_progression }: Suggestion): number =>
  prev_weight && !is_progression && suggested_kg !== prev_weight ? suggested_kg : 0

export interface OverloadTip {
  icon: string
  tone: 'good' | 'warn' | 'cold'
  text: string
}

/**
 * Returns a tip for the heaviest set: more weight once the target repetitions are reached, else more repetitions. There
 * is none if the coach already asks for another weight.
 */
export function computeOverloadTip(sets: readonly (PlannedSet & Suggestion)[]): OverloadTip | null {
  const heaviest = Math.max(0, ...sets.map(({ prev_weight }) => prev_weight))
  const top = sets.find(({ prev_weight }) => prev_weight === heaviest)
  if (!top || otherWeight(top)) return null
  const target = top.reps_max || top.reps_min
  const least = top.reps_min || target
  const done = top.prev_reps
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
