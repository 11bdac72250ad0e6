/**
 * Finds foods by the names that people use: "עגבנייה", "ביצים", "תפו"א". `findFood` compares whole words and returns
 * one food or none, so "water" doesn't find "tuna in water". The search while typing finds more, with the best match
 * first.
 */
import { withoutFinalLetters } from '../final-letters.ts'
import { onFirstUseFor } from '../on-first-use.ts'
import type { Food, Foods } from './foods.ts'

/** Suffix of foods that are weighed before cooking. Older menus don't have it. */
const RAW = ' לפני בישול'

/** Removes the suffix: "חזה עוף לפני בישול" becomes "חזה עוף". */
export const withoutState = (name: string): string => (name.endsWith(RAW) ? name.slice(0, -RAW.length) : name)

/** Normalises quote marks and spaces in a name, because coaches, files and the AI write them differently. */
export const normalFoodName = (name: string | null | undefined): string =>
  (name ?? '')
    .replace(/[׳'’`´]/g, "'")
    .replace(/[״"“”]/g, '"')
    .replace(/\s+/g, ' ')
    .trim()

interface Word {
  text: string
  /** The word without its ending for number, gender or construct state: "ביצה", "ביצים" and "ביצת" share a root. */
  root: string
  /** The word without a first letter that may be a prefix, such as "in" or "the". */
  bare: string
}

/** Words that keep their ending. Without it, cream would match oil, and a pretzel would match a bagel. */
const WHOLE = new Set(['שמנת', 'סולת', 'פירה', 'לים', 'ביגלה'])

function wordOf(written: string): Word {
  const text = written.replace(/יי+/g, 'י').replace(/וו+/g, 'ו')
  const short = text.replace(/(?<=..)(ים|ות|ה)$|(?<=...)[תי]$/, '').replace(/(?<=ו)י$/, '')
  const root = WHOLE.has(text) ? text : short
  return {
    text: withoutFinalLetters(text),
    root: withoutFinalLetters(root),
    bare: withoutFinalLetters(text.replace(/^[בהולמכש]/, '')),
  }
}

/**
 * Replaces common names with those of the food lists. Also keeps potatoes and puffed rice from matching apples, soup
 * almonds almonds, and plant drinks milk.
 */
const LISTED: [written: RegExp, listed: string][] = [
  [/תפוא(?!\p{L})|תפוחי? אדמה/gu, 'תפוחאדמה'],
  [/שקדי מרק/g, 'שקדימרק'],
  [/(?<=אורז |קינואה |חיטה |כוסמין )תפוחה?(?!\p{L})/gu, 'מנופח'],
  [/^חלב (?=סויה|שקדים|אורז|שיבולת|קשיו|אגוזים)/, 'משקה '],
  [/^חלב (?=קוקוס)/, 'קרם '],
  [/\+/g, ' עם '],
  [/ (?:%|אחוזי?ם?(?!\p{L}))/gu, '%'],
  [/% שומן/, '%'],
  [/^אורז (?:(?:בסמטי|פרסי|יסמין|עגול) )?(?:לפני בישול|יבש)$/, 'אורז לבן יבש'],
]

function wordsOf(name: string): Word[] {
  const written = normalFoodName(name).replace(/['"]/g, '').toLowerCase()
  const listed = LISTED.reduce((text, [from, to]) => text.replace(from, to), written)
  return (listed.match(/[\p{L}\p{N}%.]+/gu) ?? []).map(wordOf)
}

const joined = (words: readonly Word[]) => words.map(({ root }) => root).join(' ')

/** Words for how a food is prepared: "before cooking", "boiled", "roasted", "in a pan", "dry", "frozen". */
const PREPARED = /^(לפנ|בישול|מבושל|צלו|אפו|מטוגנ|קלו|בגריל|במחב|בתנור|יבש|קפוא|טרי)$/

/** Returns what the food is, however it is prepared: the same for "חזה עוף צלוי" and "חזה עוף לפני בישול". */
export const foodItself = (name: string): string =>
  joined(wordsOf(name).filter(({ root }) => !PREPARED.test(root)))

/**
 * Tells whether one name starts with the other, in singular or plural: "ביצים" and "ביצה קשה", "כפות" and "כף שטוחה".
 */
export function meansSame(one: string, other: string): boolean {
  const [first, second] = [one, other].map((name) => `${joined(wordsOf(name))} `) as [string, string]
  return first !== ' ' && second !== ' ' && (first.startsWith(second) || second.startsWith(first))
}

/**
 * General words that may precede a food's name without changing the food: for fish and meat, cheese, nuts, and seeds.
 * "Soup" or "salad" would change it.
 */
const KINDS = new Map(
  ['דג סטייק פילה חזה בשר', 'גבינה', 'אגוז', 'זרעים גרעינים'].flatMap((alike, kind) =>
    wordsOf(alike).map(({ root }) => [root, kind]),
  ),
)
const kindOf = (word: Word | undefined) => KINDS.get(word?.root ?? '')

const firstBeyondKind = (words: readonly Word[]) =>
  Math.max(
    0,
    words.findIndex(({ root }) => !KINDS.has(root)),
  )

interface Named {
  food: Food
  words: readonly Word[]
  roots: string
  /** Like `roots`, but without the suffix for uncooked food. */
  plain: string
  /** The first words, up to the first that isn't in `KINDS`. */
  head: readonly Word[]
  /** Rank by position, because lists start with the most common foods. Uncooked foods get a lower rank. */
  rank: number
}

/** General names, and the foods whose values they have. The name stays: protein powder may be vegan, whey isn't. */
const GENERAL: [name: string, like: string][] = [
  ['אבקת חלבון', 'אבקת חלבון ויי'],
  ['דג לבן', 'אמנון לפני בישול'],
  ['פילה דג לבן', 'אמנון לפני בישול'],
  ['בשר טחון רזה', 'בקר טחון 5% לפני בישול'],
  // Fruit salad and cooked vegetables are always called by their whole name.
  ...['סלט', 'סלט קטן', 'סלט גדול', 'סלט ירוק', 'סלט קצוץ', 'ירקות', 'ירקות חתוכים', 'ירקות טריים'].map(
    (name): [string, string] => [name, 'סלט ירקות'],
  ),
]

/** Own foods match only by their whole name: for "גבינה", nobody means the vegan cheese that they have added. */
const isOwn = ({ id }: Food): boolean => id < 0

interface Names {
  written: ReadonlyMap<string, Food>
  keys: ReadonlyMap<string, Food>
  roots: ReadonlyMap<string, Food>
  /** The foods for `GENERAL`, by the roots of its names. */
  general: ReadonlyMap<string, Food>
  all: readonly Named[]
  /** Without own foods. */
  listed: readonly Named[]
}

const namesOf = onFirstUseFor((foods: Foods): Names => {
  const all = foods.map(namedOf)
  const firstBy = (...keysOf: ((named: Named) => string)[]) => {
    const first = new Map<string, Food>()
    for (const keyOf of keysOf)
      for (const named of all) {
        const key = keyOf(named)
        if (key && !first.has(key)) first.set(key, named.food)
      }
    return first
  }
  return {
    written: firstBy(
      ({ food }) => food.name,
      ({ food }) => withoutState(food.name),
    ),
    keys: firstBy(
      ({ food }) => normalFoodName(food.name),
      ({ food }) => normalFoodName(withoutState(food.name)),
    ),
    roots: firstBy(
      ({ roots }) => roots,
      ({ plain }) => plain,
    ),
    general: new Map(
      GENERAL.flatMap(([name, like]) => {
        const key = joined(wordsOf(name))
        const food = foods.find((food) => food.name === like)
        return food && !all.some(({ roots }) => roots === key) ? [[key, { ...food, id: 0, name }]] : []
      }),
    ),
    all,
    listed: all.filter(({ food }) => !isOwn(food)),
  }
})

function namedOf(food: Food, index: number): Named {
  const words = wordsOf(food.name)
  const roots = joined(words)
  const head = words.slice(0, firstBeyondKind(words) + 1)
  const isRaw = food.name.endsWith(RAW)
  return {
    food,
    words,
    roots,
    plain: isRaw ? joined(wordsOf(withoutState(food.name))) : roots,
    head,
    rank: isRaw ? index + 215 : index,
  }
}

/** Returns the first food with exactly this name. */
export const foodNamed = (name: string, foods: Foods): Food | null => namesOf(foods).written.get(name) ?? null

/** Returns the food for a general name, such as "white fish". */
export const generalFood = (name: string, foods: Foods): Food | null =>
  namesOf(foods).general.get(joined(wordsOf(name))) ?? null

/** Plain cheese with little fat is white cheese. Not for the search, which offers feta and others of 5% too. */
const WHITE_CHEESE = /^\s*גבינה (?=(?:5|3|0\.5) ?(?:%|אחוז))/

/**
 * Finds the food that a name means. Prefers the same name, then a more specific one (for "עוף"), then a slightly less
 * specific one (for "פיתה מלאה קטנה"). Returns null when unsure, because a wrong food would give wrong values.
 */
export function findFood(name: string | null | undefined, foods: Foods): Food | null {
  const names = namesOf(foods)
  const exact = names.keys.get(normalFoodName(name))
  if (exact) return exact
  const words = wordsOf((name ?? '').replace(WHITE_CHEESE, 'גבינה לבנה '))
  return generalFood(name ?? '', foods) ?? foodCalled(words, names) ?? foodWithoutKind(words, names)
}

/** Finds "אנטריקוט" for "סטייק אנטריקוט". What follows the kind must name the food: "דג לבן" is no white cheese. */
function foodWithoutKind(words: readonly Word[], names: Names): Food | null {
  const start = firstBeyondKind(words)
  const named = words[start]
  if (!start || !named || DESCRIBES.test(named.root)) return null
  const found = foodCalled(words.slice(start), names)
  const [first] = wordsOf(found?.name ?? '')
  return first?.root === named.root || kindOf(first) === kindOf(words[0]) ? found : null
}

/** Words that describe a food and also begin the names of others, such as soured milk and oil. */
const DESCRIBES = /^(לבנ|שמנ|מעורב|טבע|פרוס)$/

function foodCalled(words: readonly Word[], { roots, all, listed }: Names): Food | null {
  if (!words.length) return null
  const asked = ` ${joined(words)} `
  const saysMore = listed.filter((named) => ` ${named.roots} `.includes(asked))
  return roots.get(joined(words)) ?? nearest(words, saysMore)[0] ?? saysLess(words, all)
}

/** Words that make it another food: its fat, "with", "without", "vegan", "low in", "lactose", "in", and ways of cooking. */
const OTHERWISE =
  /^((?!100)[\d.]+%|עמ|בלי?|ללא|נטול|טבעוני?|צמחי?|פרו|דלת?|מופחת?|ליט|רז|זירו|דיאט\p{L}*|ל?לקטו\p{L}*|עיז|לפנ|ב\p{L}{3,}|צלו|אפו|מבושל|מטוגנ|קלו|מיובש|יבש|מעושנ|ממולא|כבוש|קפוא)$/u

/** Returns the food with the longest name that `words` start with, unless the remaining words name another food. */
function saysLess(words: readonly Word[], all: readonly Named[]): Food | null {
  const asked = joined(words)
  const fits = all.filter(({ plain }) => asked.startsWith(`${plain} `))
  if (!fits.length) return null
  const best = fits.reduce((best, named) => (named.plain.length > best.plain.length ? named : best))
  const length = best.plain.split(' ').length
  const isOther = ({ root, text }: Word) =>
    OTHERWISE.test(root) ||
    all.some(({ words }) => words[0]?.root === root || words.some((word) => text === `מ${word.text}`)) // "from soy"
  return isBent(words[length - 1]!, best) || words.slice(length).some(isOther) ? null : best.food
}

/** Tells whether the word is in the construct state, and so depends on the next word: "חמאת קשיו" is not butter. */
const isBent = ({ text }: Word, { words }: Named): boolean =>
  /[תי]$/.test(text) && !words.some((word) => word.text === text)

/** What a match adds to the distance: not at the start of the name, only the start of a word, only inside a word. */
const ELSEWHERE = 700
const BEGUN = 300
const INSIDE = 2000

/** Returns all foods that contain every typed word, best match first. */
export function searchFoods(typed: string, foods: Foods): Food[] {
  const found = nearest(wordsOf(typed), namesOf(foods).all)
  const general = generalFood(typed, foods)
  return general ? [general, ...found] : found
}

/** Returns up to 8 suggestions while the user types a name. */
export const suggestedFoods = (typed: string, foods: Foods): Food[] => searchFoods(typed, foods).slice(0, 8)

/**
 * Tells whether the food's name starts with the typed text, after any `KINDS`. If not, the user may mean another food.
 */
export function isObviousMatch(typed: string, food: Food): boolean {
  const [first] = wordsOf(typed)
  return !!first && fit(first, namedOf(food, 0).head) <= BEGUN
}

/**
 * Returns the food that a typed name stands for when the user leaves the field without picking a suggestion: the first
 * suggestion, if it has all typed words. So "חזה עוף" is the cooked one here, although older menus mean the raw one.
 */
export function typedFood(typed: string, foods: Foods): Food | null {
  const found = searchFoods(typed, foods)
  const whole = joined(wordsOf(typed))
  const first = found.find((food) => !isOwn(food) || joined(wordsOf(food.name)) === whole) ?? found[0]
  if (!first || !isObviousMatch(typed, first)) return null
  const roots = wordsOf(first.name).map(({ root }) => root)
  return wordsOf(typed).every(({ root }) => roots.includes(root)) ? first : null
}

function nearest(words: readonly Word[], all: readonly Named[]): Food[] {
  if (!words.length) return []
  const asked = joined(words)
  return all
    .map((named) => ({ food: named.food, far: named.roots === asked ? -1 : distance(words, named) }))
    .filter(({ far }) => far < Number.POSITIVE_INFINITY)
    .sort((a, b) => a.far - b.far)
    .map(({ food }) => food)
}

function distance(words: readonly Word[], { words: name, head, rank }: Named): number {
  const first = words[0]!
  const begins = fit(first, head) <= fit(first, name)
  return words.reduce((sum, word) => sum + fit(word, name), begins ? rank : rank + ELSEWHERE)
}

/** Returns the distance between a typed word and the best matching word of a name; 0 for the same word. */
function fit(typed: Word, name: readonly Word[]): number {
  let best = Number.POSITIVE_INFINITY
  // A typed text of two letters isn't compared with `bare`. It would match too often: "יין" (wine) would match "מיני".
  const isLong = typed.text.length > 2
  for (const { text, root, bare } of name) {
    if (root === typed.root) return 0
    if (text.startsWith(typed.text) || (isLong && bare.startsWith(typed.text))) best = BEGUN
    else if (best > INSIDE && text.includes(typed.text)) best = INSIDE
  }
  return best
}
