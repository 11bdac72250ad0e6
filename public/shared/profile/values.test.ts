import { expect, test, vi } from 'vitest'
import { currentDay } from '../../../domain/calendar.ts'
import { changePeriod, profileForms, renewFromToday } from './form.ts'
import { mistakes, type Profile } from './values.ts'

vi.mock('../../ui/draw.ts', () => ({ changed() {}, redraw() {} }))
vi.mock('../../ui/toast.ts', () => ({ toast() {} }))

const row = {
  name: 'דנה לוי',
  phone: '050-1234567',
  email: 'dana@example.test',
  coach_email: 'roni@example.test',
  coaching_start: '2026-01-01',
  plan_type: 'ליווי זוגי',
  coaching_end: '2026-06-30',
  periods: 1,
  period_months: null,
  has_own_dates: true,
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
} as Profile

/** Returns the form for a row that may change while the form is open. */
function formFor(stored: Profile) {
  const card = { row: stored }
  return { card, form: profileForms((of: typeof card) => of.row)(card) }
}

test.each<[string, Partial<Profile>, Partial<Profile>]>([
  ['an untouched form saves nothing', {}, {}],
  ['a gender is saved for a trainee without one', { gender: 'male' }, { gender: 'male' }],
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
  const { form } = formFor(row)
  form.type(typed)
  expect(form.changes()).toEqual(written)
})

test('when the trainee’s row changes, the form shows that and keeps unsaved input', () => {
  const { card, form } = formFor(row)
  form.type({ name: 'דנה כהן' })
  card.row = { ...row, coaching_end: '2026-07-14', name: 'דנה ל.' }
  expect(form.typed).toMatchObject({ name: 'דנה כהן', coaching_end: '2026-07-14' })
})

test('an end computed from the start follows a renewal, and one typed by hand stays', () => {
  const monthly = { ...row, plan_type: 'ליווי חודשי', coaching_end: '2026-02-01' }
  const renewed = { ...monthly, coaching_start: '2026-02-01', coaching_end: '2026-03-01' }
  const { card, form } = formFor(monthly)
  changePeriod(form, { plan_type: 'ליווי 3 חודשים' })
  card.row = renewed
  expect(form.typed).toMatchObject({ coaching_start: '2026-02-01', coaching_end: '2026-05-01' })
  expect(form.changes()).toEqual({ plan_type: 'ליווי 3 חודשים', coaching_end: '2026-05-01' })
  const byHand = formFor(monthly)
  byHand.form.type({ coaching_end: '2026-04-09' })
  byHand.card.row = renewed
  expect(byHand.form.changes()).toEqual({ coaching_end: '2026-04-09' })
})

test('a renewal counts one period more, unless the night or another device has renewed meanwhile', () => {
  const monthly = { ...row, plan_type: 'ליווי חודשי', coaching_end: '2026-02-01' }
  const { card, form } = formFor(monthly)
  renewFromToday(form)
  expect(form.changes()).toMatchObject({ coaching_start: currentDay(), periods: 2 })
  changePeriod(form, { coaching_start: '2026-01-03' })
  expect(form.changes()).toEqual({ coaching_start: '2026-01-03', coaching_end: '2026-02-03' })
  renewFromToday(form)
  card.row = { ...monthly, coaching_start: currentDay(), coaching_end: form.typed.coaching_end, periods: 2 }
  expect(form.changes()).toEqual({})
})

test('a password is refused as a phone number, and a period needs an end date', () => {
  expect(mistakes({ phone: 'gym2024' })).toHaveProperty('phone')
  expect(mistakes({ phone: '+972 (50) 123-4567' })).toEqual({})
  expect(mistakes({ phone: null, email: 'a@b', coaching_end: '' })).toEqual({
    email: 'מייל לא תקין',
    coaching_end: 'בחר תאריך',
  })
})
