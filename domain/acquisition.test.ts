/*
 * Checks that a noted source wins over a derived one, and that a referral code comes before a
 * sponsor.
 */
import { expect, test } from 'vitest'
import { channelOf } from './acquisition.ts'

const coach = (email: string, more = {}) => ({
  email,
  acq_source: null,
  acq_ref: null,
  referral_code: null,
  referred_by_code: null,
  ...more,
})
const friend = coach('friend@a', { referral_code: 'COAB12C' })
/**
 * The capitals matter: `new@a` is found only because both addresses are compared in lower case.
 */
const brought = [{ presenter_email: 'star@a', referred_email: 'New@A' }]

// A code that no coach has, such as `gone`, still means `friend`, but with a null `ref`.
test.each([
  [
    { acq_source: 'ads', referred_by_code: 'COAB12C' },
    { source: 'ads', ref: null, isDerived: false },
  ],
  [{ referred_by_code: 'COAB12C' }, { source: 'friend', ref: 'friend@a', isDerived: true }],
  [{ referred_by_code: 'gone' }, { source: 'friend', ref: null, isDerived: true }],
  [{}, { source: 'sponsor', ref: 'star@a', isDerived: true }],
])('a coach with %j came through %j', (more, channel) =>
  expect(channelOf(coach('new@a', more), [friend], brought)).toEqual(channel),
)

test('a coach without a referral or sponsor has no source', () =>
  expect(channelOf(coach('x@a'), [friend], brought)).toEqual({ source: null, ref: null, isDerived: false }))
