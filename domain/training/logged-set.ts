/** Exercises and sets in a workout log. Weights and repetitions are stored as text, as the trainee typed them. */
import { numberOf, recordsIn, textOf } from '../json.ts'

export interface LoggedSet {
  weight: string
  reps: string
  completed: boolean
  set_type: string
  /** Index among the planned sets of its kind. Missing in older logs. */
  number?: number
  /** In a deload: the share of the usual weight, in percent. */
  deload_pct?: number
  /** What the coach had planned for it. */
  reps_min?: number
  reps_max?: number
  recommended_kg?: number
}

export interface LoggedExercise {
  name: string
  /** Its planned sets in short. */
  planned?: string
  sets: LoggedSet[]
}

/** Reads the exercises of a stored log. Older rows may lack some values. */
export const readExercises = (stored: unknown): LoggedExercise[] =>
  recordsIn(stored).map(({ name, planned, sets }) => ({
    name: textOf(name),
    planned: textOf(planned),
    sets: recordsIn(sets).map((set) => ({
      weight: textOf(set.weight),
      reps: textOf(set.reps),
      completed: set.completed === true,
      set_type: textOf(set.set_type),
      ...('number' in set && { number: numberOf(set.number) }),
      deload_pct: numberOf(set.deload_pct) || 100,
      reps_min: numberOf(set.reps_min),
      reps_max: numberOf(set.reps_max),
      recommended_kg: numberOf(set.recommended_kg),
    })),
  }))

export type Typed = string | number | null | undefined

/** Returns the number at the start of a typed text, or 0: "82.5 ק״ג" is 82.5. */
export const kilosOf = (typed: Typed): number => finiteOrZero(Number.parseFloat(`${typed}`))

/** Returns the whole number at the start of a typed text, or 0: "8-10" is 8. */
export const repsOf = (typed: Typed): number => finiteOrZero(Number.parseInt(`${typed}`, 10))

const finiteOrZero = (number: number) => (Number.isFinite(number) ? number : 0)
