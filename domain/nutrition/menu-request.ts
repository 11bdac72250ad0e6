/** What a written request for a menu means. The AI says it at the beginning of its answer. */
import { goalAsked, goalsRefused, goalWord } from '../goal.ts'
import { numbersIn, recordIn, textOf } from '../json.ts'
import { number } from '../numbers.ts'
import { clausesIn } from '../request-clauses.ts'
import { DAY_KINDS, onDay } from './menu.ts'
import { menuGoalOf } from './menu-goal.ts'
import { isEdible, type Targets } from './targets.ts'

export interface Understood {
  /** `menu`: a written menu, to be kept as it is. `change`: a change to the present menu. `wish`: for a new menu. */
  kind: 'menu' | 'change' | 'wish'
  targets: Targets
  /** The goal that the request names, a key of `MENU_GOALS`. Empty if it names none. */
  goal: string
  /** What the request says against a goal, in its own words: "אסור לה לרדת במשקל". */
  refused: string[]
  /** What the trainee doesn't eat in any meal, in one word each: "אגוזים", "טבעוני", "קוטג'". */
  avoid: string[]
}

/**
 * Reads the first record of the AI's answer. What it says counts. For what it leaves out, the request's own words do, or
 * else the card's targets.
 */
export function understoodIn(record: unknown, request: string, onCard: Targets): Understood {
  const { understood, targets, days, avoid: named, goal: wanted } = recordIn(record)
  const kind = understood === 'menu' || understood === 'change' ? understood : 'wish'
  const avoid = Array.isArray(named) ? named.map(textOf).filter((word) => word.trim()) : []
  const goal = typeof wanted === 'string' ? menuGoalOf(wanted) : goalAsked(request)
  const refused = goalsRefused(request)
  const said: Targets = numbersIn(targets)
  const ofDays = Object.entries(numbersIn(days)).filter(
    ([day, kcal]) => Object.hasOwn(DAY_KINDS, day) && isEdible(kcal),
  )
  const isSaid = Object.values(said).some(Boolean) && (!said.calories || isEdible(said.calories))
  const meant = isSaid ? said : onCard
  if (ofDays.length)
    return { kind, goal, refused, avoid, targets: { ...meant, days: Object.fromEntries(ofDays) } }
  const calories = isSaid && said.calories ? 0 : caloriesWritten(request)
  // Carbohydrates and fat would no longer add up to the calories.
  const isOther = calories && calories !== meant.calories
  return { kind, goal, refused, avoid, targets: isOther ? { calories, protein: meant.protein } : meant }
}

const NUMBER = String.raw`-?(\d{1,2},?\d{3})`
const UNIT = String.raw` ?(?:קל|קק|kcal)\S*`
const A_DAY = '(?: ליום| ביום)?(?: ל(?:מסה|חיטוב|ריקומפ\\S*|הרזיה))?$'
/** A clause that says nothing but the day's calories: "1,500 קלוריות ליום". */
const CALORIES = new RegExp(
  `^(?:(?:תפריט|חיטוב|מסה|ריקומפ|יעד|של|על|עד|לא יותר|לא פחות|מקסימום|לפחות):? )*[לבכמ]?${NUMBER}${UNIT}${A_DAY}`,
  'i',
)
/** The end of a clause that changes them: "תעלה ל-1,900". The calories may be named only before it. */
const CHANGED = new RegExp(
  `(?:(?<!\\p{L})(?:(?:ת|נ|ל|לה)?(?:על[הי]|עלות|רד|רדת|וריד|פחית|גדיל|חזור|גיע)י?|חוזר(?:ת|ים)?|מ${NUMBER}(?:${UNIT})?)(?: אות[הו])? ל ?|(?<!\\p{L})(?:תן|תני|אלא)(?: ל[והי])? )${NUMBER}(?:${UNIT})?${A_DAY}`,
  'iu',
)
/** "1,400 קלוריות, זה מעט מדי" */
const IS_REJECTED = /(?<!\p{L})ו?(?:זה|היה) .*(?:מעט|מדי|מספיק|נמוך|גבוה)/u

/** Returns the day's calories if the request names them beyond doubt, or else 0: the AI understands the rest. */
export function caloriesWritten(request: string): number {
  const clauses = clausesIn(request)
  const numbersBy = (pattern: RegExp) =>
    new Set(clauses.flatMap((clause) => Number(pattern.exec(clause)?.at(-1)?.replace(',', '')) || []))
  const changed = numbersBy(CHANGED)
  const named = changed.size || IS_REJECTED.test(request) ? changed : numbersBy(CALORIES)
  const [calories = 0] = named
  return named.size === 1 && isEdible(calories) ? calories : 0
}

const WORDS = {
  menu: 'זוהה תפריט בבקשה — נשמר כלשונו',
  change: 'זוהתה בקשה לשנות את התפריט',
  wish: 'זוהתה בקשה לתפריט חדש',
}

/** "זוהתה בקשה לתפריט חדש — חיטוב, 2,230 קל׳, חלבון 160, פחמימה 240, שומן 70" */
export function understoodWords({ kind, targets, goal, refused }: Understood): string {
  const { calories, protein, carbs, fat, days } = targets
  const ofDays = Object.entries(days ?? {}).map(([day, kcal]) => `${onDay(day)}: ${number(kcal)} קל׳`)
  const named = [
    goal && goalWord(goal),
    ...refused,
    ...(ofDays.length ? ofDays : [calories && `${number(calories)} קל׳`]),
    protein && `חלבון ${protein}`,
    carbs && `פחמימה ${carbs}`,
    fat && `שומן ${fat}`,
  ].filter(Boolean)
  return kind === 'menu' || !named.length ? WORDS[kind] : `${WORDS[kind]} — ${named.join(', ')}`
}
