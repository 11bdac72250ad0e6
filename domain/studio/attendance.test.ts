/*
 * Checks attendance states and the editing limit against one class, with the current time passed
 * in.
 */
import { expect, test } from 'vitest'
import { attendanceState, workoutIsOpen } from './attendance.ts'

// A class on Wednesday 23 December 2026 at 18:30 in Israel.
const start = '2026-12-23T16:30:00+00:00'

// An explicit absence wins over the date, even a day ahead.
test.each([
  [null, '2026-12-22T21:59:00Z', 'future'],
  [null, '2026-12-22T22:01:00Z', 'present'], // already Wednesday in Israel
  [true, '2026-12-24T10:00:00Z', 'present'],
  [false, '2026-12-22T10:00:00Z', 'absent'],
])('attended %s, viewed at %s: %s', (attended, now, state) => {
  expect(attendanceState(start, attended, new Date(now))).toBe(state)
})

test('workouts can be edited until 15 hours before the class', () => {
  // 01:30 UTC is exactly 15 hours before 16:30, and already too late.
  const seen = ['2026-12-23T01:29:00Z', '2026-12-23T01:30:00Z']
  expect(seen.map((now) => workoutIsOpen(start, Date.parse(now)))).toEqual([true, false])
})
