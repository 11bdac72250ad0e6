/*
 * Checks the formatters and readers of `dates.ts` with tables of inputs and expected results.
 * Tests that depend on the current day or moment pass in a fixed one, so their results don't
 * change with the calendar. Where a limit matters, neighbouring rows stand on both sides of it.
 */
import { expect, test, vi } from 'vitest'
import { ago, clock, dateTime, readDate, readTime, type Yearless } from './dates.ts'

test('a calendar day has the same date in every time zone', async () => {
  const home = process.env.TZ
  try {
    for (const zone of ['Asia/Jerusalem', 'America/Los_Angeles', 'Pacific/Auckland']) {
      // The module is imported anew under each zone, so nothing it set up in the previous zone is
      // reused. Read as midnight UTC, the 5th would be the 4th in Los Angeles.
      process.env.TZ = zone
      vi.resetModules()
      const there = await import('./dates.ts')
      expect([zone, there.date('2026-12-05'), there.dayMonth('2026-12-05')]).toEqual([
        zone,
        '5.12.2026',
        '05.12',
      ])
    }
  } finally {
    process.env.TZ = home
  }
})

test("a moment is shown in the reader's time zone", () => {
  expect(dateTime(new Date(2026, 11, 5, 0, 7))).toBe('05.12.26, 00:07')
})

const minute = 60_000
const hour = 60 * minute
const day = 24 * hour
// Days are full 24 hours, not calendar days: 47 hours round down to 1 day, 48 make 2.
test.each([
  [-5 * minute, 'עכשיו'],
  [minute, 'עכשיו'],
  [2 * minute, 'לפני 2 דק׳'],
  [90 * minute, 'לפני שעה'],
  [25 * hour, 'אתמול'],
  [47 * hour, 'אתמול'],
  [48 * hour, 'לפני 2 ימים'],
  [13 * day, 'לפני 13 ימים'],
  [14 * day, '21.11.2026'],
])('%d ms ago reads %s', (elapsed, text) => {
  const now = new Date(2026, 11, 5, 12).getTime()
  expect(ago(now - elapsed, now)).toBe(text)
})

// Rounding comes before splitting: 3599.6 becomes 3600, so it never reads 59:60.
test.each([
  [0, '0:00'],
  [64, '1:04'],
  [3599.6, '1:00:00'],
  [4000, '1:06:40'],
  [-3, '0:00'],
])('%d seconds stand on the clock as %s', (seconds, text) => {
  expect(clock(seconds)).toBe(text)
})

test.each([
  ['28.12.2026', '2026-12-28'],
  ['1/5/2026', '2026-05-01'],
  ['01052026', '2026-05-01'],
  ['2026-05-01', '2026-05-01'],
  ['\u200f5,12,26 ', '2026-12-05'],
  ['31.2.2026', null],
  ['1.1.0226', null],
  ['5.12.26', '2026-12-05'],
  ['051226', '2026-12-05'],
  ['31.2', null],
  ['12.28.2026', null],
  ['  ', ''],
])('a day typed as "%s" is %s', (typed, day) => {
  expect(readDate(typed, true)).toBe(day)
})

// Today is 2026-12-26. Two months ahead is 2027-02-26, which no longer counts as soon: 25.2 goes
// to 2027, but 26.2 stays in 2026.
test.each<[typed: string, yearless: Yearless, day: string]>([
  ['5.6', 'last', '2026-06-05'],
  ['27.12', 'last', '2025-12-27'],
  ['26.12', 'last', '2026-12-26'],
  ['26.12', 'next', '2026-12-26'],
  ['1.7', 'next', '2027-07-01'],
  ['25.2', 'last unless soon', '2027-02-25'],
  ['26.2', 'last unless soon', '2026-02-26'],
  ['1.9', 'next unless recent', '2027-09-01'],
  ['26.10', 'next unless recent', '2027-10-26'],
  ['27.10', 'next unless recent', '2026-10-27'],
])('"%s" without its year, in a field for the %s one, is %s', (typed, yearless, day) => {
  expect(readDate(typed, true, yearless, '2026-12-26')).toBe(day)
})

test('while the user is still typing the year, no date is read', () => {
  expect(['5.12', '5.12.20', '5.12.2026'].map((typed) => readDate(typed))).toEqual([null, null, '2026-12-05'])
})

test('a time of day is read in all common spellings, and a short one only once it is finished', () => {
  const finished = ['18:30', '8.30', '1830', '830', '18', '18:30:00', '', '24:00', '12:60', 'ערב']
  expect(finished.map((typed) => readTime(typed, true))).toEqual([
    ...['18:30', '08:30', '18:30', '08:30', '18:00', '18:30', ''],
    ...[null, null, null],
  ])
  // "183" may still become "1830"; read as finished, it would be 01:83 or 1:83, which is invalid.
  expect(['18', '183', '18:3'].map((typed) => readTime(typed))).toEqual([null, null, null])
})
