/** Reads the menu that a coach wrote into a request, and returns the same foods and amounts with their values. */
import type { Meal, MealItem } from '../../../domain/nutrition/menu.ts'
import { foodsIn, itemFrom } from './foods.ts'
import { requestIn } from './understood.ts'

const MEAL = /^\s*((?:ארוחת )?(?:בוקר|צהריים|ערב|ביניים|לילה)|(?:לפני|אחרי) ה?(?:אימון|שינה))\s*[:–—-]?\s*/
const OPTION = /^\s*(?:אופצי?יה|אפשרות)\s*(?:\d+|[א-ת]+ה)?\s*[:–—-]?\s*/
/** "אותן אופציות של צהריים" */
const SAME = /(?:אותן|כמו).*?(בוקר|צהריים|ערב)/

/**
 * Goes through the pieces once, and each piece adds to the meal named last. "בוקר: 2 ביצים, לחם"
 * and then "אופציה 2: יוגורט" give one meal: two foods in `items`, and the yoghurt as a variant.
 */
export function writtenMenu(prompt: string): Meal[] {
  const foods = foodsIn(prompt)
  const meals: { meal: string; options: MealItem[][] }[] = []
  for (const piece of requestIn(prompt).split(/[\n,;+]| ו-?(?=\d)/)) {
    const meal = MEAL.exec(piece)
    // Text before the first meal's name goes into a meal called "ארוחה", so `meals.at(-1)` below
    // exists for every piece.
    if (meal || !meals.length) meals.push({ meal: meal?.[1] ?? 'ארוחה', options: [] })
    const { options } = meals.at(-1)!
    const rest = piece.slice(meal?.[0].length ?? 0)
    const option = OPTION.exec(rest)
    const food = rest.slice(option?.[0].length ?? 0).trim()
    const same = SAME.exec(food)
    // Finds only meals that were read before this piece. An unknown one adds nothing, and a meal
    // left without options is dropped at the end.
    if (same) options.push(...(meals.find((other) => other.meal.includes(same[1]!))?.options ?? []))
    else if (food && (option || !options.length)) options.push([itemFrom(food, foods)])
    else if (food) options.at(-1)!.push(itemFrom(food, foods))
  }
  return meals
    .filter(({ options }) => options.length)
    .map(({ meal, options: [items = [], ...others] }) => ({
      meal,
      items,
      variants: others.map((option, i) => ({ label: `אופציה ${i + 2}`, items: option })),
    }))
}
