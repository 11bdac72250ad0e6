/** Foods and recipes. Lists load when they are first needed. Those that can change load again on each new day. */
import type { Tables } from '../../../../backend/client/client.ts'
import { type Foods, rowFood } from '../../../../domain/nutrition/foods.ts'
import { sb } from '../../../backend.ts'
import { mapAnswer, reading } from '../../../rows/reading.ts'
import type { Person } from '../../../shared/libraries/files.ts'
import { menuWriter } from '../../../shared/libraries/foods.ts'
import { type App, app } from '../../state.ts'

export type Recipe = Tables['recipes']['row']

const foodsOf = (rows: Parameters<typeof rowFood>[0][]): Foods => rows.map(rowFood)

/** The platform's foods, staples first. */
export const foodItems = reading(async (_: App) =>
  mapAnswer(await sb.from('food_items').select('id,name,calories,protein,carbs,fat').order('id'), foodsOf),
)

export const recipes = reading((_: App) => sb.from('recipes').select().order('type'))

/** Runs when the menu is first shown on a day. */
export const loadLibraries = (): Promise<unknown> => Promise.all([foodItems.load(app), recipes.load(app)])

/** Whoever writes the trainee's menu. Their foods have the values that the menu was written with. */
export const writer: Person = {
  get email() {
    return app.clientData ? menuWriter(app.clientData) : ''
  },
}
