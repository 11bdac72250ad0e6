/*
 * Checks the add-trainee form without rendering it: normalising what was typed, deriving the
 * period's dates, validating, and wording database errors. The normalising and validation tests
 * start from one valid set of typed values, and the period test changes a single form step by
 * step, so the order of its calls matters.
 */
import { describe, expect, test } from 'vitest'
import { asStored, failureInHebrew, fillIn, mistakeIn, type NewTrainee } from './new-trainee.ts'

const typed = {
  name: ' דנה לוי ',
  email: ' \u202aDana.Levi@Example.com\u202c ',
  start: '2026-12-05',
  end: '2027-01-05',
  plan: 'ליווי חודשי',
  gender: 'female',
  code: ' ur1k7 ',
} as const

test('addresses are stored in lower case, without spaces and invisible direction marks', () => {
  expect(asStored(typed)).toMatchObject({ name: 'דנה לוי', email: 'dana.levi@example.com', code: 'UR1K7' })
})

test('the first day of coaching is kept beside a later period, until another start or plan is chosen', () => {
  const form: NewTrainee = { ...typed, start: '2026-09-14', end: '2026-10-14' }
  // `fillIn` clears `since` whenever a start is given, then copies the changed values, so `since`
  // survives only if it comes in the same call.
  fillIn(form, { start: '2026-12-14', since: '2026-09-14' })
  expect(form).toMatchObject({ start: '2026-12-14', end: '2027-01-14', since: '2026-09-14' })
  fillIn(form, { name: 'דנה' })
  expect(form.since).toBe('2026-09-14')
  // The plan alone brings the start back to `since`, 2026-09-14, and three months from there end
  // on 2026-12-14.
  fillIn(form, { plan: 'ליווי 3 חודשים' })
  expect(form).toMatchObject({ start: '2026-09-14', end: '2026-12-14', since: undefined })
  fillIn(form, { start: '2026-12-14', since: '2026-09-14' })
  fillIn(form, { start: '2026-12-20' })
  expect(form.since).toBeUndefined()
  // Periods that are counted from the 31st can be shorter than the plan is from their own start.
  fillIn(form, { plan: 'ליווי חודשי', start: '2026-12-01', end: '2026-12-31', since: '2026-08-31' })
  expect(form).toMatchObject({ end: '2026-12-31', since: '2026-08-31' })
})

test.each([
  [{}, null],
  [{ end: '2026-12-05' }, null],
  [{ end: '2026-12-04' }, 'תאריך סיום המנוי מוקדם מתאריך ההתחלה'],
  [{ name: '  ' }, 'יש למלא את כל השדות'],
  [{ start: '' }, 'יש למלא את כל השדות'],
  [{ email: 'dana@example' }, 'כתובת המייל אינה תקינה'],
  [{ email: 'dana@example.c' }, 'כתובת המייל אינה תקינה'],
  [{ email: 'dana levi@example.com' }, 'כתובת המייל אינה תקינה'],
  [{ email: 'dana@levi@example.com' }, 'כתובת המייל אינה תקינה'],
])('with %o the form shows: %s', (changed, mistake) => {
  // Validation expects normalised values: the name of two spaces counts as missing only after
  // `asStored` has trimmed it.
  expect(mistakeIn(asStored({ ...typed, ...changed }))).toBe(mistake)
})

describe('a database error becomes a helpful message', () => {
  test.each([
    ['23505', '', 'כבר רשום במערכת'],
    ['', 'Duplicate key value violates …', 'כבר רשום במערכת'],
    ['42501', '', 'אין הרשאה להוסיף מתאמן'],
    ['', 'new row violates row-level security policy', 'אין הרשאה להוסיף מתאמן'],
    ['23514', '', 'אינו נתמך'],
    ['23503', '', 'המאמן המשויך לא נמצא'],
    ['57014', 'canceling statement', 'שגיאה בשמירה: canceling statement'],
  ])('%s %s', (code, message, words) => {
    // A status of 0 would turn the last row's message into the one about a lost connection.
    expect(failureInHebrew({ code, message, status: 400 })).toContain(words)
  })
})
