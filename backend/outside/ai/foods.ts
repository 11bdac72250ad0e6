/** Foods and amounts for the AI stand-in: reads those in a request, and finds amounts that meet its targets. */
import { amountOf, measured } from '../../../domain/nutrition/food-amounts.ts'
import { type Food, type Foods, valuesIn } from '../../../domain/nutrition/foods.ts'
import {
  type Meal,
  type MealItem,
  macroSum,
  newItem,
  VALUES,
  type Values,
  valuesFrom,
} from '../../../domain/nutrition/menu.ts'
import { unitDisplay } from '../../../domain/nutrition/units.ts'

const FOOD = /^([^|\n]+)(?:\|([\d.]+))?\|([\d.]+)\|([\d.]+)\|([\d.]+)\|([\d.]+)(?: \{(.+)\})?$/gm

/**
 * Returns the foods in a text with lines such as "ביצה|143|12.6|0.7|9.5 {יחידה=60ג}". If there is one more number in
 * front, it is the weight that the others are for: "ביצה|60|85|7.5|0.5|6".
 */
export const foodsIn = (text: string): Food[] =>
  [...text.matchAll(FOOD)].map(([, name, weight = 100, calories, protein, carbs, fat, measures = ''], id) => {
    const per100 = (value?: string) => (Number(value) * 100) / Number(weight)
    const gramsOf = (unit: string) => Number.parseFloat(measures.split(`${unit}=`)[1] ?? '') || null
    return {
      id,
      name: name!,
      calories: per100(calories),
      protein: per100(protein),
      carbs: per100(carbs),
      fat: per100(fat),
      unit_g: gramsOf('יחידה'),
      tbsp_g: gramsOf('כף'),
    }
  })

const AMOUNT =
  /(\d+(?:\.\d+)?) ?((?:גרם|ג׳|כפיות|כפית|כפות|כף|כוסות|כוס|פרוסות|פרוסה|יחידות|יחידה)(?!\p{L}))?/u

/** Stands for a food that no list has. */
export const UNKNOWN: Food = { id: 0, name: '', calories: 150, protein: 8, carbs: 15, fat: 6 }

/** Reads a food with its amount: "150 גרם קוטג׳", "2 פרוסות לחם", "3 ביצים", "חזה עוף 150 גרם". */
export function itemFrom(text: string, foods: Foods): MealItem {
  const [written = '', count = 100, unit = written ? 'יחידות' : 'גרם'] = AMOUNT.exec(text) ?? []
  const quantity = `${count} ${unit}`
  const item = { ...newItem(), food: text.replace(written, '').replace(/\s+/g, ' ').trim(), quantity }
  const amount = amountOf(item, foods)
  return { ...measured(item, amount.food ?? UNKNOWN, amount.unit, amount.count), food: item.food, quantity }
}

/** Returns the same menu in amounts that meet the targets, found step by step. A target of 0 means none. */
export function fittedMenu(menu: readonly Meal[], targets: Values, foods: Foods = []): Meal[] {
  const items = menu.flatMap((meal) => meal.items)
  const size = targets.calories ? targets.calories / macroSum(items).calories : 1
  const portions = items.map((item) => {
    const { unit, count: before } = amountOf(item, foods)
    const per100 = valuesFrom((value) => (100 * item[value]) / (before * unit.grams))
    const step = unit.grams === 1 ? 5 : 0.5
    const inSteps = (steps: number): MealItem => {
      const count = steps * step
      const grams = Math.round(count * unit.grams)
      const measure = unit.grams === 1 ? '' : ` (${grams} גרם)`
      const quantity = `${count} ${unitDisplay(unit.name, count)}${measure}`
      return { ...item, ...valuesIn(per100, grams), quantity }
    }
    return { usual: Math.max(1, Math.round((before * size) / step)), inSteps }
  })
  const itemsIn = (amounts: readonly number[]) => portions.map((portion, i) => portion.inSteps(amounts[i]!))
  /** Squares make a large deviation weigh most. */
  const distance = (amounts: readonly number[]) => {
    const sums = macroSum(itemsIn(amounts))
    return VALUES.reduce(
      (far, value) => (targets[value] ? far + (sums[value] / targets[value] - 1) ** 2 : far),
      0,
    )
  }
  let best = portions.map(({ usual }) => usual)
  let far = distance(best)
  for (let last = Infinity; far < last; ) {
    last = far
    for (const [i, { usual }] of portions.entries())
      for (const steps of [best[i]! - 1, best[i]! + 1]) {
        // Keeps the meal recognisable: no food almost disappears, or grows to a multiple of its usual amount.
        if (steps <= usual / 4 || steps >= usual * 3) continue
        const next = best.with(i, steps)
        if (distance(next) < far) [best, far] = [next, distance(next)]
      }
  }
  const fitted = itemsIn(best)
  return menu.map((meal) => ({ ...meal, items: fitted.splice(0, meal.items.length) }))
}
