/** The choices in the trainee's own profile, and how its values are stored. */
import type { Trainee } from '../../state.ts'

type Choices = readonly (readonly [value: string, label: string])[]

/** Returns the values as they are stored: texts are trimmed, and cleared fields are null. */
export const asStored = (typed: Trainee): Trainee =>
  Object.fromEntries(
    Object.entries(typed).map(([field, value]) => [
      field,
      typeof value === 'string' ? value.trim() || null : value,
    ]),
  ) as Trainee

export const ACT_LEVELS: Choices = [
  ['sedentary', 'יושבני — כמעט בלי פעילות'],
  ['light', 'קל — 1-2 אימונים בשבוע'],
  ['moderate', 'בינוני — 3-4 אימונים'],
  ['high', 'גבוה — 5-6 אימונים'],
  ['athlete', 'ספורטאי — פעמיים ביום'],
]

const GOALS: Choices = [
  ['mass', 'מסה'],
  ['cut', 'חיטוב'],
  ['recomp', 'ריקומפוזיציה'],
  ['powerlifting', 'פאוורליפטינג'],
]

export const ENHANCE: Choices = [
  ['natural', 'טבעי'],
  ['enhanced', 'לא טבעי'],
  ['peptides', 'פפטידים'],
]

/** Returns the goals to choose from. Only a coach can set "peak_week", so only those who have it can keep it. */
export const goalsFor = (goal: string | null): Choices =>
  goal === 'peak_week' ? [...GOALS, ['peak_week', 'פייק וויק']] : GOALS
