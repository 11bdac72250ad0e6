import { addDays, dayOf, isFrozen } from './calendar.ts'

/** The health questions that trainees answer before they train. Answers are stored under the question's full text. */
export const HEALTH_QUESTIONS = [
  'האם רופא קבע שאתה סובל ממחלת לב או בעיה לבבית?',
  'האם אתה חש כאבים בחזה בזמן מאמץ גופני?',
  'האם חווית סחרחורת או איבוד הכרה בחודש האחרון?',
  'האם אתה סובל מלחץ דם גבוה או סוכרת?',
  'האם יש לך בעיה אורתופדית שעלולה להחמיר במאמץ?',
  'האם אתה נוטל תרופות באופן קבוע?',
  'האם עברת ניתוח בשנה האחרונה?',
  'האם את בהריון? (אם רלוונטי)',
] as const

/** Columns of the trainee's row. */
type Joined = Record<'created_at' | 'agreed_at' | 'unfrozen_at' | 'frozen_until', string | null>

/**
 * Returns the moment from which a trainee's signed declaration counts. People who are added again, or come back from a
 * freeze, sign a new one. The coach can't see declarations from before `agreed_at`.
 */
export function declarationSince(
  { created_at, agreed_at, unfrozen_at, frozen_until }: Joined,
  now = new Date(),
): Date {
  const isBack = frozen_until && !isFrozen(frozen_until, dayOf(now))
  const moments = [created_at, agreed_at, unfrozen_at, isBack && `${addDays(frozen_until, 1)}T00:00`]
  return new Date(Math.max(...moments.map((moment) => Date.parse(moment || '') || 0)))
}
