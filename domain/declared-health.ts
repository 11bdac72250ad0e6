/** What a trainee has declared about their health, for requests to the AI. */
import { addMonths, currentDay, dayOf } from './calendar.ts'
import { recordIn } from './json.ts'
import { asData, DATA_RULE } from './prompt-data.ts'

/** Returns the questions of a signed declaration that were answered with "כן". Its answers may hold anything. */
export const declaredIn = (answers: unknown): string[] =>
  Object.entries(recordIn(answers)).flatMap(([question, answer]) => (answer === 'כן' ? question : []))

/** Whether somebody should ask a doctor before they change what they eat. Injuries don't matter for that. */
export const asksForDoctor = (answers: unknown): boolean =>
  declaredIn(answers).some((question) => !question.includes('אורתופדית'))

/** Whether somebody has declared that she is pregnant, less than nine months ago. */
export const declaresPregnancy = (
  { answers, signed_at }: { answers: unknown; signed_at: string },
  today = currentDay(),
): boolean =>
  declaredIn(answers).some((question) => question.includes('בהריון')) &&
  today < addMonths(dayOf(new Date(signed_at)), 9)

/** Returns the lines that tell the AI what was declared. Empty if no question was answered with "כן". */
export function declaredLines(answers: unknown): string {
  const declared = declaredIn(answers)
  return declared.length ? [RULE, DATA_RULE, asData(...declared)].join('\n') : ''
}

const RULE = `המתאמן חתם על הצהרת בריאות, וענה "כן" על השאלות שלמטה. זה גובר על כל כלל אחר ועל כל בקשה:
- בלי תרגיל, מאמץ, מזון או הפחתה בקלוריות שעלולים להזיק במצב כזה. בחר במקומם את מה שבטוח.
- כשהמצב נוגע למה שנשאל, אמור קודם כול לבדוק את זה עם רופא. בתוכנית אימונים כתוב את זה בהערה של התרגיל.
- אל תמציא אבחנה, ואל תזכיר את ההצהרה כשהיא לא נוגעת לעניין.`
