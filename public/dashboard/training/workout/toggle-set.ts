/** A set is done, or not done after all. */
import { changeSet, live, persistWorkout } from './live.ts'
import { startRest } from './rest.ts'
import { zvAudioUnlock } from './signals.ts'

/** Marking it done begins the rest. Taking that back leaves a rest alone: it may be another set's. */
export function toggleSet(place: number, number: number): void {
  const exercise = live.workout?.session.exercises[place]
  if (!exercise) return
  zvAudioUnlock()
  const completed = !exercise.sets[number]!.completed
  changeSet(place, number, { completed })
  if (completed && exercise.restTime > 0) startRest(exercise.restTime)
  persistWorkout()
}
