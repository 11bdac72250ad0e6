import { expect, test } from 'vitest'
import { isUnusualTarget } from './targets.ts'

test.each([
  [164, 1642, true],
  [1500, 2230, false],
  [1480, 2230, true],
  [3000, 2230, true],
  [2000, null, false],
  [999, null, true],
  [16420, null, true],
  [null, 2000, false],
  [0, 2000, false],
])('a target of %s calories after one of %s needs a question: %s', (calories, last, isUnusual) => {
  expect(isUnusualTarget(calories, last)).toBe(isUnusual)
})
