/**
 * Turns the AI's answer into a usable menu: drops rows that aren't meals, restores what a change has left out, and checks
 * the foods and options that it offers beside the meals.
 */
import { recordIn } from '../json.ts'
import { asOneList } from '../read-json.ts'
import { heldIn } from './avoided-foods.ts'
import { isHarmful } from './avoided-list.ts'
import { avoidedAfter, harmsIn } from './avoided-words.ts'
import { amountOf } from './food-amounts.ts'
import { isVegetable } from './food-category.ts'
import { findFood, foodItself } from './food-names.ts'
import { type Food, type Foods, valuesIn } from './foods.ts'
import { foodKosherType, kosherGuard } from './kosher.ts'
import {
  type AnsweredOptions,
  type DayTargets,
  dayKindOf,
  type Meal,
  type MealItem,
  stripNonMeals,
  valuesOf,
} from './menu.ts'
import { type Cleaned, withoutAvoided } from './menu-avoided.ts'
import type { Asked } from './menu-prompt.ts'
import { type Understood, understoodIn } from './menu-request.ts'
import { dominantMacro, itemRole } from './roles.ts'

interface ReadAnswer extends Cleaned {
  understood: Understood
  /** Calorie targets for kinds of days. Undefined: those of the present menu stay. */
  dayTargets: DayTargets | null | undefined
  /** Number of rows that weren't meals. */
  dropped: number
  /** The meals of the present menu that an answer, which was cut off, didn't reach. */
  unreached: string[]
}

/**
 * Reads a whole answer: what the AI understood, and then the meals, without what would harm the trainee. Throws if there
 * are none. `isCut`: the answer's end is missing.
 */
export function readMenuAnswer(
  answer: readonly unknown[],
  asked: Asked,
  foods: Foods,
  isCut = false,
): ReadAnswer {
  const isSaid = 'understood' in recordIn(answer[0])
  const said = understoodIn(isSaid ? answer[0] : null, asked.request, asked.targets ?? {})
  const rows = isSaid ? answer.slice(1) : answer
  const isMenu = said.kind === 'menu'
  const avoid = avoidedAfter(asked.request, said.avoid, asked.avoid ?? [], foods)
  const understood = { ...said, avoid }
  const { plan, dropped } = dropNonMeals(rows, foods)
  const current = asked.current ?? []
  const changed = said.kind === 'change' ? keepUnchanged(plan, current, rows, isCut) : { plan, unreached: [] }
  if (!changed.plan.length || !stripNonMeals(rows).plan.length) throw new Error('תפריט ריק')
  const stillEmpty = said.kind === 'change' ? current.filter((meal) => !hasFood(meal)).length : 0
  return {
    understood,
    dropped: Math.max(0, dropped - stillEmpty),
    unreached: changed.unreached,
    dayTargets: dayTargetsAfter(understood, asked),
    ...withoutAvoided(
      changed.plan,
      avoid.filter(isHarmful),
      isMenu ? writtenIn(asked, avoid, foods) : undefined,
    ),
  }
}

/** Returns a check for foods that the coach has written. They stay in the menu, unless the same request forbids them. */
function writtenIn({ request, hasFile, avoid: before = [] }: Asked, avoid: readonly string[], foods: Foods) {
  const forbidden = [...avoid.filter((entry) => !before.includes(entry)), ...harmsIn(request, foods)]
  return ({ food }: MealItem): boolean =>
    (hasFile || heldIn(request, [food]) !== null) && heldIn(food, forbidden) !== 'surely'
}

function dayTargetsAfter({ kind, targets }: Understood, asked: Asked): DayTargets | null | undefined {
  const { days, calories = 0 } = targets
  if (kind !== 'change') return days ?? null
  const last = asked.targets?.calories || calories
  return days ?? (Math.abs(calories - last) > last * OTHER ? null : undefined)
}

/** Smaller differences, as a share of the calories, come from rounding. */
const OTHER = 0.05

/**
 * Restores what a change has left as it was: the AI doesn't return all of it, such as alternatives, and an answer that was
 * cut off lacks whole meals. A meal is removed if the answer names it without food, or if a whole answer has another one
 * in its place.
 */
function keepUnchanged(
  plan: readonly Meal[],
  current: readonly Meal[],
  answer: unknown,
  isCut: boolean,
): { plan: Meal[]; unreached: string[] } {
  const answered = [...plan, ...stripNonMeals(answer).plan.filter((meal) => !hasFood(meal))]
  const former = formerMeals(answered, current)
  const whole = plan.map((meal) => {
    const before = former.get(meal)
    const left = new Set(before?.items)
    const kept = (item: MealItem): MealItem => {
      const same = (before?.items ?? []).filter(({ food }) => food === item.food)
      const unchanged = same.find((other) => left.has(other) && other.quantity === item.quantity)
      if (unchanged) left.delete(unchanged)
      return unchanged ?? { ...item, alternatives: same[0]?.alternatives }
    }
    return { index: current.indexOf(before!), meal: { ...before, ...meal, items: meal.items.map(kept) } }
  })
  const found = new Set(former.values())
  const unreached: string[] = []
  for (const [index, meal] of current.entries()) {
    // An empty meal can't be removed by naming it without food.
    const isReplaced = !isCut && answered.length >= current.length
    if (hasFood(meal) ? isReplaced || found.has(meal) : whole.some((other) => other.index === index)) continue
    const previous = whole.findLastIndex((other) => other.index >= 0 && other.index < index)
    whole.splice(previous + 1, 0, { index, meal })
    if (isCut && hasFood(meal)) unreached.push(meal.meal)
  }
  return { plan: whole.map(({ meal }) => meal), unreached }
}

/**
 * Finds out which meal of the present menu each answered one was. Several may have its name, such as two snacks: it is the
 * one for the same kind of day with the most foods in common. A meal that was added, such as another breakfast for days
 * of rest, gets a copy of the one that it resembles.
 */
function formerMeals(answered: readonly Meal[], current: readonly Meal[]): Map<Meal, Meal> {
  const pairs = answered.flatMap((meal) =>
    current
      .filter((before) => before.meal === meal.meal)
      .map((before) => {
        const common = meal.items.filter((item) => before.items.some(({ food }) => food === item.food)).length
        return { meal, before, common, isOfSameDay: dayKindOf(before) === dayKindOf(meal) }
      }),
  )
  pairs.sort((a, b) => +b.isOfSameDay - +a.isOfSameDay || b.common - a.common)
  const former = new Map<Meal, Meal>()
  const taken = new Set<Meal>()
  for (const { meal, before } of pairs) {
    if (former.has(meal) || taken.has(before)) continue
    former.set(meal, before)
    taken.add(before)
  }
  for (const { meal, before, common } of pairs)
    if (common && !former.has(meal)) former.set(meal, structuredClone(before))
  return former
}

const hasFood = ({ items }: Meal): boolean => items.some(({ food }) => food.trim())

/** Returns the answer's meals that contain food, and the number of dropped rows. */
export function dropNonMeals(answer: unknown, foods: Foods = []): { plan: Meal[]; dropped: number } {
  const { plan, dropped } = stripNonMeals(answer)
  const meals = plan.filter(hasFood)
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

/** Prompt for a single retry after an answer that couldn't be parsed. `fault`: what was wrong with it. */
export const retryPrompt = (answer: string, fault: string): string =>
  `החזר שוב את אותו תפריט, JSON תקין בלבד. הקפד שכל מרכאות בתוך ערך יהיו מוברזלות.
מה לא היה תקין בתשובה: ${fault}
המבנה הוא מערך אחד: קודם הרשומה שאומרת מה הבנת, ואחריה רשומה לכל ארוחה:
[{"understood":"wish","targets":{},"goal":"","avoid":[]},{"meal":"ארוחת בוקר","day_type":"any","items":[{"food":"","quantity":"","calories":0,"protein":0,"carbs":0,"fat":0}]}]

${answer}`

/**
 * Returns the second answer with what the first one had understood, if the second doesn't repeat it. Otherwise a change
 * would count as a whole new menu.
 */
export function withUnderstood(second: unknown[], first: string): unknown[] {
  if ('understood' in recordIn(second[0])) return second
  const [said] = /\{\s*"understood"[^{}]*(?:\{[^{}]*\}[^{}]*)*\}/.exec(asOneList(first)) ?? []
  try {
    return said ? [JSON.parse(said), ...second] : second
  } catch {
    return second
  }
}

/**
 * Converts the answer's lists of other foods for a meal to alternatives of its items. Drops unknown foods, those that
 * don't fit the meal, and those that the trainee doesn't eat.
 */
export function applyAgentAlternatives(plan: readonly Meal[], foods: Foods, avoid: readonly string[] = []) {
  let dropped = 0
  const meals = plan.map((meal: Meal & Partial<AnsweredOptions>): Meal => {
    const items = meal.items.map((item, index) => {
      const options = meal[`${dominantMacro(item)}_options`] ?? []
      // The coach has already checked those of the present menu.
      if (!options.length || item.alternatives) return item
      const fits = fittingAt(meal, index)
      const others = options.filter((option) => option !== item.food)
      const found = others.flatMap((option) => findFood(option, foods) ?? [])
      const fitting = found.filter((food) => food.calories && fits(food) && !heldIn(food.name, avoid))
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
    const isOther = foodItself(name) !== foodItself(food)
    return isOther && (!own || type === own) && !clashes(type) && isVegetable(name) === isVegetable(food)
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
