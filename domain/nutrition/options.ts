/**
 * A meal's options: whole versions of it, of which the trainee eats one a day. Older menus keep each of them as a
 * meal of its own, "ארוחת בוקר — אופציה 2"; these tools bring such meals together and part them again.
 */
import { dayKindOf, MEAL_KINDS, type Meal, type MealItem, type MealOption, mealKind } from './menu.ts'
import { itemRole } from './roles.ts'

/** What a tool made of a menu or a meal, in words for the coach, or why it left it alone. */
export interface Outcome<Of> {
  changed?: Of
  text: string
  kind: 'ok' | 'err'
}

const refused = (text: string) => ({ text, kind: 'err' }) as const

/** "בוקר — אופציה 2", "בוקר (אופצייה 2)". */
const OPT_RE = /^(.+?)\s*[—–:(-]+\s*אופצי[יה]?ה\s*(\d+)[\s)]*$/

export const mealBaseName = (name: string): string => (OPT_RE.exec(name)?.[1] ?? name).trim()

export function mealOptNum(name: string): number | null {
  const number = OPT_RE.exec(name)?.[2]
  return number === undefined ? null : Number(number)
}

export const optionCount = ({ variants = [] }: Meal): number => 1 + variants.length

/** Copies that keep the role they have now, whatever becomes of their values. */
const withRoles = (items: readonly MealItem[]): MealItem[] =>
  items.map((item) => ({ ...structuredClone(item), role: itemRole(item) }))

/** Further options, numbered by their place: the first one added to a meal is its second. */
const withOptions = (meal: Meal, ...added: MealItem[][]): Meal => ({
  ...meal,
  variants: [
    ...(meal.variants ?? []),
    ...added.map((items, i): MealOption => ({ label: `אופציה ${optionCount(meal) + 1 + i}`, items })),
  ],
})

/** The other meal's food as options of this one. */
const joined = (meal: Meal, other: Meal): Meal =>
  withOptions(meal, withRoles(other.items), ...(other.variants ?? []).map(({ items }) => items))

/** A new option begins as a copy of the first. */
export const addVariant = (meal: Meal): Meal => withOptions(meal, withRoles(meal.items))

export function removeVariant({ variants = [], ...meal }: Meal, index: number): Meal {
  const left = variants.filter((_, i) => i !== index)
  return left.length ? { ...meal, variants: left } : meal
}

/** The next meal becomes options of this one. */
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
  return {
    changed: menu.toSpliced(index, 2, merged),
    text: `מוזג — ${optionCount(merged)} אופציות ב${merged.meal}`,
    kind: 'ok',
  }
}

/** Each option becomes a meal again, named so that merging by kind finds it. */
export function splitMealOptions(menu: readonly Meal[], index: number): Outcome<Meal[]> | null {
  const meal = menu[index]
  if (!meal) return null
  const { variants, ...first } = meal
  if (!variants?.length) return refused('אין אופציות לפצל בארוחה הזו')
  const name = (number: number) => `${mealBaseName(meal.meal)} — אופציה ${number}`
  const others = variants.map(
    ({ items }, i): Meal => ({
      meal: name(i + 2),
      ...(meal.meal_type && { meal_type: meal.meal_type }),
      day_type: dayKindOf(meal),
      items: structuredClone(items),
    }),
  )
  return {
    changed: menu.toSpliced(index, 1, { ...first, meal: name(1) }, ...others),
    text: `${optionCount(meal)} ארוחות נפרדות ✓`,
    kind: 'ok',
  }
}

/** Meals that are options of one another, by their kind (or else their name) and their kind of day. */
interface MergeGroup {
  /** The kind, or the name of meals that have none. */
  choice: string
  /** By option number. The first one takes in the others. */
  meals: Meal[]
}

export function mergeGroups(menu: readonly Meal[], choice?: string): MergeGroup[] {
  const groups = new Map<string, MergeGroup>()
  for (const meal of menu) {
    if (mealOptNum(meal.meal) === null) continue
    const group = mealKind(meal) || mealBaseName(meal.meal)
    const key = `${group}\n${dayKindOf(meal)}`
    const meals = groups.get(key)?.meals ?? []
    groups.set(key, { choice: group, meals: [...meals, meal] })
  }
  return [...groups.values()]
    .filter((group) => group.meals.length > 1 && (choice === undefined || group.choice === choice))
    .map((group) => ({ ...group, meals: group.meals.toSorted((a, b) => number(a) - number(b)) }))
}

const number = ({ meal }: Meal) => mealOptNum(meal)!

/** What "אחד אופציות" can be chosen for, in the menu's order. */
export const mergeableKinds = (menu: readonly Meal[]): string[] => [
  ...new Set(mergeGroups(menu).map(({ choice }) => choice)),
]

export const kindLabel = (kind: string): string =>
  Object.hasOwn(MEAL_KINDS, kind) ? MEAL_KINDS[kind]! : kind

/** All options of one kind of meal come together, each group where its first meal stood. */
export function autoMergeOptions(menu: readonly Meal[], choice: string): Outcome<Meal[]> {
  const groups = mergeGroups(menu, choice)
  if (!groups.length) return refused('לא נמצאו ארוחות בשם "… אופציה 2" למיזוג')
  const groupOf = new Map(groups.flatMap((group) => group.meals.map((meal) => [meal, group])))
  const done = new Set<MergeGroup>()
  const changed = menu.flatMap((meal) => {
    const group = groupOf.get(meal)
    if (!group) return [meal]
    if (done.has(group)) return []
    done.add(group)
    const merged = group.meals.reduce(joined)
    return [{ ...merged, meal: mealBaseName(merged.meal) }]
  })
  return {
    changed,
    text: `${groups.length === 1 ? 'ארוחה אחת אוחדה' : `${groups.length} ארוחות אוחדו`} — אפשר לבטל בכפתור ↩`,
    kind: 'ok',
  }
}
