/**
 * Stands in for the AI that suggests what a trainee can still eat today: a meal of the foods in the request, within the
 * remaining targets.
 */
import { foodKosherType } from '../../../domain/nutrition/kosher.ts'
import { type Food, fitToTargets, type Portion, sumOf, type Values } from './foods.ts'
import type { Kind } from './request.ts'

/** "קלוריות: 640 קק"ל | חלבון: 45g | פחמימה: 60g | שומן: 18g" */
const LEFT = /קלוריות: (-?\d+) קק"ל \| חלבון: (-?\d+)g \| פחמימה: (-?\d+)g \| שומן: (-?\d+)g/
/** "חזה עוף: 165קק"ל P31g C0g F3.6g" */
const FOOD = /^(.+): ([\d.]+)קק"ל P([\d.]+)g C([\d.]+)g F([\d.]+)g$/gm

type Asked = 'meat' | 'dairy' | 'neither'
const kinds: readonly (readonly [asked: RegExp, kind: Asked])[] = [
  [/בשר|עוף|🥩/, 'meat'],
  [/חלב(?!ון)|גבינ|🧀/, 'dairy'],
  [/פרווה|צמח|טבעונ|🥑/, 'neither'],
]

/** In calories. With less than `SNACK` left there is only a snack, and no meal has more than `MOST`. */
const SNACK = 200
const MOST = 700

export const foodChat: Kind = {
  of: 'food-chat',
  begins: 'אתה דיאטן ספורט מקצועי של אפליקציית כושר',
  answer({ system, turns }) {
    const left = LEFT.exec(system)?.slice(1).map(Number) ?? [600, 40, 60, 20]
    if (left[0]! <= 30)
      return 'הגעת ליעד הקלוריות של היום 👏 אם עוד רעבים — מים, תה או ירקות חתוכים, ומחר ממשיכים.'
    const userTexts = turns.filter(({ role }) => role === 'user').map(({ text }) => text)
    const asked =
      userTexts.flatMap((text) => kinds.find(([sign]) => sign.test(text))?.[1] ?? []).at(-1) ?? 'meat'
    const earlier = turns.filter(({ role, text }) => role === 'assistant' && text.includes('📋')).length
    const foods = [...system.matchAll(FOOD)].map(
      ([, name, ...values]): Food => ({
        name: name!,
        values: values.map(Number) as unknown as Values,
        measures: [],
      }),
    )
    const meal = mealOf(foods, asked, left, earlier)
    if (!meal.length) return 'נשאר לך מעט מאוד להיום. מלפפון או כוס תה יסגרו את הפינה בלי לחרוג מהיעד.'
    return mealText(meal, left[0]! < SNACK)
  },
}

/** The parts of a meal: the usual grams, and which foods fit. */
const plate: readonly (readonly [grams: number, is: (food: Food) => boolean])[] = [
  [150, ({ values: [calories, protein, , fat] }) => protein >= 9 && fat <= 10 && calories < 250],
  [
    180,
    ({ values: [calories, protein, carbs, fat] }) => carbs >= 15 && protein < 9 && fat < 3 && calories < 200,
  ],
  [150, ({ name }) => /^(מלפפון|עגבני|חסה|גזר|ברוקולי|פלפל|קישוא|כרוב|תרד)/.test(name)],
]

/** The first food is of the requested kind. The others go with meat and dairy. Each question gets new foods. */
function mealOf(foods: readonly Food[], asked: Asked, left: readonly number[], earlier: number): Portion[] {
  const chosen = plate.slice(0, left[0]! < SNACK ? 1 : 3).flatMap(([grams, is], index) => {
    const kind = index ? 'neither' : asked
    const choice = foods.filter((food) => is(food) && (foodKosherType(food.name) ?? 'neither') === kind)
    const food = choice[earlier % choice.length]
    return food ? { food, grams } : []
  })
  if (!chosen.length) return []
  const part = Math.min(1, MOST / left[0]!)
  const meal = fitToTargets(chosen, left.map((value) => Math.max(0, value * part)) as unknown as Values)
  // If the meal can't meet all of the remaining targets, it exceeds none of them.
  const share = Math.min(1, ...sumOf(meal).map((value, i) => (value ? Math.max(0, left[i]!) / value : 1)))
  return meal
    .map(({ food, grams }) => ({ food, grams: Math.floor((grams * share) / 5) * 5 }))
    .filter(({ grams }) => grams >= 10)
}

function mealText(meal: readonly Portion[], isSnack: boolean): string {
  const [main, ...sides] = meal.map(({ food }) => food.name)
  const [calories, protein, carbs, fat] = sumOf(meal).map(Math.round)
  return [
    `🍽️ **${isSnack ? 'ארוחת ביניים: ' : ''}${main}${sides[0] ? ` עם ${sides[0]}` : ''}**`,
    '📋 מרכיבים:',
    ...meal.map(({ food, grams }) => `• ${food.name} — ${grams}g`),
    `👨🍳 אופן הכנה: ${sides.length ? 'מכינים הכול בלי תוספת שמן, מתבלים בלימון ובעשבי תיבול ומגישים יחד.' : 'מגישים כמו שזה. אפשר להוסיף קינמון או עשבי תיבול.'}`,
    `📊 סה"כ ארוחה: קלוריות ${calories}קק"ל | חלבון ${protein}g | פחמימה ${carbs}g | שומן ${fat}g`,
  ].join('\n')
}
