/** The foods for menus on the console: the platform's own, then the staples missing among them. */
import type { Tables } from '../../../backend/client/client.ts'
import type { Library } from '../../../domain/nutrition/alternatives.ts'
import { foodFrom } from '../../../domain/nutrition/food-names.ts'
import { type Food, rowFood } from '../../../domain/nutrition/foods.ts'
import { memoized } from '../../ui/records.ts'
import { foodRows } from '../libraries/lists.ts'
import { wholePage } from '../people.ts'
import { FOOD_DB_LOCAL, getMergedFoodList } from './staples.ts'

/** Empty until the list has loaded: the staples make up for an empty list, not for one that failed to load. */
const read = memoized((rows?: readonly Tables['food_items']['row'][]) => {
  const items = rows?.map(rowFood)
  const foods = items ? getMergedFoodList(items) : []
  return { items, library: { foods, isLoaded: !!items, kosher: false, offered: 7, found: 7 } }
})

export const foodLibrary = (): Library => read(foodRows.of(wholePage)).library

/** Resolves when the library has loaded, however slow the connection is. */
export const foodsLoaded = (): Promise<unknown> => foodRows.whenKnown(wholePage)

export const loadFoods = (): Promise<unknown> => foodRows.answer(wholePage)

/** Finds a food by its exact name only. */
export function findFood(name: string): Food | null {
  const { items } = read(foodRows.of(wholePage))
  return items ? foodFrom(name, items, FOOD_DB_LOCAL) : null
}
