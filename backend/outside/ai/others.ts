/** Requests that are answered in the same words each time. */
import type { AiRequest, Kind } from './request.ts'

const exercises = [
  ['כפיפת מרפקים בכבל', 'יד קדמית', 'כבל', 'מתחיל'],
  ['לאנג׳ הליכה', '4 ראשי', 'משקולות', 'ביניים'],
].map(([name, muscle_group, equipment, difficulty]) => ({
  name,
  muscle_group,
  sub_muscle_group: '',
  equipment,
  difficulty,
}))

const foods = [
  { name: 'עדשים שחורות מבושלות', category: 'קטניות', calories: 116, protein: 9, carbs: 20, fat: 0.4 },
  { name: 'קינואה מבושלת', category: 'פחמימות', calories: 120, protein: 4.4, carbs: 21, fat: 1.9 },
]

export const report: Kind = {
  of: 'report',
  begins: 'אתה אנליסט כושר',
  answer: () =>
    `💪 מה התחזק — לחיצת חזה: מ-60 ל-67.5 ק"ג. סקוואט: מ-80 ל-90 ק"ג.
⚠️ מה תקוע — חתירה: אותו משקל בשלושת האימונים האחרונים.
📈 קצב ומשקל — ירידה של כ-0.4 ק"ג בשבוע, בקצב שמתאים למטרה.
🎯 המלצות: להוסיף סט לחתירה, לשמור על נפח הרגליים, לבדוק שינה בצ׳ק-אין הבא.`,
}

/** What is added to a library is asked for by the fields it should have; all else is a chat. */
export function otherAnswer({ text }: AiRequest): object[] | string {
  if (/sub_muscle_group/.test(text)) return exercises
  if (/JSON/.test(text) && /category/.test(text)) return foods
  return 'היי! שמתי לב למה שכתבת. בוא נמשיך לפי התוכנית, ונעבור על זה יחד השבוע.'
}
