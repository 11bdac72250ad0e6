/** The trainee's daily targets. */
import { type DayTargets, type Meal, planSums, type Values } from './menu.ts'

/** A missing value or 0 means no target. If days differ, these are the targets of a training day. */
export interface Targets extends Partial<Values> {
  /** Calories for each kind of day, if a request for a menu names them. */
  days?: DayTargets
}

/** Nobody eats less or more in a day, in kcal. */
const LEAST = 1000
const MOST = 6000

export const isEdible = (calories: number): boolean => calories >= LEAST && calories <= MOST

/**
 * Tells whether to ask before a calorie target is stored: nobody would eat that, or it is a third away from the last one.
 * It may be a typing error, or the sum of a menu with only one meal.
 */
export const isUnusualTarget = (calories: number | null, last: number | null): boolean =>
  !!calories && (!isEdible(calories) || (!!last && Math.abs(calories - last) > last / 3))

/** Returns the daily targets that follow from a menu. */
export const targetsOfMenu = (plan: readonly Meal[], days: DayTargets | null): Values => {
  const sums = planSums(plan)
  return { ...sums, calories: days?.training || sums.calories }
}
