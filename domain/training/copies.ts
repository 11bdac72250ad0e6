/** Copying days of a training plan and pasting them into the same or another trainee's plan. */
import { isSameSpelling } from './exercise-spelling.ts'
import { kilosOf, readExercises } from './logged-set.ts'
import type { Day, Exercise } from './plan.ts'

const COPY = ' (עותק)'

export const pastedDay = (copied: Day): Day => ({ ...structuredClone(copied), day: copied.day + COPY })

/** Adds the copied days after the current ones. Marks a day as a copy if its title is already taken. */
export function pastedPlan(current: readonly Day[], copied: readonly Day[]): Day[] {
  const taken = new Set(current.map((day) => day.day))
  const pasted = copied.map((day) => (taken.has(day.day) ? pastedDay(day) : structuredClone(day)))
  return [...current, ...pasted]
}

export const withoutWeights = (exercise: Exercise): Exercise => ({
  ...exercise,
  sets: exercise.sets.map((set) => ({ ...set, recommended_kg: 0 })),
})

export const hasWeights = ({ sets }: Exercise): boolean => sets.some(({ recommended_kg }) => recommended_kg)

/** Counts the exercises for which a coach recommends a weight. */
export const countWithWeights = (days: readonly Day[]): number =>
  days.flatMap(({ exercises }) => exercises).filter(hasWeights).length

/** Removes the coach's weights from all exercises, or from those that `isMeant` names. */
export const daysWithoutWeights = (
  days: readonly Day[],
  isMeant: (name: string) => boolean = () => true,
): Day[] =>
  days.map((day) => ({
    ...day,
    exercises: day.exercises.map((exercise) =>
      hasWeights(exercise) && isMeant(exercise.name) ? withoutWeights(exercise) : exercise,
    ),
  }))

/** Returns a function that tells whether a trainee has lifted a weight in an exercise. */
export function liftedIn(logs: readonly { exercises: unknown }[]): (name: string) => boolean {
  const lifted = logs
    .flatMap(({ exercises }) => readExercises(exercises))
    .filter(({ sets }) => sets.some(({ weight }) => kilosOf(weight) > 0))
  const names = [...new Set(lifted.map(({ name }) => name))]
  return (name) => names.some((other) => isSameSpelling(other, name))
}
