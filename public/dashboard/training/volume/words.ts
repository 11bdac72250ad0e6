/** The report's texts about the volume of a workout: what weighs as much, and how it compares with the last one. */
import type { WorkoutSummary } from '../../app/stories/workout-picture.ts'

interface Milestone {
  /** The lowest volume for this text, in kg. */
  from: number
  emoji: string
  text: string
}

const VOLUME_MILESTONES: readonly Milestone[] = [
  { from: 0, emoji: '🌱', text: 'כל אימון מתחיל בצעד ראשון — המשך כך!' },
  { from: 400, emoji: '🐄', text: 'הרמת משקל של פרה שלמה — לא רע בכלל!' },
  { from: 900, emoji: '🐎', text: 'כמו להרים סוס — אתה חזק!' },
  { from: 1500, emoji: '🚗', text: 'כמו להרים מכונית ספורט — מרשים!' },
  { from: 2500, emoji: '🦛', text: 'כמו להרים היפופוטם — חיה אמיתית!' },
  { from: 4000, emoji: '🐘', text: 'כמו להרים פיל אפריקאי — מטורף!' },
  { from: 6500, emoji: '🚒', text: 'כמו להרים מכבש אש — מי אתה בכלל?!' },
  { from: 10_000, emoji: '🦣', text: 'כמו להרים ממוטה — YOU ARE A MACHINE!' },
  { from: 16_000, emoji: '🚌', text: 'כמו להרים אוטובוס שלם — אגדה חיה!' },
  { from: 25_000, emoji: '✈️', text: 'כמו להרים מטוס — אתה לא אנושי!' },
  { from: 40_000, emoji: '🐋', text: 'כמו להרים לוויתן כחול — חזק מהטבע עצמו!' },
]

export const volumeMilestone = (volume: number): Milestone =>
  VOLUME_MILESTONES.findLast(({ from }) => from <= volume)!

/**
 * Compares the volume of a workout with that of an earlier one. `trendPercent` is the size of the change in whole percent.
 * If the earlier volume is 0, the result is `first`. Nothing is compared without volumes (null), or if this workout has
 * none because it has no weights or repetitions.
 */
export function comparedWith(
  volumes: readonly [previous: number, now: number] | null,
): Pick<WorkoutSummary, 'trend' | 'trendPercent'> {
  const [previous, volume] = volumes ?? [0, 0]
  if (!volume) return { trend: null, trendPercent: 0 }
  if (!(previous > 0)) return { trend: 'first', trendPercent: 0 }
  const change = volume - previous
  const trendPercent = Math.round((Math.abs(change) / previous) * 100)
  return { trend: change > 0 ? 'up' : change < 0 ? 'down' : 'same', trendPercent }
}

const MOTIVATION = {
  big: [
    'אלוף אמיתי! 🏆',
    'מפלצת! ממשיכים ככה 🔥',
    'שיא חדש בדרך — אין עליך!',
    'פשוט חיה 💪',
    'טירוף! הגוף שלך משתדרג',
  ],
  up: [
    'אתה בדרך הנכונה 👏',
    'תמשיך ככה, זה עובד!',
    'התקדמות יפה — כל אימון חזק יותר',
    'עוד צעד קדימה 🚀',
    'ככה בונים תוצאות',
    'המשקל עולה, המחויבות ניכרת',
  ],
  same: [
    'יציבות זו כוח — שמור על הקצב',
    'איתן כסלע 🪨 בדיוק כמו שעבר',
    'עקביות מנצחת כישרון — כל הכבוד',
    'שומר על הרמה, מכאן פורצים',
  ],
  down: [
    'יום פחות? קורה לאלופים 💪 הבא שלך',
    'לא כל יום שיא — העיקר שהגעת',
    'התאוששות היא חלק מהתהליך, כבוד שבאת',
    'ירידה קטנה, לא נסיגה — נצמד לתוכנית',
  ],
  first: [
    'התחלה מצוינת! מכאן רק עולים 🚀',
    'האימון הראשון ביום הזה — ברוך הבא למסלול!',
    'צעד ראשון נעשה — עכשיו בונים מומנטום 🔥',
  ],
} as const

/** Returns a random sentence that fits the change, or an empty text without a comparison. */
export function motivation(
  { trend, trendPercent }: Pick<WorkoutSummary, 'trend' | 'trendPercent'>,
  chance = Math.random(),
): string {
  if (!trend) return ''
  const lines = MOTIVATION[trend === 'up' && trendPercent >= 10 ? 'big' : trend]
  return lines[Math.floor(chance * lines.length)]!
}
