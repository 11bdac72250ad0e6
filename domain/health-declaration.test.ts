/*
 * Changes one column of a trainee's row at a time and checks that the latest moment that applies
 * wins.
 */
import { expect, test } from 'vitest'
import { declarationSince } from './health-declaration.ts'

// The last freeze ends on the day of `now`, which still counts as frozen, so it adds no moment and
// `created_at` stays.
test.each([
  [
    'added again by the same coach, who still sees the earlier ones',
    { agreed_at: '2025-01-01T10:00:00Z' },
    '2026-03-01T10:00:00Z',
  ],
  ['agreed later', { agreed_at: '2026-03-05T10:00:00Z' }, '2026-03-05T10:00:00Z'],
  [
    'back from a freeze that was ended early',
    { unfrozen_at: '2026-05-01T10:00:00Z' },
    '2026-05-01T10:00:00Z',
  ],
  ['back since the day after the freeze', { frozen_until: '2026-05-31' }, '2026-06-01T00:00:00+03:00'],
  ['still frozen', { frozen_until: '2026-06-10' }, '2026-03-01T10:00:00Z'],
])('a declaration counts from the day when the trainee came or came back: %s', (_case, more, since) => {
  const joined = {
    created_at: '2026-03-01T10:00:00Z',
    agreed_at: null,
    unfrozen_at: null,
    frozen_until: null,
  }
  // The day after a freeze starts at local midnight, so the row with +03:00 needs a process in a
  // time zone with that offset.
  expect(declarationSince({ ...joined, ...more }, new Date('2026-06-10T12:00:00Z'))).toEqual(new Date(since))
})
