/** What the library's page brings along: the foods that are in sight first. Nobody waits for the whole table. */
import { type LibraryFood, libraryFoods, SHELVES, type Shelf } from '../../domain/nutrition/food-shelves.ts'
import table from '../data/food_all.json?raw'

export interface FirstFoods {
  /** By name: so many fill the largest screen. */
  foods: LibraryFood[]
  /** How many the whole table has. */
  count: number
  /** Those with any food on them, in the order of the page. */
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
