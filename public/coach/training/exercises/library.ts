/**
 * The exercise library of the panel: the exercise file, the platform's additions and the coach's own films.
 * It is replaced as a whole, never changed, so whoever holds it holds one state of it.
 */
import type { Answer } from '../../../../backend/client/client.ts'
import {
  baseLibrary,
  type LibraryExercise,
  mergeCoachExercises,
} from '../../../../domain/training/exercise-library.ts'
import { sb } from '../../../backend.ts'
import { selfHealSW } from '../../../device/self-heal.ts'
import { reading, together } from '../../../rows/reading.ts'
import { LATE, readAdditions, readExerciseFile } from '../../../shared/libraries.ts'
import { panel } from '../../state.ts'

/** The bulk of it: without one there is no library. */
const file = reading(async (_: typeof panel) => {
  const answer = await readExerciseFile()
  if (answer.error && answer.error.code !== LATE) void selfHealSW()
  return answer
})

const additions = reading((_: typeof panel) => readAdditions())

/** Of two films whose names differ in letter case only, the one stored last stands in the library. */
const own = reading(({ coachEmail }: typeof panel) =>
  sb
    .from('coach_exercises')
    .select('id,name,muscle_group,video_url,thumb_url,cues')
    .eq('coach_email', coachEmail)
    .order('updated_at'),
)

/** Reads the coach's films again. Without an answer those known stay. */
export const loadCoachExercises = (): Promise<unknown> => own.load(panel)

export const loadExerciseLibrary = (): Promise<unknown> =>
  Promise.all([file.load(panel), additions.load(panel), own.load(panel)])

export const libraryFailed = (): boolean => !!file.failure(panel)

let parts: readonly unknown[] = []
let library: readonly LibraryExercise[] = []

export function exerciseLibrary(): readonly LibraryExercise[] {
  const known = [file.of(panel), additions.of(panel), own.of(panel)] as const
  if (known.some((part, place) => part !== parts[place])) {
    const [records, added, films] = known
    library = records ? mergeCoachExercises(baseLibrary(records, added ?? []), films ?? []) : []
    parts = known
  }
  return library
}

/** Once all of its three sources were read: only then is an exercise that it lacks gone. */
export async function wholeLibrary(): Promise<Answer<readonly LibraryExercise[]>> {
  const { error } = await together({
    file: file.answer(panel),
    additions: additions.answer(panel),
    own: own.answer(panel),
  })
  return error ? { data: null, error } : { data: exerciseLibrary(), error: null }
}
