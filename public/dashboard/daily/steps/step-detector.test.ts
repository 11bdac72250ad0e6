/*
 * Feeds the detector samples with made-up times: 200 ms after a step is too soon, and exactly 11.8
 * is too weak.
 */
import { expect, test } from 'vitest'
import { stepDetector } from './step-detector.ts'

test('a strong acceleration counts as a step, unless the last step was a moment ago', () => {
  const isStep = stepDetector()
  const knocks = [0, 200, 330].map((at) => isStep({ x: 0, y: 12.5, z: 0 }, at))
  expect(knocks).toEqual([true, false, true])
  expect(isStep({ x: 0, y: 0, z: 11.8 }, 2000)).toBe(false)
})
