/**
 * Computes today's meals for the tiles, the meal dialog, the sums and the shared picture, so that all of them show the
 * same numbers. Choices within a meal apply only to today, and only until it is eaten. An eaten meal shows its rows in
 * the food log, because the coach may have changed, renamed or removed the meal since.
 */
import { eatenMeals, gramsEaten, PLAN_PREFIX } from '../../../../domain/nutrition/eaten.ts'
import { valuesIn } from '../../../../domain/nutrition/foods.ts'
import {
  guessMealKind,
  type Meal,
  type MealItem,
  type MealOption,
  macroSum,
  mealKindIcon,
  newItem,
  type Values,
  valuesOf,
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
  /** Replaced foods, by `<meal>_<item>`. Only the first option has replacements. */
  swaps: ReadonlyMap<string, Swap>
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
  /** The index of the shown option. `NO_OPTION` if the menu no longer has what was eaten. */
  option: number
  /** The trainee chose this option. */
  isPicked: boolean
  items: readonly TileItem[]
  totals: Values
  /** What the menu has for this meal. Differs from `totals` if it has changed since the meal was eaten. */
  planned: Values
  /** The meal's rows in the food log. They may have its former name. */
  rows: readonly FoodRow[]
  isEaten: boolean
  /** The menu has no food for it, because what was there has been left out. */
  isEmpty: boolean
  /** Eaten, but not stored yet. */
  isUnsaved: boolean
}

export const swapKey = (meal: number, item: number): string => `${meal}_${item}`

export const NO_OPTION = -1
/** The index of eaten meals that the menu doesn't have, or not for this kind of day. */
const NOT_SHOWN = -1

const typeOf = ({ meal }: Meal): string => PLAN_PREFIX + meal

/**
 * Returns the shown meals of the menu, then all others that were eaten today. Meals with the same name are marked as eaten
 * together. `eaten`: today's food log.
 */
export function tilesIn(
  menu: readonly Meal[],
  isShown: (meal: Meal) => boolean,
  choices: Choices,
  eaten: readonly FoodRow[],
): Tile[] {
  const logged = new Map<string, FoodRow[]>()
  for (const { fromMenu, rows } of eatenMeals(eaten)) if (fromMenu) logged.set(rows[0]!.meal_type, rows)
  for (const [type, rows] of logged) {
    const renamed = menu.some((meal) => typeOf(meal) === type) ? null : renamedMeal(menu, type, rows)
    if (!renamed || logged.has(renamed)) continue
    logged.delete(type)
    logged.set(renamed, rows)
  }
  const tiles = menu.flatMap((meal, index) =>
    isShown(meal) ? [tileOf(meal, index, choices, logged.get(typeOf(meal)) ?? [])] : [],
  )
  for (const { meal } of tiles) logged.delete(typeOf(meal))
  const others = [...logged].map(([type, rows]) => {
    const meal = { meal: type.slice(PLAN_PREFIX.length), items: [] }
    return tileOf(meal, NOT_SHOWN, choices, rows)
  })
  return [...tiles, ...others]
}

/** Finds the meal with exactly the logged foods. Null if there are several with different names. */
function renamedMeal(menu: readonly Meal[], logged: string, rows: readonly FoodRow[]): string | null {
  const isSame = (meal: Meal) =>
    !areOtherMeals(logged, typeOf(meal)) && loggedOption(optionsOf(meal), rows)?.swaps.size === 0
  const [type, ...others] = new Set(menu.filter(isSame).map(typeOf))
  return type && !others.length ? type : null
}

const NUMBER = /\d+|(?<!\p{L})(?:ראשונה|שניי?ה|שלישית|רביעית|[א-ו](?=['׳]))/u

/** Tells whether two names can't be one meal's: breakfast and dinner, or the first and the second snack. */
function areOtherMeals(name: string, other: string): boolean {
  const [kind, otherKind] = [guessMealKind(name), guessMealKind(other)]
  if (kind !== otherKind) return !!kind && !!otherKind
  const [number, otherNumber] = [name, other].map((text) => NUMBER.exec(text)?.[0] ?? '1')
  return number !== otherNumber
}

const optionsOf = ({ items, variants = [] }: Meal): MealOption[] =>
  [{ label: '', items }, ...variants].map(({ label, items }, index) => ({
    label: label || `אופציה ${index + 1}`,
    items,
  }))

/** `rows`: the meal's rows in today's food log. */
function tileOf(meal: Meal, index: number, { picks, swaps }: Choices, rows: readonly FoodRow[]): Tile {
  const options = optionsOf(meal)
  const isEaten = rows.length > 0
  const logged = loggedOption(options, rows)
  const picked = isEaten ? logged?.option : picks.get(index)
  const option = picked !== undefined && options[picked] ? picked : 0
  const items = options[option]!.items.map((item, itemIndex) => {
    const swap = isEaten ? logged?.swaps.get(item) : swaps.get(swapKey(index, itemIndex))
    return { item, swap: (!option && swap) || undefined }
  })
  const planned = macroSum(items.map(({ item, swap }) => swap ?? item))
  const isInMenu = !isEaten || logged
  return {
    meal,
    index,
    options,
    option: isInMenu ? option : NO_OPTION,
    isPicked: picked !== undefined,
    items: isInMenu ? items : rows.map((row) => loggedItem(row, options)),
    totals: isEaten ? macroSum(rows) : planned,
    planned,
    rows,
    isEaten,
    isEmpty: !isEaten && !options.some(({ items }) => items.some(({ food }) => food)),
    isUnsaved: rows.some(({ state }) => state === 'unsaved'),
  }
}

/** Returns the menu's own item if that is still the same, because its amount may be in pieces. */
function loggedItem(row: FoodRow, options: readonly MealOption[]): TileItem {
  const same = options.flatMap(({ items }) => items).find((item) => isRowOf(item, row))
  const grams = gramsEaten(row)
  const logged = { ...newItem(), ...valuesOf(row), food: row.food_name, quantity: grams ? `${grams}g` : '' }
  return { item: same ?? logged, swap: undefined }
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

/** The key of an item in an eaten meal. Two devices that mark the same meal store the same rows. */
const entryOf = (log_date: string, itemIndex: number, meal_type: string): string =>
  requestKeyFor(`${log_date} ${itemIndex} ${meal_type.slice(PLAN_PREFIX.length)}`)

/**
 * Moves a logged food to another day. An item of a menu meal gets its key for that day: with the old one, the same meal
 * couldn't be marked on the day that it came from.
 */
export function onDay(row: FoodRow, log_date: string): FoodRow {
  const isItem = (_: unknown, index: number) => entryOf(row.log_date, index, row.meal_type) === row.entry
  const itemIndex = Array.from({ length: 100 }).findIndex(isItem)
  return { ...row, log_date, ...(itemIndex >= 0 && { entry: entryOf(log_date, itemIndex, row.meal_type) }) }
}

/** Returns the rows to log for an eaten meal, one for each item with a name. */
export const rowsOfMeal = ({ meal, items }: Tile, log_date: string): NewFood[] =>
  items
    .map(({ item, swap }, itemIndex) => ({
      entry: entryOf(log_date, itemIndex, typeOf(meal)),
      log_date,
      meal_type: typeOf(meal),
      food_name: swap?.name ?? item.food,
      grams: swap?.grams ?? (gramsNamed(item.quantity) || leadingNumber(item.quantity) || 100),
      ...valuesIn(swap ?? item, 100), // all of it: this only rounds
    }))
    .filter(({ food_name }) => food_name)

/** Guesses the icon from the meal's name. */
export const mealIcon = (name: string): string => mealKindIcon(guessMealKind(name))
