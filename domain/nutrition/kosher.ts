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

/** Dairy foods whose names don't say so. They match at the start of a word, unless the food is a powder or vegan. */
// biome-ignore format: a list of words
const DAIRY_DISHES = [
  'מעדן', 'פסטו', 'פנקייק', 'וופל בלגי', 'בלינצ', 'פיצ[הת]', 'סלט יווני', 'צזיקי', 'שייק חלבון', 'מילקשייק', 'שוקו(?!ל)',
  'קפוצ', 'לאטה', 'קפה הפוך', 'אייס קפה', 'קפיר', 'איירן', 'אשל', 'לבן(?= \\d)', 'סקייר', 'גליד[הת]', 'שלגון', 'טילון',
  'פודינג', 'מלבי(?!ן)', 'קצפת', 'קזאין', 'ריקוטה', 'מסקרפונה', 'בולגרית', 'צפתית', 'חלומי', "צ['׳]?(?:דר|יז)", 'גאודה', 'קממבר',
  'פטה(?! כבד)', 'גבינות', 'סלט קיסר', 'כנאפה', 'טירמיסו', 'גיינר', 'חטיף חלבון', 'שוקולד לבן', 'סקיר', 'מילקי', 'דנונה',
  'יופלה',
]

/** Meat dishes whose names don't say so. They match like the dairy ones. */
// biome-ignore format: a list of words
const MEAT_DISHES = [
  'קבנוס', 'רוסטביף', 'קורקב', 'מעורב ירושלמי', 'בולונז', 'קון קרנה', 'שניצל(?! (?:תירס|עדשים|טופו))', 'קציצות ברוטב',
]

const meat = new RegExp(MEAT_WORDS.join('|'))
const dairy = new RegExp(DAIRY_WORDS.join('|'))
const dairyDish = new RegExp(`(?<!\\p{L}|אבקת )(?:${DAIRY_DISHES.join('|')})`, 'u')
const meatDish = new RegExp(`(?<!\\p{L})(?:${MEAT_DISHES.join('|')})`, 'u')
const plantBased = /טבעוני|צמחי|סויה|סורבה|שרבט|פרווה/

const never = /שרימפס|חסילון|לובסטר|סרטן|קלמרי|דיונון|תמנון|מולים|צדפ|חזיר|בייקון|ארנבת/

/** Foods that no kosher kitchen has, such as pork and seafood. They are never proposed, but a search finds them. */
export const isNeverKosher = (name: string): boolean => never.test(name)

/** Returns the type of a food. Fish counts as meat. A name with words of both types is dairy. */
export function foodKosherType(name: string | null | undefined): KosherType {
  if (!name) return null
  if (dairy.test(name) || (dairyDish.test(name) && !plantBased.test(name))) return 'dairy'
  return meat.test(name) || (meatDish.test(name) && !plantBased.test(name)) ? 'meat' : null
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
