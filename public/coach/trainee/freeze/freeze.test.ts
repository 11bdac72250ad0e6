/*
 * Checks that typedDays takes a leading whole number from 1 to 365 and otherwise returns null.
 */
import { expect, test } from 'vitest'
import { typedDays } from './freeze.ts'

test.each([
  ['14', 14],
  [' 10 ימים', 10],
  ['1', 1],
  ['365', 365],
  ['0', null],
  ['366', null],
  ['-7', null],
  ['שבועיים', null],
  ['', null],
])('the answer "%s" means %s days', (text, days) => {
  expect(typedDays(text)).toBe(days)
})
