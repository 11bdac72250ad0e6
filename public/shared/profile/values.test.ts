import { expect, test } from 'vitest'
import { changes, changesToSave, mistakes, type Profile, profileOf, withUnsavedInput } from './values.ts'

const row: Profile = {
  name: 'דנה לוי',
  phone: '050-1234567',
  email: 'dana@example.test',
  coach_email: 'roni@example.test',
  coaching_start: '2026-01-01',
  plan_type: 'ליווי זוגי',
  coaching_end: '2026-06-30',
  subscription_price: null,
  auto_renew: false,
  client_type: null,
  sessions_remaining: null,
  gender: null,
  goal: null,
  peak_week_start: null,
  stage_date: null,
  target_calories: null,
  target_protein: 140,
  target_carbs: null,
  target_fat: null,
  target_water: 2.5,
  current_weight: 61.5,
}
const loaded = profileOf(row)

test.each<[string, Partial<Profile>, Partial<Profile>]>([
  ['an untouched form saves nothing, not even the first choice shown for an unknown value', {}, {}],
  ['a price of 0 is saved: it means free coaching', { subscription_price: 0 }, { subscription_price: 0 }],
  [
    'a target or weight of 0 is saved as none',
    { target_protein: 0, current_weight: 0 },
    { target_protein: null, current_weight: null },
  ],
  [
    'macros keep whole numbers, weight its decimals',
    { target_calories: 1850.7, current_weight: 61.2 },
    { target_calories: 1850, current_weight: 61.2 },
  ],
  ['addresses are kept in lower case', { email: ' Dana.L@Example.test ' }, { email: 'dana.l@example.test' }],
  [
    'a copied phone number loses its invisible direction marks',
    { phone: '\u202a+972 50-765-4321\u202c' },
    { phone: '+972 50-765-4321' },
  ],
  ['an emptied address changes nothing', { email: ' ' }, {}],
  ['blanks around a name are no change', { name: ' דנה לוי ' }, {}],
  ['a cleared date is none', { goal: 'peak_week', stage_date: '' }, { goal: 'peak_week' }],
])('%s', (_rule, typed, written) => {
  expect(changes(loaded, { ...loaded, ...typed })).toEqual(written)
})

test('when the trainee’s row changes, the form shows that and keeps unsaved input', () => {
  const typed = { ...loaded, name: 'דנה כהן' }
  const now = withUnsavedInput(loaded, typed, { ...row, coaching_end: '2026-07-14', name: 'דנה ל.' })
  expect(now).toMatchObject({ name: 'דנה כהן', coaching_end: '2026-07-14' })
})

test('an end computed from the start follows a renewal, and is never saved without its start', () => {
  const monthly = profileOf({ ...row, plan_type: 'ליווי חודשי', coaching_end: '2026-02-01' })
  const typed = { ...monthly, plan_type: 'ליווי 3 חודשים', coaching_end: '2026-04-01' }
  const renewed = { ...monthly, coaching_start: '2026-02-01', coaching_end: '2026-03-01' }
  const now = withUnsavedInput(monthly, typed, renewed)
  expect(now).toMatchObject({ coaching_start: '2026-02-01', coaching_end: '2026-05-01' })
  expect(changesToSave(renewed, now)).toEqual({
    plan_type: 'ליווי 3 חודשים',
    coaching_start: '2026-02-01',
    coaching_end: '2026-05-01',
  })
  const byHand = { ...typed, coaching_end: '2026-04-09' }
  expect(withUnsavedInput(monthly, byHand, renewed)).toMatchObject({ coaching_end: '2026-04-09' })
  expect(changesToSave(monthly, byHand)).not.toHaveProperty('coaching_start')
})

test('a password is refused as a phone number, and a period needs an end date', () => {
  expect(mistakes({ phone: 'gym2024' })).toHaveProperty('phone')
  expect(mistakes({ phone: '+972 (50) 123-4567' })).toEqual({})
  expect(mistakes({ phone: null, email: 'a@b', coaching_end: '' })).toEqual({
    email: 'מייל לא תקין',
    coaching_end: 'בחר תאריך',
  })
})
