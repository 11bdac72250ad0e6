/** The trainee's daily targets. */
import { type DayKind, type DayTargets, dayKindsOf, type Meal, planSums, type Values } from './menu.ts'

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

/** A menu, and the calories that the coach typed for kinds of days. */
interface MenuOfDays {
  plan: readonly Meal[]
  day_targets: DayTargets | null
}

/** Returns the targets that follow from a menu: those of a training day, which the trainee's card holds. */
export const targetsOfMenu = (menu: MenuOfDays): Values => targetsOfDay('training', planSums(menu.plan), menu)

/**
 * Returns the targets of one kind of day. Calories that the coach typed for it come first, then the card for a training
 * day, and the meals for other days. Days that the menu doesn't tell apart have the card's targets.
 */
export function targetsOfDay(kind: DayKind, onCard: Values, { plan, day_targets }: MenuOfDays): Values {
  if (!dayKindsOf(plan, null).length) return onCard
  const sums = planSums(plan, kind)
  const values = kind === 'training' || !onCard.calories || !sums.calories ? onCard : sums
  return { ...values, calories: day_targets?.[kind] || values.calories }
}
