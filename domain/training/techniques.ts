/** Training techniques: names, explanations, and warnings about combinations that don't belong in one workout. */
import type { StoredDay } from './plan.ts'

/**
 * An entry of `TECHNIQUES`, which `techniqueOf` searches by key. `techniqueWarnings` doesn't use
 * the list but names some keys itself, so a key changed here must be changed there too, or its
 * warning silently stops appearing.
 */
interface Technique {
  /** The value stored in the plan. */
  key: string
  name: string
  /**
   * Empty for `none`.
   */
  explanation: string
}

/** All techniques, in the order of the editor's list. */
export const TECHNIQUES: readonly Technique[] = [
  { key: 'none', name: 'ללא טכניקה', explanation: '' },
  {
    key: 'myo_reps',
    name: 'מיו-רפס',
    explanation:
      'סט הפעלה של 9 עד 20 חזרות, עוצרים חזרה או שתיים לפני כשל. נחים 10-15 שניות וממשיכים באותו משקל במיני-סטים של 3-5 חזרות, עד 5 מיני-סטים. מתאים למכונות, לכבלים ולתרגילי בידוד, לא לתרגילים מורכבים וכבדים.',
  },
  {
    key: 'rest_pause',
    name: 'רסט-פאוז',
    explanation:
      'סט עד כשל או קרוב אליו, מנוחה של 10 שניות ועוד כמה חזרות באותו משקל. אפשר לחזור על זה פעם נוספת. מתאים לתרגילים מורכבים, אבל לא למשקל חופשי מעל הראש.',
  },
  {
    key: 'slow_fast',
    name: '6 איטי 6 מהיר',
    explanation:
      '6 חזרות איטיות ומבוקרות ומיד אחריהן 6 מהירות, באותו סט ובלי מנוחה. למשל בפשיטת ברכיים, בכפיפת מרפקים בכבל או בהרחקות לצדדים.',
  },
  {
    key: 'rozodu',
    name: 'איזומיקס',
    explanation:
      'אחרי כל חזרה מחזיקים 5 שניות בנקודת הכיווץ, כדי להאריך את הזמן שהשריר עובד. למשל בפשיטת ברכיים, בפרפר במכונה או בחתירה בכבל.',
  },
  {
    key: 'rozodu_adv',
    name: 'איזומיקס מתקדם',
    explanation:
      '5 חזרות עם החזקה של 5 שניות בכיווץ, 5 חזרות עם 10 שניות ו-5 חזרות עם 15 שניות, הכול באותו סט. למשל בכפיפת ברכיים במכונה או בפשיטת מרפקים בכבל.',
  },
  {
    key: 'vireziro',
    name: 'איזובראסט',
    explanation:
      'עובדים 15 שניות בקצב רציף וסופרים חזרות, ואז מחזיקים בכיווץ שניות כמספר החזרות. עושים ארבעה סטים, של 15, 60, 30 ו-45 שניות: ככל שהסט ארוך יותר, המשקל קל יותר.',
  },
  {
    key: 'drop_set',
    name: 'דרופ סט',
    explanation:
      'בסוף הסט מורידים משקל וממשיכים מיד, בלי מנוחה. אפשר להוריד גם פעמיים ושלוש. למשל פשיטת ברכיים ב-50, 40 ו-30 ק״ג, או הרחקות לצדדים ב-12, 9 ו-6 ק״ג.',
  },
  {
    key: 'negative',
    name: 'חזרה שלילית',
    explanation: 'המתאמן מוריד את המשקל לאט ובשליטה, ובן הזוג לאימון מרים אותו בשבילו בחזרה למעלה.',
  },
]

/** Finds a technique by its key. Returns undefined for `none`, a missing key and unknown keys. */
export const techniqueOf = (key: string | null | undefined): Technique | undefined =>
  TECHNIQUES.find((technique) => technique.key === key && key !== 'none')

/** Returns advice for the coach. It never blocks a save. */
export function techniqueWarnings(day: StoredDay): string[] {
  // A set, so that a technique used in several exercises counts once. A day without exercises
  // gives an empty set and therefore no warnings.
  const used = new Set((day.exercises ?? []).map((exercise) => exercise.technique))
  // All four mean that the exercise has no technique. If they stayed, two techniques and one plain
  // exercise would count as three. Unknown keys are not removed, so they do count.
  for (const nothing of [undefined, null, '', 'none']) used.delete(nothing)
  // One of the two muscles is enough, even when the day trains others as well. A day without
  // muscles counts as neither, so it can get the last warning.
  const chestOrShoulders = ['חזה', 'כתפיים'].some((muscle) => day.muscles?.includes(muscle))

  const warnings: string[] = []
  // `rozodu` and `rozodu_adv` count as two techniques here, although the next rule treats them
  // alike. Together with `vireziro` they make three, which gives both warnings.
  if (used.size > 2) warnings.push('יותר מ-2 טכניקות שונות באימון — מומלץ עד 2.')
  // One warning, even when both variants are used.
  if (used.has('vireziro') && (used.has('rozodu') || used.has('rozodu_adv')))
    warnings.push('לא לשלב איזובראסט עם איזומיקס באותו אימון.')
  // The rules are independent, so a day can get several warnings, in the order of these checks.
  if (used.has('rest_pause') && used.has('drop_set') && !chestOrShoulders)
    warnings.push('שילוב רסט-פאוז + דרופ סט מומלץ רק באימוני חזה/כתפיים.')
  return warnings
}
