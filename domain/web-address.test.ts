import { expect, test } from 'vitest'
import { isWebAddress } from './web-address.ts'

test('only the web is linked to', () => {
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
