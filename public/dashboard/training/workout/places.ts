/**
 * Lists what other features add to the live workout. Each list has the order of the screen. These features may import
 * `live.ts`, but never this file or the screen.
 */
import type { SessionExercise } from '../../../../domain/training/workout-session.ts'
import { notesButton, targetReminders } from '../exercise-notes/in-workout.ts'
import { loadExerciseNotes } from '../exercise-notes/marks.ts'
import { demoButton } from '../exercises/demo.ts'
import { swapButton } from '../exercises/swap.ts'
import { forgetRecords } from '../records/board.ts'
import { checkAndPostTeamRecords } from '../records/team-records.ts'
import type { LoggedWorkout } from './save.ts'
import { pushToCoach } from './tell.ts'

/** Renders a part of an exercise. `index`: the exercise's index in the workout. */
type ExercisePart = (exercise: SessionExercise, index: number) => unknown

/**
 * Buttons below the exercise's name, before the video button: demo, swap, notes. Each must be a `<button
 * class="button">`.
 */
export const exerciseButtons: readonly ExercisePart[] = [demoButton, swapButton, notesButton]

/** Above the tip: the trainee's open targets. */
export const exerciseTargets: readonly ExercisePart[] = [targetReminders]

/**
 * Called when a workout's log is stored, before its videos are uploaded. Nothing waits for them. If the earlier
 * workouts failed to load, the workout has no records.
 */
export const afterLog: readonly ((workout: LoggedWorkout) => unknown)[] = [
  pushToCoach,
  checkAndPostTeamRecords,
  forgetRecords,
  ({ records }) => records.length && loadExerciseNotes(),
]
