/**
 * The exercise library of the panel: the exercise file, the platform's additions and the coach's own films.
 * It is replaced as a whole, never changed, so whoever holds it holds one state of it.
 */
import {
  baseLibrary,
  type LibraryExercise,
  mergeCoachExercises,
} from '../../../../domain/training/exercise-library.ts'
import { sb } from '../../../backend.ts'
import { selfHealSW } from '../../../device/self-heal.ts'
import { readAdditions, readExerciseFile } from '../../../shared/libraries.ts'
import { changed } from '../../../ui/draw.ts'
import { panel } from '../../state.ts'

/** File and platform entries as they were loaded; null when the file could not be read. */
let base: readonly LibraryExercise[] | null = []
let library: readonly LibraryExercise[] = []
let isWhole = false

export const exerciseLibrary = (): readonly LibraryExercise[] => library
export const libraryFailed = (): boolean => base === null
/** All of its three sources were read. Only then is an exercise that it lacks gone. */
export const libraryIsWhole = (): boolean => isWhole

export async function loadExerciseLibrary(): Promise<void> {
  const [file, additions, own] = await Promise.all([readExerciseFile(), readAdditions(), readOwn()])
  if (!file && base?.length) return // read again, without an answer: what is known stays
  base = file && baseLibrary(file, additions ?? [])
  isWhole = !!(file && additions && own)
  show(base ? mergeCoachExercises(base, own ?? []) : [])
  if (!base) void selfHealSW()
}

/** Reads the coach's films again and lays them over the list as first loaded. Without an answer those known stay. */
export async function loadCoachExercises(): Promise<void> {
  const own = await readOwn()
  if (base && own) show(mergeCoachExercises(base, own))
}

/** Of two films whose names differ in letter case only, the one stored last stands in the library. */
async function readOwn() {
  const { data } = await sb
    .from('coach_exercises')
    .select('id,name,muscle_group,video_url,thumb_url,cues')
    .eq('coach_email', panel.coachEmail)
    .order('updated_at')
  return data
}

function show(next: readonly LibraryExercise[]): void {
  library = next
  changed()
}
