import { expect, test } from 'vitest'
import { addDays } from '../../../../domain/calendar.ts'
import { nutritionStreak } from './streak.ts'

const today = '2026-03-28' // the clocks changed the night before
const both = ['בוקר', 'ערב']

test.each([
  ['three complete days after an incomplete one', [both, both, both, ['בוקר']], 3],
  ['an incomplete today, which is not over yet', [[], both, both], 2],
  ['an incomplete yesterday', [both, ['ערב'], both], 1],
  ['nothing today and yesterday', [[], [], both], 0],
  ['more meals than the menu has', [[...both, 'ביניים']], 1],
])('%s', (_, days, streak) => {
  const eaten = days.map((meals, ago) => ({ log_date: addDays(today, -ago), meals }))
  expect(nutritionStreak(['בוקר', '', 'ערב'], eaten, today)).toBe(streak)
  expect(nutritionStreak(['', ''], eaten, today)).toBe(0)
})
