/*
 * Checks how logs, sorted newest first, become strength curves: which exercises get one, in what
 * order, and with which rounded values.
 */
import { expect, test } from 'vitest'
import { strengthSeries } from './progress.ts'

/**
 * Weights and repetitions are texts here, and may be empty.
 */
const lift = (name: string, ...sets: [weight: string, reps: string][]) => ({
  name,
  sets: sets.map(([weight, reps]) => ({ weight, reps })),
})

test('an exercise has a curve of its one-rep maximum from its second workout on, for each name as logged', () => {
  const logs = [
    {
      log_date: '2026-12-20',
      exercises: [lift('סקוואט', ['100', '5'], ['90', '12']), lift('squat', ['200', '5'])],
    },
    { log_date: '2026-12-20', exercises: [lift('מתח', ['10', '']), lift('לחיצה', ['50', '10'])] },
    {
      log_date: '2026-12-13',
      exercises: [lift('סקוואט', ['100', '5']), lift('מתח', ['10', '5']), { name: 'בטן' }],
    },
    { log_date: '2026-12-06', exercises: [lift('לחיצה', ['50', '10']), lift('לחיצה', ['40', '10'])] },
    { log_date: '2026-12-05', exercises: null },
  ]
  // Spread into an array so that the order of the curves counts too. 100 kg for 5 gives 100 × (1 +
  // 5/30) ≈ 117, but 90 kg for 12 gives 126 and wins its workout. Empty repetitions give no point,
  // which leaves that exercise with one point and no curve.
  expect([...strengthSeries(logs)]).toEqual([
    [
      'לחיצה',
      [
        { date: '2026-12-06', value: 67 },
        { date: '2026-12-06', value: 53 },
        { date: '2026-12-20', value: 67 },
      ],
    ],
    [
      'סקוואט',
      [
        { date: '2026-12-13', value: 117 },
        { date: '2026-12-20', value: 126 },
      ],
    ],
  ])
})

test('of two workouts on the same day, the later one comes last in the curve', () => {
  // The first two logs share a day, and the first of them, with 120 kg, is the newer.
  const logs = ['120', '100', '80'].map((weight, index) => ({
    log_date: index < 2 ? '2026-12-20' : '2026-12-13',
    exercises: [lift('סקוואט', [weight, '1'])],
  }))
  expect(
    strengthSeries(logs)
      .get('סקוואט')!
      .map(({ value }) => value),
  ).toEqual([83, 103, 124])
})
