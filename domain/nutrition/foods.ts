/**
 * Food lists: the packaged food file, a coach's own foods, the platform's table. The order of a list matters,
 * since the first match wins everywhere, and a list is never changed in place: what was once worked out about
 * its foods holds for good.
 */
import type { Values } from './menu.ts'

/** Values are those of 100 grams. */
export interface Food extends Values {
  /** File ids as they are, own foods below 0. */
  id: number
  name: string
  fiber?: number
  /** Grams of one of each, where known. */
  unit_g?: number | null
  tbsp_g?: number | null
  tsp_g?: number | null
  cup_g?: number | null
  portion_g?: number | null
}

export type Foods = readonly Food[]

type Decimal = string | null

/** What is read of a record of `food_all.json`. Numbers are decimal texts. */
export interface FoodFileRecord {
  product_id: number
  description: string
  energy_value: Decimal
  protein: Decimal
  carbohydrates: Decimal
  fat: Decimal
  fiber: Decimal
  grams_per_unit: Decimal
  grams_per_portion: Decimal
  grams_per_teaspoon: Decimal
  grams_per_tablespoon: Decimal
  grams_per_cup: Decimal
}

/** A food as `food_items` and `coach_foods` store it. */
interface FoodRow {
  id: number
  name: string
  calories: number | null
  protein: number | null
  carbs: number | null
  fat: number | null
  fiber?: number | null
  unit_g?: number | null
}

/** The file's foods. What has neither a name nor calories nor protein is of no use in a menu. */
export const fileFoods = (records: readonly FoodFileRecord[]): Food[] =>
  records
    .map(
      (record): Food => ({
        id: record.product_id,
        name: (record.description ?? '').trim(),
        calories: tenths(record.energy_value),
        protein: tenths(record.protein),
        carbs: tenths(record.carbohydrates),
        fat: tenths(record.fat),
        fiber: tenths(record.fiber),
        unit_g: tenths(record.grams_per_unit) || null,
        tbsp_g: tenths(record.grams_per_tablespoon) || null,
        tsp_g: tenths(record.grams_per_teaspoon) || null,
        cup_g: tenths(record.grams_per_cup) || null,
        portion_g: tenths(record.grams_per_portion) || null,
      }),
    )
    .filter(({ name, calories, protein }) => name && (calories > 0 || protein > 0))

const tenths = (decimal: Decimal | undefined): number => Math.round((Number(decimal) || 0) * 10) / 10

export const rowFood = (row: FoodRow): Food => ({
  id: row.id,
  name: row.name,
  calories: row.calories ?? 0,
  protein: row.protein ?? 0,
  carbs: row.carbs ?? 0,
  fat: row.fat ?? 0,
  fiber: row.fiber ?? 0,
  unit_g: row.unit_g || null,
})

/** The file's foods and then the coach's own. Always add to the list as the file gave it. */
export const withOwnFoods = (file: Foods, rows: readonly FoodRow[]): Food[] => [
  ...file,
  ...rows.map((row) => ({ ...rowFood(row), id: -row.id })),
]

/** Names are written with all kinds of quote marks, and the AI answers in its own. */
export const _normFood = (name: string | null | undefined): string =>
  (name ?? '')
    .replace(/[׳'’`´]/g, "'")
    .replace(/[״"“”]/g, '"')
    .replace(/\s+/g, ' ')
    .trim()

interface KnownNames {
  written: Map<string, Food>
  keys: Map<string, Food>
}

const known = new WeakMap<Foods, KnownNames>()

function namesOf(foods: Foods): KnownNames {
  let names = known.get(foods)
  if (!names) {
    names = { written: new Map(), keys: new Map() }
    for (const food of foods) {
      const key = _normFood(food.name)
      if (!names.written.has(food.name)) names.written.set(food.name, food)
      if (!names.keys.has(key)) names.keys.set(key, food)
    }
    known.set(foods, names)
  }
  return names
}

/** The food of that name, else the first one whose name contains it or lies inside it. */
export function findFood(name: string | null | undefined, foods: Foods): Food | null {
  const key = _normFood(name)
  if (!key) return null
  const { keys } = namesOf(foods)
  const exact = keys.get(key)
  if (exact) return exact
  for (const [other, food] of keys) if (other && (other.includes(key) || key.includes(other))) return food
  return null
}

/** The first food written exactly so. */
export const foodNamed = (name: string, foods: Foods): Food | null => namesOf(foods).written.get(name) ?? null

/** By exact name in one list after another. Without calories a food counts as missing. */
export function foodFrom(name: string, ...lists: Foods[]): Food | null {
  const found = lists.map((foods) => foodNamed(name, foods))
  return found.find((food) => food && food.calories > 0) ?? null
}

/** While a name is typed: the first 8 foods that contain the text as it stands. */
export function suggestedFoods(typed: string, foods: Foods): Food[] {
  const text = typed.trim()
  return text ? foods.filter(({ name }) => name.includes(text)).slice(0, 8) : []
}
