/** Groups a trainee's food log by meal, for the trainee's and the coach's pages. */

/** Meals that a trainee can log without a menu, in the order of the day. */
export const MEAL_TYPES = ['בוקר', 'ביניים', 'צהריים', 'ערב', 'אחרי אימון'] as const

/** Prefix of the stored `meal_type` for a meal of the menu. The meal's name follows. */
export const PLAN_PREFIX = 'plan__'

export const WATER = 'מים'

export interface EatenMeal<Row> {
  title: string
  fromMenu: boolean
  rows: Row[]
}

/** Groups one day's rows: first the free meals in their order, then others as logged. Leaves out water. */
export function eatenMeals<Row extends { meal_type: string | null }>(rows: readonly Row[]): EatenMeal<Row>[] {
  const groups = new Map<string, EatenMeal<Row>>(
    MEAL_TYPES.map((title) => [title, { title, fromMenu: false, rows: [] }]),
  )
  for (const row of rows) {
    const meal = row.meal_type ?? ''
    if (meal === WATER) continue
    const fromMenu = meal.startsWith(PLAN_PREFIX)
    const title = (fromMenu ? meal.slice(PLAN_PREFIX.length) : meal) || 'אחר'
    const group = groups.get(meal) ?? { title, fromMenu, rows: [] }
    group.rows.push(row)
    groups.set(meal, group)
  }
  return [...groups.values()].filter(({ rows }) => rows.length)
}

/** Returns a logged food's weight, or 0 if its number counts pieces: two eggs of a menu are stored as 2. */
export const gramsEaten = ({ grams }: { grams: number | null }): number => (grams && grams >= 5 ? grams : 0)
