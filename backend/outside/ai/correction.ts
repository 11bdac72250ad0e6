/** Stands in for the AI that corrects a menu: returns the same foods in amounts that meet the day's targets. */
import { fitToTargets, type Item, itemOf, portionOf } from './foods.ts'
import { targetsIn } from './menu.ts'
import type { Kind } from './request.ts'

interface Meal {
  items: Item[]
}

export const correction: Kind = {
  of: 'menu',
  begins: 'התפריט הבא חורג מיעדי המאקרו',
  answer({ text }) {
    const meals: Meal[] = JSON.parse(text.slice(text.indexOf('\n[')))
    const portions = fitToTargets(
      meals.flatMap(({ items }) => items.map(portionOf)),
      targetsIn(text),
    )
    return meals.map((meal) => ({
      ...meal,
      items: meal.items.map((item) => ({ ...item, ...itemOf(portions.shift()!) })),
    }))
  },
}
