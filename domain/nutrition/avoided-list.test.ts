/*
 * Checks that only the reason in an entry's brackets makes it harmful, and that joined lists hold
 * each word once.
 */
import { expect, test } from 'vitest'
import { allAvoided, isHarmful } from './avoided-list.ts'

test.each([
  ['אגוזים (אלרגיה קשה)', true],
  ['לקטוז (אי סבילות)', true],
  ['גלוטן (צליאק)', true],
  ['פול (G6PD)', true],
  ['דג נא (בהיריון)', true],
  ['ביצים (מגבלה רפואית)', true],
  ['אגוזים (אלרגיה או רגישות)', true],
  ['ביצים (לא אלרגיה, לא אוהב)', false],
  ['דגים (חוץ מטונה)', false],
  ['בשר (צמחונית)', false],
  ['קוטג׳', false],
])('%s harms the trainee: %s', (entry, harms) => expect(isHarmful(entry)).toBe(harms))

test('a list keeps each word once, with the reason that harms', () => {
  // The Map keeps a replaced word in its old place, so the nuts stay first.
  expect(allAvoided(['אגוזים', 'חלב (רגישות)'], ['חלב', 'אגוזים (אלרגיה)', 'דגים'])).toEqual([
    'אגוזים (אלרגיה)',
    'חלב (רגישות)',
    'דגים',
  ])
})
