import { expect, test } from 'vitest'
import { trainingCycle } from './training-cycle.ts'

const START = '2026-03-01'
const on = (log_date: string, total_volume: number | null, day_name = 'רגליים') => ({
  log_date,
  total_volume,
  day_name,
  exercises: [],
})
const trainee = (deload: object | null = null) => ({
  training_cycle_start: START,
  coached_since: null,
  coaching_start: '2026-01-01',
  deload,
})

test('a decline is one of the same plan day, whatever else was trained in its week', () => {
  const logs = [
    on('2026-03-23', 900),
    on('2026-03-17', 950),
    on('2026-03-10', 600, 'גב'),
    on('2026-03-08', 1000),
    on('2026-02-28', 9000),
  ]
  const cycleOn = (today: string) => trainingCycle(trainee(), logs, today)
  expect(cycleOn('2026-03-23')).toMatchObject({
    week: 4,
    weeks: [
      { week: 2, volume: 1600, fell: false },
      { week: 3, volume: 950, fell: false },
      { week: 4, volume: 900, fell: true },
    ],
    advice: 'ירידה בביצועים בשבוע 4',
  })
  // After three weeks without a workout there is nothing to recover from.
  expect(cycleOn('2026-04-13')).toMatchObject({ advice: null })
  // Weeks with fewer days are no decline.
  const stronger = [
    on('2026-03-23', 1100),
    on('2026-03-17', 1050),
    on('2026-03-16', 600, 'גב'),
    on('2026-03-10', 1000),
  ]
  expect(trainingCycle(trainee(), stronger, '2026-03-30')).toMatchObject({ advice: null })
})

test.each([
  ['2026-04-18', null, null, false],
  ['2026-04-19', null, 'שבוע 8 — חלון דילאוד 8-12', false],
  ['2026-04-19', '2026-04-19', null, false],
  // A deload takes five weeks: a light one, then a gradual return.
  ['2026-05-23', '2026-04-19', null, false],
  ['2026-05-24', '2026-04-19', null, true],
  ['2026-06-07', '2026-04-19', 'שבוע 8 מאז הדילאוד האחרון — חלון דילאוד 8-12', true],
  // The coach has let the time for a deload pass, or planned it in another way.
  ['2026-05-23', null, 'שבוע 12 — חלון דילאוד 8-12', false],
  ['2026-05-24', null, null, false],
])('on %s, with a deload from %s, the advice is %s', (today, start_date, advice, isDeloadOver) => {
  const cycle = trainingCycle(trainee(start_date ? { start_date } : null), [on(today, 100)], today)
  expect(cycle).toMatchObject({ advice, isDeloadOver })
})

test('without a known start there is no cycle', () => {
  expect(trainingCycle({ ...trainee(), training_cycle_start: null, coaching_start: '' }, [])).toBeNull()
})
