import { expect, test } from 'vitest'
import { trainingCycle } from './training-cycle.ts'

const START = '2026-03-01'
const on = (log_date: string, total_volume: number | null) => ({ log_date, total_volume })
const trainee = (deload: object | null = null) => ({
  training_cycle_start: START,
  coaching_start: '2026-01-01',
  deload,
})

test('a finished week is compared with the last week before it in which the trainee trained in this cycle', () => {
  const logs = [on('2026-03-23', 900), on('2026-03-10', 600), on('2026-03-08', 400.4), on('2026-02-28', 9000)]
  const cycleOn = (today: string) => trainingCycle(trainee(), logs, today)
  const second = { week: 2, volume: 1000, fell: false }
  expect(cycleOn('2026-03-28')).toMatchObject({
    week: 4,
    weeks: [second, { week: 4, volume: 900, fell: false }],
    advice: null,
  })
  expect(cycleOn('2026-03-29')).toMatchObject({
    week: 5,
    weeks: [second, { week: 4, volume: 900, fell: true }],
    advice: 'ירידה בביצועים בשבוע 4',
  })
})

test('a week in which the sets were only ticked is not a decline', () => {
  const cycle = trainingCycle(trainee(), [on('2026-03-10', 0), on('2026-03-02', 1000)], '2026-03-17')
  expect(cycle).toMatchObject({ weeks: [{ fell: false }, { volume: 0, fell: false }], advice: null })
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
  const cycle = trainingCycle(trainee(start_date ? { start_date } : null), [on(START, 100)], today)
  expect(cycle).toMatchObject({ advice, isDeloadOver })
})

test('without a known start there is no cycle', () => {
  expect(trainingCycle({ training_cycle_start: null, coaching_start: '', deload: null }, [])).toBeNull()
})
