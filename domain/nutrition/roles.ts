/** What an item stands for in its meal: the protein, the carbohydrates or the fat. */
import type { Food, Foods } from './foods.ts'
import { energyShares } from './macro-score.ts'
import type { MealItem, Role, Values } from './menu.ts'

export const ROLE_LABEL: Readonly<Record<Role, string>> = { protein: 'חלבון', carbs: 'פחמימה', fat: 'שומן' }

/** Grams in 100 from which a food is a source of it. */
export const ROLE_MIN: Readonly<Record<Role, number>> = { protein: 8, carbs: 15, fat: 8 }

/** Protein as soon as it brings three tenths of the energy, else the heavier of the other two. */
export function dominantMacro(macros: Omit<Values, 'calories'>): Role {
  const [protein] = energyShares(macros)
  if (protein >= 0.3) return 'protein'
  return macros.carbs >= macros.fat ? 'carbs' : 'fat'
}

export const itemRole = (item: MealItem): Role => item.role ?? dominantMacro(item)

const known = new WeakMap<Foods, Partial<Record<Role, Food[]>>>()

/** The 300 richest sources of a macro, worked out once for each list of foods. */
export function roleFoods(role: Role, foods: Foods): readonly Food[] {
  const lists = known.get(foods) ?? {}
  known.set(foods, lists)
  lists[role] ??= foods
    .filter((food) => food[role] >= ROLE_MIN[role])
    .sort((a, b) => b[role] - a[role])
    .slice(0, 300)
  return lists[role]
}
