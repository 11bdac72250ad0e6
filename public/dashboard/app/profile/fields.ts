/** What the trainee tells of himself: the columns of his row, and the choices that they have. */
import { changedFields } from '../../../shared/profile/changed-fields.ts'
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

/** As it is stored: texts without outer blanks, and nothing for what was emptied. */
const stored = (profile: Profile): Profile =>
  Object.fromEntries(
    Object.entries(profile).map(([field, value]) => [
      field,
      typeof value === 'string' ? value.trim() || null : (value ?? null),
    ]),
  ) as Profile

/** Only what he changed. His coach may have set new targets since the app opened. */
export const changes = (painted: Profile, typed: Profile): Partial<Profile> =>
  changedFields(FIELDS, stored(painted), stored(typed))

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

/** A goal that only his coach can set stays a choice for whom he has set it. */
export const goalsFor = (goal: string | null): Choices =>
  goal === 'peak_week' ? [...GOALS, ['peak_week', 'פייק וויק']] : GOALS
