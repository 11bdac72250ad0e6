/** The foods visible at first, which are part of the page, so that nobody waits for the whole table. */
import { type LibraryFood, libraryFoods, SHELVES, type Shelf } from '../../domain/nutrition/food-shelves.ts'
import table from '../data/food_all.json?raw'

export interface FirstFoods {
  /** Sorted by name. Enough to fill the largest screen. */
  foods: LibraryFood[]
  /** The number of foods in the whole table. */
  count: number
  /** The shelves that have foods, in the order of the page. */
  shelves: Shelf[]
}

const all = libraryFoods(JSON.parse(table))
const filled = new Set(all.map(({ shelf }) => shelf))
const first: FirstFoods = {
  foods: all.slice(0, 40),
  count: all.length,
  shelves: (Object.keys(SHELVES) as Shelf[]).filter((shelf) => filled.has(shelf)),
}
const text = JSON.stringify(first).replaceAll('<', '\\u003c')

export default `<script type="application/json" id="first-foods">${text}</script>`
