/*
 * Checks the rounding, limits and empty results of the body calculations, with values right next
 * to the thresholds.
 */
import { expect, test } from 'vitest'
import { difference, farFrom, isBodyFat, isWeight, latestWeighed, leanMass, wrongGirth } from './body.ts'

// From 80.25 to 80.2 is −5 hundredths, or −0.5 tenths, which `Math.round` turns into -0. `toBe`
// tells -0 from 0, so the final `|| 0` is needed.
test.each([
  [79.9, 80.1, 0.2],
  [80.25, 80.2, 0], // halves round up, also for negative changes
  [80.2, 80.25, 0.1],
  [80, 80.04, 0],
  [82.3, 81.6, -0.7],
])('from %d to %d the change is %d', (from, to, change) => {
  expect(difference(from, to)).toBe(change)
})

test.each([
  [80, 18.5, 65.2],
  [66.2, 25.8, 49.1],
  [80, 0, null],
  [null, 18.5, null],
])('%d kg with %d %% fat have a lean mass of %d', (weight, body_fat_pct, mass) => {
  expect(leanMass({ weight, body_fat_pct })).toBe(mass)
})

test('the latest weigh-in is the newest entry with a weight, whatever the order of the list', () => {
  const weighIns = [
    { date: '2026-03-01', weight: 80 },
    { date: '2026-03-09', weight: null },
    { date: '2026-03-04', weight: 79.5 },
  ]
  expect(latestWeighed(weighIns)).toBe(weighIns[2])
  expect(latestWeighed([])).toBeUndefined()
})

test('a valid weight is 20 to 500 kg, valid body fat 3 to 65 percent', () => {
  expect([19.9, 20, 500, 500.1, Number.NaN].map(isWeight)).toEqual([false, true, true, false, false])
  expect([2.9, 3, 65, 65.1].map(isBodyFat)).toEqual([false, true, true, false])
})

test('a weight a fifth away from the one before, and a girth without its decimal point, are doubtful', () => {
  const weighIns = [
    { date: '2026-03-09', weight: 480 },
    { date: '2026-03-04', weight: 80 },
  ]
  // The 480 kg of the same day is left out, so each weight is compared with 80. A fifth of that is
  // 16: 96 and 64 are doubtful, 95.9 and 64.1 aren't.
  const far = (weight: number) => farFrom(weighIns, { date: '2026-03-09', weight })
  expect([480, 96, 95.9, 64, 64.1].map(far)).toEqual([80, 80, null, 80, null])
  expect(farFrom([], { date: '2026-03-09', weight: 480 })).toBeNull()
  expect(wrongGirth({ waist: 845, hips: null })).toBe(845)
  // 0 counts as empty, and the text '845' is no number.
  expect(wrongGirth({ waist: 84.5, hips: 0, notes: '845' })).toBeUndefined()
})
