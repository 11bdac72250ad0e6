/**
 * The exercise library of the trainee's app. It loads right after the home screen, because the trainee may need to swap
 * an exercise offline. Parts that failed to load are requested again when they are needed.
 */
import { currentDay } from '../../../../domain/calendar.ts'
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
export const exerciseDB = (): TraineeLibrary => libraryOf(file.of(app), additions.of(app))

/** Renders the loading state, the error with a retry, or what `show` returns. */
export const withExercises = (show: () => unknown): unknown => file.view(app, 'מאגר התרגילים לא נטען', show)

export const findExercise = (name: string | null | undefined): TraineeExercise | undefined =>
  findIn(name, exerciseDB())

let loading: Promise<unknown> | null = null
let loadedOn = ''

/** Loads the missing parts, and on a new day all of them. Calls made during a load share it. */
export function loadExerciseDB(): Promise<unknown> {
  loading ??= loadParts().finally(() => {
    loading = null
  })
  return loading
}

function loadParts(): Promise<unknown> {
  const isNewDay = loadedOn !== currentDay()
  loadedOn = currentDay()
  return Promise.all([file, additions].map((part) => (!isNewDay && part.of(app)) || part.load(app)))
}
