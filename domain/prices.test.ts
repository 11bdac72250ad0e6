/*
 * Checks which monthly price applies and when a plan gets an end date.
 */
import { expect, test } from 'vitest'
import { planEnd, pricePerMonth } from './prices.ts'

test('a trainee’s own price overrides the price list, even when it is 0', () => {
  const prices = { 'ליווי 3 חודשים': 1200, 'ליווי חודשי': 0 }
  expect(pricePerMonth(null, 'ליווי 3 חודשים', prices)).toBe(400)
  expect(pricePerMonth(0, 'ליווי 3 חודשים', prices)).toBe(0)
  expect(pricePerMonth(null, 'ליווי חודשי', prices)).toBe(0)
  expect(pricePerMonth(null, 'ליווי שנתי', prices)).toBeNull()
  // Plain objects inherit a `constructor`, so a bare index would find a function in both tables
  // and give NaN instead of null.
  expect(pricePerMonth(null, 'constructor', prices)).toBeNull()
})

test('only a plan type with a fixed length sets the end date', () => {
  expect(planEnd('2026-03-15', 'ליווי חצי שנה')).toBe('2026-09-15')
  expect(planEnd('2026-03-15', '')).toBeNull()
})
