/** Changes the amount, unit or food of an item in a meal, and recalculates its values and its text. */
import type { Food } from './foods.ts'
import type { MealItem, Values } from './menu.ts'
import { GRAM, gramsNamed, typedAmount, type Unit } from './units.ts'

const scaled = (per100: number, grams: number) => (per100 * grams) / 100
const tenths = (value: number) => Math.round(value * 10) / 10

/** Returns the values of this many grams of a food. */
export const valuesIn = (food: Values, grams: number): Values => ({
  calories: Math.round(scaled(food.calories, grams)),
  protein: tenths(scaled(food.protein, grams)),
  carbs: tenths(scaled(food.carbs, grams)),
  fat: tenths(scaled(food.fat, grams)),
})

/** Returns the item's unit, or grams if its food doesn't have that unit. */
export const unitOf = ({ _unit }: MealItem, units: readonly Unit[]): Unit =>
  units.find(({ name }) => name === _unit) ?? GRAM

/**
 * Recalculates the item's values and text from its food, unit and count. Returns it unchanged if the food is unknown.
 */
export function recalculateItem(item: MealItem, food: Food | null, units: readonly Unit[]): MealItem {
  if (!food) return item
  const unit = unitOf(item, units)
  const count = item._qty || 1
  const grams = count * unit.grams
  const weight = unit.name === GRAM.name ? '' : ` (${Math.round(grams)}g)`
  return {
    ...item,
    ...valuesIn(food, grams),
    calories: tenths(scaled(food.calories, grams)),
    quantity: `${count} ${unit.name}${weight}`,
  }
}

/**
 * Applies a typed amount, in the unit that it names or else in the chosen one. An amount without a known weight changes
 * only the text. So always pass the item as it was before typing began: while "5 חופנים" is typed, "5" reads as 5
 * grams.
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
  return setItemAmount(
    { ...written, _unit: typed.unit?.name ?? (item._unit || GRAM.name) },
    typed.count,
    food,
    units,
  )
}

export const setItemUnit = (item: MealItem, unit: string, food: Food | null, units: readonly Unit[]) =>
  recalculateItem({ ...item, _unit: unit, _qty: firstCount(unit) }, food, units)

export const setItemAmount = (item: MealItem, count: number, food: Food | null, units: readonly Unit[]) =>
  recalculateItem({ ...item, _qty: count }, food, units)

const firstCount = (unit: string) => (unit === GRAM.name ? 100 : 1)

/** Returns the item's stored count, or else its weight in grams, taken from its text or estimated from its calories. */
export function countOf(item: MealItem, food: Food | null): number {
  if (item._qty !== undefined) return item._qty
  return gramsNamed(item.quantity) ?? (Math.round(gramsByCalories(item, food)) || 100)
}

/** Estimates the weight from the calories, for amounts without a weight such as "3 ביצים". Returns 0 if unknown. */
export const gramsByCalories = ({ calories }: Values, food: Food | null): number =>
  food?.calories ? (calories / food.calories) * 100 : 0

/** Replaces the item's food. Keeps the weight named in its text, or else uses 100 grams. */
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
