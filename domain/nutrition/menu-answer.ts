/** Turns the AI's answer into a usable menu: drops rows that aren't meals, and checks the sums against the targets. */
import { isVegetable } from './food-category.ts'
import { findFood } from './food-names.ts'
import type { Food, Foods } from './foods.ts'
import { foodKosherType } from './kosher.ts'
import {
  type Alternative,
  type AnsweredOptions,
  type Meal,
  type MealItem,
  macroSum,
  stripNonMeals,
  VALUES,
  valuesOf,
} from './menu.ts'
import { targetWords } from './menu-prompt.ts'
import type { Targets } from './menu-request.ts'
import { optionCount } from './options.ts'
import { dominantMacro, itemRole, VALUE_LABEL } from './roles.ts'

/** Returns the answer's meals that contain food, and the number of dropped rows. */
export function dropNonMeals(answer: unknown): { plan: Meal[]; dropped: number } {
  const { plan, dropped } = stripNonMeals(answer)
  const meals = plan.filter(({ items }) => items.some(({ food }) => food.trim()))
  return { plan: meals, dropped: dropped + plan.length - meals.length }
}

export interface Deviation {
  label: string
  target: number
  got: number
  /** Difference from the target in whole percent; negative when below it. */
  pct: number
}

/** Returns the values that are more than 10 % off their target. Counts only each meal's first option. */
export function macroDeviations(plan: readonly Meal[], targets: Targets): Deviation[] {
  const sums = macroSum(plan.flatMap(({ items }) => items))
  return VALUES.flatMap((value) => {
    const target = targets[value]
    if (!target) return []
    const got = Math.round(sums[value])
    const pct = Math.round(((got - target) / target) * 100)
    return Math.abs(pct) > 10 ? [{ label: VALUE_LABEL[value], target, got, pct }] : []
  })
}

/** "+12%", "-15%" */
export const signedPercent = (pct: number): string => `${pct > 0 ? '+' : ''}${pct}%`

/** Prompt for a single retry after an answer that couldn't be parsed. */
export const retryPrompt = (answer: string): string =>
  `החזר שוב את אותו תפריט, JSON תקין בלבד. הקפד שכל מרכאות בתוך ערך יהיו מוברזלות.\n\n${answer}`

/** Prompt for a single correction of a menu that misses its targets. */
export const correctionPrompt = (
  plan: readonly Meal[],
  deviations: readonly Deviation[],
  targets: Targets,
): string => `התפריט הבא חורג מיעדי המאקרו:
${deviations
  .map(
    ({ label, got, target, pct }) => `${label}: בתפריט ${got}, היעד ${target} (סטייה ${signedPercent(pct)})`,
  )
  .join('\n')}

יעדים: ${targetWords(targets)}

תקן על ידי שינוי כמויות בלבד. אל תוסיף ואל תסיר ארוחות או פריטים,
אל תחליף מזונות, ואל תשנה את שדות protein_options/carbs_options/fat_options.
עדכן quantity יחד עם calories/protein/carbs/fat של כל פריט ששינית,
כך שהסכום היומי יתאים ליעדים בסטייה של עד 5%.

החזר JSON בלבד באותו מבנה, ללא markdown וללא הסברים:
${JSON.stringify(plan)}`

/**
 * Returns the corrected menu, or null if it is no better. Rejects a menu with missing meals or items: an answer that
 * was cut off could meet the targets only because dinner is missing.
 */
export function betterCorrection(plan: readonly Meal[], answer: unknown, targets: Targets): Meal[] | null {
  const corrected = dropNonMeals(answer).plan
  const isWhole =
    corrected.length === plan.length &&
    corrected.every(
      (meal, i) => meal.items.length >= plan[i]!.items.length && optionCount(meal) >= optionCount(plan[i]!),
    )
  const isBetter = macroDeviations(corrected, targets).length < macroDeviations(plan, targets).length
  return isWhole && isBetter ? corrected : null
}

/** Returns only what the AI was asked for. It may add alternatives of its own, which nobody has checked. */
const requested = (item: MealItem): MealItem => ({
  food: item.food,
  quantity: item.quantity,
  ...valuesOf(item),
})

/**
 * Converts the answer's lists of other foods for a meal to alternatives of its items. Drops unknown foods and those
 * that don't fit the meal.
 */
export function applyAgentAlternatives(plan: readonly Meal[], foods: Foods) {
  let added = 0
  let dropped = 0
  const meals = plan.map((meal: Meal & Partial<AnsweredOptions>): Meal => {
    const items = meal.items.map((item, index) => {
      const options = meal[`${dominantMacro(item)}_options`] ?? []
      if (!options.length) return requested(item)
      const fits = fittingAt(meal, index)
      const alternatives: Alternative[] = []
      for (const option of options) {
        const isKnown = (name: string) =>
          name === item.food || alternatives.some((alternative) => alternative.name === name)
        if (isKnown(option)) continue
        const food = findFood(option, foods)
        if (!food?.calories || !fits(food)) dropped++
        else if (!isKnown(food.name)) {
          alternatives.push({ food_id: food.id, name: food.name })
          added++
        }
      }
      return { ...requested(item), alternatives }
    })
    const { meal: name, meal_type, day_type, variants } = meal
    return {
      meal: name,
      ...(meal_type && { meal_type }),
      ...(day_type && { day_type }),
      items,
      ...(variants && { variants }),
    }
  })
  return { plan: meals, added, dropped }
}

/**
 * Returns a check for foods that may replace an item: only meat replaces meat, only dairy replaces dairy, only vegetables
 * replace vegetables, and nothing may clash with the rest of the meal.
 */
function fittingAt({ items }: Meal, index: number): (food: Food) => boolean {
  const types = items.map(({ food }) => foodKosherType(food))
  const own = types[index]
  const isVegetableHere = isVegetable(items[index]!.food)
  const others = types.toSpliced(index, 1)
  const banned = others.includes('meat') ? 'dairy' : others.includes('dairy') ? 'meat' : undefined
  return ({ name }) => {
    const type = foodKosherType(name)
    return (!own || type === own) && type !== banned && isVegetable(name) === isVegetableHere
  }
}

const MOST_OPTIONS = 3

/** Cleans the answer's options: drops empty ones, names the others, and keeps three. `kept` counts all with food. */
export function normalizeAgentVariants(plan: readonly Meal[]) {
  let kept = 0
  let dropped = 0
  const meals = plan.map(({ variants = [], ...meal }): Meal => {
    const filled = variants
      .map((option) => ({ ...option, items: option.items.filter(({ food }) => food.trim()) }))
      .filter(({ items }) => items.length)
      .map(({ label, items }, i) => ({
        label: label.trim() || `אופציה ${i + 2}`,
        items: items.map((item) => ({ ...requested(item), role: itemRole(item) })),
      }))
    kept += filled.length
    dropped += variants.length - filled.length
    return filled.length ? { ...meal, variants: filled.slice(0, MOST_OPTIONS) } : meal
  })
  return { plan: meals, kept, dropped }
}
