/*
 * Checks the form of referral codes and the limits for inviting a former trainee back. The codes
 * end in random signs, so only patterns can be compared. The invitation cases each apply a small
 * change to one eligible trainee, at a fixed time.
 */
import { expect, test } from 'vitest'
import { coachCode, isWorthWinningBack, traineeCode } from './referrals.ts'

test.each([
  ['Dana.Levi@example.test', /^DANA[\dA-Z]{4}$/],
  ['yo@example.test', /^YO[\dA-Z]{4}$/],
  ['דנה@example.test', /^VRN[\dA-Z]{4}$/],
])('%s gets a code that starts like the address', (email, form) => expect(traineeCode(email)).toMatch(form))

test("a coach's code begins with CO", () => expect(coachCode()).toMatch(/^CO[\dA-Z]{5}$/))

const now = new Date('2026-12-25T13:00')
const left = {
  client_type: 'coaching',
  coaching_end: '2026-12-11',
  frozen_until: null,
  sessions_remaining: 0,
  winback_sent_at: null,
}
// From noon on 27 August to `now` is 120 full days, the last that counts; a day earlier makes 121.
// A freeze still holds on its final date.
test.each([
  [{}, true], // 14 days and one hour, counted from noon
  [{ coaching_end: '2026-12-12' }, false],
  [{ coaching_end: '2026-08-27' }, true],
  [{ coaching_end: '2026-08-26' }, false],
  [{ coaching_end: null }, false],
  [{ client_type: 'studio' }, false],
  [{ frozen_until: '2026-12-25' }, false],
  [{ frozen_until: '2026-12-24' }, true],
  [{ sessions_remaining: 1 }, false],
  [{ winback_sent_at: '2026-12-20T10:00:00Z' }, false],
])('a former trainee with %j gets an offer: %s', (change, isWorth) =>
  expect(isWorthWinningBack({ ...left, ...change }, now)).toBe(isWorth),
)
