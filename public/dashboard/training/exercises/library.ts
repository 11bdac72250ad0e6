/**
 * The exercise library of the trainee's app. It comes right after the home screen, for he may swap an exercise where
 * there is no line. What did not come is read again whenever somebody needs it.
 */
import type { CustomExerciseRow, ExerciseFileRecord } from '../../../../domain/training/exercise-library.ts'
import {
  findExercise as findIn,
  type TraineeExercise,
  type TraineeLibrary,
  traineeLibrary,
} from '../../../../domain/training/trainee-library.ts'
import { reading } from '../../../rows/reading.ts'
import { readAdditions, readExerciseFile } from '../../../shared/libraries/files.ts'
import { memoized } from '../../../ui/records.ts'
import { type App, app } from '../../state.ts'

const file = reading((_: App) => readExerciseFile())
const additions = reading((_: App) => readAdditions())

const libraryOf = memoized(
  (records: readonly ExerciseFileRecord[] = [], added: readonly CustomExerciseRow[] = []) =>
    traineeLibrary(records, added),
)

/** Replaced as a whole when more of it has come. */
export const exerciseDB = (): TraineeLibrary => libraryOf(file.of(app), additions.of(app))

/** On its way, not loaded, or what `show` makes of it. */
export const withExercises = (show: () => unknown): unknown => file.view(app, 'מאגר התרגילים לא נטען', show)

export const findExercise = (name: string | null | undefined): TraineeExercise | undefined =>
  findIn(name, exerciseDB())

let loading: Promise<unknown> | null = null

/** Whoever needs it while it is on its way waits for the same. */
export function loadExerciseDB(): Promise<unknown> {
  loading ??= Promise.all([file, additions].map((part) => part.of(app) || part.load(app))).finally(() => {
    loading = null
  })
  return loading
}
