/** The exercises with videos and cues that the trainee's coach uses, including the coach's own videos. */
import type { Tables } from '../../../backend/client/client.ts'
import { type LibraryExercise, mergeCoachExercises } from '../../../domain/training/exercise-library.ts'
import { reading } from '../../rows/reading.ts'
import { readOwnVideos } from '../../shared/libraries/files.ts'
import { memoized } from '../../ui/records.ts'
import { exerciseRows, exercisesWithVideos } from '../libraries/lists.ts'
import { wholePage } from '../people.ts'
import { type Card, traineeRow } from '../trainees/opening.ts'

const own = reading((card: Card) => readOwnVideos(traineeRow.of(card)?.coach_email ?? ''))

export const loadExerciseLibrary = async (card: Card): Promise<void> =>
  void (await Promise.all([
    exercisesWithVideos.of(wholePage) ? null : exercisesWithVideos.load(wholePage),
    own.load(card),
    exerciseRows.of(wholePage) ? null : exerciseRows.load(wholePage),
  ]))

/** Resolves when the library has loaded, however slow the connection is. */
export const exercisesLoaded = (card: Card): Promise<unknown> =>
  Promise.all([exercisesWithVideos.whenKnown(wholePage), own.whenKnown(card)])

export const libraryFailed = (card: Card): boolean =>
  !!(exercisesWithVideos.failure(wholePage) ?? own.failure(card))

const merged = memoized(mergeCoachExercises)

/** Null until it has loaded. */
export function exerciseLibrary(card: Card): readonly LibraryExercise[] | null {
  const [base, videos] = [exercisesWithVideos.of(wholePage), own.of(card)]
  return base && videos ? merged(base, videos) : null
}

const namesIn = memoized((rows: readonly Tables['exercises']['row'][] = []): readonly LibraryExercise[] =>
  rows.map(({ id, name, muscle_group, sub_muscle_group }) => ({
    id,
    name,
    muscle_group: muscle_group ?? '',
    sub_muscle_group: sub_muscle_group ?? '',
    video: '',
    thumb: '',
    cues: '',
  })),
)

/** The platform's own exercises, suggested while a name is typed and given to the AI. */
export const exerciseNames = (): readonly LibraryExercise[] => namesIn(exerciseRows.of(wholePage))
