/**
 * The workout under way, as this device keeps it: phones end a page without a word. It lies under the trainee's
 * address, so that two who share a device each find their own.
 */
import type { WorkoutSession } from '../../../../domain/training/workout-session.ts'
import { remember, remembered } from '../../../device/memory.ts'
import { app } from '../../state.ts'

/** Empty before it is known who is here: then nothing is kept, read or removed. */
const keyOfHim = (): string => app.currentEmail && `ql_active_workout_${app.currentEmail}`

export function keep(workout: WorkoutSession): void {
  if (keyOfHim()) remember(keyOfHim(), JSON.stringify(workout))
}

export function clearActiveWorkout(): void {
  if (keyOfHim()) remember(keyOfHim(), null)
}

let read = { text: null as string | null, workout: null as WorkoutSession | null }

/** Null as well for what is no workout, or one without an exercise: the next one takes its place. */
export function getSavedWorkout(): WorkoutSession | null {
  const text = keyOfHim() ? remembered(keyOfHim()) : null
  if (text !== read.text) read = { text, workout: workoutOf(text) }
  return read.workout
}

function workoutOf(text: string | null): WorkoutSession | null {
  try {
    const workout: WorkoutSession | null = JSON.parse(text ?? 'null')
    return workout?.exercises?.length ? workout : null
  } catch {
    return null
  }
}

/** Another tab keeps the same workout. Tells whenever that one stored, finished or cancelled it. */
export const whenOtherTabKeeps = (hear: () => unknown): void =>
  addEventListener('storage', ({ key }) => {
    if (key && key === keyOfHim()) hear()
  })
