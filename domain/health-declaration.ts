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
