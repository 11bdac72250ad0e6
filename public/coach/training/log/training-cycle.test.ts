import { expect, test } from 'vitest'
import { trainingCycle } from './training-cycle.ts'

const START = '2026-03-01'
const on = (log_date: string, total_volume: number | null) => ({ log_date, total_volume })
const trainee = (deload: object | null = null) => ({
  training_cycle_start: START,
  coaching_start: '2026-01-01',
  deload,
})

test('a week is compared with the last one in which he trained, and what was before the cycle does not count', () => {
  const logs = [on('2026-03-23', 900), on('2026-03-10', 600), on('2026-03-08', 400.4), on('2026-02-28', 9000)]
  expect(trainingCycle(trainee(), logs, '2026-03-24')).toMatchObject({
    week: 4,
    weeks: [
      { week: 2, volume: 1000, fell: false },
      { week: 4, volume: 900, fell: true },
    ],
    advice: 'ירידה בביצועים בשבוע 4',
  })
})

test.each([
  ['2026-04-18', null, null, false],
  ['2026-04-19', null, 'שבוע 8 — חלון דילאוד 8-12', false],
  ['2026-04-19', '2026-04-19', null, false],
  ['2026-05-23', '2026-04-19', null, false],
  ['2026-05-24', '2026-04-19', 'שבוע 13 — חלון דילאוד 8-12', true],
])('on %s, with a deload from %s, the advice is %s', (today, start_date, advice, isDeloadOver) => {
  const cycle = trainingCycle(trainee(start_date ? { start_date } : null), [on(START, 100)], today)
  expect(cycle).toMatchObject({ advice, isDeloadOver })
})

test('nothing tells when the cycle began: there is none', () => {
  expect(trainingCycle({ training_cycle_start: null, coaching_start: '', deload: null }, [])).toBeNull()
})
