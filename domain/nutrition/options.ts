/**
 * A meal's options: complete versions of it, of which the trainee eats one a day. Older menus store each option as a
 * separate meal, "ארוחת בוקר — אופציה 2". These functions merge such meals into one, and split them again.
 */
import { lookUp } from '../json.ts'
import { counted } from '../numbers.ts'
import { dayKindOf, MEAL_KINDS, type Meal, type MealItem, type MealOption, mealKind } from './menu.ts'
import { itemRole } from './roles.ts'

/** The result of a change, with a message for the coach. Without `changed`, nothing changed and `text` says why. */
export interface Outcome<Of> {
  changed?: Of
  text: string
  kind: 'ok' | 'err'
}

export const refused = (text: string) => ({ text, kind: 'err' }) as const
export const done = <Of>(text: string, changed?: Of): Outcome<Of> => ({ changed, text, kind: 'ok' })

/** Matches meal names with an option number: "בוקר — אופציה 2", "בוקר (אופצייה 2)". */
const OPTION_NAME = /^(.+?)\s*[—–:(-]+\s*אופצי[יה]?ה\s*(\d+)[\s)]*$/

export const mealBaseName = (name: string): string => (OPTION_NAME.exec(name)?.[1] ?? name).trim()

export function mealOptionNumber(name: string): number | null {
  const number = OPTION_NAME.exec(name)?.[2]
  return number === undefined ? null : Number(number)
}

export const optionCount = ({ variants = [] }: Meal): number => 1 + variants.length

/** Copies items and stores their current role, so that it doesn't change when their values are edited. */
const withRoles = (items: readonly MealItem[]): MealItem[] =>
  items.map((item) => ({ ...structuredClone(item), role: itemRole(item) }))

/** Adds options to a meal. The first added option is number 2, because the meal's own items are option 1. */
const withOptions = (meal: Meal, ...added: MealItem[][]): Meal => ({
  ...meal,
  variants: [
    ...(meal.variants ?? []),
    ...added.map((items, i): MealOption => ({ label: `אופציה ${optionCount(meal) + 1 + i}`, items })),
  ],
})

/** Adds the other meal's food to this meal as options. */
const joined = (meal: Meal, other: Meal): Meal =>
  withOptions(meal, withRoles(other.items), ...(other.variants ?? []).map(({ items }) => items))

/** Adds an option as a copy of the first one. */
export const addVariant = (meal: Meal): Meal => withOptions(meal, withRoles(meal.items))

export function removeVariant({ variants = [], ...meal }: Meal, index: number): Meal {
  const left = variants.filter((_, i) => i !== index)
  return left.length ? { ...meal, variants: left } : meal
}

/** Merges the next meal into this one as options. Refuses meals of different kinds or for different kinds of days. */
export function mergeMealDown(menu: readonly Meal[], index: number): Outcome<Meal[]> | null {
  const [meal, next] = menu.slice(index, index + 2)
  if (!meal || !next) return null
  if (dayKindOf(meal) !== dayKindOf(next)) return refused('אי אפשר למזג ארוחות עם סוג יום שונה')
  const kinds = [mealKind(meal), mealKind(next)]
  if (kinds[0] && kinds[1] && kinds[0] !== kinds[1]) {
    const [one, other] = kinds.map(kindLabel)
    return refused(`אי אפשר למזג ${one} עם ${other} — סוג ארוחה שונה`)
  }
  const merged = { ...joined(meal, next), meal: mealBaseName(meal.meal) }
  return done(`מוזג — ${optionCount(merged)} אופציות ב${merged.meal}`, menu.toSpliced(index, 2, merged))
}

/** Turns each option into a separate meal. Their names have option numbers, so that `mergeGroups` can find them. */
export function splitMealOptions(menu: readonly Meal[], index: number): Outcome<Meal[]> | null {
  const meal = menu[index]
  if (!meal) return null
  const { variants, ...first } = meal
  if (!variants?.length) return refused('אין אופציות לפצל בארוחה הזו')
  const name = (number: number) => `${mealBaseName(meal.meal)} — אופציה ${number}`
  // New records, not spreads of `first`: the editors would take them for the same meal.
  const others = variants.map(
    ({ items }, i): Meal => ({
      meal: name(i + 2),
      ...(meal.meal_type && { meal_type: meal.meal_type }),
      day_type: dayKindOf(meal),
      items: structuredClone(items),
    }),
  )
  const split = menu.toSpliced(index, 1, { ...first, meal: name(1) }, ...others)
  return done(`${optionCount(meal)} ארוחות נפרדות ✓`, split)
}

/**
 * Meals that can be merged as options: same kind of meal (or same name if the kind is unknown) and same kind of day.
 */
interface MergeGroup {
  /** The kind of meal, or the name if the kind is unknown. */
  choice: string
  /** Sorted by option number. The others are merged into the first. */
  meals: Meal[]
}

export function mergeGroups(menu: readonly Meal[], choice?: string): MergeGroup[] {
  const groups = new Map<string, MergeGroup>()
  for (const meal of menu) {
    if (mealOptionNumber(meal.meal) === null) continue
    const group = mealKind(meal) || mealBaseName(meal.meal)
    const key = `${group}\n${dayKindOf(meal)}`
    const meals = groups.get(key)?.meals ?? []
    groups.set(key, { choice: group, meals: [...meals, meal] })
  }
  return [...groups.values()]
    .filter((group) => group.meals.length > 1 && (choice === undefined || group.choice === choice))
    .map((group) => ({ ...group, meals: group.meals.toSorted((a, b) => number(a) - number(b)) }))
}

const number = ({ meal }: Meal) => mealOptionNumber(meal)!

/** Returns the choices for "אחד אופציות", in the menu's order. */
export const mergeableKinds = (menu: readonly Meal[]): string[] => [
  ...new Set(mergeGroups(menu).map(({ choice }) => choice)),
]

export const kindLabel = (kind: string): string => lookUp(MEAL_KINDS, kind) ?? kind

/** Merges all options of one kind of meal. Each merged meal takes the position of the group's first meal. */
export function autoMergeOptions(menu: readonly Meal[], choice: string): Outcome<Meal[]> {
  const groups = mergeGroups(menu, choice)
  if (!groups.length) return refused('לא נמצאו ארוחות בשם "… אופציה 2" למיזוג')
  const merged = menu.flatMap((meal) => {
    const group = groups.find(({ meals }) => meals.includes(meal))?.meals
    if (!group) return meal
    const whole = group.reduce(joined)
    const isFirst = meal === menu.find((other) => group.includes(other))
    return isFirst ? { ...whole, meal: mealBaseName(whole.meal) } : []
  })
  const count = counted(groups.length, 'ארוחה אחת אוחדה', 'ארוחות אוחדו')
  return done(`${count} — אפשר לבטל בכפתור ↩`, merged)
}
