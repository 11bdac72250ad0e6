import { expect, test } from 'vitest'
import { addDays } from '../../../../domain/calendar.ts'
import { nutriStreakDays } from './streak.ts'

const today = '2026-03-28' // the clocks change in the night before
const both = ['בוקר', 'ערב']

test.each([
  ['three whole days, then half a one', [both, both, both, ['בוקר']], 3],
  ['today is still going on', [[], both, both], 2],
  ['yesterday was left out', [both, ['ערב'], both], 1],
  ['nothing for two days', [[], [], both], 0],
  ['more than the menu holds', [[...both, 'ביניים']], 1],
])('%s', (_, days, streak) => {
  const eaten = days.map((meals, ago) => ({ log_date: addDays(today, -ago), meals }))
  expect(nutriStreakDays(['בוקר', '', 'ערב'], eaten, today)).toBe(streak)
  expect(nutriStreakDays(['', ''], eaten, today)).toBe(0)
})
