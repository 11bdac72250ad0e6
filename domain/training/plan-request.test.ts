/*
 * Checks what is passed on from the coach's choices and what is read out of the typed request. The
 * first test compares the complete picker lines for two trainees, one with full details and one
 * with hardly any. The others run typical requests through the detectors for an own split and for
 * powerlifting, including refusals and past events that must not count as wishes.
 */
import { expect, test } from 'vitest'
import { hasCustomStructure, isPowerlifting, planPickerLine } from './plan-request.ts'

const man = {
  gender: 'male',
  age: 31,
  height: 180,
  current_weight: 82.5,
  activity_level: 'בינונית',
  injuries: [],
}
/**
 * The gender is stored in Hebrew here and in English above; both must be understood. Missing
 * details are left out of the facts.
 */
const woman = {
  gender: 'נקבה',
  age: null,
  height: null,
  current_weight: null,
  activity_level: null,
  injuries: null,
}

// A choice stands on the first line without a condition. What wasn't chosen moves behind "if the
// request doesn't say otherwise", with 3 workouts for the woman and 4 for the man.
test.each([
  ['nothing', null, '', man, 'אם הבקשה לא אומרת אחרת: 4 אימונים בשבוע · ללא דגש לקבוצת שריר מסוימת'],
  ['nothing', null, '', woman, 'אם הבקשה לא אומרת אחרת: 3 אימונים בשבוע · ללא דגש לקבוצת שריר מסוימת'],
  ['five', 5, '', woman, '5 אימונים בשבוע\nאם הבקשה לא אומרת אחרת: ללא דגש לקבוצת שריר מסוימת'],
  ['a focus', null, 'chest', man, 'דגש חזה\nאם הבקשה לא אומרת אחרת: 4 אימונים בשבוע'],
  ['both', 5, 'glutes', woman, '5 אימונים בשבוע · דגש ישבן'],
])('with %s chosen, only that comes before the request', (_what, workouts, focus, trainee, lines) => {
  const facts =
    trainee === man ? 'מגדר: גבר · גיל 31 · גובה 180 ס"מ · משקל 82.5 ק"ג · רמת פעילות: בינונית' : 'מגדר: אישה'
  expect(planPickerLine(workouts, focus, trainee)).toBe(`${lines}\n${facts}`)
})

/** Usual requests, and whether they replace the coach's default week or ask for powerlifting. */
test.each([
  ['5 ימים מסה', ''],
  ['4 ימים מסה, חדר כושר מלא, מתקדם, דגש על חזה עליון', ''],
  ['3 אימונים פול באדי בבית עם משקולות, מתחילה', 'own week'],
  ['חיטוב, 4 ימים, כאב בכתף שמאל — בלי לחיצות מעל הראש', ''],
  ['יום א חזה ויד אחורית, יום ב גב ויד קדמית, יום ג רגליים', 'own week'],
  ['Push Pull Legs פעמיים בשבוע', 'own week'],
  ['Upper/Lower 4 ימים', 'own week'],
  ['PPL 6 ימים', 'own week'],
  ['ABC 3 ימים', 'own week'],
  ['A - חזה, B - גב, C - רגליים', 'own week'],
  ['4 ימים, פלג עליון/תחתון', 'own week'],
  ['4 ימים עם abs בסוף', ''],
  ['יום ראשון רגליים, יום רביעי פלג עליון', 'own week'],
  ['אימון א: חזה וכתפיים, אימון ב: גב ורגליים', 'own week'],
  ['כל יום אימון 45 דקות, ויום בשבוע מנוחה', ''],
  ['אימון push אחד קצר', ''],
  ['אי אפשר לה ביום שישי', ''],
  ['אי אפשר לה ביום שישי, וביום שלישי רק חצי שעה, כי היא עובדת במשמרות ומגדלת שלושה ילדים קטנים לבד', ''],
  ['לא upper lower, עשינו את זה חצי שנה', ''],
  ['סיימה PUSH PULL LEGS, רוצה פול בודי', 'own week'],
  ['הכנה לתחרות כוח, 4 ימים', 'powerlifting'],
  ['בלי כוח מרבי, יש לה פריצת דיסק', ''],
  ['אחרי תחרות כוח, חודש רגוע', ''],
])('the request %j means: %s', (request, meaning) => {
  // The goal is null, so the words alone decide. Both detectors run on every request, so a row
  // also fails if the other one responds. A weekday without a muscle is no split day, even in a
  // request of more than 80 characters.
  const found = [hasCustomStructure(request) && 'own week', isPowerlifting(null, request) && 'powerlifting']
  expect(found.filter(Boolean).join()).toBe(meaning)
})

test('the request’s words decide about powerlifting, and otherwise the trainee’s goal', () => {
  // The goal holds unless the request refuses powerlifting. A competition that is over is neither
  // a wish nor a refusal, so the goal still counts.
  const isFor = (request: string) => isPowerlifting('powerlifting', request)
  expect(['3 אימונים', 'אחרי תחרות כוח, בלוק נפח', 'בלי כוח מרבי החודש'].map(isFor)).toEqual([
    true,
    true,
    false,
  ])
})
