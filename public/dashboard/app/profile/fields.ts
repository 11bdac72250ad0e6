/** The fields of the trainee's own profile: the columns of their row, and the options of each choice. */
import type { Trainee } from '../../state.ts'

type Choices = readonly (readonly [value: string, label: string])[]

const FIELDS = [
  'name',
  'phone',
  'gender',
  'age',
  'height',
  'current_weight',
  'body_fat',
  'goal',
  'activity_level',
  'enhancement_status',
  'target_calories',
  'target_protein',
] as const

export type Profile = Pick<Trainee, (typeof FIELDS)[number]>

export const profileOf = (row: Profile): Profile =>
  Object.fromEntries(FIELDS.map((field) => [field, row[field]])) as Profile

/** Returns the values as they are stored: texts are trimmed, and cleared fields are null. */
export const asStored = (profile: Profile): Profile =>
  Object.fromEntries(
    Object.entries(profile).map(([field, value]) => [
      field,
      typeof value === 'string' ? value.trim() || null : (value ?? null),
    ]),
  ) as Profile

export const GENDERS: Choices = [
  ['male', 'גבר'],
  ['female', 'אישה'],
]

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

/**
 * Returns the goals to choose from. Only a coach can set the goal "peak_week", so it is offered only to trainees who
 * have it.
 */
export const goalsFor = (goal: string | null): Choices =>
  goal === 'peak_week' ? [...GOALS, ['peak_week', 'פייק וויק']] : GOALS
