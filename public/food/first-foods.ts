/** What the library's page brings along: the foods that are in sight first. Nobody waits for the whole table. */
import { type LibraryFood, libraryFoods } from '../../domain/nutrition/food-shelves.ts'
import table from '../data/food_all.json?raw'

export interface FirstFoods {
  /** By name: so many fill the largest screen. */
  foods: LibraryFood[]
  /** How many the whole table has. */
  count: number
}

const all = libraryFoods(JSON.parse(table))
const first: FirstFoods = { foods: all.slice(0, 40), count: all.length }
const text = JSON.stringify(first).replaceAll('<', '\\u003c')

export default `<script type="application/json" id="first-foods">${text}</script>`
