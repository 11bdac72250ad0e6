/**
 * Computes today's meals for the tiles, the meal dialog, the sums and the shared picture, so that all of them show the
 * same numbers. Choices within a meal apply only to today. The page forgets them when it closes, but finds those of an
 * eaten meal in the food log.
 */
import { PLAN_PREFIX } from '../../../../domain/nutrition/eaten.ts'
import { valuesIn } from '../../../../domain/nutrition/foods.ts'
import {
  guessMealKind,
  type Meal,
  type MealItem,
  type MealOption,
  macroSum,
  mealKindIcon,
  type Values,
} from '../../../../domain/nutrition/menu.ts'
import { gramsNamed } from '../../../../domain/nutrition/units.ts'
import { requestKeyFor } from '../../../rows/once.ts'
import type { FoodRow, NewFood } from './rows.ts'

/** A food that replaces an item, in the amount with the same calories. */
export interface Swap extends Values {
  name: string
  grams: number
}

/** Today's choices, by the meal's index in the menu. */
interface Choices {
  /** The chosen option. 0 is the first one. */
  picks: ReadonlyMap<number, number>
  /** Replaced foods, by `<meal>_<item>`. Null: the menu's own food. Only the first option has replacements. */
  swaps: ReadonlyMap<string, Swap | null>
}

export interface TileItem {
  item: MealItem
  swap: Swap | undefined
}

export interface Tile {
  meal: Meal
  /** The meal's index in the menu. */
  index: number
  options: readonly MealOption[]
  /** The index of the shown option. */
  option: number
  /** The trainee chose this option. */
  isPicked: boolean
  items: readonly TileItem[]
  totals: Values
  isEaten: boolean
  /** Eaten, but not stored yet. */
  isUnsaved: boolean
}

export const swapKey = (meal: number, item: number): string => `${meal}_${item}`

/** `eaten`: today's food log. Meals with the same name are marked as eaten together. */
export function tileOf(
  meal: Meal,
  index: number,
  { picks, swaps }: Choices,
  eaten: readonly FoodRow[],
): Tile {
  const options = [{ label: '', items: meal.items }, ...(meal.variants ?? [])].map(
    ({ label, items }, optionIndex) => ({
      label: label || `אופציה ${optionIndex + 1}`,
      items,
    }),
  )
  const rows = eaten.filter(({ meal_type }) => meal_type === PLAN_PREFIX + meal.meal)
  const logged = loggedOption(options, rows)
  const picked = picks.get(index) ?? logged?.option
  const option = picked !== undefined && options[picked] ? picked : 0
  const items = options[option]!.items.map((item, itemIndex) => {
    const chosen = swaps.get(swapKey(index, itemIndex))
    const swap = chosen === undefined ? logged?.swaps.get(item) : chosen
    return { item, swap: (!option && swap) || undefined }
  })
  return {
    meal,
    index,
    options,
    option,
    isPicked: picked !== undefined,
    items,
    totals: macroSum(items.map(({ item, swap }) => swap ?? item)),
    isEaten: rows.length > 0,
    isUnsaved: rows.some(({ state }) => state === 'unsaved'),
  }
}

/** Finds the eaten option in the log, with the foods that replaced its items. Null if the menu has changed since. */
function loggedOption(options: readonly MealOption[], rows: readonly FoodRow[]) {
  for (const [option, { items }] of options.entries()) {
    const named = items.filter(({ food }) => food)
    if (!rows.length || named.length !== rows.length) continue
    const others = named.flatMap((item, index) =>
      isRowOf(item, rows[index]!) ? [] : [{ item, row: rows[index]! }],
    )
    const areReplaced = others.every(({ item, row }) =>
      item.alternatives?.some(({ name }) => name === row.food_name),
    )
    if (!others.length || (!option && areReplaced))
      return {
        option,
        swaps: new Map(others.map(({ item, row }) => [item, { ...row, name: row.food_name }])),
      }
  }
  return null
}

const isRowOf = ({ food, calories }: MealItem, row: FoodRow): boolean =>
  row.food_name === food && row.calories === Math.round(calories)

const leadingNumber = (quantity: string): number =>
  Number.parseFloat(/^\s*(\d+(\.\d+)?)/.exec(quantity)?.[1] ?? '0')

/**
 * Returns the rows to log for an eaten meal, one for each item with a name. Their keys are derived from the content, so
 * two devices that mark the same meal store the same rows.
 */
export const rowsOfMeal = ({ meal, items }: Tile, log_date: string): NewFood[] =>
  items
    .map(({ item, swap }, itemIndex) => ({
      entry: requestKeyFor(`${log_date} ${itemIndex} ${meal.meal}`),
      log_date,
      meal_type: PLAN_PREFIX + meal.meal,
      food_name: swap?.name ?? item.food,
      grams: swap?.grams ?? (gramsNamed(item.quantity) || leadingNumber(item.quantity) || 100),
      ...valuesIn(swap ?? item, 100), // all of it: this only rounds
    }))
    .filter(({ food_name }) => food_name)

/** Guesses the icon from the meal's name. */
export const mealIcon = (name: string): string => mealKindIcon(guessMealKind(name))
