/**
 * What other features add to the live workout. Each list is in the order of the screen, and names only what exists.
 * They import `live.ts` and never this file or the screen.
 */
import type { SessionExercise } from '../../../../domain/training/workout-session.ts'
import { exTargetBanner, notesButton } from '../exercise-notes/in-workout.ts'
import { demoButton } from '../exercises/demo.ts'
import { swapButton } from '../exercises/swap.ts'
import { forgetRecords } from '../records/board.ts'
import { checkAndPostTeamRecords } from '../records/team-records.ts'
import type { LoggedWorkout } from './save.ts'

/** Drawn for an exercise of the open workout; `place` is its place in the day. */
type ExercisePart = (exercise: SessionExercise, place: number) => unknown

/** Under its name, before the film for his coach: demo, swap, notes. They are `<button class="button">`. */
export const exerciseButtons: readonly ExercisePart[] = [demoButton, swapButton, notesButton]

/** Above the tip: the targets that he has set himself. */
export const exerciseTargets: readonly ExercisePart[] = [exTargetBanner]

/**
 * Hear of a workout once its log is stored, and before its films are sent: team records, the boards, the journal's
 * marks. Nothing waits for them. Without a history that was read there are no records.
 */
export const afterLog: readonly ((workout: LoggedWorkout) => unknown)[] = [
  checkAndPostTeamRecords,
  forgetRecords,
]
