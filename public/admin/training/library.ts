/** The exercises with videos and cues that the trainee's coach uses, including the coach's own videos. */
import type { Tables } from '../../../backend/client/client.ts'
import { type LibraryExercise, mergeCoachExercises } from '../../../domain/training/exercise-library.ts'
import { reading } from '../../rows/reading.ts'
import { readOwnFilms } from '../../shared/libraries/files.ts'
import { memoized } from '../../ui/records.ts'
import { exerciseRows, exercisesWithFilms } from '../libraries/lists.ts'
import { desk } from '../people.ts'
import { type Card, rows } from '../trainees/opening.ts'

const own = reading((card: Card) => readOwnFilms(rows.of(card)?.coach_email ?? ''))

export const loadExerciseLibrary = async (card: Card): Promise<void> =>
  void (await Promise.all([
    exercisesWithFilms.of(desk) ? null : exercisesWithFilms.load(desk),
    own.load(card),
    exerciseRows.of(desk) ? null : exerciseRows.load(desk),
  ]))

export const libraryFailed = (card: Card): boolean =>
  !!(exercisesWithFilms.failure(desk) ?? own.failure(card))

const merged = memoized(mergeCoachExercises)

/** Null until it has loaded. */
export function exerciseLibrary(card: Card): readonly LibraryExercise[] | null {
  const [base, films] = [exercisesWithFilms.of(desk), own.of(card)]
  return base && films ? merged(base, films) : null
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
export const exerciseNames = (): readonly LibraryExercise[] => namesIn(exerciseRows.of(desk))
