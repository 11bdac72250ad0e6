/** Explains when a workout is taken off the punch card, and when it is refunded. */
import { html } from 'lit-html'
import { openSheet } from '../../../ui/sheet.ts'

/**
 * Builds the text once, when the module loads, and shows the same template at each opening. The
 * hours and days are fixed wording, not taken from the code that punches or refunds, so a change
 * to those rules has to be repeated here by hand.
 */
const terms = html`
  <div class="stack">
    <p><b class="tone gold">🎫 ניקוב</b> — האימון יורד מהכרטיסייה אוטומטית <b>24 שעות לפני</b> תחילת האימון.</p>
    <p><b class="tone good">↩️ ביטול עם זיכוי</b> — ביטול עד <b>יום עסקים אחד</b> לפני האימון מחזיר את האימון לכרטיסייה (סופ״ש לא נספר).</p>
    <p><b class="tone bad">🔥 ביטול מאוחר</b> — ביטול בתוך <b>24 שעות</b> לפני האימון — האימון נשרף ולא מוחזר.</p>
    <p><b class="tone good">📋 רשימת המתנה</b> — שובצת ממנה פחות מ-36 שעות לפני האימון? אפשר לבטל <b>עד תחילת האימון</b>, והוא יישאר בכרטיסייה.</p>
    <p><b class="tone cold">✏️ יתרה</b> — רק בעל הסטודיו יכול לעדכן ידנית את מספר האימונים שנותרו.</p>
  </div>`

export const openStudioTerms = (): unknown => openSheet({ title: '📄 תנאי שימוש — כרטיסיית אימונים' }, terms)
