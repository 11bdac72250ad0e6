/**
 * Common foods that fill the gaps in the platform's own list. The AI's prompt for menus contains most of them, with the
 * values of their usual portions.
 */
import type { Food, Foods } from '../../../domain/nutrition/foods.ts'

type Values = readonly [calories: number, protein: number, carbs: number, fat: number]

/** Values per 100 grams, then grams and values of the usual portion if that differs. Null: not for the AI. */
// biome-ignore format: a table reads best with a food on each line
const STAPLES: readonly [name: string, values: Values, serving?: readonly [grams: number, ...Values] | null][] = [
  ['חזה עוף מבושל', [165, 31, 0, 3.6]],
  ['פילה עוף', [110, 23, 0, 1.5]],
  ['שוק עוף', [209, 26, 0, 11]],
  ['טונה בקופסה', [118, 25.9, 0, 0.6], [85, 100, 22, 0, 0.5]],
  ['סלמון', [208, 20, 0, 13]],
  ['בקר טחון רזה 5%', [137, 21, 0, 6]],
  ['פילה בקר', [158, 26, 0, 6]],
  ['ביצה שלמה', [142, 12.5, 0.8, 10], [60, 85, 7.5, 0.5, 6]],
  ['חלבון ביצה', [52, 10.6, 0.6, 0], [33, 17, 3.5, 0.2, 0]],
  ['גבינה לבנה 5%', [73, 11, 3, 1.5]],
  ['גבינה לבנה 9%', [95, 10, 3, 4]],
  ["קוטג' 3%", [73, 11, 3, 1.5]],
  ['יוגורט יווני 0%', [60, 10, 4, 0], [150, 90, 15, 6, 0]],
  ['יוגורט יווני 2%', [73, 8.7, 4, 2], [150, 110, 13, 6, 3]],
  ['מעדן GO אוורירי', [62, 11, 6, 0], null],
  ['מעדן חלבון 0%', [65, 11, 6, 0], null],
  ['מעדן חלבון 1.5%', [80, 10, 6.5, 1.5], null],
  ['גבינה צהובה 28%', [321, 21.4, 1.8, 25], [28, 90, 6, 0.5, 7]],
  ['אבקת חלבון ויי', [400, 80, 10, 6.7], [30, 120, 24, 3, 2]],
  ['טופו', [76, 8, 2, 4]],
  ['אורז לבן מבושל', [130, 2.7, 28, 0.3]],
  ['אורז חום מבושל', [112, 2.6, 24, 0.9]],
  ['פסטה מבושלת', [131, 5, 25, 1.1]],
  ['קינואה מבושלת', [120, 4.4, 21, 1.9]],
  ['לחם שיפון', [250, 10, 50, 2.7], [30, 75, 3, 15, 0.8]],
  ['לחם מלא', [250, 10, 46.7, 3.3], [30, 75, 3, 14, 1]],
  ['פיתה מלאה', [267, 10, 53.3, 2.5], [60, 160, 6, 32, 1.5]],
  ['תפוח אדמה מבושל', [93, 2, 21, 0.1]],
  ['בטטה מבושלת', [90, 2, 21, 0.1]],
  ['שיבולת שועל', [370, 12.5, 65, 7], [40, 148, 5, 26, 2.8]],
  ['שמן זית', [893, 0, 0, 100], [15, 134, 0, 0, 15]],
  ['אבוקדו', [160, 2, 9, 15]],
  ['טחינה גולמית', [610, 17.5, 17.5, 55], [20, 122, 3.5, 3.5, 11]],
  ['אגוזי מלך', [661, 14.3, 14.3, 64.3], [28, 185, 4, 4, 18]],
  ['שקדים', [582, 21.4, 21.4, 50], [28, 163, 6, 6, 14]],
  ['בוטנים', [593, 25, 21.4, 50], [28, 166, 7, 6, 14]],
  ['חמאת בוטנים טבעית', [588, 25, 18.75, 50], [32, 188, 8, 6, 16]],
  ['ברוקולי', [34, 2.8, 7, 0.4]],
  ['תרד', [23, 2.9, 3.6, 0.4]],
  ['מלפפון', [16, 0.7, 3.6, 0.1]],
  ['עגבניה', [18, 0.9, 3.9, 0.2]],
  ['חסה', [15, 1.4, 2.9, 0.2]],
  ['פלפל אדום', [31, 1, 6, 0.3]],
]

export const FOOD_DB_LOCAL: readonly Food[] = STAPLES.map(([name, [calories, protein, carbs, fat]]) => ({
  id: 0,
  name,
  calories,
  protein,
  carbs,
  fat,
}))

/** Returns the platform's own foods, then the staples missing among them. A food without calories counts as missing. */
export function getMergedFoodList(items: Foods): Foods {
  const usable = items.filter(({ calories }) => calories > 0)
  const names = new Set(usable.map(({ name }) => name))
  return [...usable, ...FOOD_DB_LOCAL.filter(({ name }) => !names.has(name))]
}

/** One line per food: its name, and the grams and values of its portion. */
export const servings: readonly string[] = STAPLES.flatMap(([name, values, serving = [100, ...values]]) =>
  serving ? [name, ...serving].join('|') : [],
)
