/**
 * Knows which foods and dishes hold what a trainee doesn't eat: walnuts and marzipan for "אגוזים", cottage cheese for
 * "חלב", honey for "טבעוני". Any other word, such as "קוטג'", stands for the foods that it names.
 */
import { withoutFinalLetters } from '../final-letters.ts'
import { onFirstUse, onFirstUseFor } from '../on-first-use.ts'
import { areSameWords, spelledWords } from '../training/exercise-spelling.ts'
import { DISHES, GROUPS, type Group, MEAT_DISHES } from './avoided-groups.ts'
import { isHarmful, mayBeDislike, REASONS, reasonIn, reasonOf, wordOf } from './avoided-list.ts'
import { foodItself, normalFoodName } from './food-names.ts'
import type { Foods } from './foods.ts'

/** Whether a dish holds something: certainly, or often. Null: not that one could tell by its name. */
type Held = 'surely' | 'maybe' | null

type Test = (name: string) => Held

const strongest = (held: readonly Held[]): Held =>
  held.find((how) => how === 'surely') ?? held.find((how) => how) ?? null

/** Doubled letters and quote marks vary: "לחמניה" and "לחמנייה", "קוטג'" and "קוטג". */
const plain = (text: string): string =>
  normalFoodName(text).replace(/['"]/g, '').replace(/יי+/g, 'י').replace(/וו+/g, 'ו')

/** "and", "in the", "from the", "with" and others, which Hebrew writes together with the next word. */
const PREFIX = '(?:ו?(?:[בלמהש]|מה|שב|של)?)?'

/** Splits a list at its commas, except those in brackets, and matches its entries as whole words. */
const anyOf = (list: string | undefined): RegExp | null =>
  list
    ? new RegExp(
        `(?<!\\p{L})${PREFIX}(?:${plain(list)
          .split(/, (?![^(]*\))/)
          .map(withEndings)
          .join('|')})(?!\\p{L})`,
        'gu',
      )
    : null

/** Adds the plural and the construct state to a single word: "מוצרלה" is also "מוצרלות", and "פסטה" also "פסטת". */
function withEndings(entry: string): string {
  if (/^[א-ת]{2,}ה$/.test(entry)) return `${entry.slice(0, -1)}(?:ה|ת|ות)`
  if (/^[א-ת]{2,}ית$/.test(entry)) return `${entry.slice(0, -1)}(?:ת|ות)`
  const final = /^(?!.*ים$)[א-ת]{2,}([םןץף])$/.exec(entry)?.[1]
  if (final) return `${entry.slice(0, -1)}(?:${final}|${withoutFinalLetters(final)}(?:ים|ות))`
  if (/^[א-ת]{2,}(?<!ים|ת)$/.test(entry)) return `${entry}(?:ים|ות)?`
  return entry
    .replace(/ן\*/g, '[ןנ]*')
    .replace(/ץ\*/g, '[ץצ]*')
    .replace(/(?<=[א-תa-z\]])\*/g, '\\p{L}*')
}

/** "without", "free of", and what the dish doesn't have: "ללא גלוטן", "בלי תוספת סוכר", "ללא חלב וביצים". */
const WITHOUT = /(?<!\p{L})(?:בלי|ללא|נטול\p{L}*|לא מכיל\p{L}*) (?:תוספת )?([^\s,()]+(?: ו[^\s,()]+)*)/gu

/** The letter that means "and". Some words begin with it: vanilla, whey, wafers and others. */
const VAV = 'ו(?!ניל|יי?(?!\\p{L})|יניגרט|ו?פל(?:ים)?(?!\\p{L})|ו?דקה|יסקי|ו?לדורף)'

/** The start of another part of a dish: "with", "and", "in a sauce". */
const PART = new RegExp(
  `(?=[,+/]|\\s(?:עם|על|ליד|לצד|ב(?:רוטב|שמנת|תוספת|מילוי|ציפוי|פית|לחם|לחמני|באגט|טורטי|מיונז|יוגורט|חמאה)\\p{L}*)(?!\\p{L})|(?<!(?:בלי|ללא|נטול\\p{L}*) (?:תוספת )?\\S+)\\s${VAV}\\p{L})`,
  'u',
)

/**
 * Finds dishes whose name goes on with what they are made of: "כריך טונה עם לחם". In "כריך ולחם" and "כריך ליד לחם", that is
 * another food.
 */
const madeOf = ([dishes, of]: readonly [string, string]): RegExp =>
  new RegExp(
    `${anyOf(dishes)!.source}(?=(?: (?!(?:עם|על|ליד|לצד) |${VAV})[^\\s,+/]+){0,4}? (?:(?:עם|על|בתוך) )?(?:\\d+ )?(?:פרוס\\p{L}+ )?(?!${VAV})${anyOf(of)!.source})`,
    'gu',
  )

/** What people put on bread, and is sold as free of something that it could hold. */
const SPREADS = anyOf(
  'מיונז, איולי, קטשופ, חרדל, חומוס, טחינה, ממרח, מטבל, סלסה, ריבה, סילאן, חמאת (שקדים|בוטנים)',
)

const isIn = (words: RegExp | null, text: string): boolean => !!words && text.search(words) >= 0

function testOf({ said, foods, others, unsure, free, all = [], is, made = [] }: Group): Test {
  const [names, sure, notThese, dishes, promised] = [said, foods, others, unsure, free].map(anyOf) as [
    RegExp,
    ...(RegExp | null)[],
  ]
  const contained = all.map((key) => testOf(GROUPS[key]!))
  const asMade = made.map(madeOf)
  const holds = (text: string): Held => {
    const left = text.replace(WITHOUT, ' ').replace(notThese ?? /$^/, ' ')
    if (isIn(sure!, left) || is?.(left)) return 'surely'
    let isPossible = isIn(dishes!, left)
    for (const test of contained) {
      const held = test(left)
      if (held === 'surely') return held
      isPossible ||= !!held
    }
    return isPossible ? 'maybe' : null
  }
  const isWithout = (part: string) =>
    isIn(names, [...part.matchAll(WITHOUT)].map(([, what]) => what!).join(' '))
  return (written) => {
    // "Tuna in vegetable oil" is no vegan tuna.
    const named = written.replace(/(?<=שו?מן) צמחי(?!\p{L})/gu, '')
    const name = asMade.reduce((text, dishes) => text.replace(dishes, ' '), named)
    if (name.search(WITHOUT) < 0 && !isIn(promised!, name)) return holds(name)
    // "Schnitzel with vegan cheese" is only free of milk.
    const parts = name.split(PART).filter((part) => !isIn(promised!, part))
    const without = parts.filter(isWithout)
    // "Pasta with tomatoes, gluten-free" speaks of the pasta. "Bread with gluten-free mayonnaise" doesn't speak of the bread.
    if (without.some((part) => !holds(part) && !isIn(SPREADS, part))) return null
    return holds(parts.filter((part) => !without.includes(part)).join(''))
  }
}

/** Tests for the words of a food that is in no group: "קוטג'" is in "קוטג' 5%", and "פטריות" in "פסטה עם פטריות". */
function testOfFood(word: string): Test {
  const roots = rootsOf(word)
  return (name) => {
    const without = name.replace(WITHOUT, ' ')
    const found = [rootsOf(without), rootsOf(without.replace(PREFIXES, ''))]
    return roots.length && found.some((all) => roots.every((root) => all.includes(root))) ? 'surely' : null
  }
}

/** "In the", "from" and others before a food. Some words only look like it: a roll is nothing "for sunflowers". */
const PREFIXES = /(?<!\S)(?!לחמני|משומר|מסטיק)ו?[בלמכהש]?(?=\S{3})/g

const rootsOf = (name: string): string[] => foodItself(name).split(' ').filter(Boolean)

const HARM = `(?:${REASONS.allergy.said}|${REASONS.sensitivity.said})\\p{L}*`
const BEFORE = [
  'בלי|ללא|נטול\\p{L}*|לא אוכל\\p{L}*|לא|כולל|כל|מה|(?<= )שום|שום(?= דבר)|דבר|סוגי|מוצרי?|מוצרים(?! מ)|מאכלי',
  'בשר(?= (?:עוף|הודו|ברווז|אווז|עגל)(?!\\p{L}))',
  '(?:מאכלים|מזונות|מזון)(?! שמ(?:ן|נים))|תזונה|תפריט|דיאטה|[הש]?מכיל\\p{L}*|שיש ב\\p{L}+|עם|עקבות',
].join('|')
const AFTER = [
  'למיני\\p{L}+|לסוגי\\p{L}+|מכל ה?(?:סוג|סוגים|מין)|וכדומה|(?<=תפוחי? )עץ',
  'ו?(?:נגזרותי|מוצרי)\\p{L}{1,2}|בכלל|לגמרי|בלבד',
].join('|')
/** What people write before and after the food itself. "רגיש לקטוז" lacks a letter. */
export const AROUND = new RegExp(
  `^(?:${HARM}(?: \\S+){0,2}? ל-?(?!קטוז)|${HARM} |(?:${BEFORE}) )+|(?<=\\p{L}) (?:${AFTER})$`,
  'giu',
)

/** Whoever keeps kosher eats meat and milk, but not together. */
const TOGETHER =
  /(?<!\p{L})(?:ב?יחד|באותה ארוחה|בארוחה אחת|(?:בשר|עוף)\p{L}* עם חלב\p{L}*|חלב\p{L}* עם (?:בשר|עוף)\p{L}*)(?!\p{L})/u

/** "fish except tuna" */
export const EXCEPT = / ?(?:\(|,|-)? ?(?:חוץ מ|מלבד |למעט |פרט ל)-?/

const groupsByName = onFirstUse(
  () =>
    new Map(
      Object.entries(GROUPS)
        .flatMap(([key, { said }]) =>
          plain(said)
            .split(', ')
            .map((name) => [name, key] as const),
        )
        .toReversed(),
    ),
)

/** Returns the group that a word names, also with an article. */
function groupOf(word: string): string | undefined {
  const text = plain(word.split(EXCEPT)[0]!).toLowerCase().replace(AROUND, '')
  return groupsByName().get(text) ?? groupsByName().get(text.replace(/(?<!\S)ה(?=\S+$)/, ''))
}

/** What an excepted food only describes: "שניצל" in "שניצל עוף". */
const KINDS = `${MEAT_DISHES}|מרק|חזה|פילה|ירך`

/**
 * Takes excepted foods out of a dish, with the words that they describe: nothing is left of "דג טונה", and of "עוגת שקדים
 * ואגוזי מלך", the walnuts.
 */
function withoutExcepted(name: string, isExcepted: (name: string) => boolean, said: string): string {
  const words = name.split(' ')
  for (const length of [1, 2, 3])
    for (let at = 0; at + length <= words.length; at++)
      if (isExcepted(words.slice(at, at + length).join(' '))) words.splice(at, length, '§')
  const described = [plain(KINDS), anyOf(said)?.source].filter(Boolean).join('|')
  // The lookahead fixes each match: trying all combinations of words that match in two ways could take forever.
  return words.join(' ').replace(new RegExp(`(?:(?=(?<word>(?:${described}) ))\\k<word>)*§`, 'gu'), '')
}

const tests = new Map<string, Test>()

/** Returns the test for an entry of the list. */
function testFor(entry: string): Test {
  const known = tests.get(entry)
  if (known) return known
  const [avoided = '', ...but] = wordOf(entry).split(EXCEPT)
  const key = groupOf(avoided)
  const test = key ? testOf(GROUPS[key]!) : testOfFood(plain(avoided).replace(AROUND, ''))
  const dishes = isHarmful(entry)
    ? DISHES.filter(({ said }) => (key ? groupOf(said) === key : test(said) === 'surely')).map(testOf)
    : []
  // Version 1.0.0 left ketchup in for "עגבניות", so the product only warns of it. Kinds of allergens are no dislikes.
  const isUncertain = mayBeDislike(entry) && heldIn(avoided, KINDS_OF_ALLERGENS) !== 'surely'
  const inDishes = (name: string): Held => {
    const held = strongest(dishes.map((holds) => holds(name)))
    return held && isUncertain ? 'maybe' : held
  }
  // In "ביצים חוץ מחלבון ביצה", the exception names the same group.
  const excepted = but
    .flatMap((words) => words.split(AND))
    .map((word) => (groupOf(word) === key ? testOfFood(plain(word)) : testFor(word)))
  // Somebody has typed the word. In an expression, its brackets and stars would mean something else.
  const said = key ? GROUPS[key]!.said : avoided.replace(/[^\p{L}\p{N}]+/gu, ' ').trim()
  const isExcepted = (name: string) => excepted.some((other) => other(name) === 'surely')
  const results = new Map<string, Held>()
  const remembered: Test = (written) => {
    const before = results.get(written)
    if (before !== undefined) return before
    const name = plain(written).toLowerCase()
    const left = but.length ? withoutExcepted(name, isExcepted, said) : name
    const held = strongest([test(left), inDishes(left)])
    results.set(written, held)
    return held
  }
  tests.set(entry, remembered)
  return remembered
}

/** Tells whether a food or dish holds any of the avoided foods. */
export const heldIn = (name: string, avoided: readonly string[]): Held =>
  strongest(avoided.map((entry) => testFor(entry)(name)))

/** Nutrients, parts of the body, and words that only describe a food. */
const NO_FOOD =
  /^(?:חלבון|חלבונים|שומן|שומנים|פחמימ\p{L}*|סיב\p{L}*|קלורי\p{L}*|קל|קלה|קשה|קשים|רך|רכה|רזה|חזק|מלא|מלאה|לבן|לבנה|לבנים|לבנות|שמנה|שמנות|טבעי\p{L}*|טחו[ןנ]\p{L}*|פרוס\p{L}*|כדור\p{L}*|קרם|קרמים|תערובת|מיני|טרי|טרייה|ביתי\p{L}*|בית|מים|אבק|אבקה|אבקת|אבקות|דיאט\p{L}*|עליי?ה?|תוספ\p{L}*|ארוחות|עם|קר|קרה|יבש|יבשה|כתף|חזה|שוק|ירך|רגל|יד|גב|לב|צלעות|כנף|עין|עור|סוכרת)$/u

/** The foods by each word of their names. */
const foodsByRoot = onFirstUseFor((foods: Foods) => {
  const byRoot = new Map<string, string[][]>()
  for (const name of [...foods.map((food) => food.name), ...DISHES.map(({ said }) => said)]) {
    const roots = rootsOf(plain(name))
    for (const root of roots) byRoot.set(root, [...(byRoot.get(root) ?? []), roots])
  }
  return byRoot
})

/**
 * Returns the usual words for what somebody has written: "מוצרי חלב" is "חלב", "טבעונית" is "מוצרים מן החי", and "חלב, ביצים
 * ואגוזים" are three.
 */
export function usualWords(written: string): string[] {
  const text = written.replace(/^[\s.,;!]+|[\s.,;!]+$/g, '') // a phone ends "אגוזים" with a full stop
  if (EXCEPT.test(text)) return [text]
  if (TOGETHER.test(text)) return []
  const key = groupOf(text)
  if (key) return [plainName(key)]
  const parts = text.split(AND).filter(Boolean)
  return parts.length > 1 ? parts.flatMap(usualWords) : [text.replace(AROUND, '') || text]
}

export const AND = new RegExp(
  `(?:\\s*[,/;+()]\\s*|\\s+(?:או|כולל|כמו)\\s+|\\s+(?=${VAV}))(?:${VAV}-?(?=\\p{L}['׳]?\\p{L}{2}))?`,
  'u',
)

const plainName = (key: string): string => GROUPS[key]!.said.split(', ')[0]!

/**
 * Tells whether a word names a group of foods, or any food in the list. `isItself`: also not if it only describes one, as
 * "חום" in "אורז חום".
 */
export function namesFood(word: string, foods: Foods, isItself = false): boolean {
  if (groupOf(word)) return true
  const text = plain(word)
  if (text.length < 3 || NO_FOOD.test(text)) return false
  const [first, ...others] = rootsOf(text)
  const named = first === undefined ? [] : (foodsByRoot(foods).get(first) ?? [])
  return named.some(
    (all) =>
      others.every((root) => all.includes(root)) && (!isItself || all[0] === first || holdsAllergen(text)),
  )
}

/** Returns the avoided words that name nothing known, so the product can't find them in a menu. */
export const unknownWords = (avoid: readonly string[], foods: Foods): string[] =>
  avoid.map(wordOf).filter((word) => !namesFood(word, foods))

const ALLERGENS = [
  'nuts',
  'peanuts',
  'sesame',
  'milk',
  'lactose',
  'eggs',
  'fish',
  'seafood',
  'soy',
  'gluten',
  'wheat',
]

export const isAllergen = (word: string): boolean => ALLERGENS.includes(groupOf(word) ?? '')

const holdsAllergen = (name: string): boolean => heldIn(name, ALLERGENS.map(plainName)) === 'surely'

const allergenNames = onFirstUse(() =>
  ALLERGENS.map((key) => ({
    allergen: plainName(key),
    names: anyOf([GROUPS[key]!.said, GROUPS[key]!.blamed].filter(Boolean).join(', ')),
  })),
)

/** "אגוז מלך" and "דג סלמון" are one kind. */
const KIND_OF = /(?<!\p{L})(?:אגוזי?|דגי?) (?=\p{L})/gu

/** Returns the allergens that a text names: "בוטנים" for "חמאת בוטנים". "חלב סויה" holds soy, and no milk. */
export function allergensIn(text: string): string[] {
  const name = plain(text).toLowerCase().replace(KIND_OF, '')
  return allergenNames().flatMap(({ allergen, names }) =>
    isIn(names, name) && heldIn(name, [allergen]) === 'surely' ? allergen : [],
  )
}

/** Allergens whose foods are kinds of them, however they are prepared. A yoghurt or a bread says nothing about others. */
const KINDS_OF_ALLERGENS = ['אגוזים', 'שומשום', 'ביצים', 'דגים', 'סויה']

/** "קמח תירס" is nothing but corn. */
export const MADE_OF =
  /^(?:מרק|סלט|קמח|שמן|שמנים|רוטב|חלבון|מיץ|נקטר|רסק|ריבת|חמאת|ממרח|אבקת|גרגי?רי|משקה|משקאות|חלב)(?!\p{L})/u

/**
 * Returns what causes an allergy that has this name. That is the allergen in it, or the food of which it is made: "קשיו" for
 * "אגוזי קשיו". Other groups, such as vegetables, cause none as a whole.
 */
export function causesOf(name: string, foods: Foods): string[] {
  if (groupOf(name)) return [name]
  const itself = foodItself(name)
  if (isAllergen(itself) && heldIn(name, [itself]) === 'surely') return usualWords(itself) // "דג טרי"
  const allergens = allergensIn(name)
  if (allergens.length) return allergens
  const isKnown = namesFood(name, foods, true) && !MADE_OF.test(name)
  if (isKnown && heldIn(name, KINDS_OF_ALLERGENS) !== 'surely') return [name]
  const isCause = (word: string): boolean =>
    groupOf(word)
      ? !isKnown && holdsAllergen(word)
      : heldIn(word, KINDS_OF_ALLERGENS) === 'surely' ||
        (!isKnown && !MADE_OF.test(word) && namesFood(word, foods, true))
  const food = name.split(' ').findLast((word) => isCause(word) && heldIn(name, [word]) === 'surely')
  return food ? usualWords(food) : [name]
}

/** Returns the allergen that a misspelt word means. Short words would resemble too many others. */
export function misspeltAllergen(word: string): string | undefined {
  const spelled = spelledWords(word)
  return ALLERGENS.flatMap((key) => GROUPS[key]!.said.split(', ')).find(
    (name) => /^[א-ת]{5,}$/.test(name) && areSameWords(spelledWords(name), spelled),
  )
}

const withParts = (key: string): string[] => [key, ...(GROUPS[key]!.all ?? []).flatMap(withParts)]

/** Tells whether somebody who avoids the one also avoids the other: "אגוזים" covers "בוטנים" and "שקדים". */
export function covers(avoided: string, other: string): boolean {
  const [key, part] = [groupOf(wordOf(avoided)), groupOf(wordOf(other))]
  // Milk without lactose is still milk, but those who are only "sensitive to milk" can drink it.
  if (key === 'lactose' && reasonIn(reasonOf(other)) !== REASONS.sensitivity) return part === key
  // Oats without gluten still harm somebody who is also allergic to oats.
  if (key === 'gluten' && reasonIn(reasonOf(other)) !== REASONS.celiac) return part === key
  if (key && part) return withParts(key).includes(part === 'lactose' ? 'milk' : part)
  return !part && heldIn(wordOf(other), [avoided]) === 'surely'
}
