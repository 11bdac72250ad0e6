/*
 * Checks how stored days become a full week of text fields, and how labels, dates and the stage
 * day follow from the two profile dates.
 */
import { expect, test } from 'vitest'
import { dateOf, isStageDay, labelled, openWeek } from './days.ts'

/**
 * The stage is six days after the start, so it falls on the last day, index 6.
 */
const dates = { start: '2026-12-25', stage: '2026-12-31' }

test('there are always seven days, whatever is stored', () => {
  const stored = Array.from({ length: 7 }, (_, index) => ({
    day: index + 1,
    sodium_mg: 3000,
    menu: `יום ${index}`,
  }))
  expect(openWeek(stored, dates)[6]).toMatchObject({ day: 7, sodium_mg: '3000', water_l: '', menu: 'יום 6' })
  // Six days, no list, a string, and seven nulls: the last has the right length, so its entries
  // are read one by one and still come out empty.
  for (const odd of [stored.slice(1), null, 'x', Array(7).fill(null)])
    expect(openWeek(odd, dates).map(({ menu }) => menu)).toEqual(Array(7).fill(''))
})

test('labels show the dates, or only numbers without a start date', () => {
  const days = openWeek(null, { start: null, stage: dates.stage })
  expect(days.map(({ label }) => label)).toEqual([1, 2, 3, 4, 5, 6, 7].map((day) => `יום ${day}`))
  expect(dateOf(6, dates)).toBe('2026-12-31')
  expect([5, 6].map((index) => isStageDay(index, dates))).toEqual([false, true])
  expect(labelled(days, dates)[6]!.label).toMatch(/31.12.*🏆/)
})
