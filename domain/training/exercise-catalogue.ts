/** The words of the platform's exercise table, and how the AI is asked for more rows in them. */
import { namedRecords, oneOf, textIn } from '../read-json.ts'
import { MUSCLES } from './plan.ts'

/** The main groups are those of a plan's days. */
export const MUSCLE_GROUPS: readonly string[] = MUSCLES

/** By group. */
export const MUSCLE_PARTS: Readonly<Record<string, readonly string[]>> = {
  חזה: ['חזה עליון', 'חזה אמצעי', 'חזה תחתון', 'חזה פנימי'],
  גב: ['רוחב גב', 'גב עליון', 'טרפזים', 'גב תחתון', 'זוקפי גב'],
  כתפיים: ['כתף קדמית', 'כתף צידית', 'כתף אחורית'],
  'יד קדמית': ['ראש ארוך', 'ראש קצר', 'ברכיאליס'],
  'יד אחורית': ['ראש ארוך', 'ראש לטרלי', 'ראש מדיאלי'],
  אמות: ['כופפי אמה', 'פושטי אמה', 'כוח אחיזה'],
  '4 ראשי': ['קוואדס חיצוני', 'קוואדס פנימי', 'קוואדס אמצעי'],
  המסטרינג: ['חלק פנימי', 'חלק חיצוני'],
  ישבן: ['גלוטס מקסימוס', 'גלוטס מדיוס'],
  עגל: ['תאומים', 'סולאוס', 'טיביאליס'],
  ליבה: ['בטן עליונה', 'בטן תחתונה', 'אלכסונים', 'עומק ליבה'],
} satisfies Record<(typeof MUSCLES)[number], readonly string[]>

/** The same groups as one looks for them: the back of the arm before its front. */
export const EX_MUSCLES: readonly string[] = [
  ...['חזה', 'גב', 'כתפיים', 'יד אחורית', 'יד קדמית', 'אמות'],
  ...['4 ראשי', 'המסטרינג', 'ישבן', 'עגל', 'ליבה'],
]

export const EQUIPMENT: readonly string[] = [
  ...['משקל גוף', 'בר / מוט', 'משקולות', 'כבל', 'מכונה', 'סמיט', 'TRX / רצועות', 'קטלבל'],
]

export const LEVELS: readonly string[] = ['מתחיל', 'ביניים', 'מתקדם', 'כל הרמות']

export const exercisesPrompt = (
  request: string,
): string => `החזר אך ורק מערך JSON של תרגילים, בלי שום טקסט מחוץ לסוגריים המרובעים.
כלל ראשון: הוסף רק תרגילים שקשורים ישירות לבקשה, ולא שום תרגיל אחר.

בקשה: "${request}"

הערכים המותרים:
muscle_group: ${MUSCLE_GROUPS.join(' | ')}
equipment: ${EQUIPMENT.join(' | ')}
difficulty: ${LEVELS.join(' | ')}

דוגמה לתרגיל, name בעברית:
{"name":"לחיצת חזה עם משקולות","muscle_group":"חזה","sub_muscle_group":"חזה אמצעי","equipment":"משקולות","difficulty":"ביניים"}`

/** What the AI listed, as rows of the table. */
export const exercisesFrom = (list: readonly unknown[]) =>
  namedRecords(list).map(({ name, muscle_group, sub_muscle_group, equipment, difficulty }) => ({
    name,
    muscle_group: groupIn(muscle_group),
    sub_muscle_group: textIn(sub_muscle_group),
    equipment: oneOf(EQUIPMENT, equipment) ?? 'מכונה',
    difficulty: oneOf(LEVELS, difficulty) ?? 'ביניים',
  }))

/** "גב עליון" is of the back. */
const groupIn = (given: unknown): string =>
  oneOf(MUSCLE_GROUPS, given) ?? MUSCLE_GROUPS.find((group) => textIn(given).includes(group)) ?? 'ליבה'
