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
import { within } from '../../../device/line.ts'
import { readAdditions, readExerciseFile } from '../../../shared/libraries.ts'
import { changed } from '../../../ui/draw.ts'

const PATIENCE = 20

let file: ExerciseFileRecord[] | null = null
let additions: CustomExerciseRow[] | null = null
let library: TraineeLibrary = traineeLibrary([], [])
let reading: Promise<void> | undefined

/** Replaced as a whole when more of it has come. */
export const exerciseDB = (): TraineeLibrary => library

export const libraryState = (): 'read' | 'loading' | 'failed' =>
  file ? 'read' : reading ? 'loading' : 'failed'

export const findExercise = (name: string | null | undefined): TraineeExercise | undefined =>
  findIn(name, library)

export function loadExerciseDB(): Promise<void> {
  if (file && additions) return Promise.resolve()
  reading ??= read().finally(() => {
    reading = undefined
    changed()
  })
  return reading
}

async function read(): Promise<void> {
  const parts = [file ?? within(PATIENCE, readExerciseFile()), additions ?? within(PATIENCE, readAdditions())]
  ;[file, additions] = (await Promise.all(parts)) as [typeof file, typeof additions]
  library = traineeLibrary(file ?? [], additions ?? [])
}
