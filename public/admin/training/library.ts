/** The exercises with films and cues that a trainee's coach works with, his own films among them. */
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

/** Null: it is not read yet. */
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

/** What is offered while a name is typed, and to the AI: the platform's own exercises. */
export const exerciseNames = (): readonly LibraryExercise[] => namesIn(exerciseRows.of(desk))
