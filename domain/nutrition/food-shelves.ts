/**
 * Browsing the food library: all foods of the file that ships with the site, grouped into shelves by their Hebrew name.
 * These shelves differ from the categories of the platform's food table (`food-catalogue.ts`).
 */
import { type Food, type FoodFileRecord, fileFood, tenths, valuesIn } from './foods.ts'
import type { Values } from './menu.ts'

/** Shelves with their icons, in the order of the page. */
export const SHELVES = {
  'מקור חלבון': '💪',
  פחמימות: '🍞',
  ירקות: '🥦',
  פירות: '🍎',
  חלבי: '🧀',
  שומנים: '🥑',
  'חטיפים ומתוקים': '🍫',
  שתייה: '🥤',
  כללי: '📦',
} as const
export type Shelf = keyof typeof SHELVES

export interface LibraryFood extends Values, Pick<Food, 'unit_g' | 'tbsp_g' | 'tsp_g' | 'cup_g'> {
  id: number
  name: string
  english: string
  fiber: number
  /** Milligrams. */
  sodium: number
  shelf: Shelf
}

/** Shelves by parts of a food's name. The first match wins. Spaces matter: "חלב " must not match "חלבה". */
const PIECES: readonly (readonly [shelf: Shelf, pieces: string])[] = [
  [
    'מקור חלבון',
    'עוף|בקר|הודו|טונה|סלמון|דג |דגים|נקניק|המבורגר|בשר|פרגית|שניצל|ביצ|קוטג|גבינה לבנה|יוגורט|חלבון|ויי|אבקת חלבון|טופו|קטניות|עדשים|חומוס|שעועית|טמפה',
  ],
  [
    'פחמימות',
    'אורז|פסטה|לחם|פיתה|לאפה|שיבולת|קינואה|קוסקוס|קורנפלקס|גרנולה|עוגיי|עוגה|בייגל|לחמני|טוסט|קראקר|מנגו|בננה|בטטה|תפוח אדמה|דגנ',
  ],
  [
    'ירקות',
    'מלפפון|עגבניה|גזר|ברוקולי|חסה|פלפל|קישוא|תרד|סלק|כרוב|כרובית|חציל|שום|בצל|פטרוזיליה|כוסברה|חומוס ירוק|אפונה|תירס|ירק',
  ],
  ['פירות', 'תפוח |תפוז|לימון|ענב|תות|אבטיח|מלון|אפרסק|שזיף|קיווי|אגס|רמון|תמר|צימוק|דובד'],
  ['חלבי', 'חלב |גבינה|יוגורט|קוטג|שמנת|לבן |מוצרלה|פרמזן|רוקפור|צהוב|בולגרי|עיזים|פטה|קשקבל|קממבר|שוקו'],
  ['שומנים', "שמן |טחינה|אגוז|שקד|קשיו|פיסטוק|פקאן|חמאה|מיונז|אבוקדו|זרע|פשתן|צ'יה|קוקוס|חמניות"],
  [
    'חטיפים ומתוקים',
    'שוקולד|ממתק|סוכרייה|ופל|עוגייה|עוגה |גלידה|חטיף|דוריטוס|ביסלי|במבה|אחלה|שרצ|קנדי|מרקיז|קיטקט|מאפה|קרואסון|סופגנייה|חלבה|בקלווה',
  ],
  ['שתייה', 'מיץ |קפה|תה |שייק|משקה|קולה|ספרייט|פאנטה|נס קפה|שוקו |מים |אנרגי|בירה|יין '],
]

export const shelfOf = (name: string): Shelf =>
  PIECES.find(([, pieces]) => pieces.split('|').some((piece) => name.includes(piece)))?.[0] ?? 'כללי'

/** Converts the file's records, sorted by name. Keeps foods without values, so that people can still look them up. */
export function libraryFoods(records: readonly FoodFileRecord[]): LibraryFood[] {
  const { compare } = new Intl.Collator('he')
  return records
    .map((record): LibraryFood => {
      const food = fileFood(record)
      return {
        ...food,
        english: (record.english_description ?? '').trim(),
        sodium: tenths(record.sodium),
        shelf: shelfOf(food.name),
      }
    })
    .sort((one, other) => compare(one.name, other.name))
}

/** Filters foods by shelf and search text. A null `shelf` means all shelves. */
export function foodsOn(foods: readonly LibraryFood[], shelf: Shelf | null, search: string): LibraryFood[] {
  const text = search.trim().toLowerCase()
  return foods.filter(
    (food) =>
      (!shelf || food.shelf === shelf) &&
      (!text || food.name.toLowerCase().includes(text) || food.english.toLowerCase().includes(text)),
  )
}

/** Returns what this many grams of a food contain: whole calories and mg, tenths of a gram. */
export const contentOf = (food: LibraryFood, grams: number) => ({
  ...valuesIn(food, grams),
  fiber: tenths((food.fiber * grams) / 100),
  sodium: Math.round((food.sodium * grams) / 100),
})
