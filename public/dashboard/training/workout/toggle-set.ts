/** Ticks a set off, or undoes that. */
import { changeSet, live, persistWorkout } from './live.ts'
import { startRest } from './rest.ts'
import { unlockSound } from './signals.ts'

/** Completing a set starts the rest. Undoing that doesn't stop a rest, which may belong to another set. */
export function toggleSet(index: number, number: number): void {
  const exercise = live.workout?.session.exercises[index]
  if (!exercise) return
  unlockSound()
  const completed = !exercise.sets[number]!.completed
  changeSet(index, number, { completed })
  if (completed && exercise.restTime > 0) startRest(exercise.restTime)
  persistWorkout()
}
