/** The exercises with films and cues that a trainee's coach works with, his own films among them. */
import {
  type CoachExerciseRow,
  type LibraryExercise,
  mergeCoachExercises,
} from '../../../domain/training/exercise-library.ts'
import { sb } from '../../backend.ts'
import { reading } from '../../rows/reading.ts'
import { recordOf } from '../../ui/sections.ts'
import { exerciseRows, exercisesWithFilms } from '../libraries/lists.ts'
import { desk } from '../people.ts'
import { type Card, rows } from '../trainees/opening.ts'

const own = reading((card: Card) =>
  sb
    .from('coach_exercises')
    .select('id,name,muscle_group,video_url,thumb_url,cues')
    .eq('coach_email', rows.of(card)?.coach_email ?? '')
    .order('updated_at'),
)

export const loadExerciseLibrary = async (card: Card): Promise<void> =>
  void (await Promise.all([
    exercisesWithFilms.of(desk) ? null : exercisesWithFilms.load(desk),
    own.load(card),
    exerciseRows.of(desk) ? null : exerciseRows.load(desk),
  ]))

export const libraryFailed = (card: Card): boolean =>
  !!(exercisesWithFilms.failure(desk) ?? own.failure(card))

interface Merged {
  base?: readonly LibraryExercise[]
  films?: readonly CoachExerciseRow[]
  library: readonly LibraryExercise[]
}
const mergedFor = recordOf((_card: Card): Merged => ({ library: [] }))

/** The same list until one of its parts changes. Null: it is not read yet. */
export function exerciseLibrary(card: Card): readonly LibraryExercise[] | null {
  const [base, films] = [exercisesWithFilms.of(desk), own.of(card)]
  if (!base || !films) return null
  const merged = mergedFor(card)
  if (merged.base !== base || merged.films !== films)
    Object.assign(merged, { base, films, library: mergeCoachExercises(base, films) })
  return merged.library
}

const named = { of: null as unknown, entries: [] as readonly LibraryExercise[] }

/** What is offered while a name is typed, and to the AI: the platform's own exercises. */
export function exerciseNames(): readonly LibraryExercise[] {
  const all = exerciseRows.of(desk)
  if (all && named.of !== all) {
    const entries = all.map(({ id, name, muscle_group, sub_muscle_group }) => ({
      id,
      name,
      muscle_group: muscle_group ?? '',
      sub_muscle_group: sub_muscle_group ?? '',
      video: '',
      thumb: '',
      cues: '',
    }))
    Object.assign(named, { of: all, entries })
  }
  return named.entries
}
