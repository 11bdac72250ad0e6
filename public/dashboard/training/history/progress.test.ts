import { expect, test } from 'vitest'
import { detectDeload, strengthSeries } from './progress.ts'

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

test('a lighter week is suggested when the volume of a day fell twice in a row, by at least eight percent in total', () => {
  const day = (day_name: string, ...volumes: number[]) =>
    volumes.map((total_volume) => ({ day_name, total_volume, exercises: [lift('סקוואט', ['10', '5'])] }))
  const cases: [logs: ReturnType<typeof day>, found: ReturnType<typeof detectDeload>][] = [
    [day('א', 9000, 9500, 10_000), { day: 'א', drop: 10 }],
    [day('א', 9300, 9500, 10_000), null],
    [day('א', 9500, 9000, 10_000), null],
    [day('א', 9000, 9500), null],
    [day('א', 9000, 9500, 10_000, 1), { day: 'א', drop: 10 }],
    [day('א', 0, 60, 100), { day: 'א', drop: 50 }], // without a stored volume, its sets add up to 50
    [[...day('א', 9000, 9500, 10_000), ...day('ב', 800, 900, 1000)], { day: 'ב', drop: 20 }],
    [[...day('ב', 900, 950, 1000), ...day('א', 9000, 9500, 10_000)], { day: 'ב', drop: 10 }],
  ]
  for (const [logs, found] of cases) expect([logs, detectDeload(logs)]).toEqual([logs, found])
})
