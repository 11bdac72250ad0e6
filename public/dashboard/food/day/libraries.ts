/** Foods and recipes. Lists load when they are first needed. Those that can change load again on each new day. */
import type { Tables } from '../../../../backend/client/client.ts'
import { foodFrom } from '../../../../domain/nutrition/food-names.ts'
import { type Food, type Foods, fileFoods, rowFood } from '../../../../domain/nutrition/foods.ts'
import { sb } from '../../../backend.ts'
import { mapAnswer, reading } from '../../../rows/reading.ts'
import { readFoodFile } from '../../../shared/libraries/files.ts'
import { type App, app } from '../../state.ts'

export type Recipe = Tables['recipes']['row']

const foodsOf = (rows: Parameters<typeof rowFood>[0][]): Foods => rows.map(rowFood)

/** The platform's foods, staples first. */
export const foodItems = reading(async (_: App) =>
  mapAnswer(await sb.from('food_items').select('id,name,calories,protein,carbs,fat').order('id'), foodsOf),
)

export const recipes = reading((_: App) => sb.from('recipes').select().order('type'))

// Only needed to find alternatives: the coach's foods, then those of the food file.

const coachFoods = reading(async ({ clientData }: App) =>
  mapAnswer(
    await sb
      .from('coach_foods')
      .select()
      .eq('coach_email', clientData?.coach_email ?? ''),
    foodsOf,
  ),
)

const fileOfFoods = reading(async (_: App) => mapAnswer(await readFoodFile(), fileFoods))

const lists = [foodItems, coachFoods, fileOfFoods]

/** Runs when the menu is first shown on a day. */
export const loadLibraries = (): Promise<unknown> =>
  Promise.all([foodItems.load(app), recipes.load(app), coachFoods.of(app) && coachFoods.load(app)])

/** Finds a food by name. Returns null if no loaded list has it with its calories. */
export const alternativeFood = (name: string): Food | null =>
  foodFrom(name, ...lists.map((list) => list.of(app) ?? []))

/** Loads the lists one after another until all these foods are found. */
export async function loadUntilFound(names: readonly string[]): Promise<void> {
  const areFound = () => names.every((name) => alternativeFood(name))
  const wasKnown = coachFoods.of(app)
  for (const list of lists) {
    if (areFound()) return
    await list.answer(app)
  }
  // The coach may have added a food since their list was loaded.
  if (wasKnown && !areFound()) await coachFoods.load(app)
}
