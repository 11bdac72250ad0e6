/*
 * Checks the week count on both sides of its boundaries, and how loosely typed compounds are
 * filtered and added up.
 */
import { expect, test } from 'vitest'
import { cycleWeek, injectionsPerWeek, namedCompounds } from './cycle.ts'

// The sixth day after the start is still week 1, the seventh opens week 2: floor(7 / 7) + 1.
test.each([
  ['2026-03-26', 1],
  ['2026-03-20', 1],
  ['2026-03-19', 2],
  ['2026-02-26', 5],
  ['2026-03-27', null],
  [null, null],
  ['soon', null],
])('a cycle that started on %s is in week %s on 26 March', (start, week) => {
  expect(cycleWeek(start, '2026-03-26')).toBe(week)
})

test('injections of named compounds are added up in whole numbers', () => {
  const stored = [
    { name: 'טסטוסטרון', dose: '250mg', inj_per_week: '2' },
    { name: 'מסטרון', inj_per_week: '3.5' },
    { name: 'אננטט', inj_per_week: 'לפי הצורך' },
    { name: ' ', dose: '50mg', inj_per_week: '4' },
  ]
  expect(namedCompounds(stored)).toHaveLength(3)
  // 2 + 3 + 0; the nameless row's 4 is left out.
  expect(injectionsPerWeek(namedCompounds(stored))).toBe(5)
  expect(namedCompounds(null)).toEqual([])
})
