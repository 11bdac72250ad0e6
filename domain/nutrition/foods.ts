/**
 * Food lists, built from the food file that ships with the site, a coach's own foods, and the platform's table. Keep a
 * list's order, because the first match wins everywhere. Never change a list in place, because matches are cached.
 */
import { type Values, valuesOf } from './menu.ts'

/** A food with its values per 100 grams. */
export interface Food extends Values {
  /** The id in the file. Ids of the coach's own foods are negative. */
  id: number
  name: string
  fiber?: number
  /** Weight of one piece, tablespoon, teaspoon, cup and portion in grams, if known. */
  unit_g?: number | null
  tbsp_g?: number | null
  tsp_g?: number | null
  cup_g?: number | null
  portion_g?: number | null
}

export type Foods = readonly Food[]

type Decimal = string | null

/** The used fields of a record in `food_all.json`. Numbers are stored as decimal text. */
export interface FoodFileRecord {
  product_id: number
  description: string
  english_description?: string
  energy_value: Decimal
  protein: Decimal
  carbohydrates: Decimal
  fat: Decimal
  fiber: Decimal
  sodium?: Decimal
  grams_per_unit: Decimal
  grams_per_portion: Decimal
  grams_per_teaspoon: Decimal
  grams_per_tablespoon: Decimal
  grams_per_cup: Decimal
}

/** A row of the tables `food_items` and `coach_foods`. */
export interface FoodRow {
  id: number
  name: string
  calories: number | null
  protein: number | null
  carbs: number | null
  fat: number | null
  fiber?: number | null
  unit_g?: number | null
}

export const fileFood = (record: FoodFileRecord) => ({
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
})

/** Converts the file's records to foods. Leaves out those without a name, and those without calories and protein. */
export const fileFoods = (records: readonly FoodFileRecord[]): Food[] =>
  records.map(fileFood).filter(({ name, calories, protein }) => name && (calories > 0 || protein > 0))

/** Rounds to one decimal. A missing value becomes 0. */
export const tenths = (decimal: Decimal | number | undefined): number =>
  Math.round((Number(decimal) || 0) * 10) / 10

const scaled = (per100: number, grams: number) => (per100 * grams) / 100

/** Returns the values of this many grams of a food. */
export const valuesIn = (food: Values, grams: number): Values => ({
  calories: Math.round(scaled(food.calories, grams)),
  protein: tenths(scaled(food.protein, grams)),
  carbs: tenths(scaled(food.carbs, grams)),
  fat: tenths(scaled(food.fat, grams)),
})

export const rowFood = (row: FoodRow): Food => ({
  id: row.id,
  name: row.name,
  ...valuesOf(row),
  fiber: row.fiber ?? 0,
  unit_g: row.unit_g || null,
})

/** Adds the coach's own foods before the file's, because their values count when both have a food of that name. */
export const withOwnFoods = (file: Foods, rows: readonly FoodRow[]): Food[] => [
  ...rows.map((row) => ({ ...rowFood(row), id: -row.id })),
  ...file,
]
