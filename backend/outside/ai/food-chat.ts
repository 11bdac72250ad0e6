/**
 * Stands in for the AI that suggests what a trainee can still eat today: a meal of the foods in the request, within the
 * remaining targets.
 */
import { type Food, valuesIn } from '../../../domain/nutrition/foods.ts'
import { foodKosherType } from '../../../domain/nutrition/kosher.ts'
import { macroSum, VALUES, valuesFrom } from '../../../domain/nutrition/menu.ts'
import type { Kind } from './request.ts'

/** "קלוריות: 640 קק"ל | חלבון: 45g | פחמימה: 60g | שומן: 18g" */
const LEFT = /קלוריות: (-?\d+) קק"ל \| חלבון: (-?\d+)g \| פחמימה: (-?\d+)g \| שומן: (-?\d+)g/
/** "ארוחת בוקר: קלוריות 420, חלבון 30g, פחמימה 45g, שומן 12g" */
const NEXT_MEAL = /^.+: קלוריות (\d+), חלבון (\d+)g, פחמימה (\d+)g, שומן (\d+)g$/m
/** "חזה עוף: 165קק"ל P31g C0g F3.6g" */
const FOOD = /^(.+): ([\d.]+)קק"ל P([\d.]+)g C([\d.]+)g F([\d.]+)g$/gm

const valuesOf = (numbers: readonly string[]) =>
  valuesFrom((value) => Number(numbers[VALUES.indexOf(value)] ?? 0))

/** The parts of a meal: the usual grams, and which foods fit. */
const PLATE: readonly (readonly [grams: number, is: (food: Food) => boolean])[] = [
  [150, ({ calories, protein, fat }) => protein >= 9 && fat <= 10 && calories < 250],
  [180, ({ calories, protein, carbs, fat }) => carbs >= 15 && protein < 9 && fat < 3 && calories < 200],
  [150, ({ name }) => /^(מלפפון|עגבני|חסה|גזר|ברוקולי|פלפל|קישוא|כרוב|תרד)/.test(name)],
]

/** With fewer calories left, there is only a snack. */
const SNACK = 200

export const foodChat: Kind = {
  of: 'food-chat',
  begins: 'אתה דיאטן ספורט מקצועי של אפליקציית כושר',
  answer({ system, turns }) {
    const left = valuesOf(LEFT.exec(system)?.slice(1) ?? [])
    if (left.calories <= 30)
      return 'הגעת ליעד הקלוריות של היום 👏 אם עוד רעבים — מים, תה או ירקות חתוכים, ומחר ממשיכים.'
    const foods = [...system.matchAll(FOOD)].map(([, name, ...values], id): Food => {
      return { id, name: name!, ...valuesOf(values) }
    })
    const said = turns.flatMap(({ role, text }) => (role === 'user' ? text : [])).join('\n')
    const asked = foodKosherType(said.match(/בשר|עוף|חלב(?!ון)|גבינה|פרווה|צמח|טבעונ/g)?.at(-1) ?? 'בשר')
    const earlier = turns.filter(({ role, text }) => role === 'assistant' && text.includes('📋')).length
    // The first food is of the requested kind. The others go with meat and dairy. Each question gets new foods.
    const plate = PLATE.slice(0, left.calories < SNACK ? 1 : 3).flatMap(([grams, is], index) => {
      const fitting = foods.filter((food) => is(food) && foodKosherType(food.name) === (index ? null : asked))
      const food = fitting[earlier % fitting.length]
      return food ? { food, grams } : []
    })
    const whole = macroSum(plate.map(({ food, grams }) => valuesIn(food, grams)))
    const most = valuesOf((NEXT_MEAL.exec(system) ?? LEFT.exec(system))!.slice(1))
    const share = Math.min(1, ...VALUES.map((value) => (whole[value] ? most[value] / whole[value] : 1)))
    const meal = plate
      .map(({ food, grams }) => ({ food, grams: Math.floor((grams * share) / 5) * 5 }))
      .filter(({ grams }) => grams >= 10)
    const [main, side] = meal.map(({ food }) => food.name)
    if (!main) return 'נשאר לך מעט מאוד להיום. מלפפון או כוס תה יסגרו את הפינה בלי לחרוג מהיעד.'
    const sums = macroSum(meal.map(({ food, grams }) => valuesIn(food, grams)))
    return [
      `🍽️ **${left.calories < SNACK ? 'ארוחת ביניים: ' : ''}${main}${side ? ` עם ${side}` : ''}**`,
      '📋 מרכיבים:',
      ...meal.map(({ food, grams }) => `• ${food.name} — ${grams}g`),
      '👨🍳 אופן הכנה: בלי תוספת שמן. מתבלים בלימון ובעשבי תיבול ומגישים.',
      `📊 סה"כ ארוחה: קלוריות ${sums.calories}קק"ל | חלבון ${Math.round(sums.protein)}g | פחמימה ${Math.round(sums.carbs)}g | שומן ${Math.round(sums.fat)}g`,
    ].join('\n')
  },
}
