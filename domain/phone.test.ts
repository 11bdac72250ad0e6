import { expect, test } from 'vitest'
import { internationalPhone, isPhone } from './phone.ts'

test.each([
  ['050-123 4567', '972501234567'],
  ['501234567', '972501234567'],
  ['+972-50-1234567', '972501234567'],
  ['+972 (0)50 1234567', '972501234567'],
  ['972501234567', '972501234567'],
  ['00972501234567', '972501234567'],
  ['03-1234567', '97231234567'],
  ['+1 212 555 1234', '12125551234'],
  ['+33 1 23 45 67 8', '3312345678'],
  ['', ''],
  [null, ''],
])('%j becomes the international number %j', (written, number) => {
  expect(internationalPhone(written)).toBe(number)
})

test('a password typed into the phone field is not a phone number', () => {
  expect(['050-1234567', '+972 (50) 12', 'gym2024', '+-', ''].map(isPhone)).toEqual([
    true,
    true,
    false,
    false,
    false,
  ])
})
