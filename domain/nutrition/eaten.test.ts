/*
 * Puts one mixed day through eatenMeals: evening is logged before morning, a menu meal appears
 * twice, and the empty type must end up under a fallback title.
 */
import { expect, test } from 'vitest'
import { eatenMeals } from './eaten.ts'

test('free meals come first in the order of the day, then the others as logged, without water', () => {
  const types = ['plan__ערב שישי', 'מים', 'ערב', '', 'ארוחת בוקר', 'בוקר', 'plan__ערב שישי']
  const groups = eatenMeals(types.map((meal_type) => ({ meal_type })))
  expect(groups.map(({ title, fromMenu, rows }) => [title, fromMenu, rows.length])).toEqual([
    ['בוקר', false, 1],
    ['ערב', false, 1],
    ['ערב שישי', true, 2],
    ['אחר', false, 1],
    ['ארוחת בוקר', false, 1],
  ])
})
