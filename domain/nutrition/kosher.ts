/** Keeps meat and dairy out of the same meal. Classifies a food by words in its name, which also match inside words. */

export type KosherType = 'meat' | 'dairy' | null

// biome-ignore format: a list of words
const MEAT_WORDS = [
  'עוף', 'הודו', 'בקר', 'כבש', 'טלה', 'עגל', 'פרגית', 'פסטרמה', 'נקניק', 'סלמי', 'קבב', 'שווארמה', 'המבורגר',
  'קציצה', 'אנטריקוט', 'סינטה', 'שייטל', 'אסאדו', 'כבד', 'בשר', 'דג', 'סלמון', 'טונה', 'אמנון', 'דניס', 'לברק',
  'מקרל', 'סרדינים',
]

/** The first pattern must not match "חלבון", which means protein, not milk. */
// biome-ignore format: a list of words
const DAIRY_WORDS = [
  'חלב(?!ון)', 'מעדן חלבון', 'גבינה', 'גבינת', 'קוטג', 'יוגורט', 'לאבנה', 'שמנת', 'חמאה', 'פרמזן', 'מוצרלה', 'ויי',
]

const meat = new RegExp(MEAT_WORDS.join('|'))
const dairy = new RegExp(DAIRY_WORDS.join('|'))

const never = /שרימפס|חסילון|לובסטר|סרטן|קלמרי|דיונון|תמנון|מולים|צדפ|חזיר|בייקון|ארנבת/

/** Foods that no kosher kitchen has, such as pork and seafood. They are never proposed, but a search finds them. */
export const isNeverKosher = (name: string): boolean => never.test(name)

/** Returns the type of a food. Fish counts as meat. A name with words of both types is dairy. */
export function foodKosherType(name: string | null | undefined): KosherType {
  if (!name) return null
  if (dairy.test(name)) return 'dairy'
  return meat.test(name) ? 'meat' : null
}

/** Returns a check whether a food of a type would clash with the items. Ignores the item that it replaces. */
export function kosherGuard(
  items: readonly { food: string }[],
  replaced?: string,
): (candidate: KosherType) => boolean {
  const others = new Set(
    items.filter(({ food }) => food !== replaced).map(({ food }) => foodKosherType(food)),
  )
  return (candidate) => candidate !== null && others.has(candidate === 'meat' ? 'dairy' : 'meat')
}
