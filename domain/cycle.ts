/** A trainee's hormone cycle, as coach and trainee see it: status, goal, compounds and current week. */
import { currentDay, daysBetween } from './calendar.ts'
import { lookUp, recordsIn, textOf } from './json.ts'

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

export const statusWord = (status: string): string => lookUp(CYCLE_STATUS, status) ?? status
export const cycleGoalWord = (goal: string): string => lookUp(CYCLE_GOALS, goal) ?? goal

/** A compound as typed. The dose includes its unit; `inj_per_week` should be a number but may be any text. */
export interface Compound {
  /** Unique in the cycle. Stored, so that two devices can change different compounds. */
  id: string
  name: string
  dose: string
  inj_per_week: string
}

export const compoundsOf = (stored: unknown): Compound[] =>
  recordsIn(stored).map(({ id, name, dose, inj_per_week }, index) => ({
    id: textOf(id) || `${index}`, // older compounds have none, and get the same one on every device
    name: textOf(name).trim(),
    dose: textOf(dose).trim(),
    inj_per_week: textOf(inj_per_week).trim(),
  }))

/** Returns the compounds to show the trainee. Leaves out rows without a name. */
export const namedCompounds = (stored: unknown): Compound[] => compoundsOf(stored).filter(({ name }) => name)

/** Adds up the injections in whole numbers: "3.5" counts as 3, other text as 0. */
export const injectionsPerWeek = (compounds: readonly Compound[]): number =>
  compounds.reduce((sum, { inj_per_week }) => sum + (Number.parseInt(inj_per_week, 10) || 0), 0)

/** Returns the current week, counted from 1, or null when the cycle has no valid start or hasn't started. */
export function cycleWeek(start: string | null, today = currentDay()): number | null {
  const days = start ? daysBetween(start, today) : Number.NaN
  return days >= 0 ? Math.floor(days / 7) + 1 : null
}
