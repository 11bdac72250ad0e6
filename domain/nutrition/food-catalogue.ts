/**
 * Categories of the platform's food table and recipe book, and the AI prompt that requests more foods for the table.
 */
import { namedRecords, oneOf } from '../read-json.ts'
import { categoryByWord } from './food-category.ts'
import type { Food } from './foods.ts'
import { foodKosherType } from './kosher.ts'

/** The icon of each food category. */
export const FI_ICONS: Readonly<Record<string, string>> = {
  בשרי: '🥩',
  חלבי: '🧀',
  פרווה: '🥚',
  'מקור חלבון': '💪',
  'מקור פחמימה': '🍞',
  'מקור שומן': '🥑',
  ירקות: '🥦',
  פירות: '🍎',
  "ג'אנק פוד": '🍔',
  כללי: '📦',
}

/** Food categories in display order. Foods without a category belong to the last one. */
export const FI_CATS: readonly string[] = Object.keys(FI_ICONS)

export const RECIPE_CATEGORIES: readonly string[] = [
  ...['ארוחת בוקר', 'ארוחת צהריים', 'ארוחת ערב', 'חטיף', 'שייק', 'כללי'],
]

export const foodsPrompt = (
  request: string,
): string => `החזר אך ורק מערך JSON של מאכלים, בלי שום טקסט מחוץ לסוגריים המרובעים.
כלל ראשון: הוסף רק מאכלים שקשורים ישירות לבקשה, ולא שום מאכל אחר.

בקשה: "${request}"

כל ערך הוא מספר ולא טקסט, ל-100 גרם, ומדויק תזונתית.
הקטגוריות המותרות:
category: ${FI_CATS.join(' | ')}

דוגמה למאכל:
{"name":"חזה עוף מבושל","calories":165,"protein":31,"carbs":0,"fat":3.6,"category":"בשרי"}`

/** Assigns a food from the food file to its category. */
export function categoryOf({ name, calories, protein, carbs, fat }: Food): string {
  const known = categoryByWord(name)
  if (known) return known
  const kosher = foodKosherType(name)
  if (kosher) return kosher === 'meat' ? 'בשרי' : 'חלבי'
  const shares = { 'מקור חלבון': 4 * protein, 'מקור פחמימה': 4 * carbs, 'מקור שומן': 9 * fat }
  const [shelf, energy] = Object.entries(shares).reduce((most, share) => (share[1] > most[1] ? share : most))
  // Drinks have too little energy to be a source. Alcohol's energy comes from none of the three macros.
  return calories < 60 || energy < calories / 4 ? 'כללי' : shelf
}

/** Converts the AI's list to rows of the table. Replaces invalid values with defaults. */
export const foodsFrom = (list: readonly unknown[]) =>
  namedRecords(list).map(({ name, calories, protein, carbs, fat, category }) => ({
    name,
    category: oneOf(FI_CATS, category) ?? 'כללי',
    calories: decimal(calories),
    protein: decimal(protein),
    carbs: decimal(carbs),
    fat: decimal(fat),
  }))

const decimal = (value: unknown): number => Number.parseFloat(String(value)) || 0
