/** The role of an item in its meal: source of protein, carbohydrates or fat. */
import type { Food, Foods } from './foods.ts'
import { energyShares } from './macro-score.ts'
import type { MealItem, Role, Values } from './menu.ts'

export const VALUE_LABEL = { calories: 'קלוריות', protein: 'חלבון', carbs: 'פחמימה', fat: 'שומן' } as const

/** A food counts as a source of a macro if 100 grams have at least this many grams of it. */
export const ROLE_MIN: Readonly<Record<Role, number>> = { protein: 8, carbs: 15, fat: 8 }

/** Returns protein if it gives at least 30 % of the energy, or else the heavier of the other two macros. */
export function dominantMacro(macros: Omit<Values, 'calories'>): Role {
  const [protein] = energyShares(macros)
  if (protein >= 0.3) return 'protein'
  return macros.carbs >= macros.fat ? 'carbs' : 'fat'
}

export const itemRole = (item: MealItem): Role => item.role ?? dominantMacro(item)

const known = new WeakMap<Foods, Partial<Record<Role, Food[]>>>()

/** Returns the 300 richest sources of a macro. Cached for each list of foods. */
export function roleFoods(role: Role, foods: Foods): readonly Food[] {
  const lists = known.get(foods) ?? {}
  known.set(foods, lists)
  lists[role] ??= foods
    .filter((food) => food[role] >= ROLE_MIN[role])
    .sort((a, b) => b[role] - a[role])
    .slice(0, 300)
  return lists[role]
}
