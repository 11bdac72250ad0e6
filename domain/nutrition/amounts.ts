/** A food of a meal in another amount: its values and its text follow from the food and its unit. */
import type { Food } from './foods.ts'
import type { MealItem, Values } from './menu.ts'
import { GRAM, gramsNamed, typedAmount, type Unit } from './units.ts'

const scaled = (per100: number, grams: number) => (per100 * grams) / 100
const tenths = (value: number) => Math.round(value * 10) / 10

/** What is in so many grams of a food. */
export const valuesIn = (food: Values, grams: number): Values => ({
  calories: Math.round(scaled(food.calories, grams)),
  protein: tenths(scaled(food.protein, grams)),
  carbs: tenths(scaled(food.carbs, grams)),
  fat: tenths(scaled(food.fat, grams)),
})

/** The unit that the item is counted in. One that its food doesn't have is read as grams. */
export const unitOf = ({ _unit }: MealItem, units: readonly Unit[]): Unit =>
  units.find(({ name }) => name === _unit) ?? GRAM

/** Its values and its text, from its food, its unit and how many of it. An unknown food changes nothing. */
export function recalcItemMacros(item: MealItem, food: Food | null, units: readonly Unit[]): MealItem {
  if (!food) return item
  const unit = unitOf(item, units)
  const count = item._qty || 1
  const grams = count * unit.grams
  const weight = Math.round(grams)
  return {
    ...item,
    ...valuesIn(food, grams),
    calories: tenths(scaled(food.calories, grams)),
    quantity: unit.name === GRAM.name ? `${weight} גרם` : `${count} ${unit.name} (${weight}g)`,
  }
}

/**
 * A typed amount counts the unit that it names, else the chosen one. Where it tells no weight only the text changes,
 * so give the item as it was before the first key: on the way to "5 חופנים" stood 5 grams.
 */
export function onQuantityInput(
  item: MealItem,
  text: string,
  food: Food | null,
  units: readonly Unit[],
): MealItem {
  const written = { ...item, quantity: text }
  const typed = typedAmount(text, units, item.food)
  if (!typed) return written
  return setItemQty(
    { ...written, _unit: typed.unit?.name ?? (item._unit || GRAM.name) },
    typed.count,
    food,
    units,
  )
}

export const setItemUnit = (item: MealItem, unit: string, food: Food | null, units: readonly Unit[]) =>
  recalcItemMacros({ ...item, _unit: unit, _qty: firstCount(unit) }, food, units)

export const setItemQty = (item: MealItem, count: number, food: Food | null, units: readonly Unit[]) =>
  recalcItemMacros({ ...item, _qty: count }, food, units)

const firstCount = (unit: string) => (unit === GRAM.name ? 100 : 1)

/** How many of its unit there are: as it was counted last, else the weight that its text or its calories tell. */
export function countOf(item: MealItem, food: Food | null): number {
  if (item._qty !== undefined) return item._qty
  return gramsNamed(item.quantity) ?? (Math.round(gramsByCalories(item, food)) || 100)
}

/** "3 ביצים" names no weight: then the calories tell it. 0: nothing does. */
export const gramsByCalories = ({ calories }: Values, food: Food | null): number =>
  food?.calories ? (calories / food.calories) * 100 : 0

/** Another food in the item's place, in the weight that its text names, else in 100 grams. */
export function withFood(item: MealItem, food: Food): MealItem {
  const named = gramsNamed(item.quantity)
  const grams = named ?? 100
  return {
    ...item,
    ...valuesIn(food, grams),
    food: food.name,
    quantity: named ? item.quantity : '100 גרם',
    _unit: GRAM.name,
    _qty: grams,
  }
}
