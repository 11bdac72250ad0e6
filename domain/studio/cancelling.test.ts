/*
 * Checks that the free cancellation deadline skips Fridays and Saturdays and keeps the class's
 * local time.
 */
import { expect, test } from 'vitest'
import { freeCancelDeadline } from './cancelling.ts'

// In the last row both times are 10:00 in Israel: 08:00 UTC in winter, 07:00 in summer.
test.each([
  ['a Wednesday’s class', '2026-12-23T16:00:00Z', '2026-12-22T16:00:00.000Z'],
  ['a Friday’s', '2026-12-25T07:00:00Z', '2026-12-24T07:00:00.000Z'],
  ['a Saturday’s', '2026-12-26T08:00:00Z', '2026-12-24T08:00:00.000Z'],
  ['a Sunday’s', '2026-12-27T08:00:00Z', '2026-12-24T08:00:00.000Z'],
  ['an early Sunday’s, still Saturday in UTC', '2026-12-26T22:30:00Z', '2026-12-23T22:30:00.000Z'],
  ['a Sunday’s, when the clocks went back in between', '2026-10-25T08:00:00Z', '2026-10-22T07:00:00.000Z'],
])('%s can be cancelled for free until the business day before', (_name, start, deadline) => {
  expect(freeCancelDeadline(start).toISOString()).toBe(deadline)
})
