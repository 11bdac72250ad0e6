/*
 * Checks the rules for weeks, streaks and check-ins on fixed dates, including Sundays and the turn
 * of a year. Every call gets its day or time, so the results don't depend on when the tests run.
 */
import { expect, test } from 'vitest'
import { israelToday } from './israel-day.ts'
import { checkinWeek, daysInARow, isDueBy, mondayOf, runOfDays } from './week.ts'

// Israel's clocks changed on 27 March and 25 October 2026.

test.each([
  ['2026-03-01', '2026-02-23'], // a Sunday
  ['2026-03-02', '2026-03-02'],
  ['2026-03-29', '2026-03-23'],
  ['2026-10-31', '2026-10-26'],
])('the week of %s starts on Monday %s', (day, monday) => {
  expect(mondayOf(day)).toBe(monday)
})

test.each([
  [1, [21, 22, 23, 24, 25, 26, 27]], // Monday
  [4, [24, 25, 26, 27]],
  [6, [26, 27]],
  [0, [27]], // Sunday, the last day of the week
])('something planned for weekday %i is due until the end of its week', (weekday, due) => {
  const week = [21, 22, 23, 24, 25, 26, 27]
  expect(week.filter((day) => isDueBy(weekday, `2026-12-${day}`))).toEqual(due)
})

test('a streak continues while today is not over, and ends at the first missing day', () => {
  const days = new Set(['2026-10-23', '2026-10-25', '2026-10-26', '2026-10-27'])
  // On the 28th, which is missing, counting starts at the 27th and stops at the missing 24th: 3
  // days. On the 29th, the day before is missing too.
  expect(['2026-10-27', '2026-10-28', '2026-10-29'].map((today) => runOfDays(days, today))).toEqual([3, 3, 0])
  expect(daysInARow(days, '2026-10-28')).toBe(0)
})

test('a new day begins in Israel earlier than in UTC', () => {
  expect(israelToday(new Date('2026-01-31T21:59:00Z')).ymd).toBe('2026-01-31')
  expect(israelToday(new Date('2026-01-31T22:01:00Z'))).toEqual({
    ymd: '2026-02-01',
    dow: 0,
    monday: '2026-01-26',
  })
})

// These times name no zone, so they are local, as `getHours` reads them. The last row goes back
// one week from 4 January, not to the week in which the check-in was begun.
test.each([
  ['on Sunday', '2026-12-27T22:00', '2026-12-21'],
  ['in the night after it', '2026-12-28T01:30', '2026-12-21'],
  ['on Monday morning', '2026-12-28T08:00', '2026-12-28'],
  ['on Thursday', '2026-12-31T01:00', '2026-12-28'],
  ['in the night after the next Sunday', '2027-01-04T01:00', '2026-12-28'],
])('a check-in begun on Sunday and sent %s', (_, now, week) => {
  expect(checkinWeek('2026-12-21', new Date(now))).toBe(week)
})
