import { expect, test } from 'vitest'
import {
  buildsPaidBy,
  SELF_SERVE_PLANS,
  selfServePlan,
  selfServeSummary,
  selfServeTerms,
  selfServeTermsVersion,
} from './self-serve.ts'

test.each([
  ['m6', 'm6', 'fl-2026-12-26-m6'],
  ['', 'm3', 'fl-2026-12-26-m3'],
  [null, 'm3', 'fl-2026-12-26-m3'],
  ['constructor', 'm3', 'fl-2026-12-26-m3'],
])('the key %j selects the plan %s with the terms %s', (key, plan, version) =>
  expect([selfServePlan(key).key, selfServeTermsVersion(key)]).toEqual([plan, version]),
)

test('credits are counted in pairs of a plan and a menu', () => {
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
  expect(new Set([one, three, six].map((terms) => terms![0]!.text)).size).toBe(3)
})
