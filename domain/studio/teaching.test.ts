/*
 * Checks the limits of a month in Israel and the hours summed per coach.
 */
import { expect, test } from 'vitest'
import { hoursTaught, monthSpan } from './teaching.ts'

test('a month begins and ends at midnight in Israel, in winter and in summer', () => {
  expect(monthSpan(new Date('2026-12-31T21:59Z'))).toEqual({
    from: '2026-11-30T22:00:00.000Z',
    to: '2026-12-31T22:00:00.000Z',
  })
  // 21:30 UTC is already 00:30 on 1 April in Israel, so April is returned.
  expect(monthSpan(new Date('2026-03-31T21:30Z'))).toEqual({
    from: '2026-03-31T21:00:00.000Z',
    to: '2026-04-30T21:00:00.000Z',
  })
})

test('a class of 90 minutes counts as 1.5 hours, and one without an end time as one hour', () => {
  const at = (coach_email: string | null, slot_end: string | null) => ({
    coach_email,
    slot_start: '2026-12-01T08:00Z',
    slot_end,
  })
  // Coach `b` taught 55 minutes, which is rounded to 0.9 hours. The class without a coach is left
  // out.
  const classes = [at('a', '2026-12-01T09:30Z'), at('a', null), at('b', '2026-12-01T08:55Z'), at(null, null)]
  expect([...hoursTaught(classes)]).toEqual([
    ['a', 2.5],
    ['b', 0.9],
  ])
})
