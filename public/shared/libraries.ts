/** The parts of the exercise and food libraries that all pages share. */
import type { Answer } from '../../backend/client/client.ts'
import type { FoodFileRecord } from '../../domain/nutrition/foods.ts'
import type { CustomExerciseRow, ExerciseFileRecord } from '../../domain/training/exercise-library.ts'
import { sb } from '../backend.ts'
import { reading } from '../session/reading.ts'

export const readFoodFile = () => readFile<FoodFileRecord>('/data/food_all.json')

export const readExerciseFile = () => readFile<ExerciseFileRecord>('/data/strength_exercises.json')

const PATIENCE = 30_000

/** The code of a file that did not come in time: the line is slow, and nothing is wrong with the file. */
export const LATE = 'TimeoutError'

async function readFile<Row>(address: string): Promise<Answer<Row[]>> {
  try {
    const answer = await fetch(address, { signal: AbortSignal.timeout(PATIENCE) })
    const records: unknown = answer.ok && (await answer.json())
    if (Array.isArray(records)) return { data: records, error: null }
    return { data: null, error: { code: '', status: answer.status, message: `${address}: no list` } }
  } catch (failure) {
    const { name, message } = failure as Error
    return { data: null, error: { code: name, status: 0, message } }
  }
}

/** The platform's additions to the exercise file. */
export const readAdditions = async (): Promise<Answer<CustomExerciseRow[]>> =>
  sb.from('custom_exercises').select('id,name,muscle_group,video_url,cues').order('id')

/**
 * The platform's own tables, for the page of their owner: whoever needs one there begins with `neededTable`. What he
 * saves in a library stands here at once, so his editors offer it.
 */
export const platform = {}

export const exerciseTable = /* @__PURE__ */ reading((_: typeof platform) =>
  sb.from('exercises').select().order('muscle_group').order('name'),
)

export const foodTable = /* @__PURE__ */ reading((_: typeof platform) =>
  sb.from('food_items').select().order('name'),
)

const needed = /* @__PURE__ */ new Set<object>()

/** Reads it when it is needed for the first time, however often that is said. */
export function neededTable(table: typeof exerciseTable | typeof foodTable): void {
  if (needed.has(table)) return
  needed.add(table)
  void table.load(platform)
}
