/*
 * Pins the text that reportRequest puts in its first message, without asking the AI. The rows are
 * written oldest first, because the digest keeps the order it is given and doesn't sort. One test
 * compares the whole text, one only what depends on the exercise limit and the injuries, and one
 * expects null.
 */
import { expect, test } from 'vitest'
import { reportRequest } from './digest.ts'

const dana = { name: 'דנה לוי', email: 'dana@example.test', goal: 'cut', injuries: [] }
const set = (weight: string, reps: string) => ({ weight, reps, completed: true, set_type: 'working' })
const checkins = [
  { week_date: '2026-12-06', energy_level: 7, sleep_quality: 6, motivation: null, adherence: 9 },
]

test('the AI gets the best set of each workout, and one line for each other kind of data', () => {
  const workouts = [
    ['2026-12-01', [set('60', '8'), set('62.5', '8'), set('70', '')], 4200.4],
    ['2026-12-08', [set('65', '8')], null],
    ['2026-12-10', [set('', '')], 0],
  ].map(([log_date, sets, total_volume]) => ({
    log_date: log_date as string,
    exercises: [
      { name: 'סקוואט', sets },
      { name: 'מתח', sets: [set('', '8')] },
    ],
    total_volume: total_volume as number | null,
  }))
  const weights = [
    { date: '2026-12-01', weight: 66.2 },
    { date: '2026-12-02', weight: null },
  ]
  // The set of 70 has no reps, so 62.5×8 is the best of 12-01. The null volume is worked out from
  // the sets, 65 × 8 = 520, while 12-10 comes to 0 and is left out. Pull-ups without a weight get
  // no line.
  expect(
    reportRequest(dana, { workouts, weights, checkins })!.messages[0]!.content,
  ).toBe(`מתאמן: דנה לוי · מטרה: חיטוב
שיאי סטים לפי תרגיל (60 יום, כרונולוגי):
סקוואט: 12-01 62.5ק"ג×8 → 12-08 65ק"ג×8
נפח אימון כולל לפי תאריך: 12-01:4200, 12-08:520
משקל גוף: 12-01:66.2ק"ג
צ'ק-אינים (1-10): 12-06 אנרגיה7 שינה6 מוטיבציה— היצמדות9
כתוב את הדוח.`)
})

test('the AI judges the exercises done last, not those of an earlier plan, and knows the injuries', () => {
  const workout = (log_date: string, plan: string) => ({
    log_date,
    exercises: [...Array(12).keys()].map((nth) => ({ name: `${plan} ${nth}`, sets: [set('60', '8')] })),
    total_volume: null,
  })
  const workouts = [workout('2026-11-01', 'ישן'), workout('2026-12-01', 'חדש')]
  const trainee = { ...dana, injuries: [{ note: 'ברך שמאל', by: 'client', at: '2026-12-01' }] }
  const text = reportRequest(trainee, { workouts, weights: [], checkins })!.messages[0]!.content as string
  // The two plans have 24 exercises for 15 lines. The newer 12 stand last, which leaves room for 3
  // of the older ones.
  expect(text.match(/^ישן \d+/gm)).toEqual(['ישן 9', 'ישן 10', 'ישן 11'])
  expect(text.match(/^חדש \d+/gm)).toHaveLength(12)
  expect(text).toContain('\n| ברך שמאל\n')
})

test('check-ins alone are not enough for a report', () => {
  expect(reportRequest(dana, { workouts: [], weights: [], checkins })).toBeNull()
})
