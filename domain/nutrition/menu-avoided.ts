/** Keeps what a trainee doesn't eat out of menus that the AI has built, and finds it in those that people write. */
import { inOneLine } from '../prompt-data.ts'
import { covers, heldIn, unknownWords } from './avoided-foods.ts'
import { isHarmful } from './avoided-list.ts'
import type { Foods } from './foods.ts'
import type { AnsweredOptions, Meal, MealItem } from './menu.ts'

export interface Cleaned {
  plan: Meal[]
  /** The names of the removed foods. */
  removed: string[]
}

/**
 * Removes the avoided foods from the meals, and from their alternatives. An option with such a food goes as a whole,
 * because the rest of it is no meal. A meal that loses all its food takes on its next option, or else stays empty.
 * `stays`: foods that a person has written.
 */
export function withoutAvoided(
  plan: readonly Meal[],
  avoid: readonly string[],
  stays: (item: MealItem) => boolean = () => false,
): Cleaned {
  const removed = new Set<string>()
  const isAvoided = (name: string): boolean => heldIn(name, avoid) === 'surely'
  const isOut = (item: MealItem): boolean => isAvoided(item.food) && !stays(item)
  const withFewerAlternatives = (item: MealItem): MealItem => {
    const { alternatives = [], ...bare } = item
    const left = alternatives.filter(({ name }) => !isAvoided(name))
    if (left.length === alternatives.length) return item
    return left.length ? { ...bare, alternatives: left } : bare // those of the answer may take their place
  }
  const meals = plan.map((meal: Meal & Partial<AnsweredOptions>): Meal => {
    const { variants = [], ...first } = meal
    const all = [meal.items, ...variants.map(({ items }) => items)].flat()
    for (const { food } of all.filter(isOut)) removed.add(food)
    const options = variants
      .filter(({ items }) => !items.some(isOut))
      .map((option) => ({ ...option, items: option.items.map(withFewerAlternatives) }))
    let items = meal.items.filter((item) => !isOut(item)).map(withFewerAlternatives)
    if (!items.length && meal.items.length) items = options.shift()?.items ?? []
    for (const list of ['protein_options', 'carbs_options', 'fat_options'] as const)
      if (first[list]) first[list] = first[list].filter((name) => !isAvoided(name))
    return { ...first, items, ...(options.length && { variants: options }) }
  })
  return { plan: avoid.length ? meals : [...plan], removed: [...removed] }
}

/** A rule for AI prompts that suggest food. Empty if the trainee eats everything. */
export const avoidedRule = (avoid: readonly string[]): string =>
  avoid.length
    ? `המתאמן לא אוכל: ${inOneLine(avoid.join(', '))}. אל תציע את זה, לא כמזון ולא כמרכיב של מנה.`
    : ''

/** The avoided foods in a menu, and the dishes that may hold some. Each by its name, with the names of its meals. */
export interface Warnings {
  surely: ReadonlyMap<string, string[]>
  maybe: ReadonlyMap<string, string[]>
}

export function avoidedInMenu(plan: readonly Meal[], avoid: readonly string[]): Warnings {
  const found = { surely: new Map<string, string[]>(), maybe: new Map<string, string[]>() }
  if (!avoid.length) return found
  for (const { meal, items, variants = [] } of plan) {
    const all = [items, ...variants.map((option) => option.items)].flat()
    for (const name of all.flatMap(({ food, alternatives = [] }) => [
      food,
      ...alternatives.map((other) => other.name),
    ])) {
      const held = heldIn(name, avoid)
      const meals = held && (found[held].get(name) ?? [])
      if (held && meals && !meals.includes(meal)) found[held].set(name, [...meals, meal])
    }
  }
  return found
}

/** Warns of an older or proposed menu that holds what the trainee doesn't eat. Empty if it has none. */
export function avoidedNote(plan: readonly Meal[], avoid: readonly string[]): string {
  const { surely } = avoidedInMenu(plan, avoid)
  return surely.size ? `⚠️ יש בו מה שהמתאמן לא אוכל: ${[...surely.keys()].join(', ')}` : ''
}

/** Returns the entries that the others don't include. "אגוזים" includes "שקדים", but not "שקדים (אלרגיה)". */
const missingIn = (others: readonly string[], entries: readonly string[]): string[] =>
  entries.filter(
    (entry) =>
      !others.some(
        (other) => other === entry || (covers(other, entry) && (isHarmful(other) || !isHarmful(entry))),
      ),
  )

/**
 * Names the foods that a proposed menu would allow again. `after`: what it says that the trainee doesn't eat, or null if it
 * leaves that as it is. Empty if it allows none.
 */
export function liftedNote(before: readonly string[], after: readonly string[] | null): string {
  const lifted = after ? missingIn(after, before) : []
  return lifted.length ? `⚠️ יהיה שוב מותר למתאמן: ${lifted.join(', ')}` : ''
}

/** Names what a proposed menu adds to the foods that the trainee doesn't eat. Empty if it adds none. */
export const newlyAvoided = (before: readonly string[], after: readonly string[] | null): string =>
  missingIn(before, after ?? []).join(', ')

/** Names what a person should look at in a menu because of what the trainee doesn't eat, a line for each kind. */
export function avoidedWarnings(plan: readonly Meal[], avoid: readonly string[], foods: Foods): string[] {
  if (!avoid.length) return []
  const { surely, maybe } = avoidedInMenu(plan, avoid)
  const foodsIn = (found: ReadonlyMap<string, string[]>): string[] =>
    [...found].map(([food, meals]) => `${food} (${meals.join(', ')})`)
  return [
    line('⚠️ יש בתפריט', foodsIn(surely)),
    line(
      '⚠️ ארוחות ריקות',
      plan.filter(({ items }) => !items.length).map(({ meal }) => meal),
    ),
    line('⚠️ בדוק את הרכיבים', foodsIn(maybe)),
    line('⚠️ לא ידוע אילו מזונות זה כולל, בדוק אותם בעצמך', foods.length ? unknownWords(avoid, foods) : []),
  ].flat()
}

const line = (title: string, names: readonly string[]): string[] =>
  names.length ? [`${title}: ${names.join(', ')}`] : []

/** Says what a build has left out. */
export const avoidedReport = (avoid: readonly string[], { removed }: Pick<Cleaned, 'removed'>): string[] => [
  ...line('🚫 מחוץ לתפריט', avoid),
  ...line('הוסרו מהתפריט', removed),
]
