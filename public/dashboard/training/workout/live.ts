/** The open workout. A change replaces the session, so that one that is being sent stays as it was. */
import { counted } from '../../../../domain/numbers.ts'
import { deloadState } from '../../../../domain/training/cycle-weeks.ts'
import type { TrainedBefore } from '../../../../domain/training/trained-before.ts'
import {
  changedNow,
  changedSet,
  easedAfterTyping,
  filledSets,
  type SessionSet,
  suggestAgain,
  type WorkoutSession,
} from '../../../../domain/training/workout-session.ts'
import type { Dialog } from '../../../ui/dialog.ts'
import { update } from '../../../ui/draw.ts'
import { keepPosition } from '../../../ui/under-thumb.ts'
import { cycle } from '../../body/cycle/cycle.ts'
import { dayNames, logs, workoutLogs } from '../../read.ts'
import { app } from '../../state.ts'
import { painfulLogs, painNotes, whenPainIsKnown } from '../exercise-notes/pain.ts'
import { keep, keptOf } from './kept.ts'

export interface SetVideo {
  file: File
  /** The exercise's name when the set was filmed. It may have been replaced since. */
  exercise: string
}

export interface Workout {
  session: WorkoutSession
  /** At most one video for each exercise, by the exercise's index. The device doesn't keep them. */
  videos: ReadonlyMap<number, SetVideo>
  /** `sent`: its log is stored, and the device no longer keeps it. Its videos may still be uploading. */
  step: 'open' | 'saving' | 'sent'
  /** It is finished, and will be sent automatically when there is a connection. */
  waits: boolean
  /** The device has no room for this version, so it would be lost with the page. */
  isOnlyHere: boolean
}

/** `screen`: the dialog that shows the workout. */
export const live = { workout: null as Workout | null, screen: null as Dialog | null }

/** The workouts of this page, by start time. Paused and waiting ones keep their videos here. */
const known = new Map<number, Workout>()

/** The version that the device has, so that an unchanged workout isn't written again. */
let kept: WorkoutSession | null = null

/**
 * Returns the page's record of a workout, and updates it from the device, where another tab may have changed it. The
 * open workout isn't updated: this page has its newest version.
 */
export function workoutOf(session: WorkoutSession): Workout {
  const { startTime } = session
  const workout = known.get(startTime) ?? {
    session,
    videos: new Map(),
    step: 'open',
    waits: false,
    isOnlyHere: false,
  }
  known.set(startTime, workout)
  if (workout !== live.workout && !workout.isOnlyHere) workout.session = session
  return workout
}

/** Counts the set videos that this page has for a workout. */
export const videosOf = ({ startTime }: WorkoutSession): number => known.get(startTime)?.videos.size ?? 0

/** Tells whether something would be lost without the workout. */
export const isWorthKeeping = (session: WorkoutSession): boolean =>
  filledSets(session) > 0 || videosOf(session) > 0

/**
 * Finished workouts that wait for a connection. If the device has kept one and no longer does, another tab has sent it.
 */
export const waitingWorkouts = (): readonly Workout[] =>
  [...known.values()].filter(
    ({ waits, session, isOnlyHere }) => waits && session.endedAt && (isOnlyHere || keptOf(session)),
  )

/** Keeps a workout on the device, if there is room. */
export function keepWorkout(workout: Workout): void {
  workout.isOnlyHere = !keep(workout.session)
}

/** Shown wherever finished workouts wait for a connection. The device doesn't keep their videos. */
export function waitingText(workouts: readonly Workout[]): string {
  if (workouts.some(({ isOnlyHere }) => isOnlyHere))
    return 'אין מקום לשמור את האימון במכשיר. השאר את האפליקציה פתוחה, והוא יישלח כשיהיה חיבור'
  const text = 'האימון שמור במכשיר ויישלח כשיהיה חיבור'
  const videos = workouts.reduce((sum, { videos }) => sum + videos.size, 0)
  if (!videos) return text
  return `${text}. ${counted(videos, 'הסרטון יישלח', 'סרטונים יישלחו')} רק אם האפליקציה תישאר פתוחה`
}

/** Changes the open workout. Without one, a late tap does nothing. */
export function changeSession(change: (session: WorkoutSession) => WorkoutSession): void {
  if (!live.workout) return
  update(live.workout, { session: change(live.workout.session) })
}

/** The data from which the app computes suggestions for a workout. */
export const trainedBefore = (): TrainedBefore => ({
  logs: workoutLogs(),
  pains: painNotes(),
  painfulLogs: painfulLogs(),
  dayNames: dayNames(),
  goal: cycle.of(app)?.goal,
  deload: deloadState(app.clientData?.deload),
  isIncomplete: !logs.of(app) || !painfulLogs() || cycle.of(app) === undefined,
})

/** Completes suggestions that lacked the earlier workouts. Call it after opening one or swapping an exercise. */
export async function suggestWhenKnown(): Promise<void> {
  const { workout } = live
  if (!workout?.session.exercises.some(({ lacksHistory }) => lacksHistory)) return
  await Promise.all([logs.whenKnown(app), cycle.whenKnown(app), whenPainIsKnown()])
  if (live.workout === workout) renewSuggestions()
}

function renewSuggestions(): void {
  // The tips add lines: what the trainee looks at must not move.
  const middle = document.elementFromPoint(innerWidth / 2, innerHeight / 2) ?? document.body
  keepPosition(middle, () => changeSession((session) => suggestAgain(session, trainedBefore())))
  persistWorkout()
}

/**
 * Renews the suggestions for an exercise. Call it after a note on pain was added or removed. A step up disappears at once,
 * even if the connection has been lost since.
 */
export function suggestAfterNote(name: string): Promise<void> {
  changeSession((session) => ({
    ...session,
    exercises: session.exercises.map((exercise) =>
      exercise.name === name ? { ...exercise, lacksHistory: true } : exercise,
    ),
  }))
  renewSuggestions()
  return suggestWhenKnown()
}

/**
 * Applies what the trainee has changed. After "finish", a change means that the workout goes on, so its end time is
 * removed. A change during the save keeps the end time, because it is still saved with the workout.
 */
export const changeWorkout = (change: (session: WorkoutSession) => WorkoutSession): void =>
  changeSession(({ endedAt, ...session }) => ({
    ...changedNow(change(session)),
    ...(live.workout?.step === 'saving' && { endedAt }),
  }))

export const changeSet = (index: number, number: number, change: Partial<SessionSet>): void =>
  changeWorkout((session) => {
    const changed = changedSet(session, index, number, change)
    return change.weight === undefined ? changed : easedAfterTyping(changed, index, trainedBefore())
  })

let delay: ReturnType<typeof setTimeout> | undefined

/** Keeps the workout half a second after the last keystroke. */
export function persistWorkoutDebounced(): void {
  clearTimeout(delay)
  delay = setTimeout(persistWorkout, 500)
}

export function persistWorkout(): void {
  clearTimeout(delay)
  if (!live.workout || live.workout.step === 'sent' || !isUnkept()) return
  kept = live.workout.session
  keepWorkout(live.workout)
}

const isUnkept = (): boolean => live.workout?.session !== kept

/**
 * Call when another tab has changed the kept workouts. If both have the same one open, this tab shows the other's
 * version, unless it has unsaved changes of its own. Returns false if the workout was finished or cancelled there, so
 * it must close here too.
 */
export function followOtherTab(): boolean {
  const { workout } = live
  if (!workout || workout.step === 'sent' || workout.isOnlyHere) return true
  const stored = keptOf(workout.session)
  if (!stored) return false
  if (isUnkept()) return true
  kept = stored
  update(workout, { session: stored })
  return true
}
