/** What the profile form shows of a trainee, and which columns a save writes. */
import type { Tables } from '../../../backend/client/client.ts'
import { isAddress, storedAddress } from '../../../domain/address.ts'
import { withoutMarks } from '../../../domain/pasted.ts'
import { isPhone } from '../../../domain/phone.ts'
import { PLAN_MONTHS } from '../../../domain/prices.ts'
import { changedFields } from './changed-fields.ts'

/** The fields, named like the columns that they show. No page shows all of them. */
const FIELDS = [
  'name',
  'phone',
  'email',
  'coach_email',
  'coaching_start',
  'plan_type',
  'coaching_end',
  'subscription_price',
  'auto_renew',
  'client_type',
  'sessions_remaining',
  'gender',
  'goal',
  'peak_week_start',
  'stage_date',
  'target_calories',
  'target_protein',
  'target_carbs',
  'target_fat',
  'target_water',
  'current_weight',
] as const

export type Profile = Pick<Tables['clients']['row'], (typeof FIELDS)[number]>

/** As the form shows a stored row: what it has no choice for appears as its first one. */
export const profileOf = (row: Profile): Profile => ({
  ...(Object.fromEntries(FIELDS.map((field) => [field, row[field]])) as Profile),
  plan_type: row.plan_type && Object.hasOwn(PLAN_MONTHS, row.plan_type) ? row.plan_type : null,
  client_type: row.client_type || 'coaching',
  sessions_remaining: row.sessions_remaining ?? 0,
  gender: row.gender === 'female' ? 'female' : 'male',
})

/** As it is stored. In a price 0 is a value, free coaching; in targets and weights it means that there is none. */
const stored = (typed: Profile): Profile => ({
  ...typed,
  name: typed.name?.trim() || null,
  phone: withoutMarks(typed.phone ?? '') || null,
  email: storedAddress(typed.email),
  peak_week_start: typed.peak_week_start || null,
  stage_date: typed.stage_date || null,
  sessions_remaining: Math.trunc(typed.sessions_remaining ?? 0),
  target_calories: Math.trunc(typed.target_calories ?? 0) || null,
  target_protein: Math.trunc(typed.target_protein ?? 0) || null,
  target_carbs: Math.trunc(typed.target_carbs ?? 0) || null,
  target_fat: Math.trunc(typed.target_fat ?? 0) || null,
  target_water: typed.target_water || null,
  current_weight: typed.current_weight || null,
})

/** The columns to write; empty when there is nothing to save. */
export function changes(painted: Profile, typed: Profile): Partial<Profile> {
  const before = stored(painted)
  const after = stored({ ...typed, email: typed.email.trim() || painted.email })
  return changedFields(FIELDS, before, after)
}

/** The form after its trainee's row changed: what was typed stays, everything else shows the row. */
export function repainted(painted: Profile, typed: Profile, row: Profile): Profile {
  const kept = Object.keys(changes(painted, typed)) as (keyof Profile)[]
  return { ...profileOf(row), ...Object.fromEntries(kept.map((field) => [field, typed[field]])) }
}

/** What is wrong with a change, by field. */
export function mistakes(change: Partial<Profile>): Partial<Record<keyof Profile, string>> {
  const { phone, email, coaching_start, coaching_end, subscription_price, sessions_remaining } = change
  const found: Partial<Record<keyof Profile, string>> = {}
  // This field also takes a new password, which must never be stored where everybody can read it.
  if (phone && !isPhone(phone)) found.phone = 'מספר הטלפון לא תקין. לסיסמה חופשית לחץ על 🔑'
  if (email !== undefined && !isAddress(email)) found.email = 'מייל לא תקין'
  if (coaching_start === '') found.coaching_start = 'בחר תאריך'
  if (coaching_end === '') found.coaching_end = 'בחר תאריך'
  if (subscription_price && subscription_price < 0) found.subscription_price = 'המחיר לא יכול להיות שלילי'
  if (sessions_remaining && sessions_remaining < 0) found.sessions_remaining = 'לפחות 0'
  return found
}
