/**
 * Household units, because trainees don't weigh their food: the weight of a spoon, slice or piece of each food, the
 * units' plurals, and the parsing of written amounts.
 */
import { foodNamed, generalFood, meansSame, normalFoodName, withoutState } from './food-names.ts'
import type { Food, Foods } from './foods.ts'

export interface Unit {
  name: string
  /** Weight of one unit. */
  grams: number
}

export const GRAM: Unit = { name: 'גרם', grams: 1 }

/** Units by food name, in the order in which they are offered. Lookups by the start of a name use the first match. */
// biome-ignore format: a table reads best with a food on each line
const FOOD_UNITS: [food: string, ...units: [name: string, grams: number][]][] = [
  ['קוטג׳', ['כף שטוחה', 15], ['כף גדושה', 25], ['כפית', 8], ['קופסה', 250]],
  ['גבינה לבנה', ['כף שטוחה', 15], ['כף גדושה', 25], ['כפית', 8], ['קופסה', 250]],
  ['לאבנה', ['כף', 20], ['כפית', 7]],
  ['יוגורט יווני', ['גביע', 200], ['כף', 15]],
  ['גבינה צהובה', ['פרוסה ארוזה', 28]],
  ['גבינת עמק', ['פרוסה', 28]],
  ['גבינת מוצרלה', ['פרוסה', 25]],
  ['גבינת פטה', ['קובייה', 30]],
  ['פרמזן מגורד', ['כף', 5]],
  ['חלב', ['כוס', 240], ['כף', 15]],
  ['חזה עוף', ['פרוסת פסטרמה דקה', 15], ['שניצל בינוני', 150], ['חתיכה ממוצעת', 200]],
  ['פרגית', ['חתיכה', 120]],
  ['ירך עוף', ['יחידה', 150]],
  ['שוק עוף', ['יחידה', 120]],
  ['כנף עוף', ['יחידה', 35]],
  ['חזה הודו', ['פרוסה', 20]],
  ['פסטרמה הודו', ['פרוסה', 15]],
  ['בקר טחון', ['קציצה קטנה', 100], ['המבורגר', 150]],
  ['אנטריקוט', ['סטייק', 300]],
  ['סינטה', ['סטייק', 250]],
  ['פילה בקר', ['סטייק', 220]],
  ['שייטל', ['סטייק', 250]],
  ['אסאדו', ['חתיכה', 350]],
  ['כבד עוף', ['יחידה', 20]],
  ['לבבות עוף', ['יחידה', 10]],
  ['סלמון', ['פילה', 250]],
  ['טונה טרייה', ['סטייק', 220]],
  ['אמנון', ['פילה', 180]],
  ['דניס', ['דג שלם', 400]],
  ['לברק', ['דג שלם', 450]],
  ['מקרל', ['דג שלם', 300]],
  ['סרדינים', ['יחידה', 25]],
  ['ביצה', ['יחידה L', 60]],
  ['חלבון ביצה', ['חלבון אחד', 33]],
  ['אורז מבושל', ['כף', 15], ['כוס', 160]],
  ['פסטה מבושלת', ['כף', 15], ['כוס', 140]],
  ['קינואה מבושלת', ['כף', 15], ['כוס', 185]],
  ['בורגול מבושל', ['כף', 15], ['כוס', 180]],
  ['שיבולת שועל', ['כף', 10], ['כוס', 80]],
  ['תפוח אדמה', ['קטן', 100], ['בינוני', 180]],
  ['בטטה', ['קטנה', 130], ['בינונית', 250]],
  ['לחם', ['פרוסה', 30]],
  ['לחם מלא', ['פרוסה', 30]],
  ['לחם שיפון', ['פרוסה', 30]],
  ['לחם כוסמין', ['פרוסה', 30]],
  ['פיתה', ['יחידה', 80]],
  ['פיתה מלאה', ['יחידה', 60], ['חצי פיתה', 30]],
  ['פיתה כוסמין', ['יחידה', 75]],
  ['בננה', ['יחידה בינונית', 120]],
  ['תמר מג׳הול', ['יחידה', 24]],
  ['טחינה', ['כף', 15], ['כפית', 5]],
  ['טחינה גולמית', ['כף', 15], ['כפית', 5]],
  ['חמאת בוטנים', ['כף', 15], ['כפית', 5]],
  ['חמאת בוטנים טבעית', ['כף', 15], ['כפית', 5]],
  ['שמן זית', ['כף', 10], ['כפית', 5]],
  ['אבוקדו', ['אבוקדו', 150]],
  ['שקדים', ['יחידה', 1.2]],
  ['אגוז מלך', ['יחידה', 5]],
  ['קשיו', ['יחידה', 1.5]],
  ['פיסטוק', ['יחידה', 0.6]],
]

export const FOOD_UNITS_MAP: ReadonlyMap<string, readonly Unit[]> = new Map(
  FOOD_UNITS.map(([food, ...units]) => [food, units.map(([name, grams]) => ({ name, grams }))]),
)

/** Units for foods without known measures. */
export const GENERIC_UNITS: readonly Unit[] = [
  GRAM,
  { name: 'כף', grams: 15 },
  { name: 'כפית', grams: 5 },
  { name: 'כוס', grams: 240 },
  { name: 'יחידה', grams: 100 },
  { name: 'פרוסה', grams: 30 },
  { name: 'חצי', grams: 50 },
]

/** Plurals of the units. Units missing here don't change in the plural. */
const UNIT_PLURAL: Readonly<Record<string, string>> = {
  פרוסה: 'פרוסות',
  'פרוסה ארוזה': 'פרוסות ארוזות',
  'פרוסה דקה': 'פרוסות דקות',
  כף: 'כפות',
  'כף שטוחה': 'כפות שטוחות',
  'כף גדושה': 'כפות גדושות',
  כפית: 'כפיות',
  כוס: 'כוסות',
  יחידה: 'יחידות',
  'יחידה L': 'יחידות L',
  'יחידה בינונית': 'יחידות בינוניות',
  גביע: 'גביעים',
  קופסה: 'קופסאות',
  חתיכה: 'חתיכות',
  'חתיכה ממוצעת': 'חתיכות ממוצעות',
  קובייה: 'קוביות',
  'קציצה קטנה': 'קציצות קטנות',
  המבורגר: 'המבורגרים',
  סטייק: 'סטייקים',
  'שניצל בינוני': 'שניצלים בינוניים',
  פילה: 'פילטים',
  קטן: 'קטנים',
  קטנה: 'קטנות',
  בינוני: 'בינוניים',
  בינונית: 'בינוניות',
  'דג שלם': 'דגים שלמים',
  'חצי פיתה': 'חצאי פיתה',
  'חלבון אחד': 'חלבונים',
}

/** Returns the unit's name in singular or plural, to follow the count. */
export const unitDisplay = (name: string, count: number): string =>
  count > 1 && Object.hasOwn(UNIT_PLURAL, name) ? UNIT_PLURAL[name]! : name

/** Returns the units for a food, grams first. */
export function getUnitsForFood(name: string, foods: Foods): readonly Unit[] {
  const units = unitsOf(name, foodNamed(name, foods) ?? generalFood(name, foods))
  return units.length ? [GRAM, ...units] : GENERIC_UNITS
}

/** The user's own foods have the weight that they gave them. */
function unitsOf(name: string, food: Food | null): readonly Unit[] {
  const own = food && food.id < 0 ? measuresOf(food) : []
  return own.length ? own : (FOOD_UNITS_MAP.get(withoutState(name)) ?? measuresOf(food))
}

/** Returns the measures that the food itself has. */
export function measuresOf(food: Food | null): Unit[] {
  if (!food) return []
  const measures = { יחידה: food.unit_g, כף: food.tbsp_g, כפית: food.tsp_g, כוס: food.cup_g }
  const units = Object.entries(measures).flatMap(([name, grams]) => (grams ? [{ name, grams }] : []))
  const portion = food.portion_g
  const isNew = portion && !units.some(({ grams }) => grams === portion)
  return isNew ? [...units, { name: 'מנה', grams: portion }] : units
}

/** Finds units by the first words of a name: "לחם קל" uses the units of "לחם", but "לחמנייה" doesn't. */
function unitsByBeginning(name: string): readonly Unit[] {
  const exact = FOOD_UNITS_MAP.get(name)
  if (exact) return exact
  for (const [food, units] of FOOD_UNITS_MAP)
    if (name.startsWith(food) && !/^\p{L}/u.test(name.slice(food.length))) return units
  return []
}

/**
 * Returns the amount of a food with these calories in household units, "1.5 כפות", or grams, "125g". Empty if unknown.
 */
export function chipAmount(name: string, food: Food | null, calories: number): string {
  if (!calories || !food?.calories) return ''
  const weight = Math.round((calories / food.calories) * 100)
  const known = unitsOf(name, food)
  for (const unit of unitsByBeginning(name)) {
    const { grams } = known.find((other) => other.name === unit.name) ?? unit
    const count = weight / grams
    const halves = Math.round(count * 2) / 2
    const isFar = Math.abs(halves * grams - weight) > weight / 5
    if (grams < 5 || count < 0.5 || count > 6 || isFar) continue
    return `${halves} ${unitDisplay(unit.name, halves)}`
  }
  return `${weight}g`
}

interface TypedAmount {
  count: number
  /** Null when only a number was typed. It then counts the item's current unit. */
  unit: Unit | null
}

/** Words for grams. Millilitres count as grams too, because most drinks weigh about 1 gram per ml. */
const GRAM_WORD = /^(גרם|גרמים|גר|ג|grams?|gr|g|מ"?ל|ml)'?$/i

/** Replacements that turn written numbers and fractions into digits. They are applied in this order. */
const IN_DIGITS: [written: RegExp, digits: string][] = [
  [/½/g, ' 1/2'],
  [/¼/g, ' 1/4'],
  [/¾/g, ' 3/4'],
  [/^(חצי|רבע)$/, '$1 יחידה'],
  [/^חצי (?=\S)/, '0.5 '],
  [/^רבע (?=\S)/, '0.25 '],
  [/^שלושת רבעי /, '0.75 '],
  [/^(שתי|שתיים|שני|שניים) /, '2 '],
  [/^(שלוש|שלושה) /, '3 '],
  [/^(ארבע|ארבעה) /, '4 '],
  [/^(\D+) (אחת|אחד)$/, '1 $1'],
  [/^(\D+) (וחצי|ורבע)$/, '1 $1 $2'],
  [/^(\d+) וחצי(?!\p{L})/u, '$1.5'],
  [/^(\d+) (\D+) וחצי$/, '$1.5 $2'],
  [/^(\d+) ורבע(?!\p{L})/u, '$1.25'],
  [/^(\d+) (\D+) ורבע$/, '$1.25 $2'],
]

/** Converts numbers in an amount to digits: "חצי כוס" → "0.5 כוס", "1 1/2 כפות" → "1.5 כפות", "כוס" → "1 כוס". */
function inDigits(text: string): string {
  const written = IN_DIGITS.reduce((said, [from, to]) => said.replace(from, to), normalFoodName(text)).trim()
  if (written && !/\d/.test(written)) return `1 ${written}`
  return written.replace(
    /(?:(\d+) )?(?<!\d)(\d)\/([1-9])(?!\d)/,
    (_, whole = 0, part, of) => `${Math.round((+whole + part / of) * 1000) / 1000}`,
  )
}

/** "1,500" is fifteen hundred, "1,5" is one and a half. */
const numberOf = (digits: string): number =>
  Number.parseFloat(digits.replace(/\s|,(?=\d{3}(?!\d))/g, '').replace(',', '.'))

/** "Each", "per piece", and words for "times". */
const EACH = `(?:ל?כל אח[תד]|כ"א|(?:ל|ל?כל )(?:יחידה|יח'?|חתיכה|פרוסה|גביע|מנה|סטייק)(?!\\p{L}))`
const TIMES = '(?:[×*x✕]|כפול)'
/** A weight, unless it is that of a macro, as in "20 גרם חלבון". */
const WEIGHT = `(?:כ-?)?(\\d[\\d.,]*) ?(גרם|גרמים|גר'?|ג'?|gr?|מ"?ל|ml|ק"ג|קילו|ליטר)(?!\\p{L}| (?:חלבון|פחמי|שומן|סוכר))`
const OF_PIECES = [
  `^(.+?),? ?\\(?(?:של|בנות|בני|${TIMES}|${EACH}) ?${WEIGHT}`,
  `^(.+?),? \\(?${WEIGHT} ?${EACH}`,
].map((pattern) => new RegExp(pattern, 'iu'))
const REPEATED = new RegExp(`^${WEIGHT} ?${TIMES} ?(\\d+)$`, 'iu')

/** Replaces the weight of each piece by that of all: "2 חתיכות של 150 גרם" becomes "2 חתיכות (300 גרם)". */
function withWholeWeight(text: string): string {
  const written = normalFoodName(text)
  const inTimes = written.replace(/ פעמיים$/, ' × 2').replace(/ (\d+) פעמים$/, ' × $1')
  const [, weight, unit, times] = REPEATED.exec(inTimes) ?? []
  if (times) return gramsOf(+times, weight!, unit!)
  for (const pattern of OF_PIECES) {
    const [, pieces = '', weight, unit] = pattern.exec(written) ?? []
    const [, digits = '', word = ''] = /(\d[\d.,]*)([^\d(]*)$/.exec(inDigits(pieces)) ?? []
    const count = numberOf(digits)
    // Half a cup "of 40 grams" may weigh 40 or 20, so it isn't counted.
    if (!weight || !(count >= 1) || GRAMS.test(pieces)) continue
    const whole = gramsOf(count, weight, unit!)
    return word.trim() ? `${count} ${word.trim()} (${whole})` : whole
  }
  return text
}

function gramsOf(count: number, weight: string, unit: string): string {
  const grams = SAID.find(({ name }) => name === unit)?.grams ?? 1
  return `${Math.round(count * numberOf(weight) * grams * 10) / 10} ${GRAM.name}`
}

/** Units that mean one piece of a food, such as an egg, a slice of bread or a tub of yogurt. */
const PIECE = /^(יחידה|חתיכה|בינוני|פרוסה|סטייק|פילה|דג|קובייה|גביע|קופסה|אבוקדו|חלבון אחד|מנה)/
/** Words for one piece, whatever the food's unit is called. */
const PIECE_SAID = /^(יח|יחידה|יחידות|משולש|קובי|גביע|קופס|פחי|בקבוק|כדור)/

/** Usual weights of measures that no list of foods has, such as a scoop of protein powder and a handful of nuts. */
const SAID: readonly Unit[] = [
  { name: 'סקופ', grams: 30 },
  { name: 'חופן', grams: 30 },
  { name: 'ק"ג', grams: 1000 },
  { name: 'קילו', grams: 1000 },
  { name: 'ליטר', grams: 1000 },
]

/** A larger number without a unit is a weight. Nobody eats 20 eggs, or 3 grams of them. */
const MOST_PIECES = 10
/** A smaller number without a unit isn't one. Nobody weighs 2 grams of yogurt: it may mean tubs or spoons. */
const LEAST_GRAMS = 5

/** Returns what a number without a unit counts, or null if unclear. `current`: the food's unit before. */
export function unitOfNumber(count: number, current: Unit, units: readonly Unit[]): Unit | null {
  if (current.grams >= LEAST_PIECE && count > MOST_PIECES) return GRAM
  if (current.grams !== 1 || count > MOST_PIECES) return current
  return pieceIn(units) ?? (count < LEAST_GRAMS ? null : current)
}

/** In grams. Olives are counted, nuts and raisins are weighed. */
const LEAST_PIECE = 3

const pieceIn = (units: readonly Unit[]): Unit | undefined =>
  units === GENERIC_UNITS
    ? undefined
    : units.find(({ name, grams }) => PIECE.test(name) && grams >= LEAST_PIECE)

/** Splits an amount into its number and the words after it. Null without a number above 0. */
function numberAndWord(text: string): { count: number; word: string } | null {
  const [, number = '', words = ''] = /(\d[\d.,]*|\.\d+)([^(]*)/.exec(inDigits(withWholeWeight(text))) ?? []
  const count = numberOf(number)
  return count > 0 ? { count, word: words.trim() } : null
}

/**
 * Parses a typed amount: "150", "5 כפות", "חצי כוס", "2 כף (30g)". The food's own name counts pieces: "3 ביצים".
 * Returns null without a number above 0, and for units of unknown weight.
 */
export function typedAmount(text: string, units: readonly Unit[], food: string): TypedAmount | null {
  const said = numberAndWord(text)
  if (!said) return null
  const { count, word } = said
  if (!word) return { count, unit: null }
  const unit = GRAM_WORD.test(word)
    ? GRAM
    : (units.find(({ name }) => [name, unitDisplay(name, 2)].includes(word)) ??
      [...units, ...SAID].find(({ name }) => isSaid(name, word)) ??
      pieceOf(food, word, units))
  return unit ? { count, unit } : null
}

const isSaid = (unit: string, word: string): boolean =>
  [unit, unitDisplay(unit, 2)].some((name) => meansSame(name, word))

/** Finds the unit for one piece, if the word means that or names the food. Foods without known measures have none. */
const pieceOf = (food: string, word: string, units: readonly Unit[]): Unit | undefined =>
  units !== GENERIC_UNITS && (PIECE_SAID.test(word) || meansSame(food, word))
    ? units.find(({ name }) => PIECE.test(name))
    : undefined

const NUMBER = String.raw`(\d[\d,\s]*(?:\.\d+)?|\.\d+)`
const GRAMS = new RegExp(`${NUMBER}\\s*(?:גרם|גרמים|גר|ג|grams?|gr|g)(?!\\p{L})`, 'iu')
const BARE = new RegExp(`^\\s*${NUMBER}\\s*(?:מבושל|יבש|(?:לפני|אחרי) ה?בישול)?\\s*$`)

function gramsIn(text: string): number | null {
  const [named, bare] = [GRAMS, BARE].map((pattern) => numberOf(pattern.exec(text)?.[1] ?? '') || 0)
  return named || (bare! >= LEAST_GRAMS ? bare! : null)
}

/** Returns the grams in the brackets of a written amount, as in "2 כפות (40 גרם)". */
export const gramsInBrackets = (quantity: string): number | null =>
  gramsIn(withWholeWeight(/\(([^)]*)\)/.exec(withWholeWeight(quantity))?.[1] ?? ''))

/**
 * Returns the grams named in a written amount: "150 גרם", "2 כפות (40 גרם)", "125g", or only a number. Returns null for
 * "3 ביצים", where the number isn't a weight.
 */
export const gramsNamed = (quantity: string): number | null =>
  gramsInBrackets(quantity) ?? gramsIn(withWholeWeight(quantity))

/**
 * Adds the unit that a written amount weighs by itself. "1 גביע (150 גרם)" is a tub of 150 grams, whatever a tub of this
 * food usually weighs.
 */
export function withWrittenUnit(units: readonly Unit[], quantity: string): readonly Unit[] {
  const said = numberAndWord(quantity)
  const grams = gramsInBrackets(quantity)
  if (!said?.word || !grams || GRAM_WORD.test(said.word)) return units
  const { count, word } = said
  const known = typedAmount(quantity, units, '')?.unit
  if (known && Math.abs(count * known.grams - grams) < 1) return units // the text rounds the weight
  const name = Object.keys(UNIT_PLURAL).find((unit) => UNIT_PLURAL[unit] === word) ?? word
  return [
    GRAM,
    { name, grams: grams / count },
    ...units.filter((unit) => ![GRAM.name, name].includes(unit.name)),
  ]
}
