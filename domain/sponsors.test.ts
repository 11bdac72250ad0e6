/*
 * Checks how payments for referred people add up to a sponsor's cash and tokens.
 */
import { expect, test } from 'vitest'
import { rewardsOf } from './sponsors.ts'

const sponsor = { presenter_first_pct: 20, presenter_recurring_pct: 7.5, presenter_recurring_type: 'tokens' }
const payments = [
  { amount: 1200, kind: 'first' },
  { amount: 333, kind: 'recurring' }, // 24.975 each
  { amount: 333, kind: 'recurring' },
]

test('a first package earns cash, later months cash or tokens, and only the totals are rounded', () => {
  // The recurring rewards make 49.95, so 50 tokens. As cash they join the 240, and 289.95 becomes
  // 290.
  expect(rewardsOf(sponsor, payments)).toEqual({ cash: 240, tokens: 50 })
  expect(rewardsOf({ ...sponsor, presenter_recurring_type: 'cash' }, payments)).toEqual({
    cash: 290,
    tokens: 0,
  })
  expect(rewardsOf({ ...sponsor, presenter_first_pct: null }, payments.slice(0, 1))).toEqual({
    cash: 0,
    tokens: 0,
  })
})
