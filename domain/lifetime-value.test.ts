/*
 * Checks the revenue report and the month count against a clock fixed at 25 December 2026, so the
 * results don't depend on the day of the run. One list of trainees is checked as totals, as
 * monthly groups and as a ranking; the month count is also checked alone, row by row.
 */
import { expect, test } from 'vitest'
import { lifetimeValue, servedMonths } from './lifetime-value.ts'

/**
 * A null `start` leaves `coaching_start` null too, so the joining month falls back to
 * `created_at`.
 */
const trainee = (email: string, start: string | null, end: string | null, sessions = 0) => ({
  email,
  name: null,
  coached_since: start,
  coaching_start: start && '2026-12-01', // renewed since then
  coaching_end: end,
  client_type: 'coaching',
  created_at: '2026-12-02T08:00:00Z',
  sessions_remaining: sessions,
})
const now = new Date('2026-12-25T10:00')

test('the report sums revenue and months, and groups trainees by the month they joined', () => {
  const list = [
    trainee('a', '2026-10-20', '2027-01-20'),
    trainee('b', '2026-10-01', '2026-11-15'),
    trainee('c', '2026-10-01', '2026-11-15', 3), // still active: the coaching has ended, but the punch card has sessions left
    { ...trainee('d', null, '2027-01-20'), client_type: 'studio' }, // only a punch card: the dates mean nothing
  ]
  // The rows of a add up to 1200, and b's 450 makes 1650. The last two belong to nobody in the
  // list and count nowhere.
  const revenues = [
    { client_email: 'a', amount: 600 },
    { client_email: 'a', amount: 600 },
    { client_email: 'b', amount: 450 },
    { client_email: 'manual', amount: 9000 },
    { client_email: 'gone', amount: 70 },
  ]
  const { revenue, months, active, cohorts, top } = lifetimeValue(list, revenues, now)
  expect({ revenue, months, active }).toEqual({ revenue: 1650, months: 3 + 2 + 2 + 1, active: 2 })
  expect(cohorts).toEqual([
    { month: '2026-12', size: 1, active: 0, revenue: 0 },
    { month: '2026-10', size: 3, active: 2, revenue: 1650 },
  ])
  // c and d brought nothing, and keep the list's order because the sort is stable.
  expect(top.map(({ email }) => email)).toEqual(['a', 'b', 'c', 'd'])
})

test('the report is empty without trainees', () =>
  expect(lifetimeValue([], [], now)).toMatchObject({
    revenue: 0,
    months: 0,
    active: 0,
    cohorts: [],
    top: [],
  }))

// By 25 December, someone who began on 26 October has completed one month and begun a second: 2. A
// day earlier gives 3. A future end counts only up to now, and a future start still gives 1.
test.each([
  ['2026-10-26', null, 2],
  ['2026-10-25', null, 3],
  ['2026-12-25', '2027-03-25', 1],
  ['2026-01-15', '2026-03-14', 2],
  ['2026-01-15', '2026-03-15', 3],
  ['2027-02-01', null, 1],
  ['2026-01-15', '2026-03-15', 12, 'studio'], // only a punch card: the end means nothing
])(
  'coaching from %s to %s lasts %i months',
  (coaching_start, coaching_end, months, client_type = 'coaching') => {
    const row = { client_type, coached_since: null, coaching_start, coaching_end, created_at: '' }
    expect(servedMonths(row, now)).toBe(months)
  },
)
