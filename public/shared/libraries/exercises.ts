/**
 * The exercise library for training plans: the exercise file, the platform's additions, and the user's own videos. The
 * list is replaced as a whole, never mutated.
 */
import type { Answer } from '../../../backend/client/client.ts'
import {
  baseLibrary,
  type CoachExerciseRow,
  type CustomExerciseRow,
  type ExerciseFileRecord,
  type LibraryExercise,
  mergeCoachExercises,
} from '../../../domain/training/exercise-library.ts'
import { reading, together } from '../../rows/reading.ts'
import { memoized } from '../../ui/records.ts'
import { orReloadPage, type Person, readAdditions, readExerciseFile, readOwnVideos } from './files.ts'
import type { LateLibrary } from './late.ts'

/** The file holds most exercises. Without it there is no library. */
const file = reading((_: Person) => orReloadPage(readExerciseFile()))

const additions = reading((_: Person) => readAdditions())

const own = reading(({ email }: Person) => readOwnVideos(email))

/** Reads the user's own videos again. If that fails, the library keeps those it has. */
export const loadOwnVideos = (person: Person): Promise<unknown> => own.load(person)

export const loadExerciseLibrary = (person: Person): Promise<unknown> =>
  Promise.all([file.load(person), additions.load(person), own.load(person)])

const sources = [file, additions, own] as const

const isWhole = (person: Person): boolean => sources.every((source) => source.of(person))

const merged = memoized(
  (
    records?: readonly ExerciseFileRecord[],
    added: readonly CustomExerciseRow[] = [],
    videos: readonly CoachExerciseRow[] = [],
  ): readonly LibraryExercise[] => (records ? mergeCoachExercises(baseLibrary(records, added), videos) : []),
)

export const exerciseLibrary = (person: Person): readonly LibraryExercise[] =>
  merged(file.of(person), additions.of(person), own.of(person))

/** The library for saving a plan: empty unless it is whole, or exercises would get the wrong videos. */
export const libraryForSave = (person: Person): readonly LibraryExercise[] =>
  isWhole(person) ? exerciseLibrary(person) : []

/** Waits until the library is whole. Asks again for sources that have failed. */
export async function wholeLibrary(person: Person): Promise<Answer<readonly LibraryExercise[]>> {
  const { error } = await together({
    file: file.answer(person),
    additions: additions.answer(person),
    own: own.answer(person),
  })
  return error ? { data: null, error } : { data: exerciseLibrary(person), error: null }
}

export interface ExerciseSource extends LateLibrary<readonly LibraryExercise[]> {
  hasFailed(): boolean
  /** False while a part is missing: an exercise without a video may have one there. */
  isWhole(): boolean
}

/** The library as the plan editor needs it. */
export const exerciseSource = (person: Person): ExerciseSource => ({
  now: () => exerciseLibrary(person),
  loaded: () => Promise.all(sources.map((source) => source.whenKnown(person))),
  hasFailed: () => sources.some((source) => source.failure(person)),
  isWhole: () => isWhole(person),
  load: () => wholeLibrary(person),
})
