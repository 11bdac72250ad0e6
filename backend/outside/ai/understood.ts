/** Stands in for the AI that understands a request for a menu: what kind it is, and which targets it names. */
import { energyOf } from '../../../domain/nutrition/macro-score.ts'
import type { Targets } from './foods.ts'

export interface Understood {
  understood: 'menu' | 'change' | 'wish'
  targets: Record<'calories' | 'protein' | 'carbs' | 'fat', number>
  days?: { training: number; rest: number }
}

export const requestIn = (prompt: string): string => /## בקשה:\n"(.*?)"\n\n/s.exec(prompt)?.[1] ?? ''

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

const MACROS = [
  ['protein', 'חלבון'],
  ['carbs', 'פחמימ'],
  ['fat', 'שומן'],
] as const

const number = (digits = '') => Number(digits.replace(',', ''))

export function understand(prompt: string, onCard: Targets): Understood {
  const request = requestIn(prompt)
  const understood = kindOf(request, prompt.includes('## התפריט הנוכחי:'))
  const [calories, protein, carbs, fat] = onCard
  const targets = { calories, protein, carbs, fat }
  for (const [macro, word] of MACROS) {
    const grams = number(new RegExp(`(\\d+) (?:גרם|ג׳) ${word}\\S*(?: ביום|[,.]|$)`).exec(request)?.[1])
    if (grams > 50) targets[macro] = grams
    else if (new RegExp(`פחות ${word}`).test(request)) targets[macro] = Math.round(targets[macro] * 0.85)
    else if (new RegExp(`יותר ${word}`).test(request)) targets[macro] = Math.round(targets[macro] * 1.15)
  }
  if (targets.protein && targets.carbs && targets.fat) targets.calories = Math.round(energyOf(targets))
  const written = number(/(\d,?\d{3}) ?(?:קל|קק)/.exec(request)?.[1])
  const ofDay = (day: string) => number(new RegExp(`(\\d,?\\d{3})\\D{0,12}יום ${day}`).exec(request)?.[1])
  const [training, rest] = [ofDay('אימון'), ofDay('מנוחה')]
  const day = training && rest ? training : written
  if (day) Object.assign(targets, scaled(targets, day))
  return { understood, targets, ...(training && rest && { days: { training, rest } }) }
}

/** Changes the calories and keeps the protein. Carbohydrates and fat share the rest as before. */
function scaled({ protein, carbs, fat }: Understood['targets'], calories: number) {
  const others = energyOf({ protein: 0, carbs, fat })
  const by = others ? Math.max(0, calories - 4 * protein) / others : 0
  return { calories, carbs: Math.round(carbs * by), fat: Math.round(fat * by) }
}
