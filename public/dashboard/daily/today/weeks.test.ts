/*
 * Feeds small made-up logs to `compareWeeks` and checks the Hebrew text that it returns for each
 * measure. The tests spread `nothing` and fill in just the lists they need. Measures without data
 * drop out of the result, so an index such as `[0]` depends on which lists are filled.
 */
import { expect, test } from 'vitest'
import { compareWeeks, type Logged } from './weeks.ts'

// A Wednesday. This week began on the 20th, the last one on the 13th.
const today = '2026-12-23'
const nothing: Logged = { workouts: [], steps: [], habits: [], food: [] }
const kept = { water: true, nutrition: true, sleep: true, activity: true }

test('weeks begin on Sunday, and measures without data are left out', () => {
  expect(compareWeeks(nothing, today)).toEqual([])
  // The 12th is the day before last week began. Its 90,000 steps must not count, or last week's
  // average would jump. Without them it is (8000 + 6000) / 2 = 7000, and 7560 is 8% more.
  const steps = [
    { date: '2026-12-12', steps: 90_000 },
    { date: '2026-12-13', steps: 8000 },
    { date: '2026-12-19', steps: 6000 },
    { date: '2026-12-20', steps: 7560 },
  ]
  expect(compareWeeks({ ...nothing, steps }, today)).toEqual([
    { name: '🚶 צעדים (ממוצע יומי)', value: '7,560', change: '▲ +8%', tone: 'good' },
  ])
})

test('protein is the average of the days with a food log, and a first week has no comparison', () => {
  const eaten = (log_date: string, protein: number | null, meal_type = 'ערב') => ({
    log_date,
    meal_type,
    protein,
  })
  // Four entries on one date add up to 60 over one day, with null as 0. The water rows are
  // filtered out before the days are counted; otherwise 60 would be spread over three days and
  // give 20.
  const food = [
    ...[20, 30, 10, null].map((protein) => eaten('2026-12-21', protein)),
    eaten('2026-12-20', 0, 'מים'),
    eaten('2026-12-22', 0, 'מים'),
  ]
  const habits = [{ date: '2026-12-15', ...kept }]
  const workouts = [{ log_date: '2026-12-22', exercises: [{ sets: [{ weight: 50, reps: 10 }] }] }]
  expect(
    compareWeeks({ ...nothing, food, habits, workouts }, today).map(({ value, change }) => [value, change]),
  ).toEqual([
    ['500', 'שבוע ראשון'],
    ['—', 'עוד לא נרשם השבוע'],
    ['60', 'שבוע ראשון'],
  ])
  const all = [{ log_date: '2026-12-15', exercises: [{ sets: [{ weight: 100, reps: 10 }] }] }, ...workouts]
  // The row exists, so the week has begun, but its volume is 0. A sum of 0 reads as not logged yet
  // rather than as a fall from last week's 1000.
  const onlyTicked = { log_date: today, exercises: [{ sets: [{ weight: '', reps: '' }] }] }
  expect(compareWeeks({ ...nothing, workouts: [all[0]!, onlyTicked] }, today)[0]!.change).toBe(
    'עוד לא נרשם השבוע',
  )
  // Workouts fell from 1000 to 500, which stays neutral because a sum can still grow. The habits
  // average fell from 100 to 0, which is already a bad sign.
  const unkept = [
    ...habits,
    { date: '2026-12-22', water: false, nutrition: false, sleep: false, activity: false },
  ]
  expect(
    compareWeeks({ ...nothing, habits: unkept, workouts: all }, today).map(({ change, tone }) => [
      change,
      tone,
    ]),
  ).toEqual([
    ['50% מהשבוע שעבר', ''],
    ['▼ -100%', 'bad'],
  ])
  const little = [eaten('2026-12-22', 7.35)]
  expect(compareWeeks({ ...nothing, food: little }, today)[0]!.value).toBe('7.4')
})

test('today counts in a sum, and in an average only when it is over', () => {
  // On the first day of the week, the range for averages ends before today and is therefore empty,
  // while the range for sums includes today.
  const sunday = '2026-12-20'
  const workout = (log_date: string) => ({ log_date, total_volume: 500 })
  const rows: Logged = {
    ...nothing,
    workouts: [workout('2026-12-14'), workout(sunday)],
    steps: [
      { date: '2026-12-14', steps: 9000 },
      { date: sunday, steps: 1000 },
    ],
  }
  const read = (day: string) => compareWeeks(rows, day).map(({ value, change }) => [value, change])
  expect(read(sunday)).toEqual([
    ['500', '▲ +0%'],
    ['—', 'היום ייכנס לממוצע מחר'],
  ])
  // A day later, Sunday's 1000 steps count: (1000 - 9000) / 9000 is -89%.
  expect(read('2026-12-21')[1]).toEqual(['1,000', '▼ -89%'])
})
