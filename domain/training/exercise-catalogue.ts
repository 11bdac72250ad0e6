/** The allowed values of the platform's exercise table, and the AI prompt that requests more exercises for it. */
import { namedRecords, oneOf, textIn } from '../read-json.ts'
import { MUSCLES } from './plan.ts'

/** The main muscle groups, the same as in training plans. */
export const MUSCLE_GROUPS: readonly string[] = MUSCLES

/** The parts of each muscle group. */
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

/** The same groups in the order of the filter: triceps before biceps. */
export const MUSCLE_FILTER: readonly string[] = [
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

/** Converts the AI's list to rows of the table. Replaces invalid values with defaults. */
export const exercisesFrom = (list: readonly unknown[]) =>
  namedRecords(list).map(({ name, muscle_group, sub_muscle_group, equipment, difficulty }) => ({
    name,
    muscle_group: groupIn(muscle_group),
    sub_muscle_group: textIn(sub_muscle_group),
    equipment: oneOf(EQUIPMENT, equipment) ?? 'מכונה',
    difficulty: oneOf(LEVELS, difficulty) ?? 'ביניים',
  }))

/** Finds the main group, also from the name of a part: "גב עליון" belongs to "גב". */
const groupIn = (given: unknown): string =>
  oneOf(MUSCLE_GROUPS, given) ?? MUSCLE_GROUPS.find((group) => textIn(given).includes(group)) ?? 'ליבה'
