/** Short answers of the AI stand-in, most of them always the same. */
import type { Kind } from './request.ts'

export const report: Kind = {
  of: 'report',
  begins: 'אתה אנליסט כושר',
  answer: () =>
    `**💪 מה התחזק**
- **לחיצת חזה:** מ-60 ל-67.5 ק"ג
- **סקוואט:** מ-80 ל-90 ק"ג

**⚠️ מה תקוע**
- **חתירה:** אותו משקל בשלושת האימונים האחרונים

**📈 קצב ומשקל**
- ירידה של כ-0.4 ק"ג בשבוע, בקצב שמתאים למטרה

**🎯 המלצות**
1. להוסיף סט לחתירה.
2. לשמור על נפח הרגליים.
3. לבדוק שינה בצ׳ק-אין הבא.`,
}

/** Writes to a trainee who has drifted away. */
export const winBack: Kind = {
  of: 'win-back',
  begins: "אתה כותב הודעות צ'אט קצרות בשם מאמן כושר",
  answer({ text }) {
    const [, name = ''] = /^\| הלקוח: (\S+)/m.exec(text) ?? []
    return `היי ${name}, כבר כמה ימים שלא ראיתי אותך באפליקציה 🙂 מה דעתך לחזור בקטן: אימון אחד של 25 דקות השבוע, ואני מכין לך אותו מראש?`
  },
}

/** Describes the same plate for every photo. */
export const foodPhoto: Kind = {
  of: 'food-photo',
  begins: 'אתה דיאטן ספורט. נתח את תמונת הארוחה',
  answer({ system }) {
    const left = Number(/\((-?\d+) קק"ל/.exec(system)?.[1] ?? 0) - 626
    return `🍽️ מה זיהיתי: חזה עוף (150 גרם), אורז מבושל (200 גרם), סלט ירקות (150 גרם), שמן זית (10 גרם)
🔥 סה"כ משוער: 600-700 קק"ל | חלבון ~53g | פחמימה ~61g | שומן ~16g
💡 ${left > 0 ? `אחרי הארוחה הזו יישארו לך כ-${left} קק"ל להיום.` : 'זה יותר ממה שנשאר להיום — חצי מנה תתאים יותר.'}`
  },
}

/** Answers requests that match no `Kind`. */
export const otherAnswer = (): string =>
  'היי! שמתי לב למה שכתבת. בוא נמשיך לפי התוכנית, ונעבור על זה יחד השבוע.'
