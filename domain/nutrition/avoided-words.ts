/**
 * Decides what a trainee doesn't eat after a request for a menu. The AI says it, with the reasons. It would be dangerous
 * if it forgot an allergy, so the request's own plain words for allergies and illnesses count too, and no others.
 */
import { AND, covers, EXCEPT, isAllergen, misspeltAllergen, namesFood, usualWords } from './avoided-foods.ts'
import { allAvoided, isHarmful, REASONS, reasonIn, reasonOf, wordOf } from './avoided-list.ts'
import type { Foods } from './foods.ts'

/** Returns the entries for what the AI or a person has written: "חלב וביצים (אלרגיה)" are two. */
function entriesOf(written: string): string[] {
  const entry = written
    .trim()
    .replace(/^(אלרגי\S*|רגיש\S*)\s*:\s*/, '$1 ל')
    .replace(/(?:\s+[-–—]|:)\s+([^():]+)$/, ' ($1)') // "אגוזים - אלרגיה"
  const word = wordOf(entry)
  const reason = reasonOf(entry) || reasonIn(word)?.name
  return usualWords(word).map((usual) => (reason ? `${usual} (${reason})` : usual))
}

/** Returns the entries for words that a person adds to the list. Those for an allergy may be misspelt. */
export const typedEntries = (typed: string, reason: string, foods: Foods): string[] =>
  usualWords(typed)
    .filter(Boolean)
    .flatMap((word) => {
      const meant = reason && !namesFood(word, foods) ? (misspeltAllergen(word) ?? word) : word
      return entriesOf(reason ? `${meant} (${reason})` : meant)
    })

/** Nobody dislikes lactose, so whoever "לא סובל לקטוז" is intolerant. "לא סובל דגים" is only about the taste. */
const ALLERGY = new RegExp(
  `(?<!\\p{L})[והשמלבכ]?(?:${REASONS.allergy.said}|${REASONS.sensitivity.said}|(?:לא|אינ\\p{L}{1,2}) סובל(?=\\p{L}* ל?(?:לקטוז|גלוטן)))\\p{L}*`,
  'giu',
)
/** These imply what isn't eaten. "Pregnant" is also "in week 20 of a pregnancy". */
const ILLNESS = new RegExp(
  `(?<!\\p{L})[והשבלמ]{0,2}(?:(?:${REASONS.celiac.said})\\p{L}*|${REASONS.g6pd.said}|(?<=ב|(?:חודש|שבוע) \\S+ ל)הי?ריון|(?<=(?:אי?שה|היא|אני) )הרה)(?!\\p{L})`,
  'giu',
)

/** "not allergic", "was allergic", "I thought that I was allergic" */
const NOT =
  '(?<!תמיד )(?:היה|היי?תה)(?: ל[יוה])?|חשב\\p{L}* ש(?:אני|ה[וי]א)|[וש]?(?:אין|לא|בלי|ללא|אפס|אינ\\p{L}{1,2}|שללו)(?: (?:כבר|בגלל|יותר|עוד|סובל\\p{L}*|ל[והי]|להם|להן|באמת|ממש|שום|כל|ידוע\\p{L}*|ה[וי]א|היי?תה|היה))*'
/** "his mother". With "my son", a coach may mean the trainee. */
const OTHERS =
  '[ולה]{0,2}(?:(?:אמא|אבא|סבתא|סבא) של\\p{L}+|(?:אח|אחות|בן|בת|בעל|אישה|ילדה?|ילדים|חברה?|שותפה?)(?: זוג)? של(?:ה|ו|הם|הן| ה\\p{L}+)|אשתו|בעלה|אחות[וה]|אחי[וה]|אמ[וה]|בנו|בת[וה])(?: (?:יש|עם|ה[וי]א|חולת?|חולה|סובל\\p{L}*))*'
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
export function harmsIn(request: string, foods: Foods): string[] {
  const sentences = request
    .replace(LATE_COFFEE, '')
    .replace(/אלרגיית (?!ל)/g, 'אלרגיה ל') // "אלרגיית חלב מילדות"
    .split(/[.;!\n]/)
  const foundIn = (pattern: RegExp) =>
    sentences.flatMap((sentence) =>
      [...sentence.matchAll(pattern)].flatMap(({ index, 0: said }) => {
        const end = index + said.length
        const after = sentence.slice(end, end + NEAR)
        const before = sentence.slice(Math.max(0, index - NEAR), index)
        if (IS_OVER.test(after)) return []
        if (!IS_NOT.test(before)) return { said, before, after }
        const but = pattern === ALLERGY && EXCEPT_TO.exec(after)
        return but ? { said, before: '', after: ` ל${after.slice(but[0].length)}` } : []
      }),
    )
  return [
    ...foundIn(ILLNESS).flatMap(({ said }) => {
      const { food, name } = reasonIn(said)!
      return `${food} (${name})`
    }),
    ...foundIn(ALLERGY).flatMap(({ said, before, after }) => {
      const next = after.split(ALLERGY, 1)[0]!
      const found = isSaidLast(said, next) ? allergensBefore(before, next) : foodsAfter(next, foods)
      // Milk protein is in milk without lactose, too.
      const reasonFor = (food: string) =>
        /חלבו(?:ן|ני) ה?חלב|קזאין/.test(food) ? 'אלרגיה' : (reasonIn(said) ?? REASONS.sensitivity).name
      return found.flatMap((food) => entriesOf(`${food} (${reasonFor(food)})`))
    }),
  ]
}

/**
 * Whether an allergy is named after the food: "no eggs (a severe allergy)", "milk gives me a rash, I'm allergic to it". Skin
 * and stomachs are sensitive too.
 */
const isSaidLast = (said: string, after: string): boolean =>
  /אלרגי|רגישות|סבילות/.test(said) && SAID_LAST.test(after)
const SAID_LAST = /^[\s()]*(?:קשה|חמורה|חזקה|מאוד|(לזה|לכך|אליהם|אליו|אליה))?[\s()]*(?:,|$)/

const REFUSAL = /(?<!\p{L})ו?(?:בלי|ללא|לא|אסור)(?!\p{L})/u

/**
 * Returns the allergens of the last clause that refuses any, out of two. Without a refusal, the allergy must refer to them:
 * "eggs in the morning, and a pill for my allergy" refuses nothing.
 */
function allergensBefore(text: string, after: string): string[] {
  const refers = text.endsWith('(') || !!SAID_LAST.exec(after)?.[1]
  const clauses = text.split(/,|\s[-–—]/).filter((clause) => /\p{L}/u.test(clause))
  const found = clauses.slice(-2).map((clause) => {
    const parts = clause.split(REFUSAL)
    const words = parts.length > 1 || refers ? parts.at(-1)!.split(/[\s()]+/) : []
    return words.flatMap((word) => [word, word.replace(/^[והבלמכש]/, '')].find(isAllergen) ?? [])
  })
  return found.findLast((allergens) => allergens.length) ?? []
}

/** Up to the first "to" behind an allergy. "Entirely" and "to him" may come before it. */
const FILLER = 'ל(?:גמרי|מדי|פי|[והי]|הם|הן)(?!\\S)'
const TO = new RegExp(`^(?:\\s+(?:(?!ל)\\S+|${FILLER})){0,5}\\s+(?!${FILLER})ל-?(?=\\S)`, 'u')
/** "אלרגיות:", "אלרגיה קשה —" */
const LIST = /^(?:\s+(?!ב)\S+){0,2}?\s*[:–—-]\s*|^\s+/u

/**
 * Returns the foods behind a word for an allergy: two in " קשה לאגוזים ולחלב, ביצים בבוקר". Behind a comma, only a part
 * that names nothing but allergens goes on with the list.
 */
function foodsAfter(text: string, foods: Foods): string[] {
  const [first = '', ...others] = text.replace(/[()"]/g, ' ').split(',')
  const found = TO.test(first) ? foodsAtStart(first.replace(TO, ''), foods) : []
  const listed = (found.length ? others : [first.replace(LIST, ''), ...others]).map((part) =>
    part.trim().split(AND).map(withoutTo),
  )
  const end = listed.findIndex((items) => !items.every(isAllergen) || /^(?:לא|בלי|ללא) /.test(items[0]!))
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
    const item = written.replace(/^ו?גם /, '')
    const words = item.split(/\s+/)
    const phrases = [3, 2, 1].map((length) => words.slice(0, length).join(' '))
    const named = phrases.flatMap((phrase) => [phrase, phrase.replace(/^ל-?/, '')])
    const food =
      named.find((phrase) => namesFood(phrase, foods, true)) ?? (index ? null : misspeltAllergen(words[0]!))
    // Without "to", what follows other words is something else: "allergic to nuts in the morning yoghurt and fruit".
    if (index && !item.startsWith('ל') && (rest || !food || item.startsWith(`${food} ב`))) break
    if (food) found.push(food)
    rest = food ? item.slice(item.indexOf(food) + food.length) : ''
  }
  return found
}

/**
 * Returns what the trainee doesn't eat from now on. `named` is what the AI has understood. Nothing that was known before
 * is dropped: only a person takes a word off the list.
 */
export function avoidedAfter(
  request: string,
  named: readonly string[],
  before: readonly string[],
  foods: Foods,
): string[] {
  const said = named.flatMap(entriesOf)
  const forgotten = harmsIn(request, foods).filter(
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
