/**
 * Foods and recipes. They come after the tab is drawn, since only search, alternatives and the AI chat need them. Each
 * is read once; one that fails is read again when the line is back.
 */
import type { Answer, Tables } from '../../../../backend/client/client.ts'
import { foodFrom } from '../../../../domain/nutrition/food-names.ts'
import { type Food, type Foods, fileFoods, rowFood } from '../../../../domain/nutrition/foods.ts'
import { sb } from '../../../backend.ts'
import { whenLineIsBack } from '../../../device/line.ts'
import { readFoodFile } from '../../../shared/libraries.ts'
import { changed } from '../../../ui/draw.ts'
import { app } from '../../state.ts'

export type Recipe = Tables['recipes']['row']

/** Null: not read yet. */
export const libraries = {
  /** The platform's foods, its staples in front. */
  foodItems: null as Foods | null,
  recipes: null as readonly Recipe[] | null,
  /** What only an alternative may need: the foods of his coach, then those of the food file. */
  coachFoods: null as Foods | null,
  fileFoods: null as Foods | null,
}

let reading: Promise<void> | null = null

export function loadLibraries(): Promise<void> {
  reading ??= readMissing().finally(() => {
    reading = null
  })
  return reading
}

async function readMissing(): Promise<void> {
  const { foodItems, recipes } = libraries
  await Promise.all([foodItems ?? readFoodItems(), recipes ?? readRecipes()])
  changed()
  if (!libraries.foodItems || !libraries.recipes) whenLineIsBack(loadLibraries)
}

async function readFoodItems(): Promise<void> {
  const answer = await sb.from('food_items').select('id,name,calories,protein,carbs,fat').order('id')
  libraries.foodItems = foodsOf(answer)
}

async function readRecipes(): Promise<void> {
  libraries.recipes = (await sb.from('recipes').select().order('type')).data
}

const foodsOf = ({ data }: Answer<Parameters<typeof rowFood>[0][]>): Foods | null =>
  data?.map(rowFood) ?? null

/** Null as well where none of the lists, as far as they were read, has it with its calories. */
export const alternativeFood = (name: string): Food | null => foodFrom(name, ...lists())

const lists = (): Foods[] =>
  [libraries.foodItems, libraries.coachFoods, libraries.fileFoods].filter((foods) => foods !== null)

const isMissing = (names: readonly string[]): boolean => names.some((name) => !alternativeFood(name))

let looking: Promise<void> | null = null

/** Reads the further lists, one after the other, as long as one of these foods is missing. */
export async function lookFor(names: readonly string[]): Promise<void> {
  await looking
  looking = look(names)
  await looking
}

async function look(names: readonly string[]): Promise<void> {
  if (!libraries.foodItems) await loadLibraries()
  if (!libraries.foodItems) return
  const coach_email = app.clientData?.coach_email
  if (isMissing(names) && !libraries.coachFoods && coach_email) {
    libraries.coachFoods = foodsOf(await sb.from('coach_foods').select().eq('coach_email', coach_email))
    changed()
  }
  if (!isMissing(names) || libraries.fileFoods) return
  const records = await readFoodFile()
  libraries.fileFoods = records ? fileFoods(records) : null
  changed()
}
