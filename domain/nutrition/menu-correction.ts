/** Compares the sums of a menu that the AI has built with the targets, and lets the AI correct them once. */
import { inOneLine } from '../prompt-data.ts'
import type { Foods } from './foods.ts'
import {
  type DayKind,
  isOfDay,
  type Meal,
  type MealItem,
  macroSum,
  onDay,
  VALUES,
  type Values,
} from './menu.ts'
import { dropNonMeals } from './menu-answer.ts'
import { targetWords } from './menu-prompt.ts'
import { optionCount } from './options.ts'
import { VALUE_LABEL } from './roles.ts'
import type { Targets } from './targets.ts'

interface Deviation {
  label: string
  target: number
  got: number
  /** Difference from the target in whole percent; negative when below it. */
  pct: number
}

/** Sums the first option of each meal, which the AI corrects. */
const firstSums = (plan: readonly Meal[], kind: DayKind): Values =>
  macroSum(plan.filter((meal) => isOfDay(meal, kind)).flatMap(({ items }) => items))

/**
 * Returns the values that are more than 10 % off their target on a training day, and the calories of other days that have
 * a target of their own. `sumsOf`: `planSums` counts the average of each meal's options, as the editor does.
 */
export function macroDeviations(
  plan: readonly Meal[],
  { days = {}, ...targets }: Targets,
  sumsOf = firstSums,
): Deviation[] {
  const sums = sumsOf(plan, 'training')
  const { training, ...others } = days
  const wanted = { ...targets, calories: training ?? targets.calories }
  return [
    ...VALUES.map((value) => deviation(VALUE_LABEL[value], sums[value], wanted[value])),
    ...Object.entries(others).map(([kind, calories]) =>
      deviation(`קלוריות ${onDay(kind)}`, sumsOf(plan, kind as DayKind).calories, calories),
    ),
  ].filter(({ pct }) => Math.abs(pct) > 10)
}

function deviation(label: string, sum: number, target = 0): Deviation {
  const got = Math.round(sum)
  return { label, target, got, pct: target ? Math.round(((got - target) / target) * 100) : 0 }
}

/** "+12%", "-15%" */
export const signedPercent = (pct: number): string => `${pct > 0 ? '+' : ''}${pct}%`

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
  // Meals without food aren't in the answer.
  const corrections = new Map(plan.filter(({ items }) => items.length).map((meal, i) => [meal, answered[i]]))
  const isWhole =
    answered.length === corrections.size &&
    [...corrections].every(
      ([meal, other]) => hasSameFoods(meal.items, other!.items) && optionCount(meal) <= optionCount(other!),
    )
  if (!isWhole) return null
  const corrected = plan.map((meal): Meal => {
    const { items, variants = [] } = corrections.get(meal) ?? meal
    return {
      ...meal,
      items: withAmounts(meal.items, items),
      ...(meal.variants && {
        variants: meal.variants.map((option, i) => {
          const other = variants[i]?.items ?? []
          return hasSameFoods(option.items, other)
            ? { ...option, items: withAmounts(option.items, other) }
            : option
        }),
      }),
    }
  })
  return macroDeviations(corrected, targets).length < macroDeviations(plan, targets).length ? corrected : null
}

const hasSameFoods = (items: readonly MealItem[], others: readonly MealItem[]): boolean =>
  items.every(({ food }, i) => others[i]?.food === food)

const withAmounts = (items: readonly MealItem[], others: readonly MealItem[]): MealItem[] =>
  items.map((item, i) => ({ ...item, ...others[i] }))
