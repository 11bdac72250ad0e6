/**
 * The exercise library of the panel: the exercise file, the platform's additions and the coach's own films.
 * It is replaced as a whole, never changed, so whoever holds it holds one state of it.
 */
import {
  baseLibrary,
  type CoachExerciseRow,
  type CustomExerciseRow,
  type ExerciseFileRecord,
  type LibraryExercise,
  mergeCoachExercises,
} from '../../../../domain/training/exercise-library.ts'
import { sb } from '../../../backend.ts'
import { whenLineIsBack } from '../../../device/line.ts'
import { selfHealSW } from '../../../device/self-heal.ts'
import { LATE, readAdditions, readExerciseFile } from '../../../shared/libraries.ts'
import { changed } from '../../../ui/draw.ts'
import { panel } from '../../state.ts'

/** As they were last read. The file is the bulk of it: without one there is no library. */
const parts = {
  file: null as ExerciseFileRecord[] | null,
  additions: [] as CustomExerciseRow[],
  own: [] as CoachExerciseRow[],
}
let library: readonly LibraryExercise[] = []
let hasFailed = false
let isWhole = false

export const exerciseLibrary = (): readonly LibraryExercise[] => library
export const libraryFailed = (): boolean => hasFailed
/** All of its three sources were read. Only then is an exercise that it lacks gone. */
export const libraryIsWhole = (): boolean => isWhole

export async function loadExerciseLibrary(): Promise<void> {
  const [answer, added, own] = await Promise.all([readExerciseFile(), readAdditions(), readOwn()])
  const [file, additions] = [answer.data, added.data]
  isWhole = !!(file && additions && own)
  if (!isWhole) whenLineIsBack(loadExerciseLibrary)
  if (file) parts.file = file
  if (additions) parts.additions = additions
  if (own) parts.own = own
  hasFailed = !parts.file
  show()
  if (hasFailed && answer.error?.code !== LATE) void selfHealSW()
}

/** Reads the coach's films again. Without an answer those known stay. */
export async function loadCoachExercises(): Promise<void> {
  const own = await readOwn()
  if (!own) return
  parts.own = own
  show()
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

function show(): void {
  const { file, additions, own } = parts
  library = file ? mergeCoachExercises(baseLibrary(file, additions), own) : []
  changed()
}
