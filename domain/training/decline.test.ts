/*
 * Feeds `detectDeload` made-up workouts, newest first, and checks which day and drop it reports.
 * The first test covers stored volumes, merged parts and rests; the second leaves volumes null, so
 * that they come from the sets of the exercises that all three workouts share.
 */
import { expect, test } from 'vitest'
import { addDays } from '../calendar.ts'
import { detectDeload } from './decline.ts'

test('a lighter week is suggested when the volume of a day fell twice in a row, by at least eight percent in total', () => {
  const exercises = [{ name: 'סקוואט', sets: [{ weight: '10', reps: '5' }] }]
  // Dates the volumes a week apart, back from 1 March, so the gaps are no rest. On 21 March the
  // newest is 20 days old, one short of a rest.
  const day = (day_name: string, ...volumes: number[]) =>
    volumes.map((total_volume, index) => ({
      log_date: addDays('2026-03-01', -7 * index),
      day_name,
      total_volume,
      exercises,
    }))
  // 9300 after 10,000 is only 7 %. A fourth, older workout is ignored. When two days fell equally,
  // the first in the logs wins, because only a larger drop replaces it.
  const cases: [logs: ReturnType<typeof day>, found: { day: string; drop: number } | null][] = [
    [day('א', 9000, 9500, 10_000), { day: 'א', drop: 10 }],
    [day('א', 9300, 9500, 10_000), null],
    [day('א', 9500, 9000, 10_000), null],
    [day('א', 9000, 9500), null],
    [day('א', 9000, 9500, 10_000, 1), { day: 'א', drop: 10 }],
    [day('א', 0, 60, 100), { day: 'א', drop: 50 }], // without a stored volume, its sets add up to 50
    [[...day('א', 9000, 9500, 10_000), ...day('ב', 800, 900, 1000)], { day: 'ב', drop: 20 }],
    [[...day('ב', 900, 950, 1000), ...day('א', 9000, 9500, 10_000)], { day: 'ב', drop: 10 }],
  ]
  for (const [logs, found] of cases)
    expect([logs, detectDeload(logs, '2026-03-21')]).toEqual([
      logs,
      found && { ...found, date: '2026-03-01' },
    ])
  // A new plan may have the same names of days, and other exercises or fewer sets.
  const [newest, ...old] = day('א', 5000, 9500, 10_000)
  // Unchanged, this workout would report a drop of 50 %, so null shows that it isn't compared with
  // the older ones.
  for (const change of [{ name: 'לחיצת רגליים' }, { planned: '2×8' }])
    expect(
      detectDeload([{ ...newest!, exercises: [{ ...exercises[0], ...change }] }, ...old], '2026-03-21'),
    ).toBeNull()
  // A workout that was sent in parts is one workout.
  const [half, ...before] = day('א', 5000, 9500, 9000)
  // The halves add up to 10,000, which is above 9500, so nothing fell.
  expect(detectDeload([half!, half!, ...before], '2026-03-21')).toBeNull()
  // After a break, the app itself proposes less.
  const [first, ...earlier] = day('א', 7600, 9500, 10_000)
  // The gap since 22 February is 27 days, so the 24 % drop doesn't count.
  expect(detectDeload([{ ...first!, log_date: '2026-03-21' }, ...earlier], '2026-03-21')).toBeNull()
  // Three weeks without the day are rest enough.
  expect(detectDeload(day('א', 9000, 9500, 10_000), '2026-03-22')).toBeNull()
})

test('a tired trainee who begins to leave exercises out still gets the hint, if the others get lighter too', () => {
  const workout = (log_date: string, ...kilos: number[]) => ({
    log_date,
    day_name: 'א',
    total_volume: null,
    exercises: kilos.flatMap((weight, index) =>
      weight ? [{ name: `תרגיל ${index}`, sets: [{ weight, reps: 10 }] }] : [],
    ),
  })
  const before = [workout('2026-03-08', 95, 0, 95, 95), workout('2026-03-01', 100, 100, 100, 100)]
  // All three workouts share only the first and third exercises: 2000, 1900, then 1700, a drop of
  // 15 %.
  expect(detectDeload([workout('2026-03-15', 85, 85, 85, 0), ...before], '2026-03-16')?.drop).toBe(15)
  // The shared exercises stay at 1900, so leaving one out isn't a fall by itself.
  expect(detectDeload([workout('2026-03-15', 95, 95, 95, 0), ...before], '2026-03-16')).toBeNull()
  expect(detectDeload([workout('2026-03-15', 85, 0, 0, 0), ...before], '2026-03-16')).toBeNull()
})
