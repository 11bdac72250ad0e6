import { expect, test } from 'vitest'
import { issueToken } from '../../backend/identity/tokens.ts'
import { tokenLine } from './token-line.ts'

test('the line tells signing and times, and nothing that opens anything', () => {
  const token = issueToken('secret', 'uri+ä@example.test', 'phone')
  const now = Math.floor(Date.now() / 1000)
  const slow = tokenLine(token, now - 90)
  expect(slow).toMatch(
    /^alg=HS256 kid=[\da-f]{8} iat=\d+ now=\d+ delta=(90|91)s exp_in=99\ds role=signed_in$/,
  )
  expect(slow).not.toContain('uri')
  expect(tokenLine(token, now + 3600)).toMatch(/exp_in=-\d+s/)
})

test('a missing token and a broken one are told apart', () => {
  expect(tokenLine(undefined, 0)).toBe('no-session')
  expect(tokenLine('nonsense', 0)).toMatch(/^diag:.{1,60}$/)
})
