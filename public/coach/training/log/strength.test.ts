/*
 * Checks which exercises the chart offers for a training day, and which set stands for each week.
 */
import { expect, test } from 'vitest'
import { exercisesToFollow, strengthByWeek } from './strength.ts'

const trainee = { training_cycle_start: '2026-03-01', coached_since: null, coaching_start: '2026-01-01' }
const set = (weight: string, reps: string, set_type = '') => ({ weight, reps, set_type, completed: true })
const log = (log_date: string, name: string, ...sets: object[]) => ({
  log_date,
  day_name: 'א',
  exercises: [{ name, sets }],
})

test.each([
  [['פרפר', 'לחיצת חזה במכונה'], ['לחיצת חזה במכונה'], true],
  [['היפ טראסט עם מוט', 'מרחיקים'], ['היפ טראסט עם מוט'], true],
  [['דדפליט', 'סקוואט'], ['דדפליט', 'סקוואט'], false],
  [['פרפר', '', 'פרפר', 'מרחיקים'], ['פרפר', 'מרחיקים'], false],
])('from the logged exercises %j, the chart offers %j', (logged, names, leavesOut) => {
  const day = { log_date: '2026-03-01', day_name: 'א', exercises: logged.map((name) => ({ name, sets: [] })) }
  expect(exercisesToFollow([day, { ...day, day_name: 'ב', exercises: [{ name: 'מתח' }] }], 'א')).toEqual({
    names,
    leavesOut,
  })
})

test('each week counts its strongest working set, and the newest of equal ones', () => {
  // Newest first, as `strengthByWeek` requires. In week 1, 90×10 gives 120 kilos on both 5 and 3
  // March, and the newer set stays because only a higher estimate replaces it. Week 2 drops out:
  // its sets lack reps or weight, or are a warm-up. The set of 27 February is before the cycle.
  const logs = [
    log('2026-03-17', 'סקוואט', set('80', '6')),
    log('2026-03-12', 'סקוואט', set('100', ''), set('120', '5', 'warm_up'), set('', '8')),
    log('2026-03-05', 'סקוואט', set('90', '10'), set('120', '1', 'failure')),
    log('2026-03-03', 'סקוואט', set('90', '10'), set('82.5', '5')),
    log('2026-02-27', 'סקוואט', set('200', '5')),
  ]
  // Week 3 fell although week 2 is missing: 96 is compared with the 120 of week 1.
  expect(strengthByWeek(trainee, logs, 'א', 'סקוואט')).toMatchObject([
    { week: 1, kilos: 120, best: (logs[2]!.exercises[0] as { sets: object[] }).sets[0], fell: false },
    { week: 3, kilos: 96, best: set('80', '6'), fell: true },
  ])
  expect(strengthByWeek(trainee, logs, 'ב', 'סקוואט')).toEqual([])
})
