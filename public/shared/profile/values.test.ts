/*
 * Tests how the form for a trainee's row turns typed input into the columns to save, above all
 * whether a new start date corrects the period, renews it or takes the last renewal back. A test
 * opens a form on a row, drives it through `form.type` or the functions of `period.ts`, and reads
 * `form.typed` for the values shown or `form.changes()` for the difference from the row. Replacing
 * `card.row` in between plays a save, the night's renewal or another device. Drawing is mocked:
 * callbacks gather in `drawn`, and a test runs them when the user is to have seen the page.
 */
import { expect, test, vi } from 'vitest'
import { addDays, addMonths, currentDay } from '../../../domain/calendar.ts'
import { type ProfileForm, profileForms } from './form.ts'
import {
  changeEnd,
  changePeriod,
  changeRenewal,
  chooseMeaning,
  meaningIn,
  renewFromToday,
  unseenMeaning,
  valuesAs,
} from './period.ts'
import { mistakes, type Profile } from './values.ts'

/** What the next rendering of the page calls. */
const drawn = vi.hoisted(() => new Set<() => void>())
// Vitest moves this mock above the imports, so its factory can use `drawn` only because that is
// hoisted too.
vi.mock('../../ui/draw.ts', () => ({
  changed() {},
  redraw() {},
  // Keeps the callback instead of running it, so that a test can look at the form before and after
  // the page is drawn. As in a real subscription, the result takes the callback out again.
  drawnWithPage(draw: () => void) {
    drawn.add(draw)
    return () => drawn.delete(draw)
  },
}))
vi.mock('../../ui/toast.ts', () => ({ toast() {} }))
// An empty client is enough, as the tests only compute values. A call on it would throw.
vi.mock('../../backend.ts', () => ({ sb: {} }))

/**
 * A first period with an end of its own and no automatic renewal. Protein and weight are filled so
 * that clearing them counts as a change, and the gender is null so that choosing one does. Later
 * tests spread this row and override what they need.
 */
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
  was_over: false,
  created_at: '2026-01-01T08:00:00Z',
  earlier_period: null,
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
  // The form gets a function that reads `row` from this holder, not the row itself. A test must
  // therefore assign `card.row`; changing the object it passed in would not play a new row from
  // the server.
  const card = { row: stored }
  return { card, form: profileForms((of: typeof card) => of.row)(card) }
}

// Each case has what is typed and the exact changes expected, so a column that is written
// needlessly fails too. Zero depends on the column: a price keeps it, a target or weight becomes
// null. Calories are cut, not rounded: 1850.7 gives 1850. The cleared `stage_date` is missing from
// the changes because the row already has null there.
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
  // The new row differs in a column the user typed and in one left alone: the typed name wins, and
  // the end follows the row.
  card.row = { ...row, coaching_end: '2026-07-14', name: 'דנה ל.' }
  expect(form.typed).toMatchObject({ name: 'דנה כהן', coaching_end: '2026-07-14' })
})

test('an end computed from the start follows a renewal, and one typed by hand stays', () => {
  const monthly = { ...row, plan_type: 'ליווי חודשי', coaching_end: '2026-02-01' }
  const renewed = { ...monthly, coaching_start: '2026-02-01', coaching_end: '2026-03-01' }
  const { card, form } = formFor(monthly)
  // `changePeriod` computes the end from the start, so the end moves when the renewal moves the
  // start: three months from 1 February give 1 May. `form.type` below sets the end itself, and 9
  // April stays.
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
  // Two days after the stored start is a correction: the end moves along to 3 February, and the
  // count that the renewal had raised leaves the changes.
  changePeriod(form, { coaching_start: '2026-01-03' })
  expect(form.changes()).toEqual({ coaching_start: '2026-01-03', coaching_end: '2026-02-03' })
  renewFromToday(form)
  // The row now holds just what the form would have saved, including the count of 2. No changes
  // may remain, or the same renewal would be counted twice.
  card.row = { ...monthly, coaching_start: currentDay(), coaching_end: form.typed.coaching_end, periods: 2 }
  expect(form.changes()).toEqual({})
})

/**
 * The fixtures are offsets from the present day, because the rules under test compare dates with
 * it.
 */
const today = currentDay()
/** A renewal of ten days ago has replaced a month at another price. */
const renewed = {
  ...row,
  plan_type: 'ליווי 3 חודשים',
  coaching_start: addDays(today, -10),
  coaching_end: addMonths(addDays(today, -10), 3),
  periods: 2,
  subscription_price: 400,
  earlier_period: {
    coaching_start: addDays(today, -42),
    coaching_end: addDays(today, -8),
    plan_type: 'ליווי חודשי',
    subscription_price: 500,
    period_months: 1,
    entered: null,
  },
}
/**
 * Leaves in `earlier` the four columns that are written back to the row when a renewal is taken
 * back.
 */
const { entered, period_months, ...earlier } = renewed.earlier_period

test('taking a renewal back restores the earlier period, and another answer what the user had typed', () => {
  const { form } = formFor(renewed)
  const typed = addDays(today, -3)
  changePeriod(form, { coaching_start: typed })
  form.type({ name: 'דנה כהן' })
  const corrected = { name: 'דנה כהן', coaching_start: typed, coaching_end: addMonths(typed, 3) }
  expect(form.changes()).toEqual(corrected)
  // The number is the count of periods after saving. The row has 2, so 1 takes the renewal back, 2
  // corrects the present period and 3 renews once more.
  chooseMeaning(form, 1)
  expect(form.changes()).toEqual({ name: 'דנה כהן', periods: 1, ...earlier })
  // Typed while the earlier period is chosen, to show that an answer swaps the period's columns
  // and leaves other input alone.
  form.type({ name: 'דנה' })
  chooseMeaning(form, 2)
  expect(form.changes()).toEqual({ ...corrected, name: 'דנה' })
  chooseMeaning(form, 3)
  expect(form.changes()).toEqual({ ...corrected, name: 'דנה', periods: 3 })
})

test.each([
  ['ended yesterday: the next night would renew it', -1, false],
  ['ends today', 0, true],
])('the automatic renewal after a renewal is taken back, if the earlier period %s', (_, ends, isOn) => {
  // With an end of yesterday the renewal must go off, while an end of today still counts as
  // running. Going back to 2 restores it, so switching it off belonged to the answer and not to
  // the user's input.
  const earlier_period = { ...renewed.earlier_period, coaching_end: addDays(today, ends) }
  const { form } = formFor({ ...renewed, auto_renew: true, earlier_period })
  changePeriod(form, { coaching_start: addDays(today, -3) })
  chooseMeaning(form, 1)
  expect([form.typed.coaching_end, form.typed.auto_renew]).toEqual([addDays(today, ends), isOn])
  chooseMeaning(form, 2)
  expect(form.typed).toMatchObject({ auto_renew: true })
})

test('a typed start near that of the earlier period takes the renewal back, and keeps what else was typed', () => {
  const { form } = formFor(renewed)
  form.type({ subscription_price: 550 })
  // Two days after the earlier start and 30 before the present one, so the count falls to 1
  // without a question. The plan comes from the earlier period, but the typed price of 550 beats
  // its 500.
  const coaching_start = addDays(today, -40)
  changePeriod(form, { coaching_start })
  expect(form.changes()).toMatchObject({
    periods: 1,
    coaching_start,
    plan_type: 'ליווי חודשי',
    subscription_price: 550,
  })
  changePeriod(form, { plan_type: 'ליווי 4 חודשים' })
  expect(form.changes()).toMatchObject({ periods: 1, coaching_start, plan_type: 'ליווי 4 חודשים' })
  // With the stored start typed again, the count is no change any more, yet the plan and price
  // typed meanwhile stay.
  changePeriod(form, { coaching_start: renewed.coaching_start })
  expect(form.changes()).toMatchObject({ plan_type: 'ליווי 4 חודשים', subscription_price: 550 })
  expect(form.changes()).not.toHaveProperty('periods')
})

// The numbers are days from today; the earlier period began at -42. A start of -50 is near enough
// to replace that, whereas -72 and -27 only take the renewal back and leave -42. After a renewal
// by the night, -27 is accepted as the earlier start.
test.each([
  ['two months too early', -72, undefined, -42],
  ['near the earlier one', -50, undefined, -50],
  ['weeks after the earlier one', -27, undefined, -42],
  ['the same, after a renewal by the night: the earlier start was too early', -27, today, -27],
])(
  'a typed start %s takes the renewal back, and the earlier period begins on the right day',
  (_, typed, last_auto_renew_at, begins) => {
    const { form } = formFor({ ...renewed, last_auto_renew_at: last_auto_renew_at ?? null })
    changePeriod(form, { coaching_start: addDays(today, typed) })
    expect(form.changes()).toMatchObject({ periods: 1, coaching_start: addDays(today, begins) })
    // The typed start isn't lost when -42 was put in its place: the other answer brings it back.
    chooseMeaning(form, 2)
    expect(form.changes()).toMatchObject({ coaching_start: addDays(today, typed) })
  },
)

/**
 * These four make the steps for the table below. `end` and `start` count days from the stored
 * period and not from today, so `end(0)` types the stored end again.
 */
const tick = (isOn: boolean) => (form: ProfileForm) => changeRenewal(form, isOn)
const end = (days: number) => (form: ProfileForm) => changeEnd(form, addDays(renewed.coaching_end, days))
const start = (days: number) => (form: ProfileForm) =>
  changePeriod(form, { coaching_start: addDays(renewed.coaching_start, days) })
const plan = (plan_type: string | null) => (form: ProfileForm) => changePeriod(form, { plan_type })

// The steps run in order on a renewed trainee whose `auto_renew` is the third value. An early end
// switches the renewal off only for as long as it is early, but a tick by the user outranks that:
// after `tick(false)`, the full end doesn't switch it on.
test.each<[string, ((form: ProfileForm) => void)[], boolean, isOn: boolean]>([
  ['an early end turns it off', [end(-20)], true, false],
  ['the former end turns it on again', [end(-20), end(-30), end(0)], true, true],
  ['another start has a whole period again', [end(-20), start(2)], true, true],
  ['another plan, too', [end(-20), plan('ליווי חצי שנה')], true, true],
  ['a manual plan has no end to compare with', [end(-20), plan(null), end(0)], true, false],
  ['the user has turned it off first', [tick(false), end(-20), end(0)], true, false],
  ['the user has turned it off afterwards', [end(-20), tick(true), tick(false), end(0)], true, false],
  ['the user wants it in spite of the early end', [end(-20), tick(true), end(-21)], true, true],
  ['the user has turned it on in the form', [tick(true), end(-20), end(0)], false, true],
  ['it was off', [end(-20), end(0), start(2)], false, false],
])('the automatic renewal while a period is typed: %s', (_, steps, auto_renew, isOn) => {
  const { form } = formFor({ ...renewed, auto_renew })
  for (const step of steps) step(form)
  expect(form.typed.auto_renew).toBe(isOn)
})

test.each([true, false])(
  'after a save, nothing turns the automatic renewal on again (it was: %s)',
  (auto_renew) => {
    const { card, form } = formFor({ ...renewed, auto_renew })
    changeRenewal(form, true)
    end(-20)(form)
    // Plays a save by writing the changes into the row. What the form remembered about the tick
    // must end here, so typing the full end again changes the end alone.
    card.row = { ...card.row, ...form.changes() }
    end(0)(form)
    expect(form.changes()).toEqual({ coaching_end: renewed.coaching_end })
  },
)

// Each start is moved to today with an end a month later; only the count and `by` differ. On day
// 14 `by` is null and the count stays unchanged until the user answers.
test.each([
  ['on day 13, it corrects the period', -13, undefined, 'user'],
  ['on day 14, only the user can tell', -14, undefined, null],
  ['on day 25, it renews', -25, 2, 'user'],
])('"renew from today" in a month: %s', (_, day, periods, by) => {
  const coaching_start = addDays(today, day)
  const plan = { plan_type: 'ליווי חודשי', coaching_end: addMonths(coaching_start, 1), period_months: 1 }
  const { form } = formFor({ ...row, ...plan, coaching_start })
  renewFromToday(form)
  expect(form.changes()).toMatchObject({ coaching_start: today, coaching_end: addMonths(today, 1) })
  expect([form.changes().periods, meaningIn(form).by]).toEqual([periods, by])
})

test('an end that was typed before the user says what the start means stays, and so does the wish to renew', () => {
  const { form } = formFor({ ...renewed, auto_renew: true })
  const start = addDays(today, 8)
  const coaching_end = addDays(today, 20)
  changePeriod(form, { coaching_start: start })
  changeEnd(form, coaching_end)
  // The order matters: ending on 2 leaves the present period chosen, so the changes checked after
  // the loop contain no count.
  for (const periods of [3, 1, 2]) {
    expect(valuesAs(form, 3).coaching_end).toBe(coaching_end) // the answers announce its sum
    chooseMeaning(form, periods)
    expect(form.typed.coaching_end).toBe(periods === 1 ? earlier.coaching_end : coaching_end)
  }
  expect(form.changes()).toEqual({ coaching_start: start, coaching_end, auto_renew: false })
  changeRenewal(form, true)
  chooseMeaning(form, 3)
  expect(form.typed.auto_renew).toBe(true)
  // An end that was typed for the earlier period isn't the other's.
  chooseMeaning(form, 1)
  // This end replaces the one typed before and belongs to the earlier period. Back at 2, neither
  // day 12 nor day 20 is used: the end is computed as three months from the start.
  changeEnd(form, addDays(today, 12))
  chooseMeaning(form, 2)
  expect(form.typed.coaching_end).toBe(addMonths(start, 3))
})

test('a renewal that is taken back because only the user could tell restores the earlier start', () => {
  const { form } = formFor(renewed)
  // The start lies 30 days after the stored one, so no meaning is assumed. Taking the renewal back
  // then ignores both it and the typed plan's dates, and the earlier start returns.
  changePeriod(form, { coaching_start: addDays(today, 20), plan_type: 'ליווי חודשי' })
  expect(meaningIn(form).by).toBeNull()
  chooseMeaning(form, 1)
  expect(form.changes()).toMatchObject({ periods: 1, coaching_start: earlier.coaching_start })
})

test('nothing is saved before the user has seen what a start means, also after another device has renewed the trainee or taken that back', () => {
  const { card, form } = formFor(renewed)
  // Plays a press on the save button: null lets the save go on, and a text tells the user what to
  // look at first.
  const press = () => unseenMeaning(form, meaningIn(form).shownIn)
  const render = () => {
    // Nothing empties `drawn` between tests, so callbacks that earlier forms have left there run
    // as well.
    for (const draw of drawn) draw()
  }
  expect(press()).toBeNull()
  changePeriod(form, { coaching_start: addDays(today, -3) })
  expect(press()).toMatch(/^בדוק/)
  render()
  expect(press()).toBeNull()
  const coaching_start = addDays(today, -1)
  // The page was drawn for a row with 2 periods. Once the count is 3, the same typed start may
  // mean something else, so having seen the old answer no longer suffices.
  card.row = { ...renewed, periods: 3, coaching_start, coaching_end: addMonths(coaching_start, 3) }
  expect(press()).toMatch(/^המנוי התחדש בינתיים/)
  render()
  expect(press()).toBeNull()
  card.row = renewed
  expect(press()).toMatch(/^החידוש בוטל בינתיים/)
})

test.each([
  ['the night renews the trainee', 3, 'ליווי 3 חודשים', /^המנוי התחדש בינתיים. בדוק את תאריך הסיום/],
  ['another device enters a longer plan', 2, 'ליווי חצי שנה', /^בדוק את תאריך הסיום/],
])(
  'if %s after the user has typed an end, the user looks again, and whoever leaves isn’t renewed',
  (_, periods, plan_type, says) => {
    const { card, form } = formFor({ ...renewed, auto_renew: true, coaching_end: addDays(today, -1) })
    const press = () => unseenMeaning(form, meaningIn(form).shownIn)
    // Today is later than the stored end of yesterday, so this is no early end, and the renewal
    // stays on. The new row ends in three months, which makes the same typed day an early one.
    changeEnd(form, today)
    expect([press(), form.typed.auto_renew]).toEqual([null, true])
    const coaching_end = addMonths(today, 3)
    card.row = { ...card.row, periods, plan_type, coaching_end }
    expect(press()).toMatch(says)
    // The second press passes without a drawing in between, so here the warning itself counts as
    // seen. By then the renewal is off, and the save includes that.
    expect([press(), form.changes()]).toEqual([null, { coaching_end: today, auto_renew: false }])
    changeEnd(form, coaching_end)
    expect(form.changes()).toEqual({})
  },
)

test('if the night renews a trainee after another start and an end were typed, the end stays, and nobody is renewed again', () => {
  const { card, form } = formFor({ ...renewed, auto_renew: true })
  const coaching_end = addDays(today, 20)
  changePeriod(form, { coaching_start: addDays(today, -3) })
  changeEnd(form, coaching_end)
  for (const draw of drawn) draw()
  const press = () => unseenMeaning(form, meaningIn(form).shownIn)
  expect(press()).toBeNull()
  const coaching_start = addDays(today, -1)
  // The typed end, 20 days from now, is now far before the row's own. It must survive, with the
  // renewal off.
  card.row = { ...card.row, periods: 3, coaching_start, coaching_end: addMonths(coaching_start, 3) }
  expect(press()).toMatch(/^המנוי התחדש בינתיים/)
  expect(form.typed).toMatchObject({ coaching_end, auto_renew: false })
})

test('a password is refused as a phone number, and a period needs an end date', () => {
  expect(mistakes({ phone: 'gym2024' })).toHaveProperty('phone')
  expect(mistakes({ phone: '+972 (50) 123-4567' })).toEqual({})
  // A null phone is no mistake, while an emptied end is one. The exact comparison proves both.
  expect(mistakes({ phone: null, email: 'a@b', coaching_end: '' })).toEqual({
    email: 'מייל לא תקין',
    coaching_end: 'בחר תאריך',
  })
})
