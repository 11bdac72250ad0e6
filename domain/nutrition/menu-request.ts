/** What a written request for a menu means: a menu to keep as it is, or a wish, with targets and a goal of its own. */
import { energyOf } from './macro-score.ts'
import type { Values } from './menu.ts'

/** Daily targets. A missing value or 0 means no target. */
export type Targets = Partial<Values>

/** Of a range such as "160-180", the upper end counts. */
const NUMBER = String.raw`(?:\d+\s*[–-]\s*)?(\d+(?:,\d{3})?(?:\.\d+)?)(?![\d%])`
const GRAMS = String.raw`\s*(?:גרם|גר['׳]?|ג['׳]?|g)?\s*`
/** Not "30 גרם אבקת חלבון", "200 גרם חלבון ביצה" or "5% שומן": those are foods. */
const VALUE = String.raw`(?<!(?:אבקת|חטיף|מעדן|משקה|שייק|%)\s*)(חלבון(?!\s*(?:ביצ|מי |סויה))|חלבונים|פחמימ\p{L}*|פחמ['׳]|שומן|שומנים|קלוריות|קלוריה|קל['׳]|(?<=\d\s*)קל(?!\p{L})|קק["״]?ל|kcal)`
const ABOUT = String.raw`\s*[:–-]?\s*(?:(?:של|עד|לפחות|מינימום|מקסימום|בערך|סביב|לא (?:יותר|פחות) מ)[\s-]*|[כל]-?)?`
/** "180 גרם חלבון" or "חלבון: 180 גרם". */
const AMOUNT = `(?:${NUMBER}${GRAMS}(?:של\\s+)?${VALUE}|${VALUE}${ABOUT}${NUMBER}(?!\\s*(?:ק[לק]|kcal))(?:${GRAMS}(?!\\p{L}))?)`
const AMOUNTS = new RegExp(AMOUNT, 'giu')

const MEAL = 'ארוח[הת]|בוקר|צהריים|ערב|ביניים'
const AROUND_WORKOUT = String.raw`(?:לפני|אחרי)\s+ה?(?:אימון|שינה)`
/** "אחרי האימון 50 גרם פחמימה", "30 גרם חלבון בכל ארוחה" */
const AFTER_A_MEAL = new RegExp(`(?:${MEAL}|${AROUND_WORKOUT})[\\s:–-]*(?:עם\\s+)?$`)
const BEFORE_A_MEAL = new RegExp(`^\\s*(?:[בל](?:כל\\s+)?(?:${MEAL})|${AROUND_WORKOUT})`)
/** What may stand between amounts in a row. */
const JOINT = /^[\s,+/]*(?:ו-?)?$/
const A_KILO = /^\s*ל(?:כל\s+)?(?:קילו|ק["״]ג)/
/** Changes of the target on the card: "להוסיף 50 גרם פחמימה", "תוריד לו 200 קלוריות". Not "להוריד 1800 קלוריות". */
const MORE = /(?:וסי?[ףפ]י?|תעל[הי]|להעלות|עוד|פלוס)(?:\s+ל\p{L}{1,2})?\s+$/u
const LESS = /(?:ורי?די?|פחית|(?<!ל)פחות|מינוס)(?:\s+ל\p{L}{1,2})?\s+$/u

const VALUE_BY_LETTER: Readonly<Record<string, keyof Values>> = { ח: 'protein', פ: 'carbs', ש: 'fat' }

/** Ignores smaller numbers, such as a deficit of 300 calories. */
const LEAST: Values = { calories: 1000, protein: 50, carbs: 20, fat: 20 }

/** Returns the amounts that the request names, with the text before and after each. */
function amountsIn(request: string) {
  const texts = request.replace(AMOUNTS, '\0').split('\0')
  return [...request.matchAll(AMOUNTS)].map(([amount, first, itsValue, otherValue, second], index) => {
    // Of amounts in a row, all are for the meal that is named before or after them.
    const start = texts.findLastIndex((text, at) => at <= index && (!at || !JOINT.test(text)))
    const end = texts.findIndex((text, at) => at > index && (!texts[at + 1] || !JOINT.test(text)))
    const number = Number((first ?? second)!.replace(',', ''))
    return {
      value: VALUE_BY_LETTER[(itsValue ?? otherValue)![0]!] ?? ('calories' as const),
      number,
      // "להוריד פחמימות ל-150" is no change by 150.
      before: / ל-?\d/.test(amount) ? '' : texts[index]!,
      after: texts[index + 1]!,
      // A thousand calories are for the day.
      isForMeal: number < 1000 && (AFTER_A_MEAL.test(texts[start]!) || BEFORE_A_MEAL.test(texts[end]!)),
    }
  })
}

function valuesAsked(request: string, onCard: Targets, weight: number): Targets {
  const asked: Targets = {}
  for (const { value, number, before, after, isForMeal } of amountsIn(request)) {
    if (isForMeal) continue
    const current = onCard[value] ?? 0
    const sign = MORE.test(before) ? 1 : LESS.test(before) ? -1 : 0
    if (sign && number <= current / 2) {
      asked[value] ??= current + sign * number
      if (value !== 'calories' && onCard.calories)
        asked.calories ??=
          onCard.calories + sign * energyOf({ protein: 0, carbs: 0, fat: 0, [value]: number })
    } else if (!sign || number >= LEAST.calories) {
      const wanted = Math.round(A_KILO.test(after) ? number * weight : number)
      if (wanted >= LEAST[value]) asked[value] ??= wanted
    }
  }
  return asked
}

/** Shares of the energy, such as "40/40/20" or "40% חלבון, 30% פחמימה, 30% שומן". */
const SHARES = /(?<!\d)(\d\d)%?\D{1,12}(\d\d)%?\D{1,12}(\d\d)(?!\d)/g
const LOW_CARB = /קטו|דל\p{L}? פחמימ|low.?carb/iu

/**
 * Replaces the targets on the trainee's card with those that the request names. Of the others, carbohydrates and fat are
 * dropped, because they would no longer add up to the calories.
 */
export function targetsFor(request: string, onCard: Targets, weight?: number | null): Targets {
  const asked = valuesAsked(request, onCard, weight ?? 0)
  const hasShares = [...request.matchAll(SHARES)].some(
    ([, a, b, c]) => Number(a) + Number(b) + Number(c) === 100,
  )
  if (!Object.keys(asked).length && !hasShares && !LOW_CARB.test(request)) return onCard
  const { protein, carbs, fat } = asked
  const calories = protein && carbs && fat ? Math.round(energyOf({ protein, carbs, fat })) : onCard.calories
  return { calories, ...(!hasShares && { protein: onCard.protein }), ...asked }
}

const KILOS = String.raw`[^,.\n]*(?:משקל|קילו|ק["״]ג|שומן)`
const GOALS: [words: RegExp, goal: string][] = [
  [/ריקומפ/, 'recomp'],
  [new RegExp(`חיטוב|לחטב|הרזיה|להרזות|דיאטה|(?:לרדת|ירידה|להוריד|הורדת)${KILOS}`), 'cut'],
  [new RegExp(`מסה|מסת שריר|(?:לעלות|עלייה|העלאת)${KILOS}`), 'mass'],
]

/** Returns the goal that the request names first, a key of `MENU_GOALS`, or an empty text. */
export function goalAsked(request: string): string {
  const named = GOALS.map(([words, goal]) => ({ goal, at: request.search(words) })).filter(
    ({ at }) => at >= 0,
  )
  return named.sort((a, b) => a.at - b.at)[0]?.goal ?? ''
}

const OPTION_WORD = 'אופציה|אופצייה|אפשרות'
const NUMBERED_OPTION = new RegExp(`(?:${OPTION_WORD})\\s*(?:\\d|ראשונה|שנייה|שלישית|רביעית)`)
const FOOD =
  'ביצ|פית|פריכיות|תפוח|בננ|תמר|עוף|הודו|בקר|בשר|סלמון|טונה|אורז|פסטה|בטטה|לחם|שיבולת|קוטג|גבינה|יוגורט|חלב(?!ון)'
const AMOUNT_OF_FOOD = new RegExp(
  String.raw`\d\s*(?:גר|ג['׳]|כפות|כף|כפית|יחידות|יח|פרוסות|פרוסה|כוסות|כוס|מ["״]ל|גביע|קופס|סקופ|${FOOD})`,
  'g',
)
/** "עוף 150, אורז 200" */
const FOOD_WITH_GRAMS = new RegExp(String.raw`(?:${FOOD})\p{L}*\s+\d{2,3}(?!\d)`, 'gu')
const AS_WRITTEN = /(?:כמו|כפי|מה) ש(?:כתבתי|רשמתי|כתוב|רשום|שלחתי)/

/** Tells a written menu from a wish for one: it says so, or has two options, a numbered option, or two amounts of food. */
export function looksLikeMenu(request: string): boolean {
  const foods = request.replace(AMOUNTS, ' ')
  const hasTwo = (text: string, what: RegExp) => [...text.matchAll(what)].length >= 2
  return (
    AS_WRITTEN.test(request) ||
    NUMBERED_OPTION.test(request) ||
    hasTwo(request, new RegExp(OPTION_WORD, 'g')) ||
    hasTwo(foods, AMOUNT_OF_FOOD) ||
    hasTwo(foods, FOOD_WITH_GRAMS)
  )
}
