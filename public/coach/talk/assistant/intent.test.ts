/*
 * Checks how a typed line becomes an intent, one line and its expected result per row. The rows
 * cover commands with both readings of a name, each kind of question, and lines that fall through
 * to a trainee's name. Several depend on the order of the checks in `intentOf`, such as a name
 * that contains a question's word.
 */
import { expect, test } from 'vitest'
import { intentOf } from './intent.ts'

test.each([
  ['תזכורת דנה', { kind: 'reminder', who: 'דנה' }],
  ['  שלח תזכורת לדנה לוי ', { kind: 'reminder', who: 'דנה לוי', whole: 'לדנה לוי' }],
  ['תזכורת ליאור', { kind: 'reminder', who: 'יאור', whole: 'ליאור' }],
  ['הקפא את דנה 10', { kind: 'freeze', who: 'דנה', days: 10, whole: 'דנה 10' }],
  ['הקפא איתן 30 ימים', { kind: 'freeze', who: 'איתן', days: 30 }],
  ['הקפא את דנה 2 ל-45 יום', { kind: 'freeze', who: 'דנה 2', days: 45 }],
  ['הקפא דנה ל־10 ימים', { kind: 'freeze', who: 'דנה', days: 10 }],
  ['הקפא דנה לוי ל 7 ימים', { kind: 'freeze', who: 'דנה לוי', days: 7 }],
  ['הקפא דנה לוי', { kind: 'freeze', who: 'דנה לוי', days: 14 }],
  ['הקפא דנה 0', { kind: 'freeze', who: 'דנה', days: 0, whole: 'דנה 0' }],
  ['הפשר את דנה', { kind: 'unfreeze', who: 'דנה' }],
  ['מה אתה יודע?', { kind: 'help' }],
  ['הכנסה החודש', { kind: 'revenue' }],
  ['מי חייב כסף', { kind: 'debts' }],
  ['מי בסיכון', { kind: 'risk' }],
  ['מי מסיים היום', { kind: 'ending' }],
  ['מי לא נכנס שבוע', { kind: 'away' }],
  ['NoShow', { kind: 'noShows' }],
  ['נו-שואו', { kind: 'noShows' }],
  ['כמה לקוחות פעילים', { kind: 'count' }],
  ['סיכום היום', { kind: 'summary' }],
  ['פרטי לקוח דנה לוי', { kind: 'details', who: 'דנה לוי' }],
  ['פרטי לקוח חובב לוי', { kind: 'details', who: 'חובב לוי' }],
  ['מידע על הלקוח דנה', { kind: 'details', who: 'דנה' }],
  ['אפשר תזכורת לדנה', { kind: 'details', who: 'אפשר תזכורת לדנה' }], // a command counts only at the start
  ['dana@example.test', { kind: 'details', who: 'dana@example.test' }],
])('understands "%s"', (line, intent) => {
  // `toEqual` also fails on an extra property with a value, so a row without `whole` proves that
  // the line has just one reading.
  expect(intentOf(line)).toEqual(intent)
})
