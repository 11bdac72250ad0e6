/** The parts of the exercise and food libraries that all pages share. Null: it could not be read. Undefined: no answer came. */
import type { FoodFileRecord } from '../../domain/nutrition/foods.ts'
import type { CustomExerciseRow, ExerciseFileRecord } from '../../domain/training/exercise-library.ts'
import { sb } from '../backend.ts'

export const readExerciseFile = () => readFile<ExerciseFileRecord>('/data/strength_exercises.json')

export const readFoodFile = () => readFile<FoodFileRecord>('/data/food_all.json')

const PATIENCE = 30_000

async function readFile<Row>(address: string): Promise<Row[] | null | undefined> {
  try {
    const answer = await fetch(address, { signal: AbortSignal.timeout(PATIENCE) })
    const records: unknown = answer.ok && (await answer.json())
    return Array.isArray(records) ? records : null
  } catch (failure) {
    return (failure as Error).name === 'TimeoutError' ? undefined : null
  }
}

/** The platform's additions to the exercise file. */
export async function readAdditions(): Promise<CustomExerciseRow[] | null> {
  return (await sb.from('custom_exercises').select('id,name,muscle_group,video_url,cues').order('id')).data
}
