/** Reads the menu that a coach wrote into a request, and returns the same foods and amounts with their values. */
import { type Food, foodsIn, type Item, itemOf } from './foods.ts'
import { requestIn } from './understood.ts'

const MEAL = /^\s*((?:ארוחת )?(?:בוקר|צהריים|ערב|ביניים|לילה)|(?:לפני|אחרי) ה?(?:אימון|שינה))\s*[:–—-]?\s*/
const OPTION = /^\s*(?:אופצי?יה|אפשרות)\s*(?:\d+|[א-ת]+ה)?\s*[:–—-]?\s*/
/** "אותן אופציות של צהריים" */
const SAME = /(?:אותן|כמו).*?(בוקר|צהריים|ערב)/

interface Written {
  meal: string
  options: Item[][]
}

export function writtenMenu(prompt: string): object[] {
  const foods = foodsIn(prompt)
  const meals: Written[] = []
  for (const piece of requestIn(prompt).split(/[\n,;+]| ו-?(?=\d)/)) {
    const meal = MEAL.exec(piece)
    if (meal || !meals.length) meals.push({ meal: meal?.[1] ?? 'ארוחה', options: [] })
    const { options } = meals.at(-1)!
    const rest = piece.slice(meal?.[0].length ?? 0)
    const option = OPTION.exec(rest)
    const food = rest.slice(option?.[0].length ?? 0).trim()
    const same = SAME.exec(food)
    if (same) options.push(...(meals.find((other) => other.meal.includes(same[1]!))?.options ?? []))
    else if (food && (option || !options.length)) options.push([itemFrom(food, foods)])
    else if (food) options.at(-1)!.push(itemFrom(food, foods))
  }
  return meals
    .filter(({ options }) => options.length)
    .map(({ meal, options: [items, ...others] }) => ({
      meal,
      day_type: 'any',
      items,
      ...(others.length && {
        variants: others.map((option, i) => ({ label: `אופציה ${i + 2}`, items: option })),
      }),
    }))
}

/** Units as people write them, the household measure that is meant, and its usual grams. */
const UNITS: readonly (readonly [written: RegExp, measure: string, grams: number])[] = [
  [/^(גרם|גר['׳]?|ג['׳]|מ["״]ל)$/, '', 1],
  [/^(כפית|כפיות)$/, 'כפית', 5],
  [/^(כף|כפות)$/, 'כף', 15],
  [/^(כוס|כוסות)$/, 'כוס', 200],
  [/^(פרוסה|פרוסות)$/, 'יחידה', 30],
  [/^(יחידה|יחידות|יח['׳]?)$/, 'יחידה', 60],
]

/** "150 גרם קוטג׳", "2 פרוסות לחם", "3 ביצים", "חזה עוף 150 גרם" */
export function itemFrom(text: string, foods: readonly Food[]): Item {
  const written = text.replace(/^(?=(כף|כפית|כוס|פרוסה) )/, '1 ')
  const number = /\d+(?:\.\d+)?/.exec(written)
  const [word = ''] = number
    ? written
        .slice(number.index + number[0].length)
        .trim()
        .split(/\s+/)
    : []
  const unit = UNITS.find(([sign]) => sign.test(word))
  const quantity = number ? `${number[0]} ${unit ? word : number[0] === '1' ? 'יחידה' : 'יחידות'}` : '100 גרם'
  const name = written
    .replace(number?.[0] ?? '', '')
    .replace(unit ? word : '', '')
    .replace(/\s+/g, ' ')
    .trim()
  const food = knownAs(name, foods)
  const [, measure, usual] = unit ?? UNITS.at(-1)!
  const one = food.measures.find(([own]) => own === measure)?.[1] ?? usual
  const grams = number ? Number(number[0]) * one : 100
  return { ...itemOf({ food, grams }), food: name, quantity }
}

const UNKNOWN: Food = { name: '', values: [150, 8, 15, 6], measures: [] }

/** Finds a food by its name, or by how the name begins: "ביצים" finds "ביצה". */
const knownAs = (name: string, foods: readonly Food[]): Food =>
  foods.find((food) => food.name.startsWith(name)) ??
  foods.find((food) => name.startsWith(food.name)) ??
  foods.find((food) => food.name.slice(0, 3) === name.slice(0, 3)) ??
  UNKNOWN
