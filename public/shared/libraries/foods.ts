/**
 * The foods that menus are made of: the food file, then a person's own foods. The list is replaced as a whole, never
 * changed: what was worked out about its foods hangs on it.
 */
import type { Answer, Tables } from '../../../backend/client/client.ts'
import type { Library } from '../../../domain/nutrition/alternatives.ts'
import { type Foods, fileFoods, withOwnFoods } from '../../../domain/nutrition/foods.ts'
import { sb } from '../../backend.ts'
import { selfHealSW } from '../../device/self-heal.ts'
import { reading } from '../../rows/reading.ts'
import { memoized } from '../../ui/records.ts'
import { LATE, type Person, readFoodFile } from './files.ts'

export type OwnFood = Tables['coach_foods']['row']

/** By name. */
export const ownFoods = reading(({ email }: Person) =>
  sb.from('coach_foods').select().eq('coach_email', email).order('name'),
)

const foodFile = reading(async (_: Person): Promise<Answer<Foods>> => {
  const answer = await readFoodFile()
  if (answer.error && answer.error.code !== LATE) void selfHealSW()
  return answer.error ? answer : { data: fileFoods(answer.data), error: null }
})

/** Never fails: without the file a person's own foods are all there are. */
export const loadFoodItems = (person: Person): Promise<unknown> =>
  Promise.all([foodFile.load(person), ownFoods.load(person)])

/** Unasked, 25 alternatives are offered; whoever types a name gets 60. */
const libraryOf = memoized(
  (file: Foods = [], own: readonly OwnFood[] = []): Library => ({
    foods: withOwnFoods(file, own),
    kosher: true,
    offered: 25,
    found: 60,
    counted: true,
  }),
)

export const foodLibrary = (person: Person): Library => libraryOf(foodFile.of(person), ownFoods.of(person))
