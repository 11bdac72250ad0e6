/**
 * A trainee's menu: meals with their food, for all days or for some, and the sums that follow from it.
 * Stored menus have several writers, AI among them, and many years; what enters a page or a build passes
 * `stripNonMeals` and is complete then.
 */
import { numberOf, numbersIn, readAs, recordsIn, textOf } from '../json.ts'

/** Kilocalories, and grams of the three macros. */
export interface Values {
  calories: number
  protein: number
  carbs: number
  fat: number
}

export const VALUES = ['calories', 'protein', 'carbs', 'fat'] as const satisfies (keyof Values)[]

/** The macro that an item is there to supply. */
export type Role = 'protein' | 'carbs' | 'fat'

/** A food that the trainee may take in an item's place. It is found by its name: lists number foods differently. */
export interface Alternative {
  /** 0 when no list had it. */
  food_id: number
  name: string
}

/** Its values are those of its amount. */
export interface MealItem extends Values {
  food: string
  /** As written: "150 גרם", "2 כף (30g)", "3 ביצים". */
  quantity: string
  role?: Role
  /** In an option: amount and values are typed by hand. */
  manual?: true
  alternatives?: Alternative[]
  /** How the editor shows it, kept with it: the household unit, how many of it, and what is open. */
  _unit?: string
  _qty?: number
  _exp?: boolean
  _altOpen?: boolean
}

/** Another whole version of a meal. */
export interface MealOption {
  label: string
  items: MealItem[]
}

export interface Meal {
  /** Its name. What the trainee ate of it is logged under this name. */
  meal: string
  /** A key of `MEAL_KINDS`; without one the name tells. */
  meal_type?: string
  /** A key of `DAY_KINDS`, or "any", as when there is none. */
  day_type?: string
  /** Its first option. */
  items: MealItem[]
  /** The second option and further ones. The trainee eats one of them all. */
  variants?: MealOption[]
}

export type DayKind = 'training' | 'rest' | 'target'

/** Calories that the coach declares for a kind of day. They never change what the meals add up to. */
export type DayTargets = Partial<Record<DayKind, number>>

export const readDayTargets = (stored: unknown): DayTargets | null => (stored ? numbersIn(stored) : null)

/** A menu that was replaced. */
export interface ArchivedMenu {
  label?: string
  plan: unknown
  archived_at?: string
}

export const MEAL_KINDS: Readonly<Record<string, string>> = {
  breakfast: '🌅 בוקר',
  snack: '🥤 ביניים',
  pre: '⚡ לפני אימון',
  lunch: '🍽 צהריים',
  post: '💪 אחרי אימון',
  dinner: '🌙 ערב',
  night: '😴 לילה',
}

export const DAY_KINDS: Readonly<Record<DayKind, string>> = {
  training: '🏋️ יום אימון',
  rest: '😴 יום מנוחה',
  target: '🎯 יום מסה',
}

export const newItem = (): MealItem => ({ food: '', quantity: '', calories: 0, protein: 0, carbs: 0, fat: 0 })

export const newMeal = (): Meal => ({ meal: '', items: [] })

/** "סיכום יומי", "סה״כ", "Total": the day's sums, written among the meals as if they were food. */
const SUMMARY = /^\s*(סיכום|סה["'״׳]?כ|סך[\s-]?הכל|total|summary)/i

/** The meals of a stored menu or of an answer, complete, without rows that are none. */
export function stripNonMeals(stored: unknown): { plan: Meal[]; dropped: number } {
  if (!Array.isArray(stored)) return { plan: [], dropped: 0 }
  const plan = recordsIn(stored)
    .map(completeMeal)
    .filter(({ meal }) => !SUMMARY.test(meal))
  return { plan, dropped: stored.length - plan.length }
}

function completeMeal({ variants, ...meal }: Record<string, unknown>): Meal {
  const options = recordsIn(variants)
  return {
    ...readAs<Partial<Meal>>(meal, { meal_type: textOf, day_type: textOf }),
    meal: textOf(meal.meal),
    items: recordsIn(meal.items).map(completeItem),
    ...(options.length && {
      variants: options.map((option) => ({
        ...option,
        label: textOf(option.label),
        items: recordsIn(option.items).map(completeItem),
      })),
    }),
  }
}

const completeItem = ({ role, alternatives, ...item }: Record<string, unknown>): MealItem => ({
  ...readAs<Partial<MealItem>>(item, { _unit: textOf, _qty: numberOf }),
  food: textOf(item.food),
  quantity: textOf(item.quantity),
  calories: numberOf(item.calories),
  protein: numberOf(item.protein),
  carbs: numberOf(item.carbs),
  fat: numberOf(item.fat),
  ...(isRole(role) && { role }),
  ...(Array.isArray(alternatives) && {
    alternatives: recordsIn(alternatives)
      .map(({ food_id, name }) => ({ food_id: numberOf(food_id), name: textOf(name) }))
      .filter(({ name }) => name),
  }),
})

const isRole = (value: unknown): value is Role => value === 'protein' || value === 'carbs' || value === 'fat'

/** What a name says about the meal. The first sign wins, and it may stand inside a word. */
const KIND_SIGNS: [sign: RegExp, kind: string][] = [
  [/לפני\s*ה?אימון|pre[\s-]?workout/i, 'pre'],
  [/אחרי\s*ה?אימון|post[\s-]?workout/i, 'post'],
  [/לילה|לפני\s*ה?שינה/, 'night'],
  [/בוקר/, 'breakfast'],
  [/צהר/, 'lunch'],
  [/ערב/, 'dinner'],
  [/ביניים|נשנוש/, 'snack'],
]

/** A key of `MEAL_KINDS`, or empty. */
export const guessMealKind = (name: string): string => KIND_SIGNS.find(([sign]) => sign.test(name))?.[1] ?? ''

export const mealKind = ({ meal, meal_type }: Meal): string => meal_type || guessMealKind(meal)

export const dayKindOf = ({ day_type }: Meal): string => day_type || 'any'

export function macroSum(items: readonly Values[]): Values {
  const sum = { calories: 0, protein: 0, carbs: 0, fat: 0 }
  for (const item of items) for (const value of VALUES) sum[value] += item[value]
  return sum
}

/** The mean over its options: he eats one a day, and none of them counts for more. */
export function mealAvg({ items, variants = [] }: Meal, value: keyof Values): number {
  const options = [items, ...variants.map((option) => option.items)]
  return options.reduce((sum, option) => sum + macroSum(option)[value], 0) / options.length
}

/** Of the whole menu, meals of all kinds of days together. */
export const planSum = (menu: readonly Meal[], value: keyof Values): number =>
  Math.round(menu.reduce((sum, meal) => sum + mealAvg(meal, value), 0))

/** Calories of one kind of day, the same for coach and trainee. Only first options count. */
export const dayTypeKcal = (menu: readonly Meal[], kind: string): number =>
  Math.round(
    macroSum(menu.filter((meal) => ['any', kind].includes(dayKindOf(meal))).flatMap(({ items }) => items))
      .calories,
  )

/** The targets after the coach typed into the field of one kind of day. Null: none is left. */
export function withDayTarget(targets: DayTargets | null, kind: DayKind, typed: string): DayTargets | null {
  const calories = Number.parseInt(typed, 10)
  const { [kind]: _, ...others } = targets ?? {}
  const next = calories > 0 ? { ...others, [kind]: calories } : others
  return Object.keys(next).length ? next : null
}
