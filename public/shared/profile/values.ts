/** Converts between a trainee's row and the values of the profile form, and validates changes. */
import type { Tables } from '../../../backend/client/client.ts'
import { isAddress, storedAddress } from '../../../domain/address.ts'
import { newPeriodEnd } from '../../../domain/coaching-period.ts'
import { withoutDirectionMarks } from '../../../domain/direction-marks.ts'
import { type Draft, follow } from '../../../domain/draft.ts'
import { isPhone } from '../../../domain/phone.ts'

/** The form's values are the trainee's row. No page shows all of them. */
export type Profile = Tables['clients']['row']

/** Returns the form's values for a stored row. An empty client type is the one for a period of coaching. */
export const profileOf = (row: Profile): Profile => ({ ...row, client_type: row.client_type || 'coaching' })

/**
 * Converts the form's values for storage. A price of 0 means free coaching; a target or weight of 0 means none. The periods with
 * another coach are counted by the database.
 */
export const asStored = (typed: Profile, { email, coach_email, periods }: Profile): Profile => ({
  ...typed,
  periods: typed.coach_email === coach_email ? typed.periods : periods,
  name: typed.name?.trim() || null,
  phone: withoutDirectionMarks(typed.phone ?? '') || null,
  email: storedAddress(typed.email.trim() || email),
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

/** Whether the typed end of the period is the one computed from its start and plan. */
const endsByPlan = (typed: Profile, stored: Profile): boolean =>
  typed.coaching_end === newPeriodEnd(stored, typed)

/** Computes the end of the period from its start and plan. It stays if the plan is manual or there is no start. */
export const withPlannedEnd = (stored: Profile, typed: Profile): Profile => ({
  ...typed,
  coaching_end: newPeriodEnd(stored, typed) ?? typed.coaching_end,
})

/**
 * Updates the form after the trainee's row has changed: unsaved input stays, the rest follows the row. An unsaved end
 * that was computed is computed again, because the start may have moved.
 */
export function followRow(draft: Draft<Profile>, row: Profile): void {
  const { opened, typed } = draft
  const isComputed = typed.coaching_end !== opened.coaching_end && endsByPlan(typed, opened)
  follow(draft, row)
  // After a renewal, what a typed start means is open again.
  if (row.periods !== opened.periods) draft.typed.periods = row.periods
  if (isComputed) draft.typed.coaching_end = newPeriodEnd(row, draft.typed) ?? draft.typed.coaching_end
}

/** Validates a change. Returns error messages by field. */
export function mistakes(change: Partial<Profile>): Partial<Record<keyof Profile, string>> {
  const { phone, email, coaching_start, coaching_end, subscription_price, sessions_remaining } = change
  const { target_water, current_weight } = change
  const found: Partial<Record<keyof Profile, string>> = {}
  // The phone field is also used to type a new password, which must never be stored in a readable column.
  if (phone && !isPhone(phone)) found.phone = 'מספר הטלפון לא תקין. לסיסמה חופשית לחץ על 🔑'
  if (email !== undefined && !isAddress(email)) found.email = 'מייל לא תקין'
  if (coaching_start === '') found.coaching_start = 'בחר תאריך'
  if (coaching_end === '') found.coaching_end = 'בחר תאריך'
  if (subscription_price && subscription_price < 0) found.subscription_price = 'המחיר לא יכול להיות שלילי'
  if (sessions_remaining && sessions_remaining < 0) found.sessions_remaining = 'לפחות 0'
  if (target_water && !(target_water >= 0.5 && target_water <= 6)) found.target_water = 'בין 0.5 ל-6 ליטר'
  if (current_weight && !(current_weight >= 20 && current_weight <= 400))
    found.current_weight = 'בין 20 ל-400 ק"ג'
  return found
}
