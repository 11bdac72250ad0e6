/*
 * Checks the line for a really issued token, with the clock frozen while it is made, and for input
 * without a readable token.
 */
import { expect, test, vi } from 'vitest'
import { issueToken } from '../../backend/identity/tokens.ts'
import { tokenLine } from './token-line.ts'

test('the line shows how the token was signed and its times, but no secret', () => {
  const now = 1_800_000_000
  vi.useFakeTimers({ now: now * 1000, toFake: ['Date'] })
  const token = issueToken('secret', 'uri+ä@example.test', 'phone')
  vi.useRealTimers()
  // This clock is 90 s behind the issue time, so a token that lives 900 s has 990 s left.
  const slow = tokenLine(token, now - 90)
  expect(slow).toMatch(
    /^alg=HS256 kid=[\da-f]{8} iat=1800000000 now=1799999910 delta=90s exp_in=990s role=signed_in$/,
  )
  expect(slow).not.toContain('uri')
  expect(tokenLine(token, now + 3600)).toMatch(/exp_in=-\d+s/)
})

test('a missing token and a broken one give different lines', () => {
  expect(tokenLine(undefined, 0)).toBe('no-session')
  expect(tokenLine('nonsense', 0)).toMatch(/^diag:.{1,60}$/)
})
