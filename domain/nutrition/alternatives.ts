/**
 * Suggests other foods for an item of a menu. They have a similar share of protein, carbohydrates and fat, and the
 * amount matches the item's calories. On kosher pages they never combine meat and dairy.
 */
import { onFirstUseFor } from '../on-first-use.ts'
import { heldIn } from './avoided-foods.ts'
import { gramsByCalories } from './food-amounts.ts'
import { isProposed, isVegetable } from './food-category.ts'
import { findFood, foodItself, searchFoods } from './food-names.ts'
import { type Food, type Foods, valuesIn } from './foods.ts'
import { foodKosherType, type KosherType, kosherGuard } from './kosher.ts'
import { energyShares, macroScore } from './macro-score.ts'
import type { Meal, MealItem, Role, Values } from './menu.ts'
import { chipAmount, GRAM } from './units.ts'

/** A list of foods, with the page's settings for alternatives. */
export interface Library {
  foods: Foods
  /** False while foods are missing because their list has not loaded. */
  isLoaded: boolean
  /** True to never suggest meat in a meal with dairy, or the reverse. */
  kosher: boolean
  /** Maximum number of suggestions without a search, and of search results. */
  offered: number
  found: number
  /** True to show the number of alternatives. */
  counted?: boolean
  /** Words for what the trainee doesn't eat. Only a search finds those foods. */
  avoid?: readonly string[]
}

interface Class {
  food: Food
  /** From `foodItself`. */
  itself: string
  type: KosherType
  isLight: boolean
  isVegetable: boolean
  /** False for foods that only a search may find. */
  isProposed: boolean
}

/** A food is suggested as a source of a macro if 100 grams have more than this many grams of it. */
const SOURCE_ABOVE: Readonly<Record<Role, number>> = { protein: 10, carbs: 20, fat: 10 }
const LEAST_SCORE = 0.35

/** Protein sources for light meals. Names must match exactly, including quote marks. */
const LIGHT_FOOD = /מעדן GO|מעדן חלבון|קוטג'|יוגורט יווני|גבינה לבנה|ביצה שלמה|חלבון ביצה/
const LIGHT_MEAL = /בוקר|ערב|לילה/

const classesOf = onFirstUseFor((foods: Foods): Class[] =>
  foods.map((food) => ({
    food,
    itself: foodItself(food.name),
    type: foodKosherType(food.name),
    isLight: LIGHT_FOOD.test(food.name),
    isVegetable: isVegetable(food.name),
    isProposed: isProposed(food.name),
  })),
)

export interface Choice {
  food: Food
  /** Similarity from 0 to 1. Always 0 for the foods of light meals, which are chosen by name. */
  score: number
}

/** Returns the foods that fit and don't clash with the rest of the meal, in the list's order. */
function candidates(
  item: MealItem,
  meal: Meal,
  { foods, kosher }: Library,
  fits: (candidate: Class) => boolean,
): Choice[] {
  const clashes = kosher ? kosherGuard(meal.items, item.food) : () => false
  const choices: Choice[] = []
  for (const candidate of classesOf(foods)) {
    const { food, type } = candidate
    if (!fits(candidate) || food.name === item.food || clashes(type)) continue
    choices.push({ food, score: macroScore(item, food) })
  }
  return choices
}

const best = (choices: Choice[]): Choice[] => choices.sort((a, b) => b.score - a.score)

const alike = (choices: Choice[]): Choice[] => best(choices.filter(({ score }) => score > LEAST_SCORE))

/**
 * Leaves out what the trainee doesn't eat, and the item's own food in another state: roasted chicken is no alternative to
 * boiled chicken.
 */
function proposals(...[item, meal, library, fits]: Parameters<typeof candidates>): Choice[] {
  const itself = foodItself(item.food)
  const { avoid = [] } = library
  const isOther = ({ food, ...candidate }: Class) =>
    candidate.isProposed && candidate.itself !== itself && !heldIn(food.name, avoid)
  return candidates(item, meal, library, (candidate) => fits(candidate) && isOther(candidate))
}

function sources(item: MealItem, meal: Meal, role: Role, library: Library): Choice[] {
  const fits = isVegetable(item.food)
    ? ({ isVegetable }: Class) => isVegetable
    : ({ food }: Class) => food[role] > SOURCE_ABOVE[role]
  return alike(proposals(item, meal, library, fits))
}

/** Returns the index of the item with the most of a macro: the first on a tie, -1 in an empty meal. */
export const dominantItemIndex = ({ items }: Meal, role: Role): number =>
  items.reduce((best, item, i) => (best < 0 || item[role] > items[best]![role] ? i : best), -1)

/** Returns the five foods most similar to the meal's main source of a macro. */
export function getChipOptions(meal: Meal, role: Role, library: Library): Food[] {
  const item = meal.items[dominantItemIndex(meal, role)]
  if (!item?.calories) return []
  return sources(item, meal, role, library)
    .slice(0, 5)
    .map(({ food }) => food)
}

/**
 * Returns the macro that gives most of the item's energy. Only the picker uses this rule, instead of the item's role.
 */
function mainMacro(item: MealItem): Role {
  const [protein, carbs, fat] = energyShares(item)
  if (protein >= carbs && protein >= fat) return 'protein'
  return carbs >= fat ? 'carbs' : 'fat'
}

/** Returns the picker's list for an item: search results, or suggestions when nothing is typed. */
export function alternativesFor(item: MealItem, meal: Meal, typed: string, library: Library): Choice[] {
  const text = typed.trim()
  if (text) {
    const found = new Set(searchFoods(text, library.foods))
    return best(candidates(item, meal, library, ({ food }) => found.has(food))).slice(0, library.found)
  }

  const role = mainMacro(item)
  if (role !== 'protein' || !LIGHT_MEAL.test(meal.meal))
    return sources(item, meal, role, library).slice(0, library.offered)
  const light = proposals(item, meal, library, ({ isLight }) => isLight).map(({ food }) => ({
    food,
    score: 0,
  }))
  if (light.length >= 6) return light
  const others = proposals(item, meal, library, ({ food, isLight }) => !isLight && food.protein > 8)
  return [...light, ...alike(others)].slice(0, 7)
}

/** What the coach and the trainee see of an alternative: the amount that has the item's calories. */
export interface Offer extends Values {
  name: string
  food: Food
  grams: number
  /** In household units if they fit, such as "4 כפות". */
  amount: string
}

/** Returns null if the food is unknown, or if it or the item has no calories. */
export function offerOf(item: MealItem, name: string, foods: Foods): Offer | null {
  const food = findFood(name, foods)
  const grams = food && Math.round(gramsByCalories(item, food))
  return grams
    ? { name, food, grams, amount: chipAmount(name, food, item.calories), ...valuesIn(food, grams) }
    : null
}

/**
 * Returns the coach's alternatives for one food of a meal. Leaves out those that clash with foods that the trainee has
 * replaced: once turkey stands for the egg, cheese can't stand for the avocado. `swap`: what replaces the item today.
 */
export function offersFor(
  items: readonly { item: MealItem; swap?: { name: string } | undefined }[],
  index: number,
  foods: Foods,
): Offer[] {
  const others = items.toSpliced(index, 1)
  const clashesAsWritten = kosherGuard(others.map(({ item }) => item))
  const clashes = kosherGuard(others.map(({ item, swap }) => ({ food: swap?.name ?? item.food })))
  return (items[index]?.item.alternatives ?? [])
    .map(({ name }) => ({ name, type: foodKosherType(name) }))
    .filter(({ type }) => !clashes(type) || clashesAsWritten(type))
    .flatMap(({ name }) => offerOf(items[index]!.item, name, foods) ?? [])
}

/** Adds an alternative. Returns null if the item already has one of that name. */
export function addAlt(item: MealItem, { id, name }: Food): MealItem | null {
  const { alternatives = [] } = item
  if (alternatives.some((other) => other.name === name)) return null
  return { ...item, alternatives: [...alternatives, { food_id: id, name }] }
}

export const removeAlt = (item: MealItem, index: number): MealItem => ({
  ...item,
  alternatives: item.alternatives?.filter((_, i) => i !== index),
})

/** Replaces the item's food and keeps its list of alternatives. */
export const swapItemWithAlt = (item: MealItem, { food, grams }: Offer): MealItem => ({
  ...item,
  ...valuesIn(food, grams),
  food: food.name,
  quantity: `${grams}g`,
  _qty: grams,
  _unit: GRAM.name,
})
