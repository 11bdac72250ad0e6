/*
 * Checks which tone the comparison gives at the edge of its tolerance and just past it.
 */
import { expect, test } from 'vitest'
import { checkFoodMacros } from './macro-check.ts'

// For 400 calories the tolerance is 48: 112 g of protein give 448 and pass, 0.25 g of
// carbohydrates more give 449.
test.each([
  [0, 0, 0, 0, undefined],
  [0, 10, 10, 2, 'quiet'],
  [100, 10, 10, 2, 'good'],
  [400, 112, 0, 0, 'good'],
  [400, 112, 0.25, 0, 'warn'],
  [125, 35, 0, 0, 'good'],
  [100, 0, 0, 0, 'warn'],
])(
  '%i calories with %i, %i and %i g of protein, carbohydrates and fat: %s',
  (calories, protein, carbs, fat, tone) => {
    expect(checkFoodMacros({ calories, protein, carbs, fat })?.tone).toBe(tone)
  },
)
