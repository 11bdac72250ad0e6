/** What a written request for a menu means. The AI says it at the beginning of its answer. */
import { numbersIn, recordIn, textOf } from '../json.ts'
import { number } from '../numbers.ts'
import { DAY_KINDS, onDay } from './menu.ts'
import { isEdible, type Targets } from './targets.ts'

export interface Understood {
  /** `menu`: a written menu, to be kept as it is. `change`: a change to the present menu. `wish`: for a new menu. */
  kind: 'menu' | 'change' | 'wish'
  targets: Targets
  /** What the trainee doesn't eat in any meal, in one word each: "אגוזים", "טבעוני", "קוטג'". */
  avoid: string[]
}

/** Reads the first record of the AI's answer. Without one, the request counts as a wish with the card's targets. */
export function understoodIn(record: unknown, request: string, onCard: Targets): Understood {
  const { understood, targets, days, avoid: named } = recordIn(record)
  const kind = understood === 'menu' || understood === 'change' ? understood : 'wish'
  const avoid = Array.isArray(named) ? named.map(textOf).filter((word) => word.trim()) : []
  const said: Targets = numbersIn(targets)
  const meant = Object.keys(said).length && (!said.calories || isEdible(said.calories)) ? said : onCard
  const ofDays = Object.entries(numbersIn(days)).filter(
    ([day, kcal]) => Object.hasOwn(DAY_KINDS, day) && isEdible(kcal),
  )
  if (ofDays.length) return { kind, avoid, targets: { ...meant, days: Object.fromEntries(ofDays) } }
  const calories = caloriesWritten(request)
  // Carbohydrates and fat would no longer add up to the calories.
  const isOther = calories && calories !== meant.calories
  return { kind, avoid, targets: isOther ? { calories, protein: meant.protein } : meant }
}

/** A part of the request that says nothing but the day's calories: "חיטוב, 1,500 קלוריות ליום". */
const CALORIES =
  /(?<=^|[,.;\n] *)(?:(?:תפריט|חיטוב|מסה|ריקומפ|יעד|לרדת|של|על):? )*(?:[לבכ]-?)?(\d{1,2},?\d{3}) ?(?:קל|קק|kcal)[^\s,.;]*(?: ליום| ביום)? *(?=[,.;\n]|$)/giu

/** Returns the day's calories if the request names them beyond doubt, or else 0: the AI understands the rest. */
export function caloriesWritten(request: string): number {
  const named = new Set([...request.matchAll(CALORIES)].map(([, digits]) => Number(digits!.replace(',', ''))))
  const [calories = 0] = named
  return named.size === 1 && isEdible(calories) ? calories : 0
}

const WORDS = {
  menu: 'זוהה תפריט בבקשה — נשמר כלשונו',
  change: 'זוהתה בקשה לשנות את התפריט',
  wish: 'זוהתה בקשה לתפריט חדש',
}

/** "זוהתה בקשה לתפריט חדש — 2,230 קל׳, חלבון 160, פחמימה 240, שומן 70" */
export function understoodWords({ kind, targets }: Understood): string {
  const { calories, protein, carbs, fat, days } = targets
  const ofDays = Object.entries(days ?? {}).map(([day, kcal]) => `${onDay(day)}: ${number(kcal)} קל׳`)
  const named = [
    ...(ofDays.length ? ofDays : [calories && `${number(calories)} קל׳`]),
    protein && `חלבון ${protein}`,
    carbs && `פחמימה ${carbs}`,
    fat && `שומן ${fat}`,
  ].filter(Boolean)
  return kind === 'menu' || !named.length ? WORDS[kind] : `${WORDS[kind]} — ${named.join(', ')}`
}

const KILOS = String.raw`[^,.\n]*(?:משקל|קילו|ק["״]ג|שומן)`
const GOALS: [words: RegExp, goal: string][] = [
  [/ריקומפ/, 'recomp'],
  [new RegExp(`חיטוב|חטב|הרזיה|רזות|דיאטה(?! [א-ת])|(?:לרדת|ירידה|להוריד|הורדת)${KILOS}`), 'cut'],
  [new RegExp(`מסה|מסת שריר|(?:לעלות|עלייה|העלאת)${KILOS}`), 'mass'],
]

/** Returns the only goal that the request names, a key of `MENU_GOALS`, or else an empty text. */
export function goalAsked(request: string): string {
  const named = GOALS.filter(([words]) => words.test(request))
  return named.length === 1 ? named[0]![1] : ''
}
