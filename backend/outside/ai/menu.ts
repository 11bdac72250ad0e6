/**
 * Stands in for the AI that builds menus: meets the targets with the foods in the request. If the coach wrote a menu
 * into the request, only adds its values.
 */
import {
  type Food,
  fitToTargets,
  foodsIn,
  type Item,
  itemOf,
  type Portion,
  portionOf,
  sumOf,
  type Targets,
} from './foods.ts'
import type { AiRequest, Kind } from './request.ts'
import { requestIn, understand } from './understood.ts'
import { itemFrom, writtenMenu } from './written-menu.ts'

/** A pattern for a food of the list, and its usual grams. */
type Dish = readonly [wanted: RegExp, grams: number]

interface Course {
  meal: string
  day_type: 'any' | 'training'
  dishes: readonly Dish[]
  /** A whole other version of the meal. */
  instead: readonly Dish[]
  /** Patterns for foods that may replace the protein, the carbohydrates and the fat. */
  others: readonly [RegExp, RegExp, RegExp]
}

const LEAN = /^(חזה (עוף|הודו) (צלוי|בגריל)|סטייק פרגית|בקר טחון 5%|דג (אמנון|קוד))/
const DAIRY = /^(יוגורט יווני [02]%|קוטג['׳] [35]%|גבינה לבנה [35]%)/
const STARCH = /^(אורז (לבן|מלא) מבושל|פסטה מבושלת|קינואה מבושלת|בטטה אפויה|תפוח אדמה אפוי|כוסמת מבושלת)/
const NUTS = /^(שקדים|אגוז|חמאת בוטנים טבעית|קשיו)/
/** Matches no food: no carbohydrates before sleep. */
const NOTHING = /^$/
const OILS = /^(שמן זית|אבוקדו|טחינה גולמית)/

const courses: readonly Course[] = [
  {
    meal: 'ארוחת בוקר',
    day_type: 'any',
    dishes: [
      [/^שיבולת שועל/, 60],
      [/^יוגורט יווני/, 200],
      [/^(חמאת בוטנים|שקדים)/, 10],
    ],
    instead: [
      [/^לחם (מלא|שיפון)/, 90],
      [/^(חלבון ביצה|קוטג)/, 150],
    ],
    others: [DAIRY, /^(פריכיות אורז|לחם מלא|קוואקר|קורנפלקס)/, NUTS],
  },
  {
    meal: 'ארוחת צהריים',
    day_type: 'any',
    dishes: [
      [/^חזה עוף/, 170],
      [/^אורז/, 200],
      [/^שמן זית/, 8],
      [/^(מלפפון|עגבני|חסה)/, 200],
    ],
    instead: [
      [/^חזה הודו/, 170],
      [/^(תפוח אדמה|פסטה|בטטה)/, 280],
      [/^(טחינה|אבוקדו|שמן)/, 15],
      [/^(ברוקולי|גזר|קישוא)/, 150],
    ],
    others: [LEAN, STARCH, OILS],
  },
  {
    meal: 'לפני אימון (יום אימון בלבד)',
    day_type: 'training',
    dishes: [
      [/^פריכיות אורז/, 18],
      [/^(בננה|תמר)/, 60],
    ],
    instead: [[/^(בננה|תמר|תפוח עץ)/, 120]],
    others: [DAIRY, /^(בננה|תמר|תפוח עץ|פריכיות)/, NUTS],
  },
  {
    meal: 'ארוחת ערב',
    day_type: 'any',
    dishes: [
      [/^טונה/, 112],
      [/^(בטטה|תפוח אדמה|לחם)/, 220],
      [/^(שמן זית|טחינה|אבוקדו)/, 8],
      [/^(עגבני|פלפל|חסה|מלפפון)/, 150],
    ],
    instead: [
      [/^(דג|סלמון|חזה הודו)/, 130],
      [/^(קינואה|כוסמת|אורז)/, 160],
      [/^(ברוקולי|כרובית|קישוא|מלפפון)/, 150],
    ],
    others: [LEAN, STARCH, OILS],
  },
  {
    meal: 'לפני השינה',
    day_type: 'any',
    dishes: [
      [/^קוטג/, 180],
      [/^(שקדים|אגוז)/, 12],
    ],
    instead: [
      [/^(יוגורט יווני|גבינה לבנה)/, 220],
      [/^(אגוז|קשיו|שקדים)/, 12],
    ],
    others: [DAIRY, NOTHING, NUTS],
  },
]

/** Serves any food if none matches, because a coach may have only foods of their own. */
const portionsFor = (foods: readonly Food[], dishes: readonly Dish[]): Portion[] =>
  dishes.map(([wanted, grams], index) => ({
    food: foods.find(({ name }) => wanted.test(name)) ?? foods[index % foods.length]!,
    grams,
  }))

const namesOf = (foods: readonly Food[], wanted: RegExp) =>
  [...new Set(foods.map(({ name }) => name))].filter((name) => wanted.test(name)).slice(0, 5)

/** "יעדי מאקרו: 2200 קל׳ | חלבון 160ג׳ | פחמימה —ג׳ | שומן 70ג׳" */
const TARGETS = /יעדי(?:ם| מאקרו): (\S+) קל׳ \| חלבון (\S+)ג׳ \| פחמימה (\S+)ג׳ \| שומן (\S+)ג׳/

export const targetsIn = (text: string): Targets =>
  (TARGETS.exec(text)?.slice(1) ?? [0, 0, 0, 0]).map((target) => Number(target) || 0) as unknown as Targets

/** Raises the targets by a third, so that the answer misses the real ones. */
export const withOtherTargets = (request: AiRequest): AiRequest => ({
  ...request,
  text: request.text.replace(TARGETS, (line) =>
    line.replace(/\d+/g, (target) => `${Math.round(Number(target) * 1.35)}`),
  ),
})

/** Meals for training days only, mostly carbohydrates, make up the difference to a day of rest. */
function newMenu(text: string, targets: Targets, rest = 0, withOptions = false): Meal[] {
  const foods = foodsIn(text)
  const day = courses.map(({ dishes }) => portionsFor(foods, dishes))
  const fit = (isFitted: (course: Course) => boolean, wanted: Targets) =>
    fitToTargets(day.filter((_, i) => isFitted(courses[i]!)).flat(), wanted)
  const isExtra = ({ day_type }: Course) => day_type === 'training'
  const [calories, protein, carbs, fat] = targets
  const extra = calories - rest
  const portions = rest
    ? [
        ...fit((course) => !isExtra(course), [rest, protein, Math.max(0, carbs - extra / 4), fat]),
        ...fit(isExtra, [extra, 0, 0, 0]),
      ]
    : fit(() => true, calories ? targets : [2000, 0, 0, 0])
  return courses.map(({ meal, day_type, instead, others }, index) => {
    const own = day[index]!.map(
      ({ food }) =>
        portions.splice(
          portions.findIndex((one) => one.food === food),
          1,
        )[0]!,
    )
    const [protein_options, carbs_options, fat_options] = others.map((wanted) => namesOf(foods, wanted))
    const [calories, protein] = sumOf(own)
    const option = () => fitToTargets(portionsFor(foods, instead), [calories, protein, 0, 0]).map(itemOf)
    return {
      meal,
      day_type,
      items: own.map(itemOf),
      protein_options,
      carbs_options,
      fat_options,
      ...(withOptions && { variants: [{ label: 'אופציה 2', items: option() }] }),
    }
  })
}

export interface Meal {
  meal: string
  items: Item[]
}

/** The answer to an attached file, which the stand-in can't read: a menu that says where it comes from. */
const menuFromFile = (text: string): Meal[] =>
  newMenu(text, targetsIn(text)).map((meal, index) =>
    index ? meal : { ...meal, meal: 'מתוך הקובץ המצורף — ארוחת בוקר' },
  )

/** "תוסיף 50 גרם אורז לצהריים" */
const ADDED = /(?:תוסי\S*|להוסיף) (.+?) ל(?:ארוחת ה?)?(בוקר|צהריים|ערב)/
/** "לא יותר מ-2 ביצים" */
const AT_MOST = /לא יותר מ-?(\d+) (?:כוס |כפות |גרם )?(\S{3})/g

/** Changes only what is requested in the present menu: adds a food, or limits one, or meets other targets. */
function changedMenu(text: string, before: Targets, after: Targets): Meal[] {
  const request = requestIn(text)
  const menu: Meal[] = JSON.parse(/## התפריט הנוכחי:\n(.*)/.exec(text)![1]!)
  const [, food, where] = ADDED.exec(request) ?? []
  const added = menu.find(({ meal }) => where && meal.includes(where))
  if (food && added) added.items.push(itemFrom(food, foodsIn(text)))
  const limited = new Set<Item>()
  for (const [, most, name] of request.matchAll(AT_MOST))
    for (const { items } of menu)
      for (const [index, { food, quantity }] of items.entries()) {
        const [count, unit] = quantity.split(' ')
        if (!food.startsWith(name!) || unit === 'גרם' || Number(count) <= Number(most)) continue
        items[index] = itemFrom(`${most} ${unit} ${food}`, foodsIn(text))
        limited.add(items[index])
      }
  return limited.size || `${before}` !== `${after}` ? fittedMenu(menu, after, limited) : menu
}

/** Returns the same foods in amounts that meet the targets. Those in `kept` keep their amounts. */
export function fittedMenu(
  menu: readonly Meal[],
  targets: Targets,
  kept: ReadonlySet<Item> = new Set(),
): Meal[] {
  const sum = sumOf([...kept].map(portionOf))
  const portions = fitToTargets(
    menu.flatMap(({ items }) => items.filter((item) => !kept.has(item)).map(portionOf)),
    targets.map((target, i) => target && target - sum[i]!) as unknown as Targets,
  )
  return menu.map((meal) => ({
    ...meal,
    items: meal.items.map((item) => (kept.has(item) ? item : { ...item, ...itemOf(portions.shift()!) })),
  }))
}

export const menu: Kind = {
  of: 'menu',
  begins: 'אתה VODADAZER ID',
  answer({ text, hasFile }) {
    const onCard = targetsIn(text)
    const meant = understand(text, onCard)
    const { calories, protein, carbs, fat } = meant.targets
    const targets: Targets = [calories, protein, carbs, fat]
    if (hasFile) return [{ ...meant, understood: 'menu' }, ...menuFromFile(text)]
    if (meant.understood === 'menu') return [meant, ...writtenMenu(text)]
    if (meant.understood === 'change') return [meant, ...changedMenu(text, onCard, targets)]
    return [meant, ...newMenu(text, targets, meant.days?.rest, text.includes('אופציות מלאות לכל ארוחה'))]
  },
}

/** Answers the second try, which repeats nothing of the first request. */
export const secondMenu: Kind = {
  of: 'menu',
  begins: 'החזר שוב את אותו תפריט',
  answer: () => newMenu('', targetsIn('')),
}
