/*
 * Pins how typed numbers and sums are read, and how amounts are written. The same text can give
 * different values: "1,500" is 1.5 for `readNumber`, but 1500 in whole mode and for `readMoney`.
 */
import { expect, test } from 'vitest'
import { number } from '../../domain/numbers.ts'
import { inShekels, readMoney, readNumber, readWhole, reportSum } from './numbers.ts'

test.each([
  ['72,5', 72.5],
  ['72.5', 72.5],
  ['72,', 72],
  [',5', 0.5],
  ['1,234.5', 1234.5],
  ['1,500', 1.5],
  [' −3,5 ', -3.5],
  ['\u200f14,850.00 ₪', 14850],
  ['', null],
  ['  ', null],
  ['7.2.5', Number.NaN],
  ['8-12', Number.NaN],
  ['-', Number.NaN],
])('a typed %j is %d', (text, value) => {
  // `toBe` compares with `Object.is`, so NaN matches NaN.
  expect(readNumber(text)).toBe(value)
})

test('a comma separates thousands only in whole numbers', () => {
  expect(readNumber('1,500', true)).toBe(1500)
  expect(readNumber('1,250,000', true)).toBe(1_250_000)
  expect(readNumber('1,5', true)).toBe(1.5)
  expect(['8,500', '8.500', '12.500.000', '1.5', '', 'x'].map(readWhole)).toEqual([
    8500,
    8500,
    12_500_000,
    1,
    null,
    Number.NaN,
  ])
})

// "0,500" is no thousands group, because a group can't start with 0. Its comma becomes a point,
// and three decimals are too many for a sum, hence NaN.
test.each([
  ['1,500', 1500],
  ['1500', 1500],
  ['1,250,000.50', 1_250_000.5],
  ['99,9', 99.9],
  ['1,50', 1.5],
  ['1.2', 1.2],
  ['1500,5', 1500.5],
  ['\u200f1,200 ₪', 1200],
  [' −350 ', -350],
  ['', null],
  ['1.500', Number.NaN],
  ['1,5000', Number.NaN],
  ['0,500', Number.NaN],
  ['1500,000', Number.NaN],
  ['1,500,00', Number.NaN],
])('a sum typed as %j is %d shekels', (text, value) => {
  expect(readMoney(text)).toBe(value)
})

test('amounts have separated thousands, the shekel sign at the end, and the minus before the number', () => {
  expect(inShekels(14850)).toBe('14,850 ₪')
  expect(inShekels(99.9)).toBe('99.90 ₪')
  // The invisible left-to-right mark keeps the minus before the digits in Hebrew text.
  expect(inShekels(-250)).toBe('\u200e-250 ₪')
  expect(reportSum(-250)).toBe('\u200e-₪250')
  expect(number(0.1 + 0.2)).toBe('0.3')
  expect(number(82, 1)).toBe('82.0')
})
