/*
 * Pins down how people are sorted, searched and picked out by name, using small made-up lists.
 * Searching accepts fragments, while naming a person needs whole words.
 */
import { expect, test } from 'vitest'
import { byClientName, matching, named } from '../../../shared/profile/order.ts'

const person = (name: string | null, email = 'a@example.test') => ({ name, email })

test('names sort in natural order, and people without a name come last, by email address', () => {
  // A name of spaces counts as missing, so that person is sorted by address. 2 comes before 10,
  // which a comparison by characters would reverse.
  const people = [
    person(null, 'b@example.test'),
    person('אורי 10'),
    person('  ', 'a@example.test'),
    person('תמר'),
    person(' אורי 2'),
  ]
  expect(people.sort(byClientName).map(({ name, email }) => name?.trim() || email)).toEqual([
    'אורי 2',
    'אורי 10',
    'תמר',
    'a@example.test',
    'b@example.test',
  ])
})

test('the search ignores case, and matches part of the name or of the email address, but never both together', () => {
  const people = [person('Dana לוי', 'dana.l@example.test'), person(null, 'guy@example.test')]
  const found = (text: string) => matching(people, text).length
  // An empty search finds both people. The last but one text would match if name and address were
  // joined with a space, so it shows that they are searched separately.
  expect([' DANA ', 'לוי', 'GUY@', '', 'לוי dana', 'לוי dana.l', 'zz'].map(found)).toEqual([
    1, 1, 1, 2, 1, 0, 0,
  ])
})

test('a person is named by whole words of the name, or by the whole address', () => {
  const people = [person('דנה לוי', 'dana@example.test'), person('ירדנה בן-לוי'), person('מאיה')]
  // Word order and extra spaces don't matter, and a hyphen separates words. The part of the
  // address before the @ is enough, but the domain is not. Unlike in the search, empty text finds
  // nobody.
  const found = (text: string) => named(people, text).map(({ name }) => name)
  expect(
    ['דנה', ' לוי  דנה', 'לוי', 'דן', 'מאי', 'נה', 'dana', 'DANA@example.test', 'example', ''].map(found),
  ).toEqual([
    ['דנה לוי'],
    ['דנה לוי'],
    ['דנה לוי', 'ירדנה בן-לוי'],
    ...[[], [], []],
    ['דנה לוי'],
    ['דנה לוי'],
    ...[[], []],
  ])
})
