/** Food amounts for the AI stand-in: reads the foods that a request lists, and finds amounts that meet its targets. */
import { gramsNamed } from '../../../domain/nutrition/units.ts'

/** Calories, protein, carbohydrates and fat. */
export type Values = readonly [number, number, number, number]

export interface Food {
  name: string
  /** Per 100 grams. */
  values: Values
  /** The grams of a spoon, a piece and so on. */
  measures: readonly (readonly [name: string, grams: number])[]
}

export interface Portion {
  food: Food
  grams: number
}

/** Used if a request lists no foods. */
const USUAL = `חזה עוף צלוי|165|31|0|3.6 {יחידה=150ג}
חזה הודו צלוי|147|30.1|0|2.1 {מנה=120ג}
טונה במים|86|19.4|0|1 {מנה=112ג}
ביצה קשה|154|12.5|1.1|10.6 {יחידה=60ג}
קוטג' 5%|95|11|1.5|5 {כף=15ג}
יוגורט יווני 0%|59|10.2|3.6|0.4 {יחידה=200ג}
אורז לבן מבושל|129|2.7|27.5|0.3 {כוס=160ג,כף=15ג}
בטטה אפויה|90|2|17.3|0.2 {יחידה=250ג}
שיבולת שועל|379|13.2|57.6|6.5 {כוס=80ג,כף=10ג}
פריכיות אורז|378|8.3|76.9|2.8 {יחידה=9ג}
לחם מלא|228|10.5|33.1|6 {יחידה=30ג}
שמן זית|884|0|0|100 {כף=10ג,כפית=5ג}
אבוקדו|160|2|1.8|14.7 {יחידה=150ג}
שקדים|579|21.2|9.1|49.9 {יחידה=1.2ג}
מלפפון|15|0.6|3.1|0.1 {יחידה=100ג}
בננה|89|1.1|20.2|0.3 {יחידה=120ג}`

const FOOD = /^([^|\n]+)(?:\|([\d.]+))?\|([\d.]+)\|([\d.]+)\|([\d.]+)\|([\d.]+)(?: \{(.+)\})?$/gm

/**
 * Returns the foods in a text with lines such as "ביצה|143|12.6|0.7|9.5 {יחידה=60ג}". If there is one more number in
 * front, it is the weight that the others are for: "ביצה|60|85|7.5|0.5|6".
 */
export function foodsIn(text: string): Food[] {
  const listed = [...text.matchAll(FOOD)]
  return (listed.length ? listed : [...USUAL.matchAll(FOOD)]).map(([, name, weight, ...rest]) => ({
    name: name!,
    values: rest
      .slice(0, 4)
      .map((value) => (weight ? (Number(value) * 100) / Number(weight) : Number(value))) as unknown as Values,
    measures: (rest[4]?.split(',') ?? []).map((measure) => {
      const [unit, grams] = measure.split('=')
      return [unit!, Number.parseFloat(grams!)]
    }),
  }))
}

const valuesOf = ({ food, grams }: Portion): Values =>
  food.values.map((value) => Math.round((value * grams) / 10) / 10) as unknown as Values

export const sumOf = (portions: readonly Portion[]): Values =>
  portions
    .map(valuesOf)
    .reduce<number[]>(
      (sum, values) => sum.map((value, i) => value + values[i]!),
      [0, 0, 0, 0],
    ) as unknown as Values

/** What a day or a meal should contain. 0 means no target. */
export type Targets = Values

/** Returns how far the totals are from the targets. Squares make a large deviation weigh most. */
const distance = (sum: Values, targets: Targets) =>
  targets.reduce((far, target, i) => (target ? far + (sum[i]! / target - 1) ** 2 : far), 0)

/**
 * Changes the amounts of the same foods until they meet the targets, step by step, always by the change that helps
 * most. At the end, an amount close to a number of spoons or pieces is rounded to it, if the totals allow that.
 */
export function fitToTargets(portions: readonly Portion[], targets: Targets): Portion[] {
  const size = targets[0] ? targets[0] / sumOf(portions)[0] : 1
  const usual = portions.map(({ food, grams }) => ({ food, grams: rounded(food, grams * size) }))
  /** Keeps the meal recognisable: no food almost disappears, and none grows to a multiple of its usual amount. */
  const isUsual = (grams: number, index: number) =>
    grams > usual[index]!.grams / 4 && grams < usual[index]!.grams * 3
  const judged = (now: Portion[]) => ({ now, far: distance(sumOf(now), targets) })
  let best = judged(usual)
  for (let last = Infinity; best.far < last; ) {
    last = best.far
    const { now } = best
    for (const [index, { food, grams }] of now.entries())
      for (const other of [grams - stepOf(food), grams + stepOf(food)]) {
        const next = isUsual(other, index) ? judged(now.with(index, { food, grams: other })) : best
        if (next.far < best.far) best = next
      }
  }
  let { now } = best
  for (const [index, { food, grams }] of now.entries()) {
    const measured = food.measures
      .filter(([, one]) => grams / one < 10.5)
      .map(([, one]) => ({ food, grams: countOf(grams, one) * one }))
      .map((portion) => (Math.abs(portion.grams / grams - 1) < 0.2 ? now.with(index, portion) : now))
      .find((next) => next !== now && isNear(sumOf(next), targets))
    if (measured) now = measured
  }
  return now
}

/** Rounds to a number that people would use: whole units above three, halves below. */
const countOf = (grams: number, one: number) =>
  grams / one > 3 ? Math.round(grams / one) : Math.max(0.5, Math.round((2 * grams) / one) / 2)

const isNear = (sum: Values, targets: Targets) =>
  targets.every((target, i) => !target || Math.abs(sum[i]! / target - 1) < 0.035)

/** In grams. Oil and nuts are measured more precisely than rice. */
const stepOf = ({ values }: Food) => (values[0] > 300 ? 1 : 5)
const rounded = (food: Food, grams: number) => Math.max(1, Math.round(grams / stepOf(food))) * stepOf(food)

const SEVERAL: Readonly<Record<string, string>> = {
  כף: 'כפות',
  כפית: 'כפיות',
  כוס: 'כוסות',
  יחידה: 'יחידות',
  מנה: 'מנות',
}

/** Returns "2 כפות (30 גרם)" if the amount is such a number of spoons or pieces, otherwise "165 גרם". */
function quantityOf({ food, grams }: Portion): string {
  const weight = `${Math.round(grams * 10) / 10} גרם`
  const measure = food.measures.find(
    ([, one]) => grams / one < 10.5 && Math.abs(countOf(grams, one) * one - grams) < 0.5,
  )
  if (!measure) return weight
  const [name, one] = measure
  const count = countOf(grams, one)
  return `${count} ${(count > 1 && SEVERAL[name]) || name} (${weight})`
}

export interface Item {
  food: string
  quantity: string
  calories: number
  protein: number
  carbs: number
  fat: number
}

export function itemOf(portion: Portion): Item {
  const [calories, protein, carbs, fat] = valuesOf(portion)
  return { food: portion.food.name, quantity: quantityOf(portion), calories, protein, carbs, fat }
}

/** Converts an item back to a portion, so that its amount can be changed. */
export function portionOf({ food, quantity, calories, protein, carbs, fat }: Item): Portion {
  const grams = gramsNamed(quantity) ?? 100
  const values = [calories, protein, carbs, fat].map((value) => (value / grams) * 100) as unknown as Values
  const [, count, unit] = /^([\d.]+) (\S+) \(/.exec(quantity) ?? []
  const name = Object.keys(SEVERAL).find((one) => one === unit || SEVERAL[one] === unit)
  return { food: { name: food, values, measures: name ? [[name, grams / Number(count)]] : [] }, grams }
}
