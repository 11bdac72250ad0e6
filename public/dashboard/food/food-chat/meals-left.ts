/** Divides what is left of the day among the meals still to come: the AI would otherwise put all of it into one. */
import { guessMealKind, macroSum, type Values, valuesFrom } from '../../../../domain/nutrition/menu.ts'

export interface MealLeft {
  name: string
  values: Values
}

/** Without a menu: each meal's usual share of a day, in percent, and the hour at which it is over. */
const USUAL: Readonly<Record<string, readonly [share: number, until: number]>> = {
  בוקר: [25, 11],
  צהריים: [35, 16],
  ביניים: [10, 18],
  ערב: [30, 24],
}

interface Day {
  left: Values
  /** The menu's meals that aren't marked as eaten, with what the menu has for them. */
  planned: readonly MealLeft[]
  hasMenu: boolean
  /** The meals that the trainee has logged without the menu, such as "בוקר". */
  logged: readonly string[]
  hour: number
}

/** Returns each meal still to come with its share. Empty if there is none: then all that is left is for one meal. */
export function mealsLeft({ left, planned, hasMenu, logged, hour }: Day): MealLeft[] {
  const usual = Object.entries(USUAL).flatMap(([name, [share, until]]) =>
    hour < until ? { name, values: valuesFrom(() => share) } : [],
  )
  const meals = hasMenu ? [...planned] : usual
  for (const name of logged) {
    const kind = guessMealKind(name)
    const eaten = meals.findIndex((meal) => kind && guessMealKind(meal.name) === kind)
    if (eaten >= 0) meals.splice(eaten, 1)
  }
  const all = macroSum(meals.map(({ values }) => values))
  return meals.map(({ name, values }) => ({
    name,
    values: valuesFrom((value) =>
      all[value] ? Math.round((Math.max(0, left[value]) * values[value]) / all[value]) : 0,
    ),
  }))
}
