/** What menus are made of on the console: the platform's foods, then the staples that these lack. */
import type { Tables } from '../../../backend/client/client.ts'
import type { Library } from '../../../domain/nutrition/alternatives.ts'
import { foodFrom } from '../../../domain/nutrition/food-names.ts'
import { type Food, rowFood } from '../../../domain/nutrition/foods.ts'
import { memoized } from '../../ui/records.ts'
import { foodRows } from '../libraries/lists.ts'
import { desk } from '../people.ts'
import { FOOD_DB_LOCAL, getMergedFoodList } from './staples.ts'

/** While the list is not read there is nothing to offer: the staples stand in for an empty one, not for one that failed. */
const read = memoized((rows?: readonly Tables['food_items']['row'][]) => {
  const items = rows?.map(rowFood)
  const foods = items ? getMergedFoodList(items) : []
  return { items, library: { foods, kosher: false, offered: 7, found: 7 } }
})

export const foodLibrary = (): Library => read(foodRows.of(desk)).library

/** By its exact name alone. */
export function findFood(name: string): Food | null {
  const { items } = read(foodRows.of(desk))
  return items ? foodFrom(name, items, FOOD_DB_LOCAL) : null
}
