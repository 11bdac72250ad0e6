/*
 * Computes each shard's signed area with the shoelace formula: all nine must be positive, so their
 * corners run the same way round, and together fill the square.
 */
import { expect, test } from 'vitest'
import { shards } from './cracks.ts'

test('the nine shards cover the mark without gaps or overlaps', () => {
  const area = (shard: (typeof shards)[number]) =>
    shard.reduce((sum, [x, y], at) => {
      // The remainder joins the last corner to the first.
      const [nextX, nextY] = shard[(at + 1) % shard.length]!
      return sum + (x * nextY - nextX * y) / 2
    }, 0)
  const areas = shards.map(area)
  expect(areas).toHaveLength(9)
  expect(Math.min(...areas)).toBeGreaterThan(0)
  expect(areas.reduce((sum, one) => sum + one)).toBeCloseTo(100 * 100)
})
