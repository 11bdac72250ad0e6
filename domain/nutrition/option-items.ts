/**
 * Adjusts an option of a meal to match the first option: swaps a food for another source of the same macro, balances
 * the calories, and trims excess fat. Each function returns the changed option, or a message that says why it couldn't.
 */
import { amountOf, gramsByCalories, measured } from './food-amounts.ts'
import { isVegetable } from './food-category.ts'
import { findFood, typedFood } from './food-names.ts'
import { type Food, type Foods, tenths, valuesIn } from './foods.ts'
import { type Meal, type MealItem, type MealOption, macroSum, newItem, type Role } from './menu.ts'
import { done, type Outcome, refused } from './options.ts'
import { itemRole, ROLE_MIN, VALUE_LABEL } from './roles.ts'
import { GRAM } from './units.ts'

const MAX_GRAMS = 1500

/** Returns the first option's item at the same index, which defines the role of the option's item. */
const counterpart = (meal: Meal, option: MealOption, index: number): MealItem =>
  meal.items[index] ?? option.items[index]!

export const optionItemRole = (meal: Meal, option: MealOption, index: number): Role =>
  itemRole(counterpart(meal, option, index))

/** Returns the amount of another food that has as much of the macro. Returns null if the food has too little of it. */
export function convertByRole(source: MealItem, food: Food, role: Role): MealItem | null {
  if (food[role] < ROLE_MIN[role] || source[role] <= 0) return null
  return inGrams(food, (source[role] / food[role]) * 100, role)
}

function inGrams(food: Food, weight: number, role: Role): MealItem | null {
  const grams = Math.round(weight)
  if (grams <= 0 || grams > MAX_GRAMS) return null
  return { food: food.name, quantity: `${grams} גרם`, role, ...valuesIn(food, grams) }
}

export interface Swap {
  option: MealOption
  /** Set when no list has this food. The coach can then add it to their own foods. */
  unknown?: true
  /** Tells the coach why amount and values must be entered by hand. */
  problem?: string
}

/** Replaces an item of an option with a typed food. If no amount can be calculated, the coach enters it by hand. */
export function swapVariantItem(
  meal: Meal,
  option: MealOption,
  index: number,
  typed: string,
  foods: Foods,
): Swap | null {
  const name = typed.trim()
  const before = option.items[index]
  if (!name || !before) return null
  const source = counterpart(meal, option, index)
  const role = itemRole(source)
  const food = typedFood(name, foods) ?? findFood(name, foods)
  // Vegetables have too little of any macro to be its source, so they are compared by their calories.
  const areVegetables = food && isVegetable(food.name) && isVegetable(before.food)
  const sized =
    food &&
    (areVegetables ? inGrams(food, gramsByCalories(before, food), role) : convertByRole(source, food, role))
  if (sized) return { option: withItem(option, index, sized) }

  const byHand = { ...before, ...newItem(), food: name, role, manual: true as const }
  const changed = withItem(option, index, byHand)
  return food
    ? { option: changed, problem: `ל"${food.name}" אין ${VALUE_LABEL[role]} — מלא כמות ידנית` }
    : { option: changed, unknown: true, problem: 'מלא כמות ומאקרו ידנית' }
}

/** Resizes one item so that the option has the same calories as the first one. Prefers carbohydrates, then fat. */
export function balanceVariant(meal: Meal, option: MealOption, foods: Foods): Outcome<MealOption> {
  const missing = macroSum(meal.items).calories - macroSum(option.items).calories
  if (Math.abs(missing) < 5) return done('האופציה כבר מאוזנת')
  const roles = option.items.map(itemRole)
  const index = (['carbs', 'fat', 'protein'] as const)
    .map((role) => roles.indexOf(role))
    .find((found) => found >= 0)
  if (index === undefined) return refused('אין פריט שניתן לאזן דרכו')
  const item = option.items[index]!
  const food = findFood(item.food, foods)
  if (!food?.calories) return refused('המזון לא נמצא במאגר')
  const grams = Math.round(weightOf(item, food, foods) + (missing / food.calories) * 100)
  if (grams <= 0) return refused('לא ניתן לאזן — הפער גדול מדי')
  return done('האופציה אוזנה ✓', withItem(option, index, measured(item, food, GRAM, grams)))
}

/** Returns how many more grams of fat an option has than the first one. */
export const fatExcess = (meal: Meal, option: MealOption): number =>
  tenths(macroSum(option.items).fat - macroSum(meal.items).fat)

/** Removes excess fat from the option's separate source of fat. Never reduces a food that replaces a protein source. */
export function trimFat(meal: Meal, option: MealOption, foods: Foods): Outcome<MealOption> {
  const excess = fatExcess(meal, option)
  if (excess <= 0.5) return done('אין עודף שומן באופציה הזו')
  const index = option.items.findIndex(
    (item, i) => itemRole(item) === 'fat' && optionItemRole(meal, option, i) === 'fat',
  )
  const item = option.items[index]
  if (!item) return refused('אין מקור שומן נפרד לקיזוז — הפחת ידנית')
  const food = findFood(item.food, foods)
  if (!food?.fat) return refused('המזון לא נמצא במאגר')
  const grams = Math.round(weightOf(item, food, foods) - (excess / food.fat) * 100)
  if (grams <= 4) {
    const items = option.items.filter((_, i) => i !== index)
    return done(`"${item.food}" הוסר — השומן מגיע ממקור החלבון`, { ...option, items })
  }
  return done(`השומן הופחת ל-${grams} גרם ✓`, withItem(option, index, measured(item, food, GRAM, grams)))
}

const weightOf = (item: MealItem, food: Food, foods: Foods): number =>
  amountOf(item, foods).grams ?? gramsByCalories(item, food)

const withItem = (option: MealOption, index: number, item: MealItem): MealOption => ({
  ...option,
  items: option.items.with(index, item),
})
