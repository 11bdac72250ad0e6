/** Explains when a workout is taken off the punch card, and when it is refunded. */
import { html } from 'lit-html'
import { openSheet } from '../../../ui/sheet.ts'

const TERMS = [
  ['🎫 ניקוב', 'gold', html`האימון יורד מהכרטיסייה אוטומטית <b>24 שעות לפני</b> תחילת האימון.`],
  [
    '↩️ ביטול עם זיכוי',
    'good',
    html`ביטול עד <b>יום עסקים אחד</b> לפני האימון מחזיר את האימון לכרטיסייה (סופ״ש לא נספר).`,
  ],
  ['🔥 ביטול מאוחר', 'bad', html`ביטול בתוך <b>24 שעות</b> לפני האימון — האימון נשרף ולא מוחזר.`],
  ['✏️ יתרה', 'cold', html`רק בעל הסטודיו יכול לעדכן ידנית את מספר האימונים שנותרו.`],
] as const

export const openStudioTerms = (): unknown =>
  openSheet(
    { title: '📄 תנאי שימוש — כרטיסיית אימונים' },
    html`<div class="stack">${TERMS.map(([label, tone, text]) => html`<p><b class=${`tone ${tone}`}>${label}</b> — ${text}</p>`)}</div>`,
  )
