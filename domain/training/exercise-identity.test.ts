import { expect, test } from 'vitest'
import { COACH_EXERCISES, normalizeRecEx, recordGroup, TRAINEE_EXERCISES } from './exercise-identity.ts'

const namesOf = (table: typeof COACH_EXERCISES) => Object.values(table).flatMap((group) => Object.keys(group))

test.each([
  ['bench-press', 'לחיצת חזה במוט חופשי', 'לחיצת חזה בשכיבה עם מוט'],
  ['  BENCH   Press ', 'לחיצת חזה במוט חופשי', 'לחיצת חזה בשכיבה עם מוט'],
  ["לחיצת חזה בסמית' מאשין", 'לחיצת חזה בסמית', "לחיצת חזה בסמית' מאשין"],
  ['לחיצת חזה בסמית׳ מאשין', 'לחיצת חזה בסמית', "לחיצת חזה בסמית' מאשין"],
  // Of equally near names the first one wins, also where it is not the best.
  ['לחיצת חזה בשיפוע שלילי עם מוט', 'לחיצת חזה בשיפוע חיובי במוט חופשי', 'לחיצת חזה בשיפוע שלילי עם מוט'],
  ['לחיצת חזה עם מוט', 'לחיצת חזה במשקולות', 'לחיצת חזה בשכיבה עם מוט'],
  ['סקוואט קדמי', 'סקוואט חופשי', 'האק סקוואט'],
  ['דיפס מקבילים', 'דיפס מקבילים', 'מקבילים'],
  ['split squat', 'לאנץ בולגרי', 'ספליט סקוואט'],
  ['Pull Up', 'Pull Up', 'עליות מתח Chin Up'],
  ['pull up wide', 'pull up wide', 'pull up wide'],
  ['Cable fly', 'Cable fly', 'Cable fly'],
  ['דדליפט רומני רגל רגל', 'דדליפט רומני רגל רגל', 'דדליפט עם רגל אחת'],
  ['constructor', 'constructor', 'constructor'],
  ['', '', ''],
])('%j is %j to a coach and %j to a trainee', (logged, coach, trainee) => {
  expect(normalizeRecEx(logged, COACH_EXERCISES)).toBe(coach)
  expect(normalizeRecEx(logged, TRAINEE_EXERCISES)).toBe(trainee)
})

test('trainees know the coach’s names, but for five', () => {
  const known = new Set(namesOf(TRAINEE_EXERCISES))
  const strange = namesOf(COACH_EXERCISES).filter(
    (name) => !known.has(normalizeRecEx(name, TRAINEE_EXERCISES)),
  )
  expect(strange).toEqual([
    'חתירה בסמית',
    'יד קדמית במוט',
    'יד קדמית בדאמבלים',
    'לחיצה צרה בסמית',
    'הרחקת כתפיים',
  ])
})

test.each([COACH_EXERCISES, TRAINEE_EXERCISES])('every exercise keeps its own name', (table) => {
  for (const name of namesOf(table)) expect(normalizeRecEx(name, table)).toBe(name)
})

test('the quadriceps are one group under either name, and the Bulgarian lunge stands there alone', () => {
  expect(recordGroup('סקוואט', 'ארבע ראשי', COACH_EXERCISES)).toBe('4 ראשי')
  expect(recordGroup('סקוואט', '4 ראשי', TRAINEE_EXERCISES)).toBe('ארבע ראשי')
  expect(recordGroup('לאנץ בולגרי', 'רגליים', COACH_EXERCISES)).toBe('4 ראשי')
  expect(recordGroup('סקוואט', 'רגליים', TRAINEE_EXERCISES)).toBe('רגליים')
})
