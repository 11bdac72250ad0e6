/**
 * Stands in for the AI that builds menus: meets the targets with the foods in the request. If the coach wrote a menu
 * into the request, only adds its values.
 */
import { type Food, fitToTargets, foodsIn, itemOf, type Portion, sumOf, type Targets } from './foods.ts'
import type { AiRequest, Kind } from './request.ts'
import { writtenMenu } from './written-menu.ts'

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
  (TARGETS.exec(text)?.slice(1) ?? [2000, 0, 0, 0]).map((target) => Number(target) || 0) as unknown as Targets

/** Raises the targets by a third, so that the answer misses the real ones. */
export const withOtherTargets = (request: AiRequest): AiRequest => ({
  ...request,
  text: request.text.replace(TARGETS, (line) =>
    line.replace(/\d+/g, (target) => `${Math.round(Number(target) * 1.35)}`),
  ),
})

function newMenu(text: string, withOptions = false): object[] {
  const foods = foodsIn(text)
  const day = courses.map(({ dishes }) => portionsFor(foods, dishes))
  const portions = fitToTargets(day.flat(), targetsIn(text))
  return courses.map(({ meal, day_type, instead, others }, index) => {
    const first = day.slice(0, index).flat().length
    const own = portions.slice(first, first + day[index]!.length)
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

/** The answer to an attached file, which the stand-in can't read: a short menu that says where it comes from. */
const menuFromFile = (text: string): object[] =>
  newMenu(text)
    .slice(0, 2)
    .map((meal, index) => (index ? meal : { ...meal, meal: 'מתוך הקובץ המצורף — ארוחת בוקר' }))

export const menu: Kind = {
  of: 'menu',
  begins: 'אתה VODADAZER ID',
  answer({ text, hasFile }) {
    if (hasFile) return menuFromFile(text)
    if (text.includes('## 🔒 מצב שימור')) return writtenMenu(text)
    return newMenu(text, text.includes('אופציות מלאות לכל ארוחה'))
  },
}

/** Answers the second try, which repeats nothing of the first request. */
export const secondMenu: Kind = {
  of: 'menu',
  begins: 'החזר שוב את אותו תפריט',
  answer: () => newMenu(''),
}
