/*
 * Checks the chart geometry as plain numbers, without rendering. Heights count downwards on a
 * square of 100 × 100, so 0 is the top of the plot and anything over 100 lies below it.
 */
import { expect, test } from 'vitest'
import { curve, type Point, passes, runsOf, scaleOf, secondScale } from './chart-scale.ts'

// For 82.4 to 86.2, a third of the span is about 1.27, which rounds up to steps of 2, from 82 to
// 88. Equal values still get one step.
test.each([
  [
    [82.4, 86.2, null, 83],
    [82, 84, 86, 88],
  ],
  [
    [96, 106.7],
    [95, 100, 105, 110],
  ],
  [
    [0.2, 0.4],
    [0.2, 0.3, 0.4],
  ],
  [
    [-40, 110],
    [-50, 0, 50, 100, 150],
  ],
  [
    [70, 70],
    [70, 72.5],
  ],
  [[0], [0, 0.5]],
])('the scale of %j has the steps %j', (values, steps) => {
  expect(scaleOf(values).steps).toEqual(steps)
})

test('a series without values gets a scale without steps', () => {
  expect(scaleOf([null, null])).toEqual({ low: 0, high: 1, steps: [] })
})

test('a line outside the leading scale is drawn below the chart, never at a height that the labels would misread', () => {
  const lead = scaleOf([65.6, 67])
  expect(secondScale(lead, [66, null, 67])).toBe(lead)
  // A lone 48.8 gets a scale from 51.2 to 61.2, which puts it at height 124. The lowest value of a
  // wider series lands at 134.
  for (const values of [[48.8], [49.6, null, 49.1], [90, 64]]) {
    const heights = runsOf(values, secondScale(lead, values)).flat()
    for (const [, y] of heights) expect(y).toBeGreaterThan(100)
    for (const [, y] of heights) expect(y).toBeLessThan(140)
  }
})

test('a missing value splits the line, unless `across` is set', () => {
  const scale = { low: 0, high: 10, steps: [] }
  const values = [null, 0, 5, null, 10]
  expect(runsOf(values, scale)).toEqual([
    [
      [25, 100],
      [50, 50],
    ],
    [[100, 0]],
  ])
  expect(runsOf(values, scale, true)).toEqual([
    [
      [25, 100],
      [50, 50],
      [100, 0],
    ],
  ])
})

test('the smooth line never goes above or below two neighbouring points', () => {
  const points: Point[] = [
    [0, 80],
    [25, 20],
    [50, 22],
    [75, 22],
    [100, 90],
  ]
  // Takes the heights of both control points. A Bézier curve stays within its end and control
  // points, so checking these is enough.
  const heights = [...curve(points).matchAll(/C(\S+) (\S+) (\S+) (\S+) (\S+) ([\d.]+)/g)].map((part) => [
    Number(part[2]),
    Number(part[4]),
  ])
  heights.forEach((pulls, index) => {
    const between = [points[index]![1], points[index + 1]![1]]
    for (const pull of pulls) {
      expect(pull).toBeGreaterThanOrEqual(Math.min(...between))
      expect(pull).toBeLessThanOrEqual(Math.max(...between))
    }
  })
  // Without this, a pattern that matches nothing would pass the loop unnoticed.
  expect(heights).toHaveLength(4)
})

test('a line passes through a rectangle that lies between its points, not through one beside or below it', () => {
  const valley: Point[] = [
    [0, 0],
    [20, 80],
    [40, 0],
  ]
  // At `through(5, 60)` the line reaches height 60 exactly at the rectangle's corner: touching
  // doesn't count.
  const through = (left: number, top: number) => passes(valley, [left, left + 10], [top, top + 10])
  expect([through(5, 30), through(16, 72), through(5, 60), through(16, 82), through(41, 0)]).toEqual([
    true,
    true,
    false,
    false,
    false,
  ])
})
