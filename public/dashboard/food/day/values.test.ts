/*
 * Checks the arithmetic behind the nutrition cards: energy shares that stay whole percentages with
 * a sum of 100, card colours that give way to a similar brand colour, and numbers with at most one
 * decimal.
 */
import { expect, test } from 'vitest'
import { cardColours, macroPercentages, shortNumber } from './values.ts'

test('energy shares always add up to 100, and none is negative', () => {
  const shares = (protein: number, carbs: number, fat: number) => macroPercentages({ protein, carbs, fat })
  // Protein and carbohydrates round from 23.5 to 24 each, and fat takes the remaining 52.
  expect(shares(10, 10, 10)).toEqual([24, 24, 52])
  expect(shares(0, 0, 0)).toEqual([0, 0, 0])
  // The exact shares are 12.5 and 87.5, and both would round up.
  expect(shares(10, 70, 0)).toEqual([13, 87, 0])
  expect(shares(70, 10, 0)).toEqual([87, 13, 0])
  for (let protein = 0; protein < 40; protein++)
    for (let carbs = 0; carbs < 40; carbs++) {
      // The trace of fat keeps the energy above zero when both others are 0, since the shares
      // would then be all zeros. It is also small enough for the other two to round past 100.
      const all = shares(protein, carbs, 0.01)
      expect([all.reduce((sum, share) => sum + share), Math.min(...all) >= 0]).toEqual([100, true])
    }
})

test('the colours of carbohydrates and fat differ clearly from the colour of the coach', () => {
  const usual = { carbs: '#22d3ee', fat: '#fbbf24' }
  const cases = {
    '#FF6B00': usual,
    '#1E90FF': { ...usual, carbs: '#a78bfa' },
    '#FFD700': { ...usual, fat: '#f472b6' },
    '#0cf': { ...usual, carbs: '#a78bfa' },
    '#777': usual,
    rebeccapurple: usual,
    '#12345': usual,
  }
  for (const [brand, colours] of Object.entries(cases))
    expect([brand, cardColours(brand)]).toEqual([brand, colours])
  // Without a brand colour the product's own is used, which is the first case above.
  expect(cardColours(null)).toEqual(usual)
  expect([12.34, 12.04, 7].map(shortNumber)).toEqual(['12.3', '12', '7'])
})
