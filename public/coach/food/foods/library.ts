/**
 * The food library of the panel: the food file, then the coach's own foods. It is replaced as a whole, never
 * changed: what was worked out about its foods hangs on the list.
 */
import type { Answer, Tables } from '../../../../backend/client/client.ts'
import type { Library } from '../../../../domain/nutrition/alternatives.ts'
import { type Foods, fileFoods, withOwnFoods } from '../../../../domain/nutrition/foods.ts'
import { sb } from '../../../backend.ts'
import { selfHealSW } from '../../../device/self-heal.ts'
import { reading } from '../../../rows/reading.ts'
import { LATE, readFoodFile } from '../../../shared/libraries.ts'
import { panel } from '../../state.ts'

export type OwnFood = Tables['coach_foods']['row']

/** By name. */
export const ownFoods = reading((_: typeof panel) =>
  sb.from('coach_foods').select().eq('coach_email', panel.coachEmail).order('name'),
)

const foodFile = reading(async (_: typeof panel): Promise<Answer<Foods>> => {
  const answer = await readFoodFile()
  if (answer.error && answer.error.code !== LATE) void selfHealSW()
  return answer.error ? answer : { data: fileFoods(answer.data), error: null }
})

/** Never fails: without the file the coach's own foods are all there are. */
export const loadFoodItems = (): Promise<unknown> => Promise.all([foodFile.load(panel), ownFoods.load(panel)])

const nothingRead = { file: [] as Foods, own: [] as readonly OwnFood[] }
let known = { ...nothingRead, library: libraryOf([]) }

export function foodLibrary(): Library {
  const file = foodFile.of(panel) ?? nothingRead.file
  const own = ownFoods.of(panel) ?? nothingRead.own
  if (file !== known.file || own !== known.own)
    known = { file, own, library: libraryOf(withOwnFoods(file, own)) }
  return known.library
}

/** Unasked, 25 alternatives are offered; whoever types a name gets 60. */
function libraryOf(foods: Foods): Library {
  return { foods, kosher: true, offered: 25, found: 60, counted: true }
}
