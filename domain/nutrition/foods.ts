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

export const tenths = (decimal: Decimal | undefined): number => Math.round((Number(decimal) || 0) * 10) / 10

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
