/*
 * Checks how written phone numbers are converted, told from other text, and tested for
 * completeness.
 */
import { expect, test } from 'vitest'
import { internationalPhone, isPhone, isWholeNumber } from './phone.ts'

// The +33 number has just ten digits, so its plus sign alone keeps it from being taken for an
// Israeli one and getting 972 in front.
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

test('a number counts only with all its digits', () => {
  // The extension passes because its digits join the number, 03123456712, and the landline pattern
  // sets a minimum length.
  const whole = [
    '052-555 0123',
    '525550123',
    '+972 52 555 0123',
    '00972 (0)52-5550123',
    '03-1234567',
    '+972 3 1234567',
    '03-1234567 שלוחה 12',
    '077-1234567',
    '+1 212 555 1234',
    '0033 1 23 45 67 89',
    '+49 511 12345678',
  ]
  // 972-052-555012 turns into 052555012, one digit short for a mobile number. The last number has
  // 16 digits, over the limit of 15.
  const broken = [
    '052-555 012',
    '052-555 01234',
    '52555012',
    '+972 52 555 012',
    '972-052-555012',
    '03-123456',
    '+972 3 123456',
    '077-123456',
    '+972',
    '1234567890123456',
    '',
  ]
  expect([whole.filter((text) => !isWholeNumber(text)), broken.filter(isWholeNumber)]).toEqual([[], []])
})
