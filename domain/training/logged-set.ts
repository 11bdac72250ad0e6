/** What a workout log holds of an exercise. Weights and repetitions are texts, as the trainee typed them. */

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

export type Typed = string | number | null | undefined

/** As read: older rows may lack a part. */
export interface TypedExercise {
  name?: string | null
  sets?: readonly { weight?: Typed; reps?: Typed }[] | null
}

/** The number at the beginning of a typed text: "82.5 ק״ג" is 82.5. Without one it is 0. */
export const kilosOf = (typed: Typed): number => known(Number.parseFloat(`${typed}`))

/** The whole number at its beginning: "8-10" is 8. */
export const repsOf = (typed: Typed): number => known(Number.parseInt(`${typed}`, 10))

const known = (number: number) => (Number.isFinite(number) ? number : 0)
