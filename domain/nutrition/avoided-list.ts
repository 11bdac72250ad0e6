/**
 * The list of what a trainee doesn't eat. An entry is a word, with the reason in brackets if the food would harm them:
 * "אגוזים (אלרגיה)", "קוטג'".
 */

/** "דגים (חוץ מטונה)" has no reason. */
const ENTRY = /^(.*\S)\s*\((?!חוץ|מלבד|למעט|פרט)([^()]*)\)$/s

export const wordOf = (entry: string): string => ENTRY.exec(entry)?.[1] ?? entry
export const reasonOf = (entry: string): string => ENTRY.exec(entry)?.[2] ?? ''

/** Why a food would harm somebody. */
export interface Reason {
  /** What an entry says in its brackets. */
  name: string
  /** The beginnings of the words that people use for it, as a regular expression. */
  said: string
  /** What nobody with this illness eats. */
  food?: string
  /** Whether only the named food is forbidden. An allergy to peanut butter also forbids all other peanuts. */
  isExact?: boolean
}

/**
 * "צלייאק", "צילאק" and "סליאק", "G-6-PD" and "ג'י 6 פי די" are usual spellings. Nobody dislikes lactose or gluten, so
 * "לא סובל לקטוז" means an intolerance. "לא סובל דגים" is only about the taste.
 */
export const REASONS = {
  allergy: { name: 'אלרגיה', said: 'אלרג[ינן]|אנא?פילק|אפי-?פן|epi-?pen' },
  sensitivity: {
    name: 'רגישות',
    said: 'רגישו|(?<!מ)רגיש|(?:(?:אין?(?: ל[יוה])?|חוסר)[- ])?סבילות(?! (?:טובה|גבוהה))|(?:לא|אינ\\p{L}{1,2}) סובל(?=\\p{L}* ל?(?:לקטוז|גלוטן))',
  },
  celiac: { name: 'צליאק', said: 'צי?לי*אק|סליאק', food: 'גלוטן' },
  g6pd: {
    name: 'G6PD',
    said: `g[- ]?6[- ]?pd|ג['׳]?י[- ]?(?:6|שש|סיקס)[- ]?פי[- ]?די|פא?ביזם`,
    food: 'פול',
  },
  pregnancy: { name: 'היריון', said: 'הי?ריון|הרה(?!\\p{L})', food: 'דג נא', isExact: true },
  medical: { name: 'מגבלה רפואית', said: 'רפואי|תרופ|מחלת|תסמונת|הפרעת', isExact: true },
} satisfies Record<string, Reason>

/** "and", "because of the", "in" and others, which Hebrew writes together with the next word. */
const PREFIX = '(?<!\\p{L})[ובהלמשכ]{0,2}'

const PATTERNS = Object.values<Reason>(REASONS).map((reason) => ({
  reason,
  pattern: new RegExp(`(?<!(?:לא|ללא|בלי|אין) )${PREFIX}(?:${reason.said})`, 'iu'),
}))

/** Returns the reason that a text gives, or undefined. "לא אלרגיה, פשוט לא אוהב" gives none. */
export const reasonIn = (text: string): Reason | undefined =>
  PATTERNS.find(({ pattern }) => pattern.test(text))?.reason

/** Whether the food would harm the trainee. The AI's menus never hold such foods. */
export const isHarmful = (entry: string): boolean => !!reasonIn(reasonOf(entry))

/** Version 1.0.0 stored no reasons, so its entries say "(אולי אלרגיה)" since the upgrade. Some are dislikes. */
export const mayBeDislike = (entry: string): boolean => reasonOf(entry).startsWith('אולי ')

/** Adds entries to a list. An entry with a harmful reason replaces the same word without one, or with an uncertain one. */
export function allAvoided(known: readonly string[], also: readonly string[]): string[] {
  const byWord = new Map<string, string>()
  for (const entry of [...known, ...also]) {
    const before = byWord.get(wordOf(entry))
    if (before === undefined || (isHarmful(entry) && (!isHarmful(before) || mayBeDislike(before))))
      byWord.set(wordOf(entry), entry)
  }
  return [...byWord.values()]
}

/**
 * Combines two versions of a list that were both made from `before`. An entry that one of them has added stays, and one that
 * either has taken off is gone.
 */
export function mergedAvoided(
  mine: readonly string[],
  theirs: readonly string[] = [],
  before: readonly string[] = [],
): string[] {
  const left = theirs.filter((entry) => mine.includes(entry) || !before.includes(entry))
  return allAvoided(
    left,
    mine.filter((entry) => !before.includes(entry)),
  )
}
