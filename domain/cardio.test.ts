/*
 * Checks a timer's total while it runs, after it was stopped and when it was forgotten.
 */
import { expect, test } from 'vitest'
import { cardioSeconds } from './cardio.ts'

const now = Date.parse('2026-12-25T09:00:00+02:00')

// From 22:00 to 09:00 is 11 hours, so the limit of 14,400 applies. It is only for a timer still
// running from a past day: six hours today count in full.
test.each([
  ['stopped', '2026-12-25', 70, null, 70],
  ['running', '2026-12-25', 70, '2026-12-25T08:59:20+02:00', 110],
  ['running for six hours today', '2026-12-25', 0, '2026-12-25T03:00:00+02:00', 21_600],
  ['started on a device whose clock is ahead', '2026-12-25', 70, '2026-12-25T09:05:00+02:00', 70],
  ['forgotten yesterday', '2026-12-24', 600, '2026-12-24T22:00:00+02:00', 14_400],
  ['forgotten after more than four hours', '2026-12-24', 15_000, '2026-12-24T22:00:00+02:00', 14_400],
  ['stopped yesterday after more than four hours', '2026-12-24', 15_000, null, 15_000],
])('a timer %s', (_, date, seconds, running_since, total) => {
  expect(cardioSeconds({ date, seconds, running_since }, '2026-12-25', now)).toBe(total)
})
