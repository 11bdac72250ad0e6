/**
 * Decides what a trainee doesn't eat after a request for a menu. The AI says it, with the reasons. It would be dangerous
 * if it forgot an allergy, so the request's own plain words for allergies and illnesses count too, and no others.
 */
import { FORBIDS } from '../request-clauses.ts'
import {
  AND,
  AROUND,
  allergensIn,
  causesOf,
  covers,
  EXCEPT,
  heldIn,
  isAllergen,
  MADE_OF,
  misspeltAllergen,
  namesFood,
  usualWords,
} from './avoided-foods.ts'
import {
  allAvoided,
  isHarmful,
  mayBeDislike,
  REASONS,
  type Reason,
  reasonIn,
  reasonOf,
  wordOf,
} from './avoided-list.ts'
import type { Foods } from './foods.ts'

/** "אלרגיה: שומשום" */
const NAMED_FIRST = new RegExp(
  `^((?:${REASONS.allergy.said}|${REASONS.sensitivity.said})\\p{L}*)\\s*:\\s*`,
  'iu',
)

/**
 * Returns the entries for what the AI or a person has written: "חלב וביצים (אלרגיה)" are two. What harms is stored as what
 * it means: "חמאת בוטנים (אלרגיה)" as "בוטנים (אלרגיה)", and "לחם (צליאק)" as "גלוטן (צליאק)".
 */
function entriesOf(written: string, foods: Foods): string[] {
  const entry = written
    .trim()
    .replace(NAMED_FIRST, '$1 ל')
    .replace(/(?:\s+[-–—]|:)\s+([^():]+)$/, ' ($1)') // "אגוזים - אלרגיה"
  const word = wordOf(entry)
  const why = reasonOf(entry)
  const words = usualWords(word)
  // Nobody dislikes lactose.
  const reason: Reason | undefined =
    reasonIn(why) ?? reasonIn(word) ?? (words[0] === 'לקטוז' ? REASONS.sensitivity : undefined)
  // Milk protein is in milk without lactose, too.
  const isProtein = reason === REASONS.sensitivity && /חלבו(?:ן|ני) ה?חלב|קזאין/.test(word)
  const because = isProtein ? REASONS.allergy.name : reasonIn(why) || !reason ? why : reason.name
  const withReason = (food: string) => (because ? `${food} (${because})` : food)
  if (!reason || EXCEPT.test(word)) return words.map(withReason)
  const illness = [reasonIn(word), reason].find((other) => other?.food)
  const brought = illness
    ? [`${illness.food} (${illness.name})`]
    : allergensIn(why).map((food) => `${food} (${reason.name})`) // "לחם (רגישות לגלוטן)"
  const isOnlyIllness = (text: string) =>
    reasonIn(text) && !text.split(' ').some((part) => namesFood(part, foods))
  const others = words.filter((food) => heldIn(food, brought) !== 'surely' && !isOnlyIllness(food))
  const causes = reason.isExact ? others : others.flatMap((food) => causesOf(food, foods))
  return [...brought, ...causes.map(withReason)]
}

/** Returns the entries for words that a person adds to the list. Those for an allergy may be misspelt. */
export function typedEntries(typed: string, chosen: string, foods: Foods): string[] {
  const reason = chosen || reasonIn(typed)?.name
  return usualWords(typed)
    .filter(Boolean)
    .flatMap((word) => {
      const meant = reason && !namesFood(word, foods) ? (misspeltAllergen(word) ?? word) : word
      return entriesOf(reason ? `${meant} (${reason})` : meant, foods)
    })
}

const ALLERGY = new RegExp(
  `(?<!\\p{L})[והשמלבכ]?(?:${REASONS.allergy.said}|${REASONS.sensitivity.said})\\p{L}*`,
  'giu',
)
/** These imply what isn't eaten. "Pregnant" is also "in week 20 of a pregnancy". */
const ILLNESS = new RegExp(
  `(?<!\\p{L})[והשבלמ]{0,2}(?:(?:${REASONS.celiac.said})\\p{L}*|${REASONS.g6pd.said}|(?<=ב|(?:חודש|שבוע) \\S+ ל|(?:אי?שה|היא|אני) )(?:${REASONS.pregnancy.said}))(?!\\p{L})`,
  'giu',
)

/** "not allergic", "was allergic", "I thought that I was allergic" */
const NOT =
  '(?<!תמיד )(?:היה|היי?ת[הי])(?: ל[יוה])?|חשב\\p{L}* ש(?:אני|ה[וי]א)|[וש]?(?:אין|לא|בלי|ללא|אפס|אינ\\p{L}{1,2}|שללו)(?: (?:חול[הת]|כבר|בגלל|יותר|עוד|סובל\\p{L}*|ל[והי]|להם|להן|באמת|ממש|שום|כל|ידוע\\p{L}*|ה[וי]א|היי?תה|היה))*'
/** "his mother". With "my son", a coach may mean the trainee. */
const OTHERS =
  '[ולה]{0,2}(?:(?:אמא|אבא|סבתא|סבא|הורים) של(?:\\p{L}+| ה\\p{L}+)|(?:בן|בת) (?:זוג[הו]|ה?זוג(?: של\\p{L}+)?)|(?:אח|אחות|בן|בת|בעל|אישה|ילדה?|ילדים|חברה?|שותפה?|כלבה?)(?: זוג)? של(?:ה|ו|הם|הן| ה\\p{L}+)|אשתו|בעלה|אחות[וה]|אחי[וה]|אמ[וה]|בנו|בת[וה]|כלבה?|חתולה?)(?: (?:יש|עם|ה[וי]א|חולת?|חולה|סובל\\p{L}*))*'
const IS_NOT = new RegExp(`(?<!\\p{L})(?:${NOT}|${OTHERS}) *$`, 'u')
/** "the allergy to nuts has passed", "celiac disease: negative", "allergic to fish? No", "my sister is allergic, I'm not" */
const IS_OVER =
  /^(?: \S+){0,3} (?:עברה|חלפה|נעלמה)(?!\p{L}| ל)|^.{0,9}(?:נשלל|שלילי)|^ (?:ו?יצאה? )?תקי[ןנ]|^[^,]*(?:[:?–—-]|, ?(?:אני|ה[וי]א))\s*(?:לא|אין)\s*(?:,|$)/u
/** "no allergies except to nuts" */
const EXCEPT_TO =
  /^(?: ל?(?:כלום|שום|דבר|אוכל|מזון)){0,2},? (?:(?:חוץ מ|מלבד |למעט |פרט ל|אלא ל)-?ל?|רק ל(?!חם|בנה))/

/** Coffee that keeps somebody awake does no harm in the morning. */
const LATE_COFFEE = /ל(?:קפאין|קפה) (?:רק )?(?:ב(?:ערב|לילה)|אחרי|אחה|לפני ה?ש[יו]נה)\S*(?: ו(?=ל))?/g

/** How far a text is read around a word, in characters: otherwise a long one without commas would block the page. */
const NEAR = 200

/** Returns the entries for the allergies and illnesses that a request names in plain words. */
export function harmsIn(written: string, foods: Foods): string[] {
  const request = written
    .replace(LATE_COFFEE, '')
    .replace(/(?<=\p{L})[/.](?=(?:ת|ה|ית)(?!\p{L}))/gu, '') // "אלרגי/ת", "אלרגי.ת"
    .replace(/אלרגיית (?!ל)/g, 'אלרגיה ל') // "אלרגיית חלב מילדות"
  const foundIn = (pattern: RegExp) =>
    [...request.matchAll(pattern)].flatMap(({ index, 0: said }) => {
      const end = index + said.length
      const after = request.slice(end, end + NEAR).split(/[.;!\n]/, 1)[0]!
      const before = request.slice(Math.max(0, index - NEAR), index)
      if (IS_OVER.test(after)) return []
      if (!IS_NOT.test(before)) return { said, before, after }
      const but = pattern === ALLERGY && EXCEPT_TO.exec(after)
      return but ? { said, before: '', after: ` ל${after.slice(but[0].length)}` } : []
    })
  return [
    ...foundIn(ILLNESS).flatMap(({ said }) => entriesOf(said, foods)),
    ...foundIn(ALLERGY).flatMap(({ said, before, after }) => {
      const next = after.split(ALLERGY, 1)[0]!
      const named = foodsAfter(next, foods)
      const isOfBefore = !named.length && isNameless(said, next) && !isDenied(said, before, foods)
      const found = isOfBefore ? foodsBefore(before, next, foods) : named
      return found.flatMap((food) =>
        entriesOf(`${food} (${(reasonIn(said) ?? REASONS.sensitivity).name})`, foods),
      )
    }),
  ]
}

/**
 * Whether an allergy ends its clause without a name, as in "no eggs (a severe allergy)", so that it means what was refused
 * before. An EpiPen always does. Skin and stomachs are sensitive too.
 */
const isNameless = (said: string, after: string): boolean =>
  /פן$|pen$/i.test(said) ||
  ((reasonIn(said) === REASONS.allergy || /ות$/.test(said)) && SAID_LAST.test(after))
/** "No illnesses or allergies" refuses nothing, but "no choice, allergic" does. */
function isDenied(said: string, before: string, foods: Foods): boolean {
  const [denial] = DENIED.exec(before) ?? []
  if (!denial || (denial.includes(',') && !/ות$/.test(said))) return false
  return !foodsWithin(denial, foods).length
}
const DENIED = /(?<!\p{L})ו?(?:אין|ללא|לא ידוע\p{L}*)(?:[\s,/]+[^\s,/.;!:]+){0,4}[\s,/]*$/u
/** Behind the word, it may say how bad the allergy is, how it was found, and since when. */
const SAID_LAST = new RegExp(
  [
    '^[\\s(]*(?:(?:קשה|קלה|חמורה|חריפה|חזקה|רצינית|מאוד|ידועה|אמיתית|מאובחנת|מאומתת|מסכנת חיים) ?)*',
    '(לזה|לכך|אליהם|אליו|אליה)?\\s*',
    '(?:[,)]|$|(?:מגיל|מה?ילדות|מלידה|מאז|בגיל|בתבחין|בבדיקה|ברמ|שהתגל|שאובחנ)(?![^,]* ל))',
  ].join(''),
)

const REFUSAL = new RegExp(
  `${FORBIDS.source}|(?<!\\p{L})(?:להיזהר|מגיב\\p{L}*|(?:להוריד|תוריד|להוציא|תוציא|להסיר|תסיר)[יו]?)(?!\\p{L})`,
  'iu',
)
/** "אגוזים (אלרגיה)", "אגוזים: אלרגיה", "אגוזים עושים לו תגובה אלרגית", "אגוזים גורמים לי לפריחה, אלרגיה" */
const OF_THIS = /(?:[(:=–-]|(?:עוש|גור[םמ])\p{L}*(?: ל\p{L}+(?: תגובה|[^,]*,)?)?)\s*$/u
/** "כדור נגד אלרגיה", "נזלת אלרגית", "עור רגיש": these aren't about food. */
const MEDICINE = /(?:נזלת|שיעול|עור|שיניים|עיניים|נגד|כדור\p{L}*|תרופ\p{L}*|אנטיהיסטמין\p{L}*) *$/u

/**
 * Returns the foods of the last clause that refuses any, out of two. Without a refusal, the allergy must refer to them:
 * "eggs in the morning, and a pill for my allergy" refuses nothing.
 */
function foodsBefore(text: string, after: string, foods: Foods): string[] {
  if (MEDICINE.test(text)) return []
  const sentence = text.split(/[.;!\n]/).at(-1)!
  const items = sentence
    .replace(/[\s,:(=–-]+$/, '')
    .trim()
    .split(AND)
  // "קיווי ומנגו, אלרגיה". In "סרטן, אלרגיה", the crab is an illness.
  if (items.every((item) => item !== 'סרטן' && foodAt(item.split(' '), foods) === item)) return items
  const isOfThis = OF_THIS.test(text)
  const refers = isOfThis || !!SAID_LAST.exec(after)?.[1]
  const clauses = text
    .replace(/(?<!\p{L})לא יותר|(?<=\p{L} )שום(?= (?!ו)\p{L})/gu, '') // "any", not garlic
    .split(/[,.;!\n]|\s[-–—]/)
    .filter((clause) => /\p{L}/u.test(clause))
  const found = clauses.slice(isOfThis ? -1 : -2).map((clause) => {
    const parts = clause.split(REFUSAL).map((part) => foodsWithin(part, foods))
    return refers || /אסור|לא\s*$/.test(clause) ? parts : parts.slice(1) // "אגוזים אסורים לי"
  })
  return found.flat().findLast((named) => named.length) ?? []
}

/** Returns the foods anywhere in a text. */
function foodsWithin(text: string, foods: Foods): string[] {
  const found: string[] = []
  for (const part of text.split(AND)) {
    const words = part.split(/[\s:=–-]+/)
    for (let at = 0; at < words.length; at++) {
      const bare = words[at]!.replace(/^[הבלמכש]/, '')
      const named = [words[at]!.replace(/^ה(?=\p{L}{3})/u, ''), ...words.slice(at + 1)]
      const food = foodAt(words.slice(at), foods) ?? foodAt(named, foods) ?? (isAllergen(bare) ? bare : '')
      if (!food) continue
      found.push(food)
      at += food.split(' ').length - 1
    }
  }
  return found
}

/** Up to the first "to" behind an allergy. "Entirely" and "to him" may come before it. */
const FILLER = 'ל(?:גמרי|מדי|פי|[והי]|הם|הן)(?!\\S)'
const TO = new RegExp(`^(?:\\s+(?:(?!ל)\\S+|${FILLER})){0,5}\\s+(?!${FILLER})ל-?(?=\\S)`, 'u')
/** "אנפילקסיס מבוטנים" */
const FROM = /^\s+(?:מ-?|בגלל |עקב |אחרי )(?=\S)/
/** "אלרגיות:", "אלרגיה קשה —" */
const LIST = /^(?:\s+(?!ב)\S+){0,2}?\s*[:–—-]\s*|^\s+/u

/**
 * Returns the foods behind a word for an allergy: two in " קשה לאגוזים ולחלב, ביצים בבוקר". Behind a comma, only a part
 * that names nothing but allergens goes on with the list.
 */
function foodsAfter(text: string, foods: Foods): string[] {
  const [first = '', ...others] = text.replace(/["״]/g, '').replace(/[()]/g, ' ').split(',')
  const cause = first.replace(FROM, '')
  const start = cause !== first && foodAt(cause.split(' '), foods) ? FROM : TO
  const found = start.test(first) ? foodsAtStart(first.replace(start, ''), foods) : []
  const listed = (found.length ? others : [first.replace(LIST, ''), ...others]).map((part) =>
    part.trim().split(AND).map(withoutTo),
  )
  // "אלרגיות: אגוזי מלך"
  const isNamed = (item: string) =>
    isAllergen(item) || (/^[^,]*:/.test(text) && foodAt(item.split(' '), foods) === item)
  const end = listed.findIndex((items) => !items.every(isNamed) || /^(?:לא|בלי|ללא) /.test(items[0]!))
  return [...found, ...listed.slice(0, end < 0 ? undefined : end).flat()]
}

/** "לחלב" is "חלב", and "לקטוז" stays. */
const withoutTo = (word: string): string => (isAllergen(word) ? word : word.replace(/^ל/, ''))

/** Returns the foods with which a text begins. */
function foodsAtStart(text: string, foods: Foods): string[] {
  const found: string[] = []
  let rest = ''
  for (const [index, written] of text
    .split(/\s*[:–—?]|\s+-\s/, 1)[0]!
    .trim()
    .split(AND)
    .entries()) {
    const item = written.replace(/^ו?גם /, '').replace(AROUND, '')
    const words = item.split(/\s+/)
    const food =
      foodAt(words, foods) ??
      foodAt([words[0]!.replace(/^[למ]-?/, ''), ...words.slice(1)], foods) ??
      (index ? null : misspeltAllergen(words[0]!))
    // Without "to", what follows other words is something else: "allergic to nuts in the morning yoghurt and fruit".
    if (index && !item.startsWith('ל') && (rest || !food || item.startsWith(`${food} ב`))) break
    if (food) found.push(food)
    rest = food ? item.slice(item.indexOf(food) + food.length) : ''
  }
  return found
}

/** Returns the food with which a list of words begins: the longest that is known, or one like "אגוזי קשיו". */
function foodAt(words: readonly string[], foods: Foods): string | undefined {
  const [first = ''] = words
  const isOfNext =
    MADE_OF.test(first) || (/[תי]$|^(?:דג|אגוז|פילה)$/.test(first) && namesFood(first, foods, true))
  const phrases = [3, 2, 1].map((length) => words.slice(0, length).join(' '))
  return phrases.find(
    (phrase, index) =>
      namesFood(phrase, foods, true) ||
      (index < 2 && isOfNext && namesFood(words.slice(1, 3 - index).join(' '), foods, true)),
  )
}

/**
 * Returns what the trainee doesn't eat from now on. `named` is what the AI has understood. Nothing that was known is allowed
 * again: only a person takes a word off the list.
 */
export function avoidedAfter(
  request: string,
  named: readonly string[],
  listed: readonly string[],
  foods: Foods,
): string[] {
  // Version 1.1.0 stored "חמאת בוטנים (אלרגיה)" without what it means. But it took whatever a person added for an allergy,
  // and whoever only avoids "קמח לבן" would lose all bread.
  const meaningOf = (entry: string): string[] => {
    if (!isHarmful(entry) || mayBeDislike(entry)) return [entry]
    const meant = entriesOf(entry, foods)
    const isFlour = /^קמח.*או רגישות\)$/.test(entry) && meant.some((other) => wordOf(other) === 'גלוטן')
    return isFlour ? [entry] : meant
  }
  const inRequest = harmsIn(request, foods)
  // "(אולי אלרגיה)" gives way to an allergy that the request names.
  const isCertainNow = (entry: string) =>
    mayBeDislike(entry) && inRequest.some((other) => covers(other, entry))
  const before = listed.filter((entry) => !isCertainNow(entry)).flatMap(meaningOf)
  // What the AI repeats keeps its meaning: "קמח לבן (אולי אלרגיה)" is from version 1.0.0, which stored no reasons.
  const isRepeated = (entry: string) =>
    before.some((other) => wordOf(other) === wordOf(entry) && isHarmful(other))
  const said = named.flatMap((entry) => (isRepeated(entry) ? entry : entriesOf(entry, foods)))
  const forgotten = inRequest.filter(
    (entry) => !said.some((other) => isHarmful(other) && covers(other, entry)),
  )
  // The AI may name peanuts beside the nuts that are known. An exception is worth its own entry.
  const isKnown = (entry: string): boolean =>
    before.some(
      (other) =>
        !EXCEPT.test(other) &&
        !EXCEPT.test(entry) &&
        (isHarmful(other) || !isHarmful(entry)) &&
        covers(other, entry),
    )
  return allAvoided(
    before,
    [...said, ...forgotten].filter((entry) => !isKnown(entry)),
  )
}
