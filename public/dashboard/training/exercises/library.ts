/** The exercise library. It loads right after the home screen: trainees may need to swap an exercise offline. */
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

/** Returns a new object whenever more of the library has loaded. */
export function exerciseDB(): TraineeLibrary {
  for (const part of [file, additions]) part.begin(app) // a workout can start before the rest of the app
  return libraryOf(file.of(app), additions.of(app))
}

/** Tells whether the exercise file has videos. It comes without them: an installation may add its own. */
export const fileHasVideos = (): boolean => !!file.of(app)?.some(({ video }) => video)

/** Runs at the start and on each new day. */
export const loadExerciseDB = (): Promise<unknown> => Promise.all([file.load(app), additions.load(app)])

/** Renders the loading state, the error with a retry, or what `show` returns. */
export const withExercises = (show: () => unknown): unknown => file.view(app, 'מאגר התרגילים לא נטען', show)

export const findExercise = (name: string | null | undefined): TraineeExercise | undefined =>
  findIn(name, exerciseDB())
