/** The food log, meal by meal, as the trainee and his coach read it. */

/** The free meals, in the order of a day. */
export const MEAL_TYPES = ['בוקר', 'ביניים', 'צהריים', 'ערב', 'אחרי אימון'] as const

/** Before the name of a menu meal that was marked as eaten. */
export const PLAN_PREFIX = 'plan__'

export const WATER = 'מים'

export interface EatenMeal<Row> {
  title: string
  fromMenu: boolean
  rows: Row[]
}

/** Of one day: the free meals in their order, then whatever else was logged, as it came. Water is no meal. */
export function nbdGroups<Row extends { meal_type: string | null }>(rows: readonly Row[]): EatenMeal<Row>[] {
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
