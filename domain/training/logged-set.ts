/** What a workout log holds of an exercise. Weights and repetitions are texts, as the trainee typed them. */
import { recordsIn, textOf } from '../json.ts'

export interface LoggedSet {
  weight: string
  reps: string
  completed: boolean
  set_type: string
}

export interface LoggedExercise {
  name: string
  sets: LoggedSet[]
}

/** The exercises of a stored log. Older rows may lack a part. */
export const readExercises = (stored: unknown): LoggedExercise[] =>
  recordsIn(stored).map(({ name, sets }) => ({
    name: textOf(name),
    sets: recordsIn(sets).map((set) => ({
      weight: textOf(set.weight),
      reps: textOf(set.reps),
      completed: set.completed === true,
      set_type: textOf(set.set_type),
    })),
  }))

export type Typed = string | number | null | undefined

/** The number at the beginning of a typed text: "82.5 ק״ג" is 82.5. Without one it is 0. */
export const kilosOf = (typed: Typed): number => known(Number.parseFloat(`${typed}`))

/** The whole number at its beginning: "8-10" is 8. */
export const repsOf = (typed: Typed): number => known(Number.parseInt(`${typed}`, 10))

const known = (number: number) => (Number.isFinite(number) ? number : 0)
