/**
 * Decides what a trainee doesn't eat after a request for a menu. The AI says it, and understands more than the patterns
 * here. They are for answers in which it names nothing, because a forgotten allergy is dangerous.
 */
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
const ALLERGY = /(?<!\p{L})[והשמ]?(?:אלרגי\p{L}*|אלרגנים|רגיש\p{L}*|אי[- ]סבילות)/gu

/** Words for a whole diet, or an illness that needs one. */
const DIET = /(?<!\p{L})[והשכ]?(טבעוני\p{L}*|טבעונות|צמחוני\p{L}*|צמחונות|צליאק|g6pd)(?!\p{L})/giu

const FORBIDDEN =
  /(?<!\p{L})[ושכ]{0,2}(?:בלי|ללא|לא אוכל\p{L}*|לא אוהב\p{L}*|לא נוגע\p{L}*|לא סובל\p{L}*|לא רוצ\p{L}*|לא יכול\p{L}* לאכול|שונא\p{L}*|נמנע\p{L}*|להימנע|הכו?ל (?:חוץ|מלבד|למעט)|אסור\p{L}*(?: ל(?:ו|ה|הם|הן|אישה|מתאמ\p{L}*))?(?: לאכול| לתת)?|(?:לא|אין) (?:לתת|לשים|להכניס)(?: ל[והי])?|(?:תוריד|להוריד|תוציא|להוציא|תסיר|להסיר|תעיף)\p{L}*(?= .*(?:מהתפריט|לגמרי|בכלל)))(?!\p{L})/gu

/** "no longer allergic", "the allergy has passed" */
const NOT_SO = /(?<!\p{L})(?:אין|לא|בלי|ללא|אינ\p{L}{1,2})(?: \S+){0,2} *$/u
const HAS_PASSED = /(?<!\p{L})ה?(?:עברה|עבר|חלפה|חלף|נעלמה|נעלם|הסתיימה|נשללה)(?!\p{L})/u

/** What concerns one meal, some days or an amount says nothing about the others. */
const SOMETIMES =
  /(?<!\p{L})(?:[בלמ]?(?:ה?ארוחת|ה?ארוחה|בוקר|צהריים|ערב|לילה|שישי|שבת)|לפני (?:ה?שינה|ה?אימון)|אחרי ה?אימון|ב(?:יום|ימי) \S+|היום|מחר|השבוע|כל יום|יותר|הרבה|מדי)(?!\p{L})/u
const OF_A_MEAL = /(?:בוקר|צהריים|ערב|לילה|ביניים|ארוחה)[:\s]*$/u

/** "a vegan yoghurt" is a food, and "a vegan dinner" a meal. Neither makes anybody vegan. */
const IS_DISH =
  /(?:^|\s)[הובל]?(?:\S*חלבון|אבקה|אבקת|ארוח[הת]|ארוחות|בוקר|צהריים|ערב|מנה|מנות|מתכון|מתכונים|תחליף|תחליפים|מוצר|מוצרים|חטיף|קינוח|יום|אופציי?ה|חלופ\p{L}+|בורגר|סושי|מעדן|רוטב)\s*$/u

const wordsOf = (text: string): string[] => text.split(/[\s:()"–—]+/).filter((word) => /\p{L}/u.test(word))

const NEGATION = /^ו?(?:בלי|ללא|לא|אין)$/

/** Returns the foods with which a text begins: "לאגוזים ולחלב" are two. */
function foodsAtStart(text: string, foods: Foods): string[] {
  const words = wordsOf(text)
  const found: string[] = []
  for (let at = 0; at < words.length; ) {
    const isLinked = /^(?:ו.|או$|גם$)/u.test(words[at]!)
    if (found.length && !isLinked) break
    if (/^(?:או|ו?גם|את|שום|כל|סוגי|של)$/u.test(words[at]!)) at++
    const named = foodAt(words, at, foods)
    if (!named || (found.length && NEGATION.test(words[at + named.length] ?? ''))) break
    found.push(named.food)
    at += named.length
  }
  return found
}

/** Returns the longest food that begins at a word, without the letters that Hebrew puts in front of it. */
function foodAt(words: readonly string[], at: number, foods: Foods): { food: string; length: number } | null {
  if (!words[at] || NEGATION.test(words[at])) return null
  for (const length of [3, 2, 1]) {
    if (at + length > words.length) continue
    const phrase = words.slice(at, at + length).join(' ')
    const forms = [phrase, phrase.replace(/^ו(?=\S{2})/, '')].flatMap((form) => [
      form,
      form.replace(/^[להבמ](?=\S{2})/, ''),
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
}

/** Reads what a request forbids. */
export function forbiddenIn(request: string, foods: Foods): Forbidden {
  const strictly: string[] = []
  const others: string[] = []
  for (const sentence of request.split(/[.;!?\n]/)) {
    /** The list to which the next part between commas may belong: "אלרגי לאגוזים, חלב וביצים". */
    let list: string[] | null = null
    for (const part of sentence.split(',')) {
      const before = strictly.length + others.length
      const continued: string[] = list ? onlyAllergens(part, foods) : []
      list?.push(...continued)
      const now = allergiesIn(part, foods)
      strictly.push(...now, ...dietsIn(part))
      const no = limitsIn(part, foods)
      others.push(...no)
      if (strictly.length + others.length === before) list = null
      else if (!continued.length) list = now.length ? strictly : no.length ? others : null
    }
  }
  return { strictly: strictly.flatMap(usualWords), others: others.flatMap(usualWords) }
}

function onlyAllergens(part: string, foods: Foods): string[] {
  const found = foodsAtStart(part, foods)
  return found.every(isAllergen) && wordsOf(part).length === wordsOf(found.join(' ')).length ? found : []
}

/** What is between the allergy and its food: "to", or up to three other words, or a colon. */
const TO = /^(?:[^:]*:|(?: \S+){0,3}? (?=ל\S))/u

const allergiesIn = (part: string, foods: Foods): string[] =>
  HAS_PASSED.test(part)
    ? []
    : [...part.matchAll(ALLERGY)].flatMap(({ index, 0: said }) =>
        NOT_SO.test(part.slice(0, index))
          ? []
          : foodsAtStart(part.slice(index + said.length).replace(TO, ''), foods),
      )

const dietsIn = (part: string): string[] =>
  [...part.matchAll(DIET)].flatMap(({ index, 1: diet }) => {
    const before = part.slice(0, index)
    const [last = ''] = /\S+\s*$/.exec(before) ?? []
    const isDish = IS_DISH.test(before) || heldIn(last, ['טבעוני']) !== null
    return isDish || NOT_SO.test(before) || HAS_PASSED.test(part) ? [] : diet!
  })

const limitsIn = (part: string, foods: Foods): string[] =>
  [...part.matchAll(FORBIDDEN)].flatMap(({ index, 0: said }) => {
    const before = part.slice(0, index)
    const after = part.slice(index + said.length)
    if (SOMETIMES.test(after) || OF_A_MEAL.test(before)) return []
    const [last = ''] = /\S+$/.exec(before.trim()) ?? []
    const found = foodsAtStart(after, foods)
    // "Nuts are forbidden"
    if (!found.length && /אסור/.test(said)) return foodsAtStart(last, foods)
    // "Tuna without oil" is one food.
    return namesFood(last, foods) ? found.filter(isAllergen) : found
  })

interface Avoided {
  avoid: string[]
  /** Words from before that no longer count. */
  lifted: string[]
}

/**
 * Returns what the trainee doesn't eat from now on. `named` is what the AI has understood, and null if it didn't say.
 * Earlier words stay, unless the request itself speaks of that food again and neither the AI nor the request forbids it.
 * `isWritten`: the request is a menu. "Bread without gluten" is one of its foods then.
 */
export function avoidedAfter(
  request: string,
  named: readonly string[] | null,
  before: readonly string[],
  foods: Foods,
  isWritten = false,
): Avoided {
  const { strictly, others } = forbiddenIn(request, foods)
  const said = (named ?? []).flatMap(usualWords)
  const now = [...said, ...strictly, ...(said.length || isWritten ? [] : others)]
  const isLifted = (word: string): boolean => {
    if (!named || [...now, ...others].some((other) => covers(other, word) || other === word)) return false
    return speaksOf(request, word) || (isDiet(word) && said.length > 0 && heldIn(request, [word]) !== null)
  }
  const lifted = before.filter(isLifted)
  const avoid: string[] = []
  for (const word of [...before.filter((word) => !lifted.includes(word)), ...now])
    if (!avoid.some((other) => covers(other, word))) avoid.push(word)
  return { avoid, lifted }
}
