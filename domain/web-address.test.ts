/*
 * Filters a mixed list through `isWebAddress`: capitals in the scheme are fine, but a leading
 * space already disqualifies.
 */
import { expect, test } from 'vitest'
import { isWebAddress } from './web-address.ts'

test('only http and https addresses become links', () => {
  const links = [
    'https://a',
    'HTTP://a',
    'javascript:alert(1)',
    '//a',
    ' https://a',
    'data:text/html,a',
    null,
  ]
  expect(links.filter(isWebAddress)).toEqual(['https://a', 'HTTP://a'])
})
