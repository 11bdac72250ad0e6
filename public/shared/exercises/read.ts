/** The parts of the exercise library that all pages share. Null: it could not be read. */
import type { CustomExerciseRow, ExerciseFileRecord } from '../../../domain/training/exercise-library.ts'
import { sb } from '../../backend.ts'

export async function readExerciseFile(): Promise<ExerciseFileRecord[] | null> {
  try {
    const answer = await fetch('/data/strength_exercises.json')
    const records: unknown = answer.ok && (await answer.json())
    return Array.isArray(records) ? records : null
  } catch {
    return null
  }
}

/** The platform's additions to the file. */
export async function readAdditions(): Promise<CustomExerciseRow[] | null> {
  return (await sb.from('custom_exercises').select('id,name,muscle_group,video_url,cues').order('id')).data
}
