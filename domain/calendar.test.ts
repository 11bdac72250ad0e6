/*
 * Checks calendar arithmetic where it easily goes wrong: at midnight, in short months and across
 * clock changes.
 */
import { expect, test } from 'vitest'
import { addDays, addMonths, currentDay, daysBetween, isFrozen } from './calendar.ts'

// Israel's clocks changed on 27 March and 25 October 2026.

test('today is the local day, even just after midnight', () => {
  expect(currentDay(new Date(2026, 2, 5, 0, 30))).toBe('2026-03-05')
})

// 2028 is a leap year, so 31 February is two days past the 29th: 2 March.
test.each([
  ['2026-01-31', 1, '2026-03-03'],
  ['2028-01-31', 1, '2028-03-02'],
  ['2026-03-15', 12, '2027-03-15'],
])('%s plus %i months is %s', (day, months, result) => {
  expect(addMonths(day, months)).toBe(result)
})

test('days are counted correctly across a daylight-saving change and a new year', () => {
  expect(daysBetween('2026-03-26', '2026-03-28')).toBe(2)
  expect(daysBetween('2026-01-02', '2025-12-31')).toBe(-2)
  // Proves that the clocks do change between these days. In a time zone without the change, the
  // first check would prove little.
  expect(new Date(2026, 2, 28).getTimezoneOffset()).not.toBe(new Date(2026, 2, 26).getTimezoneOffset())
  expect(addDays('2026-10-24', 2)).toBe('2026-10-26')
})

test('a freeze includes its last day', () => {
  expect(['2026-03-04', '2026-03-05', null].map((day) => isFrozen(day, '2026-03-05'))).toEqual([
    false,
    true,
    false,
  ])
})
