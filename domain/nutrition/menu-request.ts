/** What a written request for a menu means: a menu to keep as it is, or a wish, with targets and a goal of its own. */
import { energyOf } from './macro-score.ts'
import { VALUES, type Values } from './menu.ts'

/** Daily targets. A missing value or 0 means no target. */
export type Targets = Partial<Values>

const NUMBER = String.raw`(\d+(?:,\d{3})?(?:\.\d+)?)(?![\d%])`
const GRAMS = String.raw`\s*(?:גרם|גר['׳]?|ג['׳]?|g)?\s*`
/** Not "30 גרם אבקת חלבון", "200 גרם חלבון ביצה" or "5% שומן": those are foods. */
const VALUE = String.raw`(?<!(?:אבקת|חטיף|מעדן|משקה|שייק|%)\s*)(?:(חלבון(?!\s*(?:ביצ|מי |סויה)))|(פחמימ\p{L}*)|(שומן)|(קלוריות|קלוריה|קל['׳]|קק["״]ל|kcal))`
/** "180 גרם חלבון" or "חלבון: 180 גרם", with what follows. */
const ASKED = new RegExp(
  String.raw`${NUMBER}${GRAMS}(?:של\s+)?${VALUE}|${VALUE}\s*[:–-]?\s*(?:של\s+|עד\s+|כ-?)?${NUMBER}(?:${GRAMS}(?![\p{L}]))?`,
  'giu',
)
/** What may follow an amount: it is for a meal, or for each kilogram of body weight. */
const A_MEAL = /^\s*[בל](?:כל\s+)?(?:ארוח|בוקר|צהריים|ערב)/
const A_KILO = /^\s*ל(?:כל\s+)?(?:קילו|ק["״]ג)/

/** Ignores smaller numbers, such as a deficit of 300 calories. */
const LEAST: Values = { calories: 1000, protein: 50, carbs: 20, fat: 20 }

function valuesAsked(request: string, weight: number): Targets {
  const asked: Targets = {}
  for (const match of request.matchAll(ASKED)) {
    const [found, before, ...rest] = match
    const [protein, carbs, fat, calories] = before ? rest.slice(0, 4) : rest.slice(4, 8)
    const value = VALUES.find((name) => ({ protein, carbs, fat, calories })[name])!
    const tail = request.slice(match.index + found.length)
    const number = Number((before ?? rest.at(-1))!.replace(',', '')) * (A_KILO.test(tail) ? weight : 1)
    if (number >= LEAST[value] && !A_MEAL.test(tail)) asked[value] ??= Math.round(number)
  }
  return asked
}

/**
 * Replaces the targets on the trainee's card with those that the request names. Of the others, carbohydrates and fat are
 * dropped, because they would no longer add up to the calories.
 */
export function targetsFor(request: string, onCard: Targets, weight?: number | null): Targets {
  const asked = valuesAsked(request, weight ?? 0)
  if (!Object.keys(asked).length) return onCard
  const { protein, carbs, fat } = asked
  const calories = protein && carbs && fat ? Math.round(energyOf({ protein, carbs, fat })) : onCard.calories
  return { calories, protein: onCard.protein, ...asked }
}

const GOALS: [words: RegExp, goal: string][] = [
  [/ריקומפ/, 'recomp'],
  [/חיטוב|הרזיה|לרדת במשקל|ירידה במשקל|דיאטה/, 'cut'],
  [/מסה|לעלות במשקל|עלייה במשקל/, 'mass'],
]

/** Returns the goal that the request names, a key of `MENU_GOALS`, or an empty text. */
export const goalAsked = (request: string): string => GOALS.find(([words]) => words.test(request))?.[1] ?? ''

const OPTION_WORD = 'אופציה|אופצייה|אפשרות'
const NUMBERED_OPTION = new RegExp(`(?:${OPTION_WORD})\\s*(?:\\d|ראשונה|שנייה|שלישית|רביעית)`)
const AMOUNT =
  /\d\s*(?:גר|ג['׳]|כפות|כף|כפית|יחידות|יח|פרוסות|פרוסה|כוסות|כוס|מ["״]ל|ביצ|פית|פריכיות|גביע|קופס|תפוח|בננ|תמר|סקופ)/g
const AS_WRITTEN = /(?:כמו|כפי|מה) ש(?:כתבתי|רשמתי)/

/** Tells a written menu from a wish for one: it says so, or has two options, a numbered option, or two amounts of food. */
export function looksLikeMenu(request: string): boolean {
  const foods = request.replace(ASKED, ' ')
  return (
    AS_WRITTEN.test(request) ||
    [...request.matchAll(new RegExp(OPTION_WORD, 'g'))].length >= 2 ||
    NUMBERED_OPTION.test(request) ||
    [...foods.matchAll(AMOUNT)].length >= 2
  )
}
