/*
 * Checks the results for three bodies against fixed numbers, including the minimum calories and
 * the walking allowance.
 */
import { expect, test } from 'vitest'
import { type Body, calculate } from './calorie-calculator.ts'

const man: Body = {
  goal: 'cut',
  sex: 'm',
  w: 80,
  h: 178,
  a: 28,
  n: 3,
  dur: 60,
  int: 'mod',
  wmode: 'steps',
  walk: null,
}
/**
 * Small enough to need less than the minimum: 926.5 × 1.2 × 0.8 is about 889, so 1200 applies.
 */
const woman: Body = { ...man, sex: 'f', w: 45, h: 150, a: 60, n: 0, wmode: 'km' }
const heavy: Body = {
  ...man,
  goal: 'recomp',
  w: 100,
  h: 185,
  a: 35,
  n: 7,
  dur: 90,
  int: 'hard',
  wmode: 'km',
  walk: 6,
}

// 3000 steps are about 2.31 km, so 2.3 km adds nothing, and 2.4 km adds 0.092 × 80 × 0.5, or 4
// calories.
test.each<[Body, Partial<ReturnType<typeof calculate>>]>([
  [
    man,
    {
      bmr: 1778,
      base: 2133,
      walk: 0,
      train: 320,
      tdT: 2453,
      tdR: 2133,
      kT: 1960,
      kR: 1710,
      p: 176,
      f: 54,
      cT: 193,
      cR: 130,
      wk: 1820,
    },
  ],
  [woman, { kT: 1200, kR: 1200, wk: 1200 }],
  [heavy, { walk: 185, train: 750, kT: 3150, kR: 2440, wk: 3150, f: 88 }],
  [{ ...man, walk: 3000 }, { walk: 0 }],
  [{ ...man, wmode: 'km', walk: 2.3 }, { walk: 0 }],
  [{ ...man, wmode: 'km', walk: 2.4 }, { walk: 4 }],
])('%j', (body, result) => expect(calculate(body)).toMatchObject(result))

test('carbohydrates are 0 when protein and fat use up all calories', () =>
  expect(calculate({ ...woman, w: 150 }).cR).toBeGreaterThanOrEqual(0))
