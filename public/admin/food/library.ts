/** What menus are made of on the console: the platform's foods, then the staples that these lack. */
import type { Library } from '../../../domain/nutrition/alternatives.ts'
import { foodFrom } from '../../../domain/nutrition/food-names.ts'
import { type Food, type Foods, rowFood } from '../../../domain/nutrition/foods.ts'
import { foodRows } from '../libraries/lists.ts'
import { desk } from '../people.ts'
import { FOOD_DB_LOCAL, getMergedFoodList } from './staples.ts'

interface Known {
  rows: unknown
  items: Foods
  library: Library
}

const libraryOf = (foods: Foods): Library => ({ foods, kosher: false, offered: 7, found: 7 })

/** While the list is not read there is nothing to offer: the staples stand in for an empty one, not for one that failed. */
let known: Known = { rows: undefined, items: [], library: libraryOf([]) }

function read(): Known {
  const rows = foodRows.of(desk)
  if (rows && rows !== known.rows) {
    const items = rows.map(rowFood)
    known = { rows, items, library: libraryOf(getMergedFoodList(items)) }
  }
  return known
}

export const foodLibrary = (): Library => read().library

/** By its exact name alone. */
export const findFood = (name: string): Food | null =>
  read().rows ? foodFrom(name, known.items, FOOD_DB_LOCAL) : null
