/** Meat and dairy never meet in one meal. A food's name tells which it is, by words that may stand inside others. */

export type KosherType = 'meat' | 'dairy' | null

// biome-ignore format: a list of words
const KOSHER_MEAT_KW = [
  'עוף', 'הודו', 'בקר', 'כבש', 'טלה', 'עגל', 'פרגית', 'פסטרמה', 'נקניק', 'סלמי', 'קבב', 'שווארמה', 'המבורגר',
  'קציצה', 'אנטריקוט', 'סינטה', 'שייטל', 'אסאדו', 'כבד', 'בשר', 'דג', 'סלמון', 'טונה', 'אמנון', 'דניס', 'לברק',
  'מקרל', 'סרדינים',
]

/** "חלבון" is protein, not milk. */
// biome-ignore format: a list of words
const KOSHER_DAIRY_KW = [
  'חלב(?!ון)', 'מעדן חלבון', 'גבינה', 'גבינת', 'קוטג', 'יוגורט', 'לאבנה', 'שמנת', 'חמאה', 'פרמזן', 'מוצרלה', 'ויי',
]

const meat = new RegExp(KOSHER_MEAT_KW.join('|'))
const dairy = new RegExp(KOSHER_DAIRY_KW.join('|'))

/** Fish counts as meat. A name with words of both kinds is dairy. */
export function foodKosherType(name: string | null | undefined): KosherType {
  if (!name) return null
  if (dairy.test(name)) return 'dairy'
  return meat.test(name) ? 'meat' : null
}

/** Would a food of this type clash with one of these? The food that it replaces is not asked. */
export function kosherGuard(
  items: readonly { food: string }[],
  replaced?: string,
): (candidate: KosherType) => boolean {
  const others = new Set(
    items.filter(({ food }) => food !== replaced).map(({ food }) => foodKosherType(food)),
  )
  return (candidate) => candidate !== null && others.has(candidate === 'meat' ? 'dairy' : 'meat')
}
