/** A trainee's cycle as coach and trainee read it: what it is called, what is taken, and which week it is. */
import { daysBetween, todayStr } from './calendar.ts'
import { recordsIn, textOf } from './json.ts'

export const CYCLE_STATUS = {
  natural: 'טבעי',
  enhanced: 'משופר',
  trt: 'TRT',
  off_cycle: 'אוף סייקל',
  cruise: 'קרוז',
  blast: 'בלאסט',
} as const

export const CYCLE_GOALS = {
  mass: 'עלייה במסה',
  cut: 'חיטוב',
  recomp: 'ריקומפ',
  performance: 'ביצועים',
  competition: 'הכנה לתחרות',
  best_condition: 'בסט קונדישן',
  general: 'כללי',
} as const

/** A code without a word of its own is told as it is stored. */
const wordOf = (words: Readonly<Record<string, string>>, code: string): string =>
  Object.hasOwn(words, code) ? words[code]! : code

export const statusWord = (status: string): string => wordOf(CYCLE_STATUS, status)
export const cycleGoalWord = (goal: string): string => wordOf(CYCLE_GOALS, goal)

/** All as typed: a dose with its unit, injections as a number. */
export interface Compound {
  name: string
  dose: string
  inj_per_week: string
}

export const compoundsOf = (stored: unknown): Compound[] =>
  recordsIn(stored).map(({ name, dose, inj_per_week }) => ({
    name: textOf(name).trim(),
    dose: textOf(dose).trim(),
    inj_per_week: textOf(inj_per_week).trim(),
  }))

/** What the trainee is shown: a row without a name tells him nothing. */
export const namedCompounds = (stored: unknown): Compound[] => compoundsOf(stored).filter(({ name }) => name)

/** In whole numbers: "3.5" counts 3, what is no number nothing. */
export const injectionsPerWeek = (compounds: readonly Compound[]): number =>
  compounds.reduce((sum, { inj_per_week }) => sum + (Number.parseInt(inj_per_week, 10) || 0), 0)

/** Counted from 1. Null: no start, or it is still ahead. */
export function cycleWeek(start: string | null, today = todayStr()): number | null {
  const days = start ? daysBetween(start, today) : Number.NaN
  return days >= 0 ? Math.floor(days / 7) + 1 : null
}
