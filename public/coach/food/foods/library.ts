/**
 * The food library of the panel: the food file, then the coach's own foods. It is replaced as a whole, never
 * changed: what was worked out about its foods hangs on the list.
 */
import type { Tables } from '../../../../backend/client/client.ts'
import type { Library } from '../../../../domain/nutrition/alternatives.ts'
import { type Food, type Foods, fileFoods, withOwnFoods } from '../../../../domain/nutrition/foods.ts'
import { sb } from '../../../backend.ts'
import { whenLineIsBack } from '../../../device/line.ts'
import { selfHealSW } from '../../../device/self-heal.ts'
import { readFoodFile } from '../../../shared/libraries.ts'
import { changed } from '../../../ui/draw.ts'
import { panel } from '../../state.ts'

export type OwnFood = Tables['coach_foods']['row']

export const own = {
  /** By name. Those known stay when they can't be read again. */
  foods: [] as readonly OwnFood[],
  hasFailed: false,
}

let file: readonly Food[] = []
let library = libraryOf([])

/** Unasked, 25 alternatives are offered; whoever types a name gets 60. */
function libraryOf(foods: Foods): Library {
  return { foods, kosher: true, offered: 25, found: 60 }
}

export const foodLibrary = (): Library => library

/** Never fails: without the file the coach's own foods are all there are. */
export async function loadFoodItems(): Promise<void> {
  const [records] = await Promise.all([readFoodFile(), readOwn()])
  if (records) file = fileFoods(records)
  show()
  if (!records || own.hasFailed) whenLineIsBack(loadFoodItems)
  if (records === null) void selfHealSW()
}

/** Reads the coach's own foods again. */
export async function loadCoachFoods(): Promise<void> {
  await readOwn()
  show()
}

async function readOwn(): Promise<void> {
  const { data } = await sb.from('coach_foods').select().eq('coach_email', panel.coachEmail).order('name')
  own.hasFailed = !data
  if (data) own.foods = data
}

function show(): void {
  library = libraryOf(withOwnFoods(file, own.foods))
  changed()
}
