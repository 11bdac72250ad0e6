/**
 * A trainee's menu: meals with their food, and the sums calculated from it. Stored menus come from several writers, the
 * AI among them, and from older versions. `stripNonMeals` converts them to complete records, and every menu that a page
 * or an AI prompt uses must pass through it.
 */
import { lookUp, numberOf, numbersIn, readAs, recordsIn, textOf } from '../json.ts'
import { withNames } from '../names.ts'

/** Calories in kcal, and the three macros in grams. */
export interface Values {
  calories: number
  protein: number
  carbs: number
  fat: number
}

export const MACROS = ['protein', 'carbs', 'fat'] as const
export const VALUES = ['calories', ...MACROS] as const

export const valuesFrom = (numberFor: (value: keyof Values) => number): Values => ({
  calories: numberFor('calories'),
  protein: numberFor('protein'),
  carbs: numberFor('carbs'),
  fat: numberFor('fat'),
})

/** The values in a row of the database, or in a form. Null means 0. */
type Nullable = Partial<Record<keyof Values, number | null>>

export const valuesOf = (row: Nullable): Values => valuesFrom((value) => row[value] ?? 0)

/** The macro that an item supplies in its meal. */
export type Role = (typeof MACROS)[number]

/** A food that the trainee may eat instead of an item. Look it up by name, because each food list has its own ids. */
export interface Alternative {
  /** 0 when no list had the food. */
  food_id: number
  name: string
}

/** A food in a meal. Its values are for its whole amount, not for 100 grams. */
export interface MealItem extends Values {
  food: string
  /** The amount as text: "150 גרם", "2 כף (30g)", "3 ביצים". */
  quantity: string
  role?: Role
  /** Set in a meal's options when the coach enters amount and values by hand. */
  manual?: true
  alternatives?: Alternative[]
  /** State of the editor, stored with the item: the household unit, and the number of units. */
  _unit?: string
  _qty?: number
}

/** A complete alternative version of a meal. */
export interface MealOption {
  label: string
  items: MealItem[]
}

export interface Meal {
  /** The meal's name. The trainee's food log refers to the meal by this name. */
  meal: string
  /** A key of `MEAL_KINDS`. Without one, `mealKind` guesses it from the name. */
  meal_type?: string
  /** A key of `DAY_KINDS`, or "any". Missing means "any". */
  day_type?: string
  /** The foods of the first option. */
  items: MealItem[]
  /** The second and all later options. The trainee eats one option a day. */
  variants?: MealOption[]
}

export type DayKind = 'training' | 'rest' | 'target'

/** Calorie targets that the coach sets for kinds of days. They don't change the meals' sums. */
export type DayTargets = Partial<Record<DayKind, number>>

export const readDayTargets = (stored: unknown): DayTargets | null => (stored ? numbersIn(stored) : null)

/** A former menu that another one has replaced, with the trainee's targets at that time. */
export interface ArchivedMenu {
  label?: string
  plan: unknown
  archived_at?: string
  /** Missing in older entries. */
  targets?: Values | null
  day_targets?: DayTargets | null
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

/** The emoji of a kind of meal. Stored kinds may be any text. */
export const mealKindIcon = (kind: string): string => lookUp(MEAL_KINDS, kind)?.split(' ')[0] ?? '🍴'

export const DAY_KINDS: Readonly<Record<DayKind, string>> = {
  training: '🏋️ יום אימון',
  rest: '😴 יום מנוחה',
  target: '🎯 יום מסה',
}

/** "ביום אימון" */
export const onDay = (kind: string): string => DAY_KINDS[kind as DayKind].replace(/^\S+ /, 'ב')

export const newItem = (): MealItem => ({ food: '', quantity: '', calories: 0, protein: 0, carbs: 0, fat: 0 })

export const newMeal = (): Meal => ({ meal: '', items: [] })

/**
 * Matches rows with the day's sums, such as "סיכום יומי", "סה״כ" or "Total", which some writers add among the meals.
 */
const SUMMARY = /^\s*(סיכום|סה["'״׳]?כ|סך[\s-]?הכל|total|summary)/i

/** Returns the complete meals of a stored menu or an AI answer. Drops rows that aren't meals, and counts them. */
export function stripNonMeals(stored: unknown): { plan: Meal[]; dropped: number } {
  if (!Array.isArray(stored)) return { plan: [], dropped: 0 }
  const plan = recordsIn(stored)
    .map(completeMeal)
    .filter(({ meal }) => !SUMMARY.test(meal))
  return { plan: withMealNames(plan), dropped: stored.length - plan.length }
}

/**
 * Adds copied meals after the present ones. A copy gets another name only if its own is taken, because the food log tells
 * meals apart by their names.
 */
export function withPasted(menu: readonly Meal[], copied: readonly Meal[]): Meal[] {
  const taken = new Set([...menu, ...copied].map(({ meal }) => meal.trim()))
  const renamed = new Map<string, string>()
  for (const name of new Set(menu.map(({ meal }) => meal.trim()))) {
    let nth = 1
    while (taken.has(copyName(name, nth))) nth++
    taken.add(copyName(name, nth))
    renamed.set(name, copyName(name, nth))
  }
  const pasted = structuredClone([...copied]).map((meal) => {
    const name = meal.meal.trim()
    return { ...meal, meal: (name && renamed.get(name)) || meal.meal }
  })
  return [...menu, ...pasted]
}

const copyName = (name: string, nth: number): string =>
  `${name.trim().replace(/ \(עותק(?: \d+)?\)$/, '')} (עותק${nth > 1 ? ` ${nth}` : ''})`

/** Calls a meal without a name by its kind: "בוקר", "ביניים 2". */
export const withMealNames = (menu: readonly Meal[]): Meal[] =>
  withNames(
    menu,
    ({ meal }) => meal,
    (item, meal) => ({ ...item, meal }),
    (meal, nth) => `${kindWord(mealKind(meal))}${nth > 1 ? ` ${nth}` : ''}`,
  )

const kindWord = (kind: string): string => lookUp(MEAL_KINDS, kind)?.replace(/^\S+ /, '') ?? 'ארוחה'

/** The AI's lists of other foods for a meal. They become alternatives of its items. */
export type AnsweredOptions = Record<`${Role}_options`, string[]>

const namesIn = (options: unknown): string[] =>
  Array.isArray(options) ? options.filter((name) => typeof name === 'string' && name.trim()) : []

function completeMeal({ variants, ...meal }: Record<string, unknown>): Meal {
  const options = recordsIn(variants)
  return {
    ...readAs<Partial<Meal & AnsweredOptions>>(meal, {
      meal_type: textOf,
      day_type: textOf,
      protein_options: namesIn,
      carbs_options: namesIn,
      fat_options: namesIn,
    }),
    meal: textOf(meal.meal),
    items: recordsIn(meal.items).map(completeItem),
    ...(options.length && {
      variants: options.map((option) => ({
        ...readAs<Partial<MealOption>>(option, {}),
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
  ...valuesFrom((value) => numberOf(item[value])),
  ...(isRole(role) && { role }),
  ...(Array.isArray(alternatives) && {
    alternatives: recordsIn(alternatives)
      .map(({ food_id, name }) => ({ food_id: numberOf(food_id), name: textOf(name) }))
      .filter(({ name }) => name),
  }),
})

const isRole = (value: unknown): value is Role => MACROS.includes(value as Role)

/** Patterns that tell the kind of a meal from its name. The first match wins, even inside a word. */
const KIND_SIGNS: [sign: RegExp, kind: string][] = [
  [/לפני\s*ה?אימון|pre[\s-]?workout/i, 'pre'],
  [/אחרי\s*ה?אימון|post[\s-]?workout/i, 'post'],
  [/לילה|לפני\s*ה?שינה/, 'night'],
  [/בוקר/, 'breakfast'],
  [/צהר/, 'lunch'],
  [/ערב/, 'dinner'],
  [/ביניים|נשנוש/, 'snack'],
]

/** Guesses a meal's kind from its name. Returns a key of `MEAL_KINDS`, or an empty text. */
export const guessMealKind = (name: string): string => KIND_SIGNS.find(([sign]) => sign.test(name))?.[1] ?? ''

export const mealKind = ({ meal, meal_type }: Meal): string => meal_type || guessMealKind(meal)

export const dayKindOf = ({ day_type }: Meal): string => day_type || 'any'

export const macroSum = (items: readonly Nullable[]): Values =>
  valuesFrom((value) => items.reduce((sum, item) => sum + (item[value] ?? 0), 0))

/** Returns the average over the meal's options, because the trainee eats one of them a day. */
export function mealAverage({ items, variants = [] }: Meal, value: keyof Values): number {
  const options = [items, ...variants.map((option) => option.items)]
  return options.reduce((sum, option) => sum + macroSum(option)[value], 0) / options.length
}

/** Sums a value over the meals of one kind of day. A menu that knows no kinds has the same meals every day. */
export const planSum = (menu: readonly Meal[], value: keyof Values, kind: DayKind = 'training'): number =>
  Math.round(menu.reduce((sum, meal) => (isOfDay(meal, kind) ? sum + mealAverage(meal, value) : sum), 0))

export const planSums = (menu: readonly Meal[], kind?: DayKind): Values =>
  valuesFrom((value) => planSum(menu, value, kind))

/**
 * Returns the kinds of day between which the trainee chooses, each with its own calories. None if all meals are for any
 * day.
 */
export function dayKindsOf(menu: readonly Meal[], goal: string | null | undefined): DayKind[] {
  const kinds = new Set(menu.map(dayKindOf))
  if (![...kinds].some((kind) => kind !== 'any')) return []
  return goal === 'recomp' || kinds.has('target') ? ['training', 'rest', 'target'] : ['training', 'rest']
}

/** Tells whether a meal is for this kind of day. */
export const isOfDay = (meal: Meal, kind: string): boolean => ['any', kind].includes(dayKindOf(meal))

/** Updates the target for one kind of day with the coach's input. Returns null when no target is left. */
export function withDayTarget(targets: DayTargets | null, kind: DayKind, typed: string): DayTargets | null {
  const calories = Number.parseInt(typed, 10)
  const { [kind]: _, ...others } = targets ?? {}
  const next = calories > 0 ? { ...others, [kind]: calories } : others
  return Object.keys(next).length ? next : null
}
