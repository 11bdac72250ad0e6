/**
 * The meals of his day as tile, window, sums and picture show them: worked out once, so that none of them tells
 * another number. What he chooses in a meal holds for today and is forgotten with the page.
 */
import { valuesIn } from '../../../../domain/nutrition/amounts.ts'
import { PLAN_PREFIX } from '../../../../domain/nutrition/eaten.ts'
import type { Food } from '../../../../domain/nutrition/foods.ts'
import {
  guessMealKind,
  MEAL_KINDS,
  type Meal,
  type MealItem,
  type MealOption,
  macroSum,
  type Values,
} from '../../../../domain/nutrition/menu.ts'
import { gramsNamed } from '../../../../domain/nutrition/units.ts'
import { entryAbout } from '../../../rows/once.ts'
import type { FoodRow, NewFood } from './rows.ts'

/** Another food in an item's place, in the same weight. */
export interface Swap extends Values {
  name: string
  grams: number
}

/** What he chose today, by the place of the meal in the menu. */
interface Choices {
  /** 0 is the first option. */
  picks: ReadonlyMap<number, number>
  /** Of the first option alone, by `<meal>_<item>`. */
  swaps: ReadonlyMap<string, Swap>
}

export interface TileItem {
  item: MealItem
  swap: Swap | undefined
}

export interface Tile {
  meal: Meal
  /** Its place in the menu. */
  index: number
  options: readonly MealOption[]
  /** Which of them is shown. */
  option: number
  /** He chose it himself. */
  isPicked: boolean
  items: readonly TileItem[]
  totals: Values
  isEaten: boolean
  /** It is eaten, but not stored yet. */
  isUnsaved: boolean
}

export const swapKey = (meal: number, item: number): string => `${meal}_${item}`

/** `eaten`: what he logged today. Two meals of one name are eaten together. */
export function tileOf(
  meal: Meal,
  index: number,
  { picks, swaps }: Choices,
  eaten: readonly FoodRow[],
): Tile {
  const options = [{ label: '', items: meal.items }, ...(meal.variants ?? [])].map(
    ({ label, items }, place) => ({
      label: label || `אופציה ${place + 1}`,
      items,
    }),
  )
  const picked = picks.get(index)
  const option = picked !== undefined && options[picked] ? picked : 0
  const items = options[option]!.items.map((item, place) => ({
    item,
    swap: option ? undefined : swaps.get(swapKey(index, place)),
  }))
  const rows = eaten.filter(({ meal_type }) => meal_type === PLAN_PREFIX + meal.meal)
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

const leadingNumber = (quantity: string): number =>
  Math.round(Number.parseFloat(/^\s*(\d+(\.\d+)?)/.exec(quantity)?.[1] ?? '0'))

/** The weight that an amount names in words, as "2 כוסות (240 גרם)" does. A bare number may count pieces. */
const saidWeight = (quantity: string): number =>
  /\d\s*$/.test(quantity) ? 0 : Math.round(gramsNamed(quantity) ?? 0)

/** The weight in which another food takes the item's place. A small number counts pieces: then it is 100 grams. */
export function altGrams({ quantity }: MealItem): number {
  const number = leadingNumber(quantity)
  return saidWeight(quantity) || (number >= 20 ? number : 100)
}

export function swapFor(item: MealItem, food: Food): Swap {
  const grams = altGrams(item)
  return { name: food.name, grams, ...valuesIn(food, grams) }
}

const tenths = (value: number): number => Math.round(value * 10) / 10

/**
 * What is logged when he has eaten it: a row for each item that has a name. Two of his devices that mark the same meal
 * store the same rows.
 */
export const rowsOfMeal = ({ meal, items }: Tile, log_date: string): NewFood[] =>
  items
    .map(({ item, swap }, place) => {
      const { calories, protein, carbs, fat } = swap ?? item
      return {
        entry: entryAbout(`${log_date} ${place} ${meal.meal}`),
        log_date,
        meal_type: PLAN_PREFIX + meal.meal,
        food_name: swap?.name ?? item.food,
        grams: swap?.grams ?? (saidWeight(item.quantity) || leadingNumber(item.quantity) || 100),
        calories: Math.round(calories),
        protein: tenths(protein),
        carbs: tenths(carbs),
        fat: tenths(fat),
      }
    })
    .filter(({ food_name }) => food_name)

/** A coach may leave a meal without a name. */
export const mealTitle = ({ meal }: Meal): string => meal || 'ארוחה'

/** By what its name tells. */
export const mealIcon = (name: string): string => MEAL_KINDS[guessMealKind(name)]?.split(' ')[0] ?? '🍴'
