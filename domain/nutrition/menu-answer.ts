/** Turns the AI's answer into a usable menu: drops rows that aren't meals, and checks the sums against the targets. */
import { recordIn, recordsIn } from '../json.ts'
import { inOneLine } from '../prompt-data.ts'
import { amountOf } from './food-amounts.ts'
import { isVegetable } from './food-category.ts'
import { findFood } from './food-names.ts'
import { type Food, type Foods, valuesIn } from './foods.ts'
import { foodKosherType, kosherGuard } from './kosher.ts'
import {
  type AnsweredOptions,
  type DayTargets,
  dayKindOf,
  isOfDay,
  type Meal,
  type MealItem,
  macroSum,
  onDay,
  stripNonMeals,
  VALUES,
  valuesOf,
} from './menu.ts'
import { type Asked, targetWords } from './menu-prompt.ts'
import { type Understood, understoodIn } from './menu-request.ts'
import { optionCount } from './options.ts'
import { dominantMacro, itemRole, VALUE_LABEL } from './roles.ts'
import type { Targets } from './targets.ts'

interface ReadAnswer {
  understood: Understood
  plan: Meal[]
  /** Calorie targets for kinds of days. Undefined: those of the present menu stay. */
  dayTargets: DayTargets | null | undefined
  /** Number of rows that weren't meals. */
  dropped: number
}

/** Reads a whole answer: what the AI understood, and then the meals. */
export function readMenuAnswer(answer: readonly unknown[], asked: Asked, foods: Foods): ReadAnswer {
  const isSaid = 'understood' in recordIn(answer[0])
  const understood = understoodIn(isSaid ? answer[0] : null, asked.request, asked.targets ?? {})
  const { plan, dropped } = dropNonMeals(isSaid ? answer.slice(1) : answer, foods)
  const { days, calories = 0 } = understood.targets
  if (understood.kind !== 'change') return { understood, plan, dayTargets: days ?? null, dropped }
  const last = asked.targets?.calories || calories
  const dayTargets = days ?? (Math.abs(calories - last) > last * OTHER ? null : undefined)
  return { understood, plan: keepUnchanged(plan, asked.current ?? [], answer), dayTargets, dropped }
}

/** Smaller differences, as a share of the calories, come from rounding. */
const OTHER = 0.05

/**
 * Restores what a change has left as it was: the AI doesn't return all of it, such as alternatives, and an answer that was
 * cut off lacks whole meals. A meal is removed if the answer names it without food, or has another one in its place.
 */
function keepUnchanged(plan: readonly Meal[], current: readonly Meal[], answer: unknown): Meal[] {
  const named = new Set(recordsIn(answer).flatMap(({ meal }) => (meal ? [meal] : [])))
  const whole = plan.map((meal) => {
    // A day of rest may have another breakfast.
    const called = current.filter((other) => other.meal === meal.meal)
    const before = called.find((other) => dayKindOf(other) === dayKindOf(meal)) ?? called[0]
    const kept = (item: MealItem): MealItem => {
      const same = (before?.items ?? []).filter(({ food }) => food === item.food)
      const unchanged = same.find(({ quantity }) => quantity === item.quantity)
      return unchanged ?? { ...item, alternatives: same[0]?.alternatives }
    }
    return { ...before, ...meal, items: meal.items.map(kept) }
  })
  if (named.size >= current.length) return whole
  for (const [index, meal] of current.entries()) {
    const previous = whole.findIndex((other) => other.meal === current[index - 1]?.meal)
    if (!named.has(meal.meal)) whole.splice(previous + 1, 0, meal)
  }
  return whole
}

/** Returns the answer's meals that contain food, and the number of dropped rows. */
export function dropNonMeals(answer: unknown, foods: Foods = []): { plan: Meal[]; dropped: number } {
  const { plan, dropped } = stripNonMeals(answer)
  const meals = plan.filter(({ items }) => items.some(({ food }) => food.trim()))
  const read = (items: readonly MealItem[]) => items.map((item) => readItem(item, foods))
  return {
    plan: meals.map(({ variants, ...meal }) => ({
      ...meal,
      items: read(meal.items),
      ...(variants && { variants: variants.map((option) => ({ ...option, items: read(option.items) })) }),
    })),
    dropped: dropped + plan.length - meals.length,
  }
}

/**
 * Returns only what the AI was asked for: it may add alternatives that nobody has checked. Foods get the values of the
 * food list, because the AI miscalculates, unless the coach has written other ones.
 */
function readItem(item: MealItem & { written?: unknown }, foods: Foods): MealItem {
  const { food, grams } = amountOf(item, foods)
  const values = food && grams && item.written !== true ? valuesIn(food, grams) : valuesOf(item)
  return { food: item.food, quantity: item.quantity, ...values }
}

export interface Deviation {
  label: string
  target: number
  got: number
  /** Difference from the target in whole percent; negative when below it. */
  pct: number
}

/**
 * Returns the values that are more than 10 % off their target on a training day, and the calories of other days that have
 * a target of their own. Counts only each meal's first option.
 */
export function macroDeviations(plan: readonly Meal[], { days = {}, ...targets }: Targets): Deviation[] {
  const sumsOn = (kind: string) =>
    macroSum(plan.filter((meal) => isOfDay(meal, kind)).flatMap(({ items }) => items))
  const sums = sumsOn('training')
  const { training, ...others } = days
  const wanted = { ...targets, calories: training ?? targets.calories }
  return [
    ...VALUES.map((value) => deviation(VALUE_LABEL[value], sums[value], wanted[value])),
    ...Object.entries(others).map(([kind, calories]) =>
      deviation(`קלוריות ${onDay(kind)}`, sumsOn(kind).calories, calories),
    ),
  ].filter(({ pct }) => Math.abs(pct) > 10)
}

function deviation(label: string, sum: number, target = 0): Deviation {
  const got = Math.round(sum)
  return { label, target, got, pct: target ? Math.round(((got - target) / target) * 100) : 0 }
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
  request: string,
): string => `התפריט הבא חורג מיעדי המאקרו:
${deviations
  .map(
    ({ label, got, target, pct }) => `${label}: בתפריט ${got}, היעד ${target} (סטייה ${signedPercent(pct)})`,
  )
  .join('\n')}

יעדים: ${targetWords(targets)}
הבקשה: "${inOneLine(request)}"
כמות שכתובה בבקשה נשארת בדיוק כפי שנכתבה, גם במחיר סטייה.

תקן על ידי שינוי כמויות בלבד. אל תוסיף ואל תסיר ארוחות או פריטים,
אל תחליף מזונות, ואל תשנה את שדות protein_options/carbs_options/fat_options.
עדכן quantity יחד עם calories/protein/carbs/fat של כל פריט ששינית,
כך שהסכום היומי יתאים ליעדים בסטייה של עד 5%.

החזר JSON בלבד באותו מבנה, ללא markdown וללא הסברים:
${JSON.stringify(plan)}`

/**
 * Returns the menu with the corrected amounts, or null if it is no better. Rejects a menu with missing or other foods: an
 * answer that was cut off could meet the targets only because dinner is missing.
 */
export function betterCorrection(
  plan: readonly Meal[],
  answer: unknown,
  targets: Targets,
  foods: Foods = [],
): Meal[] | null {
  const answered = dropNonMeals(answer, foods).plan
  const isWhole =
    answered.length === plan.length &&
    plan.every(
      (meal, i) =>
        meal.items.every(({ food }, j) => answered[i]!.items[j]?.food === food) &&
        optionCount(meal) <= optionCount(answered[i]!),
    )
  if (!isWhole) return null
  const corrected = plan.map((meal, i): Meal => {
    const { items, variants } = answered[i]!
    return {
      ...meal,
      items: meal.items.map((item, j) => ({ ...item, ...items[j] })),
      ...(variants && { variants }),
    }
  })
  return macroDeviations(corrected, targets).length < macroDeviations(plan, targets).length ? corrected : null
}

/**
 * Converts the answer's lists of other foods for a meal to alternatives of its items. Drops unknown foods and those
 * that don't fit the meal.
 */
export function applyAgentAlternatives(plan: readonly Meal[], foods: Foods) {
  let dropped = 0
  const meals = plan.map((meal: Meal & Partial<AnsweredOptions>): Meal => {
    const items = meal.items.map((item, index) => {
      const options = meal[`${dominantMacro(item)}_options`] ?? []
      // The coach has already checked those of the present menu.
      if (!options.length || item.alternatives) return item
      const fits = fittingAt(meal, index)
      const others = options.filter((option) => option !== item.food)
      const found = others.flatMap((option) => findFood(option, foods) ?? [])
      const fitting = found.filter((food) => food.calories && fits(food))
      dropped += others.length - fitting.length
      const ids = new Map(fitting.map(({ id, name }) => [name, id]))
      ids.delete(item.food)
      return { ...item, alternatives: [...ids].map(([name, food_id]) => ({ food_id, name })) }
    })
    const { protein_options, carbs_options, fat_options, ...kept } = meal
    return { ...kept, items }
  })
  const count = meals.flatMap(({ items }) => items.flatMap(({ alternatives = [] }) => alternatives)).length
  return { plan: meals, count, dropped }
}

/**
 * Returns a check for foods that may replace an item: only meat replaces meat, only dairy replaces dairy, only vegetables
 * replace vegetables, and nothing may clash with the rest of the meal.
 */
function fittingAt({ items }: Meal, index: number): (food: Food) => boolean {
  const { food } = items[index]!
  const [own, clashes] = [foodKosherType(food), kosherGuard(items, food)]
  return ({ name }) => {
    const type = foodKosherType(name)
    return (!own || type === own) && !clashes(type) && isVegetable(name) === isVegetable(food)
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
        items: items.map((item) => ({ ...item, role: itemRole(item) })),
      }))
    kept += filled.length
    dropped += variants.length - filled.length
    return filled.length ? { ...meal, variants: filled.slice(0, MOST_OPTIONS) } : meal
  })
  return { plan: meals, kept, dropped }
}
