/**
 * Other foods for an item of a menu: near to it in where their energy comes from, in the amount that has its
 * calories, and never meat beside dairy. A food is classified once, when its list is first asked.
 */
import { valuesIn } from './amounts.ts'
import { searchFoods } from './food-names.ts'
import type { Food, Foods } from './foods.ts'
import { foodKosherType, type KosherType, kosherGuard } from './kosher.ts'
import { energyShares, macroScore } from './macro-score.ts'
import type { Meal, MealItem, Role } from './menu.ts'
import { GRAM } from './units.ts'

/** A list of foods, and what its page asks of alternatives. */
export interface Library {
  foods: Foods
  /** Keeps meat and dairy apart. */
  kosher: boolean
  /** How many alternatives are offered unasked, and how many for a typed text. */
  offered: number
  found: number
  /** Says how many there are. */
  counted?: boolean
}

interface Class {
  food: Food
  type: KosherType
  isLight: boolean
}

/** Grams in 100 above which a food is offered as a source of the macro. */
const SOURCE_ABOVE: Readonly<Record<Role, number>> = { protein: 10, carbs: 20, fat: 10 }
const LEAST_SCORE = 0.35

/** Protein for a light meal. Matched as written. */
const LIGHT_FOOD = /מעדן GO|מעדן חלבון|קוטג'|יוגורט יווני|גבינה לבנה|ביצה שלמה|חלבון ביצה/
const LIGHT_MEAL = /בוקר|ערב|לילה/

const known = new WeakMap<Foods, readonly Class[]>()

function classesOf(foods: Foods): readonly Class[] {
  let classes = known.get(foods)
  if (!classes) {
    classes = foods.map((food) => ({
      food,
      type: foodKosherType(food.name),
      isLight: LIGHT_FOOD.test(food.name),
    }))
    known.set(foods, classes)
  }
  return classes
}

export interface Choice {
  food: Food
  /** From 0 to 1; 0 for a food that was chosen by its name. */
  score: number
}

/** What may take the item's place in its meal, of the foods that fit, in the list's order. */
function candidates(
  item: MealItem,
  meal: Meal,
  { foods, kosher }: Library,
  fits: (entry: Class) => boolean,
): Choice[] {
  const clashes = kosher ? kosherGuard(meal.items, item.food) : () => false
  const choices: Choice[] = []
  for (const entry of classesOf(foods)) {
    const { food, type } = entry
    if (!fits(entry) || food.name === item.food || clashes(type)) continue
    choices.push({ food, score: macroScore(item, food) })
  }
  return choices
}

const best = (choices: Choice[]): Choice[] => choices.sort((a, b) => b.score - a.score)

const alike = (choices: Choice[]): Choice[] => best(choices.filter(({ score }) => score > LEAST_SCORE))

const sources = (item: MealItem, meal: Meal, role: Role, library: Library): Choice[] =>
  alike(candidates(item, meal, library, ({ food }) => food[role] > SOURCE_ABOVE[role]))

/** The item that brings the most of a macro; the first one on a tie, -1 in an empty meal. */
export const getDominantItemIdx = ({ items }: Meal, role: Role): number =>
  items.reduce((best, item, i) => (best < 0 || item[role] > items[best]![role] ? i : best), -1)

/** The five foods nearest to the meal's leading item of a macro. */
export function getChipOptions(meal: Meal, role: Role, library: Library): Food[] {
  const item = meal.items[getDominantItemIdx(meal, role)]
  if (!item?.calories) return []
  return sources(item, meal, role, library)
    .slice(0, 5)
    .map(({ food }) => food)
}

/** What most of the item's energy is: the picker's own rule, apart from an item's role. */
function mainMacro(item: MealItem): Role {
  const [protein, carbs, fat] = energyShares(item)
  if (protein >= carbs && protein >= fat) return 'protein'
  return carbs >= fat ? 'carbs' : 'fat'
}

/** What the picker lists for an item: what was typed for, else what suits it. */
export function alternativesFor(item: MealItem, meal: Meal, typed: string, library: Library): Choice[] {
  const text = typed.trim()
  if (text) {
    const found = new Set(searchFoods(text, library.foods))
    return best(candidates(item, meal, library, ({ food }) => found.has(food))).slice(0, library.found)
  }

  const role = mainMacro(item)
  if (role !== 'protein' || !LIGHT_MEAL.test(meal.meal))
    return sources(item, meal, role, library).slice(0, library.offered)
  const light = candidates(item, meal, library, ({ isLight }) => isLight).map(({ food }) => ({
    food,
    score: 0,
  }))
  if (light.length >= 6) return light
  const others = candidates(item, meal, library, ({ food, isLight }) => !isLight && food.protein > 8)
  return [...light, ...alike(others)].slice(0, 7)
}

/** Grams of a food that have the item's calories; null where either has none. */
export const equivalentGrams = (item: MealItem, food: Food | null): number | null =>
  item.calories && food?.calories ? Math.round((item.calories / food.calories) * 100) : null

/** Null: the item has an alternative of that name already. */
export function addAlt(item: MealItem, { id, name }: Food): MealItem | null {
  const { alternatives = [] } = item
  if (alternatives.some((other) => other.name === name)) return null
  return { ...item, alternatives: [...alternatives, { food_id: id, name }] }
}

export const removeAlt = (item: MealItem, index: number): MealItem => ({
  ...item,
  alternatives: item.alternatives?.filter((_, i) => i !== index),
})

/** The food takes the item's place. Its alternatives stay as they were. */
export const swapItemWithAlt = (item: MealItem, food: Food, grams: number): MealItem => ({
  ...item,
  ...valuesIn(food, grams),
  food: food.name,
  quantity: `${grams}g`,
  _qty: grams,
  _unit: GRAM.name,
  _altOpen: false,
})
