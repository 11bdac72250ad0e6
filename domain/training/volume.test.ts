/*
 * Checks the estimated one-repetition maximum, the volume of a log, and the pace with its exact
 * Hebrew texts. Everything is calculated from literal values, without a clock.
 */
import { expect, test } from 'vitest'
import { exactOneRepMax, oneRepMax } from './one-rep-max.ts'
import { paceText, totalVolume, volumeOf, workoutPace } from './volume.ts'

// The estimates agree with weight × (1 + reps / 30): 82.5 × (1 + 8 / 30) = 104.5. A range counts
// with its lower end, and 8.5 repetitions count as 8. Only `oneRepMax` goes below 0.
test.each([
  ['100', '5', 116.7],
  ['82.5', '8', 104.5],
  ['60', '12', 84],
  ['100', '1', 103.3],
  ['87.5 ק״ג', '10-12', 116.7],
  [100, 8.5, 126.7],
  ['', '8', 0],
  [null, '8', 0],
  ['100', '0', 0],
  ['100', 'הרבה', 0],
  ['-10', '30', -20],
])('%j kg × %j gives a one-repetition maximum of %d', (weight, reps, estimate) => {
  expect(oneRepMax(weight, reps)).toBe(estimate)
  expect(exactOneRepMax(weight, reps)).toBeCloseTo(Math.max(0, estimate), 1)
})

const sets = (...written: string[]) =>
  written.map((set) => {
    const [weight = '', reps = ''] = set.split('×')
    return { weight, reps }
  })

test('the volume counts every set with a weight without rounding, and a stored volume overrides it', () => {
  const exercises = [
    { sets: sets('40×10', '100×5', '100×5', '100×5', '×12') },
    { sets: sets('12.5×7', '-5×10') },
  ]
  // 400 + 3 × 500 + 12.5 × 7 = 1987.5. The set without a weight and the one with a negative weight
  // add nothing.
  expect(totalVolume(exercises)).toBe(1987.5)
  expect(totalVolume(null)).toBe(0)
  expect(volumeOf({ total_volume: 0, exercises })).toBe(1987.5)
  expect(volumeOf({ total_volume: 1500, exercises })).toBe(1500)
})

// 65 minutes are exactly 5 over the plan, which is still in time; 66 are not.
test.each([
  [60, 58, true, '⚡ הספק מעולה! סיימת ב-58 דקות מתוך 60.'],
  [60, 60, true, '⚡ הספק מעולה! סיימת ב-60 דקות מתוך 60.'],
  [60, 65, true, '✅ עמדת בזמנים: 65 דקות מתוך 60.'],
  [60, 66, false, '⏱ האימון היה איטי מהמתוכנן: 6 דקות מעל הזמן (66 מתוך 60). השתדל לעמוד בזמנים בפעם הבאה.'],
])('planned %i minutes, took %i: in time %s', (planned, took, ok, text) => {
  const pace = workoutPace(planned, took)!
  expect([pace.ok, paceText(pace)]).toEqual([ok, text])
})

test('without planned minutes there is no pace', () => {
  expect(workoutPace(0, 50)).toBeNull()
})
