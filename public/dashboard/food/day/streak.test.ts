/*
 * Checks `nutritionStreak` against a fixed today, with the eaten meals of each day listed from
 * today backwards. The menus are reduced to names and kinds of day.
 */
import { expect, test } from 'vitest'
import { addDays } from '../../../../domain/calendar.ts'
import { nutritionStreak } from './streak.ts'

const today = '2026-03-28' // the clocks changed the night before
const both = ['בוקר', 'ערב']
const menu = (...meals: string[]) =>
  meals.map((text) => {
    const [meal = '', day_type] = text.split(' @')
    return { meal, day_type, items: [] }
  })

test.each([
  ['three complete days after an incomplete one', [both, both, both, ['בוקר']], 3],
  ['an incomplete today, which is not over yet', [[], both, both], 2],
  ['an incomplete yesterday', [both, ['ערב'], both], 1],
  ['nothing today and yesterday', [[], [], both], 0],
  ['more meals than the menu has', [[...both, 'ביניים']], 1],
])('%s', (_, days, streak) => {
  const eaten = days.map((meals, ago) => ({ log_date: addDays(today, -ago), meals }))
  expect(nutritionStreak(menu('בוקר', '', 'ערב'), eaten, today)).toBe(streak)
  // A menu with only nameless meals plans nothing. Without that rule, every day would count as
  // complete.
  expect(nutritionStreak(menu('', ''), eaten, today)).toBe(0)
})

test('each kind of day needs only its own meals', () => {
  const eaten = [both, [...both, 'שייק'], ['בוקר', 'שייק'], both].map((meals, ago) => ({
    log_date: addDays(today, -ago),
    meals,
  }))
  expect(nutritionStreak(menu(...both, 'שייק @training'), eaten, today)).toBe(2)
  // Training needs בוקר and שייק, rest needs בוקר and ערב. The third day, which ended the count at
  // 2 above, is therefore complete here.
  expect(nutritionStreak(menu('בוקר', 'שייק @training', 'ערב @rest'), eaten, today)).toBe(4)
})
