/** Stands in for the AI that corrects a menu: returns the same foods in amounts that meet the day's targets. */
import { fittedMenu, type Meal, targetsIn } from './menu.ts'
import type { Kind } from './request.ts'

export const correction: Kind = {
  of: 'menu',
  begins: 'התפריט הבא חורג מיעדי המאקרו',
  answer: ({ text }) => fittedMenu(JSON.parse(text.slice(text.indexOf('\n['))) as Meal[], targetsIn(text)),
}
