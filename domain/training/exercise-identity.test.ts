/*
 * Checks how logged exercise names and muscle groups are mapped to the wording of each record
 * table. The same input is tried on the coach's table and the trainees' table, because the answers
 * may differ. Some expectations depend on the order of the rows, so reordering a table can fail
 * them.
 */
import { expect, test } from 'vitest'
import { COACH_EXERCISES, recordExerciseName, recordGroup, TRAINEE_EXERCISES } from './exercise-identity.ts'

const namesOf = (table: typeof COACH_EXERCISES) => Object.values(table).flatMap((group) => Object.keys(group))

// For example, 'לחיצת חזה בשיפוע שלילי עם מוט' shares 3 of its 6 words with two incline names in
// the coach's table. Both score 0.5, which just reaches the limit, and the earlier row wins.
// 'constructor' must come back unchanged, which a lookup in a plain object would not ensure.
test.each([
  ['bench-press', 'לחיצת חזה במוט חופשי', 'לחיצת חזה בשכיבה עם מוט'],
  ['  BENCH   Press ', 'לחיצת חזה במוט חופשי', 'לחיצת חזה בשכיבה עם מוט'],
  ["לחיצת חזה בסמית' מאשין", 'לחיצת חזה בסמית', "לחיצת חזה בסמית' מאשין"],
  ['לחיצת חזה בסמית׳ מאשין', 'לחיצת חזה בסמית', "לחיצת חזה בסמית' מאשין"],
  // Of equally similar names the first one wins, even if it is not the best.
  ['לחיצת חזה בשיפוע שלילי עם מוט', 'לחיצת חזה בשיפוע חיובי במוט חופשי', 'לחיצת חזה בשיפוע שלילי עם מוט'],
  ['לחיצת חזה עם מוט', 'לחיצת חזה במשקולות', 'לחיצת חזה בשכיבה עם מוט'],
  ['סקוואט קדמי', 'סקוואט חופשי', 'סקוואט קדמי'],
  // Trainees’ records only count in the same exercise.
  ['לחיצת חזה במכונה', 'לחיצת חזה במשקולות', 'לחיצת חזה במכונה'],
  ['האק סקוואט במכונה', 'האק סקוואט', 'האק סקוואט'],
  ['דיפס מקבילים', 'דיפס מקבילים', 'מקבילים'],
  ['split squat', 'לאנץ בולגרי', 'ספליט סקוואט'],
  ['Pull Up', 'Pull Up', 'עליות מתח Chin Up'],
  ['pull up wide', 'pull up wide', 'pull up wide'],
  ['Cable fly', 'Cable fly', 'Cable fly'],
  ['דדליפט רומני רגל רגל', 'דדליפט רומני רגל רגל', 'דדליפט עם רגל אחת'],
  ['constructor', 'constructor', 'constructor'],
  ['', '', ''],
])('%j is %j in the coach’s table and %j in the trainees’', (logged, coach, trainee) => {
  expect(recordExerciseName(logged, COACH_EXERCISES)).toBe(coach)
  expect(recordExerciseName(logged, TRAINEE_EXERCISES)).toBe(trainee)
})

test('the trainees’ table knows all but five of the coach’s names', () => {
  const known = new Set(namesOf(TRAINEE_EXERCISES))
  // An unknown name comes back unchanged, so it's strange if the result is not a main name of the
  // trainees' table.
  const strange = namesOf(COACH_EXERCISES).filter(
    (name) => !known.has(recordExerciseName(name, TRAINEE_EXERCISES)),
  )
  expect(strange).toEqual([
    'חתירה בסמית',
    'יד קדמית במוט',
    'יד קדמית בדאמבלים',
    'לחיצה צרה בסמית',
    'הרחקת כתפיים',
  ])
})

// A later row takes over a shared alias. If that alias were another exercise's main name, that
// exercise would lose its own name.
test.each([COACH_EXERCISES, TRAINEE_EXERCISES])('every exercise keeps its own name', (table) => {
  for (const name of namesOf(table)) expect(recordExerciseName(name, table)).toBe(name)
})

test('both names of the quadriceps are one group, and only the Bulgarian lunge always belongs to it', () => {
  expect(recordGroup('סקוואט', 'ארבע ראשי', COACH_EXERCISES)).toBe('4 ראשי')
  expect(recordGroup('סקוואט', '4 ראשי', TRAINEE_EXERCISES)).toBe('ארבע ראשי')
  expect(recordGroup('לאנץ בולגרי', 'רגליים', COACH_EXERCISES)).toBe('4 ראשי')
  expect(recordGroup('סקוואט', 'רגליים', TRAINEE_EXERCISES)).toBe('רגליים')
})
