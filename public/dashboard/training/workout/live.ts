/**
 * The open workout and its changes. Its records are replaced, never changed in place, so what is being sent stays
 * as it was when "finish" was pressed.
 */
import { deloadState } from '../../../../domain/training/cycle-weeks.ts'
import type {
  SessionExercise,
  SessionSet,
  TrainedBefore,
  WorkoutSession,
} from '../../../../domain/training/workout-session.ts'
import type { Dialog } from '../../../ui/dialog.ts'
import { changed } from '../../../ui/draw.ts'
import { cycle } from '../../body/cycle/cycle.ts'
import { workoutLogs } from '../../read.ts'
import { app } from '../../state.ts'
import { keep, keptOf } from './kept.ts'

export interface Workout {
  session: WorkoutSession
  /** One film of each exercise at most, by its place. The device keeps none of them. */
  films: ReadonlyMap<number, File>
  /** `sent`: its log is stored. Its films may still be on their way, but nothing of it is kept any more. */
  step: 'open' | 'saving' | 'sent'
  /** It has ended, and goes out by itself when there is a line. */
  waits: boolean
}

/** `screen`: the window in which it is shown. */
export const live = { workout: null as Workout | null, screen: null as Dialog | null }

/** Those of this page, by their first moment. Left for later, or waiting for a line, they still have their films. */
const known = new Map<number, Workout>()

/** As the device has it: what is the same need not be written again. */
let kept: WorkoutSession | null = null

/** The device may have it from another tab, but what is open here is newest here. */
export function workoutOf(session: WorkoutSession): Workout {
  const { startTime } = session
  const workout = known.get(startTime) ?? { session, films: new Map(), step: 'open', waits: false }
  known.set(startTime, workout)
  if (workout !== live.workout) workout.session = session
  return workout
}

/** Ended, and on this device until there is a line. */
export const waitingWorkouts = (): readonly Workout[] => [...known.values()].filter(({ waits }) => waits)

/** Without a workout, a late tap does nothing. */
export function changeSession(change: (session: WorkoutSession) => WorkoutSession): void {
  if (!live.workout) return
  live.workout.session = change(live.workout.session)
  changed()
}

/** What he did before, from which suggestions are worked out. */
export const trainedBefore = (): TrainedBefore => ({
  logs: workoutLogs(),
  goal: cycle.of(app)?.goal,
  deload: deloadState(app.clientData?.deload),
})

/**
 * Whoever goes on after "finish" has not finished: the end is taken back. What comes while it is being saved still
 * belongs to it.
 */
export const changeExercise = (place: number, change: (exercise: SessionExercise) => SessionExercise): void =>
  changeSession(({ endedAt, ...session }) => ({
    ...session,
    ...(live.workout?.step === 'saving' && { endedAt }),
    exercises: session.exercises.map((exercise, i) => (i === place ? change(exercise) : exercise)),
  }))

export const changeSet = (place: number, number: number, change: Partial<SessionSet>): void =>
  changeExercise(place, (exercise) => ({
    ...exercise,
    sets: exercise.sets.map((set, i) => (i === number ? { ...set, ...change } : set)),
  }))

let delay: ReturnType<typeof setTimeout> | undefined

/** Half a second after the last key. */
export function persistWorkoutDebounced(): void {
  clearTimeout(delay)
  delay = setTimeout(persistWorkout, 500)
}

export function persistWorkout(): void {
  clearTimeout(delay)
  if (!live.workout || live.workout.step === 'sent' || !isUnkept()) return
  kept = live.workout.session
  keep(kept)
}

const isUnkept = (): boolean => live.workout?.session !== kept

/**
 * Another tab has the same workout open, and has stored it. What is typed here goes first; else this tab shows what
 * that one has. False: it was finished or cancelled there, and ends here too.
 */
export function followOtherTab(): boolean {
  const { workout } = live
  if (!workout || workout.step === 'sent') return true
  const stored = keptOf(workout.session)
  if (!stored) return false
  if (isUnkept()) return true
  kept = stored
  workout.session = stored
  changed()
  return true
}
