/** Exercises and sets in a workout log. Weights and repetitions are stored as text, as the trainee typed them. */
import { numberOf, recordsIn, textOf } from '../json.ts'

export interface LoggedSet {
  weight: string
  reps: string
  completed: boolean
  set_type: string
  /** Index among the planned sets of its type. Missing in older logs. */
  number?: number
  /** True for a set in a deload, with less than the usual weight. */
  is_light?: boolean
}

export interface LoggedExercise {
  name: string
  sets: LoggedSet[]
}

/** Reads the exercises of a stored log. Older rows may lack some values. */
export const readExercises = (stored: unknown): LoggedExercise[] =>
  recordsIn(stored).map(({ name, sets }) => ({
    name: textOf(name),
    sets: recordsIn(sets).map((set) => ({
      weight: textOf(set.weight),
      reps: textOf(set.reps),
      completed: set.completed === true,
      set_type: textOf(set.set_type),
      ...('number' in set && { number: numberOf(set.number) }),
      ...(set.is_light === true && { is_light: true }),
    })),
  }))

export type Typed = string | number | null | undefined

/** Returns the number at the start of a typed text, or 0: "82.5 ק״ג" is 82.5. */
export const kilosOf = (typed: Typed): number => finiteOrZero(Number.parseFloat(`${typed}`))

/** Returns the whole number at the start of a typed text, or 0: "8-10" is 8. */
export const repsOf = (typed: Typed): number => finiteOrZero(Number.parseInt(`${typed}`, 10))

const finiteOrZero = (number: number) => (Number.isFinite(number) ? number : 0)
