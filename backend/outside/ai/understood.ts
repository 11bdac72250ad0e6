/**
 * Stands in for the AI that understands a request for a menu: what kind it is, which targets it names, and what the
 * trainee doesn't eat.
 */
import { goalAsked } from '../../../domain/goal.ts'
import { namesFood, usualWords } from '../../../domain/nutrition/avoided-foods.ts'
import { avoidedAfter } from '../../../domain/nutrition/avoided-words.ts'
import { NUTRITION_DB } from '../../../domain/nutrition/common-foods.ts'
import type { Foods } from '../../../domain/nutrition/foods.ts'
import { energyOf } from '../../../domain/nutrition/macro-score.ts'
import { MACROS, type Values } from '../../../domain/nutrition/menu.ts'
import { caloriesWritten } from '../../../domain/nutrition/menu-request.ts'
import { foodsIn } from './foods.ts'

interface Understood {
  understood: 'menu' | 'change' | 'wish'
  targets: Values
  avoid: string[]
  goal: string
  days?: { training: number; rest: number }
}

export const requestIn = (prompt: string): string => /## בקשה:\n"(.*?)"\n\n/s.exec(prompt)?.[1] ?? ''

/** "יעדי מאקרו: 2200 קל׳ | חלבון 160ג׳ | פחמימה —ג׳ | שומן 70ג׳" */
const TARGETS = /יעדי(?:ם| מאקרו): (\S+) קל׳ \| חלבון (\S+)ג׳ \| פחמימה (\S+)ג׳ \| שומן (\S+)ג׳/

export function targetsIn(prompt: string): Values {
  const [, ...said] = TARGETS.exec(prompt) ?? []
  const [calories = 0, protein = 0, carbs = 0, fat = 0] = said.map((target) => Number(target) || 0)
  return { calories, protein, carbs, fat }
}

/** "המתאמן לא אוכל: אגוזים, חלב. זה נשאר ב-avoid" */
const AVOIDED = /המתאמן לא אוכל: (.*?)\. .*\n/

/**
 * Removes what the trainee doesn't eat from the prompt, and the request, which may say it too. Adds the foods that the
 * prompt doesn't list for that reason.
 */
export const withoutLimits = (prompt: string): string =>
  `${prompt.replace(AVOIDED, '').replace(/(## בקשה:\n").*?(?="\n\n)/s, '$1תפריט')}\n${NUTRITION_DB}`

/** Raises the targets by a third, so that the answer misses the real ones. */
export const withOtherTargets = (prompt: string): string =>
  prompt.replace(TARGETS, (line) => line.replace(/\d+/g, (target) => `${Math.round(Number(target) * 1.35)}`))

const COPY = /(?:כמו|כפי|מה) ש(?:כתבתי|רשמתי)|(?:אופצי?יה|אפשרות) \d/
const FOR_NEW = /תבנה|בניית|בנה |תפריט|חיטוב|מסה|ריקומפ|דיאטה|השאר/
const LIMIT =
  /לא יותר|לא פחות|בלי|פחות|יותר|עוד |תוסי|להוסי|תורי|להורי|תעל|תחלי|במקום|מקסימום|לפחות|רוצה|אוהב|עד \d/

function kindOf(request: string, hasMenu: boolean): Understood['understood'] {
  if (COPY.test(request)) return 'menu'
  if (FOR_NEW.test(request)) return 'wish'
  if (LIMIT.test(request)) return hasMenu ? 'change' : 'wish'
  const foods = request.replace(/\d,?\d{3}|\d+ (?:גרם |ג׳ )?(?:חלבון|פחמ|שומן)/g, '')
  return (foods.match(/\d+/g) ?? []).length > 1 ? 'menu' : 'wish'
}

/** What may come before a refusal or a diet. "קפה בלי חלב" refuses nothing. */
const ABOUT = String.raw`^(?:(?:ו?ה[וי]א|תפריט|תזונה|דיאטה|מסה|חיטוב|ריקומפ\S*|אישה|גבר|מתאמנת?) )*`
/** "בלי דגים", "לא אוכלת בשר, רק עוף" */
const REFUSES = new RegExp(
  `${ABOUT}ו?(?:בלי|ללא|שונא\\S*|לא (?:אוכל|אוהב|שות|סובל)\\S*) ([^,]+?)(?:,? (?:רק|חוץ מ|אבל כן) ?([^,]+))?$`,
)
const DIET = new RegExp(`${ABOUT}ל?((?:טבעוני|צמחוני|טבעונו|צמחונו)[תם]?)$`)

/**
 * Returns what a request refuses without a reason. Understands only clauses that say nothing else: "בלי לחם" does, and "בלי
 * לחם אחרי 18:00" doesn't.
 */
const refusedIn = (request: string, foods: Foods): string[] =>
  request
    .split(/[.;\n]|,(?! (?:רק|חוץ|אבל כן) )/)
    .map((clause) => clause.trim())
    .flatMap((clause, index, all) => {
      const [, refused = DIET.exec(clause)?.[1] ?? '', but] = REFUSES.exec(clause) ?? []
      const isAdded = /^תוסי/.test(all[index + 1] ?? '') // "She eats no vegetables, add some"
      const words = isAdded ? [] : usualWords(refused).filter((word) => word && namesFood(word, foods))
      return words.map((word) => (but ? `${word} חוץ מ${but}` : word))
    })

const WORDS = { protein: 'חלבון', carbs: 'פחמימ', fat: 'שומן' }

export function understand(prompt: string): Understood {
  const request = requestIn(prompt)
  const understood = kindOf(request, prompt.includes('## התפריט הנוכחי:'))
  const targets = targetsIn(prompt)
  const numberBy = (pattern: string) => Number(new RegExp(pattern).exec(request)?.[1]?.replace(',', '') ?? 0)
  for (const macro of MACROS) {
    const word = WORDS[macro]
    const grams = numberBy(`(\\d+) (?:גרם|ג׳) ${word}\\S*(?: ביום|[,.]|$)`)
    if (grams > 50) targets[macro] = grams
    else if (request.includes(`פחות ${word}`)) targets[macro] = Math.round(targets[macro] * 0.85)
    else if (request.includes(`יותר ${word}`)) targets[macro] = Math.round(targets[macro] * 1.15)
  }
  if (MACROS.every((macro) => targets[macro])) targets.calories = Math.round(energyOf(targets))
  const [training, rest] = ['אימון', 'מנוחה'].map((day) => numberBy(`(\\d,?\\d{3})\\D{0,12}יום ${day}`))
  const calories = training && rest ? training : caloriesWritten(request)
  if (calories) Object.assign(targets, scaled(targets, calories))
  const before = AVOIDED.exec(prompt)?.[1]?.split(', ') ?? []
  const foods = foodsIn(prompt)
  return {
    understood,
    targets,
    goal: goalAsked(request),
    avoid: avoidedAfter(request, refusedIn(request, foods), before, foods),
    ...(training && rest && { days: { training, rest } }),
  }
}

/** Changes the calories and keeps the protein. Carbohydrates and fat share the rest as before. */
function scaled({ protein, carbs, fat }: Values, calories: number) {
  const others = energyOf({ protein: 0, carbs, fat })
  const by = others ? Math.max(0, calories - 4 * protein) / others : 0
  return { calories, carbs: Math.round(carbs * by), fat: Math.round(fat * by) }
}
