/** Summarises a trainee's last sixty days for the AI: their best sets and a few numbers, not every row. */
import type { Tables } from '../../../../backend/client/client.ts'
import { nameOf } from '../../../../domain/address.ts'
import { goalWord } from '../../../../domain/goal.ts'
import { inOneLine } from '../../../../domain/prompt-data.ts'
import { injuryLines } from '../../../../domain/training/injuries.ts'
import { kilosOf, readExercises, repsOf } from '../../../../domain/training/logged-set.ts'
import { strongestSet } from '../../../../domain/training/one-rep-max.ts'
import { volumeOf } from '../../../../domain/training/volume.ts'
import type { AiRequest } from '../../../shared/ai/ask-ai.ts'
import type { Trainee } from '../../state.ts'

type Row<T extends keyof Tables, C extends keyof Tables[T]['row']> = Pick<Tables[T]['row'], C>

/** A trainee's last sixty days. Each list is oldest first. */
export interface Sixty {
  workouts: Row<'workout_logs', 'log_date' | 'exercises' | 'total_volume'>[]
  weights: Row<'progress_entries', 'date' | 'weight'>[]
  checkins: Row<'checkins', 'week_date' | 'energy_level' | 'sleep_quality' | 'motivation' | 'adherence'>[]
}

const EXERCISES = 15

const SYSTEM = `אתה אנליסט כושר מקצועי שכותב דוח התקדמות למאמן על מתאמן. עברית מקצועית, תמציתית וישירה. מבנה חובה:
💪 מה התחזק — תרגילים/שרירים עם מגמת עלייה (ציין מספרים)
⚠️ מה נחלש/תקוע — תרגילים ללא התקדמות או בירידה
📈 קצב ומשקל — הערכת קצב ההתקדמות ביחס למטרה
🎯 3 המלצות קונקרטיות למאמן לשבועות הקרובים
בלי פתיחות מנומסות. אם אין נתונים לחלק מסוים — דלג עליו.`

/** Returns the request for the AI. Null if there are only check-ins, which aren't enough for a report. */
export function reportRequest(
  trainee: Pick<Trainee, 'name' | 'email' | 'goal' | 'injuries'>,
  { workouts, weights: weighIns, checkins }: Sixty,
): AiRequest | null {
  const weights = weighIns.filter(({ weight }) => weight)
  if (!workouts.length && !weights.length) return null
  // Workouts whose sets were only ticked have no volume. To the AI, a 0 would be a decline.
  const volumes = workouts
    .filter((log) => volumeOf(log) > 0)
    .map((log) => `${monthDay(log.log_date)}:${Math.round(volumeOf(log))}`)
  const scales = weights.map(({ date, weight }) => `${monthDay(date)}:${weight}ק"ג`)
  const content = [
    `מתאמן: ${inOneLine(nameOf(trainee))} · מטרה: ${trainee.goal ? goalWord(trainee.goal) : 'לא הוגדרה'}`,
    'שיאי סטים לפי תרגיל (60 יום, כרונולוגי):',
    bestSets(workouts).join('\n') || 'אין',
    `נפח אימון כולל לפי תאריך: ${volumes.join(', ') || 'אין'}`,
    `משקל גוף: ${scales.join(', ') || 'אין'}`,
    `צ'ק-אינים (1-10): ${checkins.map(checkinText).join(' | ') || 'אין'}`,
    injuryLines(trainee.injuries),
    'כתוב את הדוח.',
  ]
    .filter(Boolean)
    .join('\n')
  return { about: trainee.email, max_tokens: 2000, system: SYSTEM, messages: [{ role: 'user', content }] }
}

/** Returns a line for each of the exercises done last, with the best set of each workout. */
function bestSets(workouts: Sixty['workouts']): string[] {
  const lines = new Map<string, string[]>()
  for (const { log_date, exercises } of workouts) {
    for (const { name, sets } of readExercises(exercises)) {
      const best = name && strongestSet(sets)?.set
      if (!best) continue
      const line = `${monthDay(log_date)} ${kilosOf(best.weight)}ק"ג×${repsOf(best.reps)}`
      const before = lines.get(name) ?? []
      lines.delete(name) // moves the exercise to the end
      lines.set(name, [...before, line])
    }
  }
  return [...lines].slice(-EXERCISES).map(([name, sets]) => `${inOneLine(name)}: ${sets.join(' → ')}`)
}

const checkinText = (week: Sixty['checkins'][number]) => {
  const { energy_level, sleep_quality, motivation, adherence } = week
  const of = (score: number | null) => score ?? '—'
  return `${monthDay(week.week_date)} אנרגיה${of(energy_level)} שינה${of(sleep_quality)} מוטיבציה${of(motivation)} היצמדות${of(adherence)}`
}

/** "12-28" */
const monthDay = (day: string) => day.slice(5, 10)
