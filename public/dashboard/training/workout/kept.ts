/**
 * Keeps workouts on this device, because phones close pages without warning: the one under way, and finished ones that
 * wait for a connection. The keys end in the trainee's email, so trainees who share a device each find their own.
 */
import type { WorkoutSession } from '../../../../domain/training/workout-session.ts'
import { parsed, remember, remembered } from '../../../device/memory.ts'
import { ask } from '../../../ui/ask.ts'
import { memoized } from '../../../ui/records.ts'
import { app } from '../../state.ts'

/** Returns an empty key until the trainee is known. Then nothing is read, kept or removed. */
const keyOfTrainee = (name: string): string => app.currentEmail && `${name}_${app.currentEmail}`
const activeKey = (): string => keyOfTrainee('ql_active_workout')
const finishedKey = (): string => keyOfTrainee('ql_finished_workouts')

const stored = (key: string): string | null => (key ? remembered(key) : null)
const textOf = (value: unknown): string | null => (value ? JSON.stringify(value) : null)
const store = (key: string, value: unknown): void => {
  if (key) remember(key, textOf(value))
}

/**
 * Keeps a workout. A finished one moves to the list of finished workouts, so that the next one can start. Returns false
 * if the device has no room for it. It then still has the version before, if there was one.
 */
export function keep(workout: WorkoutSession): boolean {
  const others = finishedWorkouts().filter(({ startTime }) => startTime !== workout.startTime)
  if (!workout.endedAt) return storeAll([activeKey(), workout], [finishedKey(), others.length && others])
  const list = [finishedKey(), [...others, workout]] as const
  const isActive = getSavedWorkout()?.startTime === workout.startTime
  return isActive ? storeAll(list, [activeKey(), null]) : storeAll(list)
}

/**
 * Stores all values, or leaves them as they were if there is no room. Name first where a workout moves to: another tab
 * would take a missing one for a cancelled one.
 */
function storeAll(...values: (readonly [key: string, value: unknown])[]): boolean {
  const before = values.map(([key]) => stored(key))
  const isStored = () => {
    for (const [key, value] of values) store(key, value)
    return values.every(([key, value]) => key && stored(key) === textOf(value))
  }
  // At the second try, what was removed by the first has made room.
  if (isStored() || isStored()) return true
  for (const [index, [key]] of values.entries())
    if (key && stored(key) !== before[index]) remember(key, before[index]!)
  return false
}

export const clearActiveWorkout = (): void => store(activeKey(), null)

/** Asks before a kept workout is deleted, because the trainee cancels it or starts another one. */
export const mayCancel = (): Promise<boolean> =>
  ask('לבטל את האימון הפעיל? כל מה שמילאת יימחק.', { yes: 'בטל אימון', no: 'השאר', danger: true })

/** Removes a workout whose log is stored. Another one that was started since stays. */
export function forget({ startTime }: WorkoutSession): void {
  if (getSavedWorkout()?.startTime === startTime) clearActiveWorkout()
  const others = finishedWorkouts().filter((other) => other.startTime !== startTime)
  store(finishedKey(), others.length && others)
}

/** Returns the workout under way. Invalid data, or a workout without exercises, counts as none. */
export function getSavedWorkout(): WorkoutSession | null {
  const workout = active(stored(activeKey()))
  return workout?.exercises?.length ? workout : null
}

/** Returns the finished workouts that the device keeps, in the order in which they ended. */
export const finishedWorkouts = (): readonly WorkoutSession[] => finished(stored(finishedKey())) ?? []

/** Returns the device's version of a workout, or undefined when it was sent or cancelled. */
export const keptOf = ({ startTime }: WorkoutSession): WorkoutSession | undefined =>
  [getSavedWorkout(), ...finishedWorkouts()].find((kept) => kept?.startTime === startTime) ?? undefined

// Memoized, because every render reads them.
const active = memoized(parsed<WorkoutSession>)
const finished = memoized(parsed<WorkoutSession[]>)

/** Calls `hear` whenever another tab has stored, finished or cancelled a workout. */
export const whenOtherTabKeeps = (hear: () => unknown): void =>
  addEventListener('storage', ({ key }) => {
    if (key && [activeKey(), finishedKey()].includes(key)) hear()
  })
