/**
 * Foods by the names that people give them: "עגבנייה", "ביצים", "תפו"א". A name matches at the edges of its words
 * and never inside them, so water is no tuna in water. While one types more is found, with what is meant in front.
 */
import type { Food, Foods } from './foods.ts'

/** Ends the name of what is weighed before it is cooked. Older menus leave it out. */
const RAW = ' לפני בישול'

/** "חזה עוף" of "חזה עוף לפני בישול". */
export const withoutState = (name: string): string => (name.endsWith(RAW) ? name.slice(0, -RAW.length) : name)

/** Names are written with all kinds of quote marks, and the AI answers in its own. */
export const _normFood = (name: string | null | undefined): string =>
  (name ?? '')
    .replace(/[׳'’`´]/g, "'")
    .replace(/[״"“”]/g, '"')
    .replace(/\s+/g, ' ')
    .trim()

interface Word {
  text: string
  /** Without what changes with number, gender and the word behind it: "ביצה", "ביצים", "ביצת". */
  root: string
  /** Without a first letter that may mean "in" or "the". */
  bare: string
}

const FINAL: Readonly<Record<string, string>> = { ך: 'כ', ם: 'מ', ן: 'נ', ף: 'פ', ץ: 'צ' }
const bent = (text: string) => text.replace(/[ךםןףץ]/g, (letter) => FINAL[letter]!)

/** They only seem to end as others do: cream is no oil, and a pretzel no bagel. */
const WHOLE = new Set(['שמנת', 'סולת', 'פירה', 'לים', 'ביגלה'])

function wordOf(written: string): Word {
  const text = written.replace(/יי+/g, 'י').replace(/וו+/g, 'ו')
  const short = text.replace(/(?<=..)(ים|ות|ה)$|(?<=...)[תי]$/, '').replace(/(?<=ו)י$/, '')
  const root = WHOLE.has(text) ? text : short
  return { text: bent(text), root: bent(root), bare: bent(text.replace(/^[בהולמכש]/, '')) }
}

/** What the lists call otherwise. A potato is no kind of apple, and a drink made of plants no milk. */
const LISTED: [said: RegExp, listed: string][] = [
  [/תפוא(?!\p{L})|תפוחי? אדמה/gu, 'תפוחאדמה'],
  [/^חלב (?=סויה|שקדים|אורז|שיבולת|קשיו|אגוזים)/, 'משקה '],
  [/^חלב (?=קוקוס)/, 'קרם '],
  [/\+/g, ' עם '],
  [/% שומן/, '%'],
]

function wordsOf(name: string): Word[] {
  const said = _normFood(name).replace(/['"]/g, '').toLowerCase()
  const listed = LISTED.reduce((text, [from, to]) => text.replace(from, to), said)
  return (listed.match(/[\p{L}\p{N}%.]+/gu) ?? []).map(wordOf)
}

const joined = (words: readonly Word[]) => words.map(({ root }) => root).join(' ')

/** Does one of two names begin with the other, in singular or plural? "ביצים" means "ביצה קשה", and "כפות" a "כף שטוחה". */
export function meansSame(one: string, other: string): boolean {
  const [first, second] = [one, other].map((name) => `${joined(wordsOf(name))} `) as [string, string]
  return first !== ' ' && second !== ' ' && (first.startsWith(second) || second.startsWith(first))
}

/** Before a food's name these only say what kind of thing it is. A soup, a salad or a cake of it is another food. */
const KINDS = new Set(wordsOf('דג סטייק פילה חזה בשר גבינה אגוז זרעים גרעינים').map(({ root }) => root))

const firstBeyondKind = (words: readonly Word[]) =>
  Math.max(
    0,
    words.findIndex(({ root }) => !KINDS.has(root)),
  )

interface Named {
  food: Food
  words: readonly Word[]
  roots: string
  /** The same without its state. */
  plain: string
  /** Those it begins with. */
  head: readonly Word[]
  /** Where it stands: lists have their staples in front. What is raw comes behind what is eaten. */
  place: number
}

interface Names {
  written: ReadonlyMap<string, Food>
  keys: ReadonlyMap<string, Food>
  roots: ReadonlyMap<string, Food>
  all: readonly Named[]
}

const known = new WeakMap<Foods, Names>()

function namesOf(foods: Foods): Names {
  const names = known.get(foods) ?? read(foods)
  known.set(foods, names)
  return names
}

function read(foods: Foods): Names {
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
      ({ food }) => _normFood(food.name),
      ({ food }) => _normFood(withoutState(food.name)),
    ),
    roots: firstBy(
      ({ roots }) => roots,
      ({ plain }) => plain,
    ),
    all,
  }
}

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
    place: isRaw ? index + 215 : index,
  }
}

/** The first food written exactly so. */
export const foodNamed = (name: string, foods: Foods): Food | null => namesOf(foods).written.get(name) ?? null

/** By exact name in one list after another. Without calories a food counts as missing. */
export function foodFrom(name: string, ...lists: Foods[]): Food | null {
  const found = lists.map((foods) => foodNamed(name, foods))
  return found.find((food) => food && food.calories > 0) ?? null
}

/**
 * The food of that name; else the likeliest whose name says more ("עוף"), else one whose name says a little less
 * ("פיתה מלאה קטנה"). Null rather than the values of another food.
 */
export function findFood(name: string | null | undefined, foods: Foods): Food | null {
  const names = namesOf(foods)
  const exact = names.keys.get(_normFood(name))
  if (exact) return exact
  const words = wordsOf(name ?? '')
  const kindless = words.slice(firstBeyondKind(words))
  return called(words, names) ?? (kindless.length < words.length ? called(kindless, names) : null)
}

function called(words: readonly Word[], { roots, all }: Names): Food | null {
  if (!words.length) return null
  const asked = ` ${joined(words)} `
  const saysMore = all.filter((named) => ` ${named.roots} `.includes(asked))
  return roots.get(joined(words)) ?? nearest(words, saysMore)[0] ?? saysLess(words, all)
}

/** With it, without it, in it, or cooked in another way: that is another food. */
const OTHERWISE =
  /^(עמ|בלי?|ללא|זירו|דיאט|ב\p{L}{3,}|צלו|אפו|מבושל|מטוגנ|קלו|מיובש|יבש|מעושנ|ממולא|כבוש|קפוא)$/u

/** The longest name that the asked one begins with, if what follows names no other food. */
function saysLess(words: readonly Word[], all: readonly Named[]): Food | null {
  const asked = joined(words)
  const fits = all.filter(({ plain }) => asked.startsWith(`${plain} `))
  if (!fits.length) return null
  const best = fits.reduce((best, named) => (named.plain.length > best.plain.length ? named : best))
  const length = best.plain.split(' ').length
  const isOther = ({ root }: Word) => OTHERWISE.test(root) || all.some(({ words }) => words[0]?.root === root)
  return isBent(words[length - 1]!, best) || words.slice(length).some(isOther) ? null : best.food
}

/** "חמאת קשיו" is no butter: its first word leans on the next. */
const isBent = ({ text }: Word, { words }: Named): boolean =>
  /[תי]$/.test(text) && !words.some((word) => word.text === text)

const ELSEWHERE = 700
const BEGUN = 300
const INSIDE = 2000

/** All foods that hold each typed word, the likeliest first. */
export const searchFoods = (typed: string, foods: Foods): Food[] =>
  nearest(wordsOf(typed), namesOf(foods).all)

/** While a name is typed. */
export const suggestedFoods = (typed: string, foods: Foods): Food[] => searchFoods(typed, foods).slice(0, 8)

/** Does the food begin as what is typed? Else it only holds such a word, and somebody else may be meant. */
export function isMeant(typed: string, food: Food): boolean {
  const [first] = wordsOf(typed)
  return !!first && fit(first, namedOf(food, 0).head) <= BEGUN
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

function distance(words: readonly Word[], { words: name, head, place }: Named): number {
  const first = words[0]!
  const begins = fit(first, head) <= fit(first, name)
  return words.reduce((sum, word) => sum + fit(word, name), begins ? place : place + ELSEWHERE)
}

/** How well a typed word fits the best of a name's. */
function fit(typed: Word, name: readonly Word[]): number {
  let best = Number.POSITIVE_INFINITY
  // Two letters behind a dropped one stand in too many words: wine in "מיני".
  const isLong = typed.text.length > 2
  for (const { text, root, bare } of name) {
    if (root === typed.root) return 0
    if (text.startsWith(typed.text) || (isLong && bare.startsWith(typed.text))) best = BEGUN
    else if (best > INSIDE && text.includes(typed.text)) best = INSIDE
  }
  return best
}
