/*
 * Checks the report's two calculations without rendering it: how weigh-ins are split into pages,
 * and how the chart places its points and grid lines.
 */
import { expect, test } from 'vitest'
import { curveOf } from './report-chart.ts'
import { sheetsOf } from './report-document.ts'

test.each([
  [1, [1]],
  [18, [18]],
  [45, [18, 27]],
  [60, [18, 34, 8]],
])('%d weigh-ins fill pages of %j rows', (count, sheets) => {
  const rows = Array.from({ length: count }, (_, index) => index)
  expect(sheetsOf(rows).map(({ length }) => length)).toEqual(sheets)
  expect(sheetsOf(rows)[0]![0]).toBe(count - 1)
})

test('points are spaced by time, and the scale ends between whole kilograms', () => {
  const { points, steps } = curveOf([
    { date: '2026-03-01', weight: 82 },
    { date: '2026-03-02', weight: 81.5 },
    { date: '2026-03-11', weight: 81 },
  ])
  // The second point is one day into ten: 28 + 584 / 10 = 86.4, rounded to 86.
  expect(points.map(({ x }) => Math.round(x))).toEqual([28, 86, 612])
  // The lowest weight, 81, gives 80.5, and the highest, 82, gives 82.5.
  expect(steps.map(({ weight }) => weight)).toEqual([82.5, 81.5, 80.5])
  expect(steps.map(({ y }) => y)).toEqual([14, 70, 126])
})
