/**
 * The workout under way, as this device keeps it, for phones end a page without a word; and those that have ended and
 * wait for a line. They lie under the trainee's address, so that two who share a device each find their own.
 */
import type { WorkoutSession } from '../../../../domain/training/workout-session.ts'
import { remember, remembered } from '../../../device/memory.ts'
import { memoized } from '../../../ui/records.ts'
import { app } from '../../state.ts'

/** Empty before it is known who is here: then nothing is kept, read or removed. */
const underHim = (name: string): string => app.currentEmail && `${name}_${app.currentEmail}`
const activeKey = (): string => underHim('ql_active_workout')
const finishedKey = (): string => underHim('ql_finished_workouts')

const stored = (key: string): string | null => (key ? remembered(key) : null)
const store = (key: string, value: unknown): void => {
  if (key) remember(key, value ? JSON.stringify(value) : null)
}

/** What has ended makes room for the next one. */
export function keep(workout: WorkoutSession): void {
  const finished = finishedWorkouts().filter(({ startTime }) => startTime !== workout.startTime)
  if (workout.endedAt) {
    store(finishedKey(), [...finished, workout])
    if (getSavedWorkout()?.startTime === workout.startTime) clearActiveWorkout()
  } else {
    store(activeKey(), workout)
    store(finishedKey(), finished.length && finished)
  }
}

export const clearActiveWorkout = (): void => store(activeKey(), null)

/** Its log is stored, so the device keeps it no longer. Another workout that was begun since stays. */
export function forget({ startTime }: WorkoutSession): void {
  if (getSavedWorkout()?.startTime === startTime) clearActiveWorkout()
  const others = finishedWorkouts().filter((other) => other.startTime !== startTime)
  store(finishedKey(), others.length && others)
}

/** Null as well for what is no workout, or one without an exercise: the next one takes its place. */
export function getSavedWorkout(): WorkoutSession | null {
  const workout = active(stored(activeKey()))
  return workout?.exercises?.length ? workout : null
}

/** Said of what has ended without a line, wherever he sees it. */
export const WAITS = 'האימון שמור במכשיר ויישלח כשיהיה חיבור'

/** In the order in which they ended. */
export const finishedWorkouts = (): readonly WorkoutSession[] => finished(stored(finishedKey())) ?? []

/** The same workout as the device has it now; undefined when it was sent or cancelled. */
export const keptOf = ({ startTime }: WorkoutSession): WorkoutSession | undefined =>
  [getSavedWorkout(), ...finishedWorkouts()].find((kept) => kept?.startTime === startTime) ?? undefined

// The page asks for them at each render.
const active = memoized(parsed<WorkoutSession>)
const finished = memoized(parsed<WorkoutSession[]>)

function parsed<T>(text: string | null): T | null {
  try {
    return JSON.parse(text ?? 'null')
  } catch {
    return null
  }
}

/** Another tab keeps the same workouts. Tells whenever that one stored, finished or cancelled one. */
export const whenOtherTabKeeps = (hear: () => unknown): void =>
  addEventListener('storage', ({ key }) => {
    if (key && [activeKey(), finishedKey()].includes(key)) hear()
  })
