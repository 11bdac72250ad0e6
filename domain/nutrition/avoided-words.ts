/**
 * Decides what a trainee doesn't eat after a request for a menu. The AI says it, and understands more than the patterns
 * here. They are for answers in which it names nothing, because a forgotten allergy is dangerous.
 */

import { isRefusal } from '../request-clauses.ts'
import {
  covers,
  heldIn,
  isAllergen,
  isDiet,
  namesFood,
  namesGroup,
  speaksOf,
  usualWords,
} from './avoided-foods.ts'
import type { Foods } from './foods.ts'

/** An allergy, with the food after it: "אלרגיה קשה לאגוזים", "רגישות: חלב". */
const ALLERGY =
  /(?<!\p{L})[והשמל]?(?:אלרגי\p{L}*(?:\/\p{L}+)?|אלרגן|אלרגנים|אנפילק\p{L}*|אפיפן|מגיב\p{L}* (?:רע|קשה|לא טוב)|רגיש\p{L}*|אי[- ]סבילות)/gu

/** Words for a whole diet, or an illness that needs one. */
const DIET =
  /(?<!\p{L})(?:[והשכ]|(?<=(?:הפ\p{L}+|עבר\p{L}*|נהי\p{L}+) )ל)?(טבעוני\p{L}*|טבעונות|צמחוני\p{L}*|צמחונות|צליאק\p{L}*|gluten[- ]free|g6pd)(?!\p{L})/giu

/** What people say before a food that isn't eaten. */
const FORBIDS = [
  'בלי|ללא|נטול\\p{L}*',
  'לא (?:אוכל|שות|אוהב|נוגע|תהי|יהי|סובל|רוצ)\\p{L}*',
  'לא יכול\\p{L}*(?: לאכול| לסבול)?',
  'לא מוכנ?ן?\\p{L}* (?:לגעת|לאכול)',
  'לא מסתדר\\p{L}* עם|לא מעכל\\p{L}*(?: טוב)?',
  '(?:שונא|מתעב)\\p{L}*',
  '(?:נ|להי|הי|תי)מנע\\p{L}*',
  'הכו?ל (?:חוץ|מלבד|למעט)',
  'אסור\\p{L}*(?: ל(?:ו|ה|הם|הן|אישה|מתאמ\\p{L}*))?(?: לאכול| לתת| שיהי\\p{L}*)?',
  '(?:(?:לא|אין) (?:לתת|לשים|להכניס)|אל ת(?:שי|כני|וסי|ית|ת)\\p{L}*)(?: ל[והי])?',
  // "Take out" alone may mean less of it.
  '(?:תוריד|להוריד|תוציא|להוציא|תסיר|להסיר|תעיף)\\p{L}*(?= .{0,100}(?:מהתפריט|לגמרי|בכלל|כל ה))',
]
const FORBIDDEN = new RegExp(`(?<!\\p{L})[ושכ]{0,2}(?:${FORBIDS.join('|')})(?!\\p{L})`, 'gu')

/** "No fish", and "fish: no" at the end of a clause. */
const NO = /(?<!\p{L})ו?(?:לא|אין)(?!\p{L})/gu
/** "He isn't fat", "it's not a salad", "why are there no eggs?", "if there are no eggs" */
const IS_NOT = /(?<!\p{L})(?:ה[וי]א|הם|הן|אני|זה|זו|זאת|כבר|היה|היי?תה|למה|מדוע|אם)\s*$/u
/** "Not white bread, but whole", "no eggs in the menu", "no allergies". */
const IS_OTHER =
  /(?<!\p{L})(?:אלא|בתפריט|בבית|במקרר)(?!\p{L})|^\s*(?:תפריט|תזונ|דיאט|אלרג|רגיש|אי[- ]סביל|טבעונ|צמחונ|צליאק|gluten|g6pd)/iu
/** "There are no vegetables, add some" */
const ADD_THEM =
  /(?<!\p{L})(?:תוסי|הוסי|להוסי|תכני|להכני|תשי)\p{L}*(?: (?:אות[םן]|אות[והּ]|בבקשה|גם|קצת|כמה))*\s*(?:[.,;!?\n]|$)/u

/** "no fish" */
const ENDS_FORBIDDEN = new RegExp(`${FORBIDDEN.source}\\s+\\S+\\s*$`, 'u')

/** "no longer allergic", "the allergy has passed". Other words in between belong to something else. */
const NOT_SO =
  /(?<!\p{L})[וש]?(?:אין|לא|בלי|ללא|אינ\p{L}{1,2})(?: (?:כבר|יותר|עוד|ל[והי]|להם|להן|באמת|ממש|שום|כל|ידוע\p{L}*|ה[וי]א))* *$/u
const HAS_PASSED =
  /(?:אלרגי|רגיש|סבילות|טבעונו|צמחונו)\p{L}*(?: \S+){0,3} (?:עברה|עבר|חלפה|חלף|נעלמה|נעלם|הסתיימה|נשללה)(?!\p{L})/u
/** "Was a vegetarian" */
const WAS = /(?<!\p{L})(?:היה|היי?תה|הפסיק\p{L}* להיות) *$/u

/** What concerns one meal, some days or an amount says nothing about the others. */
const SOMETIMES =
  /(?<!\p{L})(?:[בלמ]?(?:ה?ארוחת|ה?ארוחה|בוקר|צהריים|ערב|לילה|שישי|שבת)|לפני (?:ה?שינה|ה?אימון)|אחרי ה?אימון|ב(?:יום|ימי) \S+|היום|מחר|השבוע|ב?יחד|בחלב|עם חלב|עם בשר|תוספת|כל יום|יותר|הרבה|מדי)(?!\p{L})/u
const OF_A_MEAL = /(?:בוקר|צהריים|ערב|לילה|ביניים|ארוחה)[:\s]*$/u

/** "a vegan yoghurt" is a food, and "a vegan dinner" a meal. Neither makes anybody vegan. */
const IS_DISH =
  /(?:^|\s)[הובל]?(?:\S*חלבון|אבקה|אבקת|ארוח[הת]|ארוחות|בוקר|צהריים|ערב|מנה|מנות|מתכון|מתכונים|תחליף|תחליפים|מוצר|מוצרים|חטיף|קינוח|יום|אופציי?ה|חלופ\p{L}+|בורגר|סושי|מעדן|רוטב|שייק|סלט|ממרח|מרק|כריך)\s*$/u

/** "She can't live without cheese" */
const NEEDS =
  /(?<!\p{L})(?:לא (?:יכול|מסוגל|חי|מסתדר|מוותר)\p{L}*|אי[- ]אפשר(?: ל[והי])?|קשה ל[והי])(?: (?:לחיות|להסתדר|להתחיל|יום|בוקר|את היום))* *$/u

/** How far a text is read around a word, in characters: otherwise a long one without commas would block the page. */
const NEAR = 200

/** Finds a pattern, with the text before and after it. */
const foundIn = (text: string, pattern: RegExp) =>
  [...text.matchAll(pattern)].map(({ index, 0: said, 1: word = said }) => {
    const end = index + said.length
    return {
      said,
      word,
      before: text.slice(Math.max(0, index - NEAR), index),
      after: text.slice(end, end + NEAR),
    }
  })

const wordsOf = (text: string): string[] => text.split(/[\s:()"–—]+/).filter((word) => /\p{L}/u.test(word))

const NEGATION = /^ו?(?:בלי|ללא|לא|אין)$/

/** The letters that Hebrew puts in front of a food. */
const PREFIX = /^[להבמ](?=\S{2})/
/** An object has only "ה". In "לא רוצה לעלות" and "בלי משמרים", the first letter belongs to another word. */
const PREFIX_OF_OBJECT = /^ה(?=\S{2})/
const TAKES_PREFIX = /מנע|נוגע|לגעת|חוץ|מלבד|למעט/

/** Returns the foods with which a text begins: "לאגוזים ולחלב" are two. */
function foodsAtStart(text: string, foods: Foods, prefix = PREFIX): string[] {
  const words = wordsOf(text.replace(/(?<=\p{L}{3})\/(?=\p{L}{3})/gu, ' ו')) // "nuts/peanuts" are two
  const found: string[] = []
  for (let at = 0; at < words.length; ) {
    const isLinked = /^(?:ו.|או$|גם$)/u.test(words[at]!)
    if (found.length && !isLinked) break
    if (/^(?:או|ו?גם|את|שום|כל|סוגי|של)$/u.test(words[at]!)) at++
    const named = foodAt(words, at, foods, prefix)
    if (!named || (found.length && NEGATION.test(words[at + named.length] ?? ''))) break
    found.push(named.food)
    at += named.length
  }
  return found
}

/** Returns the longest food that begins at a word, without its prefix. */
function foodAt(
  words: readonly string[],
  at: number,
  foods: Foods,
  prefix: RegExp,
): { food: string; length: number } | null {
  if (!words[at] || NEGATION.test(words[at])) return null
  for (const length of [3, 2, 1]) {
    if (at + length > words.length) continue
    const phrase = words.slice(at, at + length).join(' ')
    const forms = [phrase, phrase.replace(/^ו(?=\S{2})/, '')].flatMap((form) => [
      form,
      form.replace(prefix, ''),
    ])
    const food = forms.find(namesGroup) ?? forms.find((form) => namesFood(form, foods))
    if (food) return { food, length }
  }
  return null
}

interface Forbidden {
  /** From allergies and diets. */
  strictly: string[]
  others: string[]
  /** Of single foods: "bread without gluten". */
  ofFoods: string[]
}

/** Reads what a request forbids. */
export function forbiddenIn(request: string, foods: Foods): Forbidden {
  const strictly: string[] = []
  const others: string[] = []
  const ofFoods: string[] = []
  const isComplaint = ADD_THEM.test(request)
  // "Fish? No."
  const answered = request.replace(/\?\s+(?=לא\s*(?:[.,;!?\n]|$))/g, ' — ')
  for (const sentence of answered.split(/[.;!?\n]/)) {
    /** The list to which the next part between commas may belong: "אלרגי לאגוזים, חלב וביצים". */
    let list: string[] | null = null
    const isListed = IS_LISTED.test(sentence)
    const known = strictly.length
    for (const part of sentence.split(',')) {
      const continued: string[] = list ? onlyAllergens(part, foods, isListed) : []
      const allergies = allergiesIn(part, foods)
      const limits = [...limitsIn(part, foods, ofFoods), ...refusedIn(part, foods, isComplaint)]
      list?.push(...continued)
      strictly.push(...allergies, ...dietsIn(part))
      others.push(...limits)
      if (!continued.length) list = allergies.length ? strictly : limits.length ? others : null
    }
    // "Replace the nuts, he's allergic"
    if (strictly.length === known && isAllergic(sentence))
      strictly.push(...foundIn(sentence, REMOVE).flatMap(({ after }) => foodsAtStart(after, foods)))
  }
  const usual = (words: readonly string[]) => [...new Set([...new Set(words)].flatMap(usualWords))]
  return { strictly: usual(strictly), others: usual(others), ofFoods: usual(ofFoods) }
}

/** "Allergies: nuts, kiwi" */
const IS_LISTED = /(?:אלרגי|רגישו)\p{L}*\s*:/u

/** Returns the foods of a part that names nothing else. Only in a list of allergies may they be any foods. */
function onlyAllergens(part: string, foods: Foods, isListed: boolean): string[] {
  const found = foodsAtStart(part, foods)
  return (isListed || found.every(isAllergen)) && wordsOf(part).length === wordsOf(found.join(' ')).length
    ? found
    : []
}

/** What is between the allergy and its food: "to", "from", or up to three other words, or a colon. */
const TO = /^(?:[^:]*:|(?: \S+){0,3}? (?=ל\S)| בגלל| (?=מ\S))/u

const REMOVE = /(?<!\p{L})(?:ת|ל?ה)(?:וריד|וציא|סיר|חליף|עיף)\p{L}*(?: ל[והי])?/gu

const isAllergic = (sentence: string): boolean =>
  !HAS_PASSED.test(sentence) &&
  foundIn(sentence, ALLERGY).some(({ said, before }) => said.includes('אלרגי') && !NOT_SO.test(before))

const allergiesIn = (part: string, foods: Foods): string[] =>
  HAS_PASSED.test(part)
    ? []
    : foundIn(part, ALLERGY).flatMap(({ before, after }) =>
        NOT_SO.test(before)
          ? []
          : after
              .split(ALLERGY, 1)[0]! // the next one has its own foods
              .replace(TO, '')
              .split(/ (?=ול\S)/) // "allergic to mercury and to fish": the first may be unknown
              .flatMap((to) => foodsAtStart(to, foods)),
      )

const dietsIn = (part: string): string[] =>
  foundIn(part, DIET).flatMap(({ before, word: diet }) => {
    const [last = ''] = /\S+\s*$/.exec(before) ?? []
    const isDish = IS_DISH.test(before) || heldIn(last, ['טבעוני']) !== null
    return isDish || NOT_SO.test(before) || WAS.test(before) || HAS_PASSED.test(part) ? [] : diet
  })

const limitsIn = (part: string, foods: Foods, ofFoods: string[]): string[] =>
  foundIn(part, FORBIDDEN).flatMap(({ said, before, after: rest }) => {
    // "Eats no meat and no fish"
    const after = rest.replace(/ ולא (?=\S)/g, ' ו')
    if (SOMETIMES.test(after) || OF_A_MEAL.test(before) || (/בלי|ללא/.test(said) && NEEDS.test(before)))
      return []
    const [last = ''] = /\S+$/.exec(before.replace(/ ה[וי]א? *$/, '').trim()) ?? []
    const prefix = TAKES_PREFIX.test(said) ? PREFIX : PREFIX_OF_OBJECT
    const found = foodsAtStart(after.replace(/^ (?:לאכול|לא|כלום|שום דבר)(?= )/, ''), foods, prefix)
    // "Nuts are forbidden", "Fish he doesn't eat"
    if (!found.length && /אסור|לא (?:אוכל|אוהב|נוגע|סובל|שות)|שונא|מתעב/.test(said))
      return foodsAtStart(last, foods)
    // In "no fish and no eggs", the fish isn't what comes without eggs.
    if (!namesFood(last, foods) || ENDS_FORBIDDEN.test(before)) return found
    ofFoods.push(...found.filter(isAllergen))
    return []
  })

/** "Fish: no problem", "milk: not allergic", "eggs: no more than two", "vegetables: not enough" */
const IS_FINE =
  /^\s*(?:בעי|הגבל|מוגבל|מגבל|אלרג|רגיש|חוב[הת]|חייב|הכרח|יותר מ|פחות מ|מעט|מספיק|הרבה|תמיד|כל |רק |מפריע|אכפת|נורא)/u
/** "Bread: not white", "milk: not 3%", "he isn't fat" */
const IS_KIND =
  /^\s*(?:\d+%|(?:לב[ןנ]|צהוב|אדו[םמ]|שחור|מלא|שמ[ןנ]|מתוק(?!ים)|ממותק|מטוג[ןנ]|מבושל|מעובד|מעוש[ןנ]|חרי[ףפ]|קש)(?:ה|ים|ות)?(?!\p{L}))/u

/** Reads what is refused without a verb: "לא דגים", "אין דגים", "דגים — לא". */
const refusedIn = (part: string, foods: Foods, isComplaint: boolean): string[] =>
  foundIn(part, NO).flatMap(({ said, before, after }) => {
    if (IS_KIND.test(after) || (isComplaint && said.endsWith('אין'))) return []
    const next = foodsAtStart(after.replace(/ ולא (?=\S)/g, ' ו'), foods, PREFIX_OF_OBJECT)
    const isAnswer = /[-–—:]\s*$/.test(before) || !after.trim()
    // "Allergic to fish: no" refuses nothing.
    const answered = isAnswer && before.search(ALLERGY) < 0 ? foodAtEnd(before, foods) : []
    if (answered.length) {
      if (IS_FINE.test(after)) return []
      // "Fish: no tuna", but not "fish: no, eggs: yes" without the comma
      return next.length && !/^\s*ו|[-–—:]/.test(after) ? next : answered
    }
    return [IS_NOT, OF_A_MEAL].some((is) => is.test(before)) || IS_OTHER.test(after) || SOMETIMES.test(after)
      ? []
      : next
  })

/** Returns the food with which a text ends: "דגים נאים —". */
function foodAtEnd(text: string, foods: Foods): string[] {
  const words = wordsOf(text.replace(/[-–—:\s]+$/, '')).slice(-3)
  for (const [at] of words.entries()) {
    const named = foodAt(words, at, foods, PREFIX_OF_OBJECT)
    if (named && at + named.length === words.length) return [named.food]
  }
  return []
}

/** "may", "eats again", "add" */
const ALLOWS =
  /(?<!\p{L})[וש]?(?:מותר\p{L}*|אפשר|יכול\p{L}*|חזר\p{L}*|חוזר\p{L}*|שוב|בחזרה|אוכל\p{L}*|אוהב\p{L}*|רוצה|מחזיר\p{L}*|(?:ת|ל?ה)(?:וסיף|וסיפי|חזיר|חזירי)|תן|תני|תשים|תשימי)(?!\p{L})/u
const NOT_IT = /(?<!\p{L})ש?(?:אינ\p{L}{1,2}|פחות)(?!\p{L})/u

/** Returns the parts of a request that allow something: "replace the nuts" doesn't allow them. */
const allowancesIn = (request: string): string[] =>
  request
    .split(/[.,;!?\n]/)
    .filter(
      (part) =>
        HAS_PASSED.test(part) ||
        foundIn(part, ALLERGY).some(({ before }) => NOT_SO.test(before)) ||
        (ALLOWS.test(part) && !isRefusal(part) && !NOT_IT.test(part) && part.search(REMOVE) < 0),
    )

interface Avoided {
  avoid: string[]
  /** Words from before that no longer count. */
  lifted: string[]
}

/**
 * Returns what the trainee doesn't eat from now on. `named` is what the AI has understood, and null if it didn't say.
 * Earlier words stay, unless the request itself allows that food again and neither the AI nor the request forbids it.
 * `isWritten`: the request is a menu. "Bread without gluten" is one of its foods then.
 */
export function avoidedAfter(
  request: string,
  named: readonly string[] | null,
  before: readonly string[],
  foods: Foods,
  isWritten = false,
): Avoided {
  const { strictly, others, ofFoods } = forbiddenIn(request, foods)
  const said = (named ?? []).flatMap(usualWords)
  const now = [
    ...said,
    ...strictly,
    ...(said.length || isWritten ? [] : others),
    // "Add bread without gluten" forbids nothing else, unless the AI hasn't told what it understood.
    ...(named || isWritten ? [] : ofFoods),
  ]
  const allowed = allowancesIn(request)
  const isLifted = (word: string): boolean => {
    if (!named || [...now, ...others, ...ofFoods].some((other) => covers(other, word) || other === word))
      return false
    return allowed.some(
      (part) => speaksOf(part, word) || (isDiet(word) && said.length > 0 && heldIn(part, [word]) !== null),
    )
  }
  const lifted = before.filter(isLifted)
  const avoid: string[] = []
  for (const word of [...before.filter((word) => !lifted.includes(word)), ...now])
    if (!avoid.some((other) => covers(other, word))) avoid.push(word)
  return { avoid, lifted }
}
