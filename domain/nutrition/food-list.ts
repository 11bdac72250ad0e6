/** Builds the prompt's list of foods that the AI may use in a menu, with their values and household measures. */
import { NUTRITION_DB } from './common-foods.ts'
import { isNeverKosher } from './food-category.ts'
import type { Food, Foods } from './foods.ts'
import { measuresOf } from './units.ts'

/** Categories by words in a food's name. A food can be in several. Spaces in the patterns matter. */
const FOOD_CATS: [label: string, words: RegExp][] = [
  [
    'חלבון',
    /עוף|הודו|בקר|דג |דגים|טונה|סלמון|ביצה|ביצים|חלבון|יוגורט|קוטג|גבינה|טופו|סרדין|בשר|כבש|שרימפס|סטייק/,
  ],
  [
    'פחמימה',
    /אורז|פסטה|תפוח אדמה|בטטה|שיבולת|קוואקר|כוסמת|קינואה|לחם|פיתה|טורטיה|פריכ|קמח|קורנפלקס|גרנולה|בורגול|קוסקוס|נודל/,
  ],
  ['שומן', /שמן|אבוקדו|שקד|אגוז|בוטן|טחינה|שומשום|זית|חמאת|פיסטוק|קשיו|חלמון|גרעינ/],
  [
    'ירקות',
    /עגבני|מלפפון|חסה|גזר|ברוקולי|כרוב|פלפל|בצל|קישוא|חציל|תרד|שעועית ירוק|כרובית|סלרי|פטרוזיל|ארוגולה/,
  ],
  ['פירות', /תפוח|בננה|תות|אבטיח|מלון|ענב|אגס|תמר|קיווי|אפרסק|שזיף|אוכמני|רימון|מנגו|תפוז|קלמנטינ/],
  ['חלב', /חלב|משקה שקדים|משקה סויה|משקה שיבולת/],
  ['קטניות', /עדשים|חומוס|שעועית|אפונה|פול|סויה|מש /],
]

const FOOD_BAN =
  /מטוגן|טיגון|שניצל|נקניק|קבב|המבורגר|צ[׳']יפס|בורקס|מאפה|עוגה|עוגי|ופל|שוקולד|ממתק|חטיף|משקה מוגז|קולה|מרגרינ|פיצה|שווארמה|לאפה|סופגני/

const MOST_OF_CATEGORY = 45

export function buildFoodListForPrompt(foods: Foods): string {
  if (!foods.length)
    return `## מאגר מזון מאומת — ערכים ל-100 גרם (שם|קל׳|P|C|F)
⚠️ השתמש אך ורק במאכלים ובערכים מהמאגר הזה:
${NUTRITION_DB}
`
  const allowed = foods.filter(
    ({ name, calories, protein }) =>
      name && !FOOD_BAN.test(name) && !isNeverKosher(name) && (calories > 0 || protein > 0),
  )
  return [
    '## ═══ מאגר מזון מאומת (משרד הבריאות) — ערכים ל-100 גרם ═══',
    'פורמט: שם | קל׳ | חלבון | פחמימה | שומן {מידות ביתיות}',
    '⚠️ השתמש אך ורק בשמות ובערכים מהמאגר. חשב לפי הכמות בפועל: (גרם ÷ 100) × הערך.',
    '⚠️ כשקיימת מידה ביתית — כתוב אותה ב-quantity ("2 כפות (40 גרם)"), כי מתאמנים לא שוקלים.',
    '',
    ...FOOD_CATS.flatMap(([label, words]) => {
      const known = allowed.filter(({ name }) => words.test(name))
      return known.length ? [`### ${label}`, ...measuredFirst(known).map(foodLine), ''] : []
    }),
  ].join('\n')
}

const measuredFirst = (foods: Food[]): Food[] =>
  [...foods.filter(measures), ...foods.filter((food) => !measures(food))].slice(0, MOST_OF_CATEGORY)

const foodLine = (food: Food): string =>
  [food.name, food.calories, food.protein, food.carbs, food.fat].join('|') + measures(food)

/** Formats a food's household measures, " {יחידה=50ג,כף=15ג}", or returns an empty text if it has none. */
function measures(food: Food): string {
  const known = measuresOf(food).map(({ name, grams }) => `${name}=${grams}ג`)
  return known.length ? ` {${known.join(',')}}` : ''
}
