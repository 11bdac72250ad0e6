/*
 * Checks the rules of self-serve membership: which plan and terms a key selects, what credits pay
 * for, and when a request lapses or is still open. The plans come from the shared amounts, so the
 * expected summaries also fix their token numbers and order.
 */
import { expect, test } from 'vitest'
import {
  buildsPaidBy,
  hasLapsed,
  isOpenRequest,
  SELF_SERVE_PLANS,
  selfServePlan,
  selfServeSummary,
  selfServeTerms,
  selfServeTermsVersion,
} from './self-serve.ts'

// `constructor` is a property that plain objects inherit, so looking the key up in an object would
// find something. Comparing it with each plan's key falls back to `m3`.
test.each([
  ['m6', 'm6', 'fl-2026-12-26-m6'],
  ['', 'm3', 'fl-2026-12-26-m3'],
  [null, 'm3', 'fl-2026-12-26-m3'],
  ['constructor', 'm3', 'fl-2026-12-26-m3'],
])('the key %j selects the plan %s with the terms %s', (key, plan, version) =>
  expect([selfServePlan(key).key, selfServeTermsVersion(key)]).toEqual([plan, version]),
)

test('credits are counted in pairs of a plan and a menu', () => {
  // A pair costs 250 credits and the quotient is rounded down, so 249 pays for none. Null counts
  // as 0.
  expect([249, 250, 1500, null].map(buildsPaidBy)).toEqual([0, 1, 6, 0])
  expect(SELF_SERVE_PLANS.map(({ key }) => selfServeSummary(key))).toEqual([
    '250 טוקנים · תוכנית ותפריט',
    '750 טוקנים · 3 תוכניות ו-3 תפריטים',
    '1500 טוקנים · 6 תוכניות ו-6 תפריטים',
  ])
})

test('the terms have 14 numbered clauses, and only the first one differs', () => {
  const [one, three, six] = SELF_SERVE_PLANS.map(({ key }) => selfServeTerms(key))
  expect(one!.map(({ title }) => Number.parseInt(title, 10))).toEqual(
    [...Array(14).keys()].map((index) => index + 1),
  )
  expect(one!.slice(1)).toEqual(three!.slice(1))
  expect(three!.slice(1)).toEqual(six!.slice(1))
  // Three distinct texts in the set mean that no two plans share their first clause.
  expect(new Set([one, three, six].map((terms) => terms![0]!.text)).size).toBe(3)
})

// The last day itself is still in time, because the comparison is strict. A pending request
// without a date doesn't lapse, and an expired one has lapsed whatever its date.
test.each([
  ['pending', '2026-12-24', '2026-12-29', false], // Thursday to Tuesday: Sunday, Monday, Tuesday
  ['pending', '2026-12-24', '2026-12-30', true],
  ['pending', null, '2026-12-30', false],
  ['expired', '2026-12-29', '2026-12-30', true],
  ['active', '2026-01-01', '2026-12-30', false],
])('a request that is %s since %s has lapsed on %s: %s', (freelancer_status, pending_since, today, lapsed) =>
  expect(hasLapsed({ freelancer_status, pending_since }, today)).toBe(lapsed),
)

/**
 * Meets every condition of an open request, so each row below overrides just the fields that
 * matter to it.
 */
const applicant = {
  freelancer_status: 'pending',
  freelancer_since: null,
  client_type: null,
  coach_email: 'owner@example.test',
  agreed_at: null,
}

// In the last row the missing coach falls back to the owner, so `agreed_at` alone decides.
test.each<[string, Partial<Record<keyof typeof applicant, string | null>>, boolean]>([
  ['whom nobody has answered', {}, true],
  ['whose request has expired', { freelancer_status: 'expired' }, true],
  ['who was approved', { client_type: 'freelancer', freelancer_since: '2026-12-01' }, false],
  ['whom the owner coaches since', { client_type: 'coaching', freelancer_since: '2026-12-01' }, false],
  ['whom another coach has added', { coach_email: 'coach@example.test' }, false],
  ['who never applied', { freelancer_status: null }, false],
  ['who had a coach before', { coach_email: null, agreed_at: '2026-12-01' }, false],
])('somebody %s is only an applicant: %s', (_who, more, isOpen) =>
  expect(isOpenRequest({ ...applicant, ...more }, 'owner@example.test')).toBe(isOpen),
)
