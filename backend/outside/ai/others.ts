/** Fixed answers of the AI stand-in. */
import type { Kind } from './request.ts'

export const report: Kind = {
  of: 'report',
  begins: 'אתה אנליסט כושר',
  answer: () =>
    `💪 מה התחזק — לחיצת חזה: מ-60 ל-67.5 ק"ג. סקוואט: מ-80 ל-90 ק"ג.
⚠️ מה תקוע — חתירה: אותו משקל בשלושת האימונים האחרונים.
📈 קצב ומשקל — ירידה של כ-0.4 ק"ג בשבוע, בקצב שמתאים למטרה.
🎯 המלצות: להוסיף סט לחתירה, לשמור על נפח הרגליים, לבדוק שינה בצ׳ק-אין הבא.`,
}

/** Answers requests that match no `Kind`. */
export const otherAnswer = (): string =>
  'היי! שמתי לב למה שכתבת. בוא נמשיך לפי התוכנית, ונעבור על זה יחד השבוע.'
