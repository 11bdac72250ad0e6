/**
 * Adds exercises with the coach's own videos, and the notes that trainees wrote about exercises. The videos are
 * drawings, like the trainees' photos.
 */
import { readFile } from 'node:fs/promises'
import type { ISql as Sql } from 'postgres'
import type { Settings } from '../backend/settings.ts'
import { baseLibrary, mergeCoachExercises } from '../domain/training/exercise-library.ts'
import { enrichPlanForSave } from '../domain/training/exercise-media.ts'
import type { Day, TrainingPlan } from '../domain/training/plan.ts'
import { roni } from './coaches.ts'
import { at, hoursAgo } from './days.ts'
import { upload } from './files.ts'
import { addRows } from './rows.ts'
import { address, type Trainee } from './trainees.ts'

export async function exercises(sql: Sql, settings: Settings) {
  await videos(sql, settings)
  await plansWithVideos(sql)
  await notes(sql)
}

const withVideo: [name: string, video: string, muscle: string, cues?: string][] = [
  ['סקוואט עם מוט על הגב', 'squat', '4 ראשי'],
  ['דדליפט רומני', 'deadlift', 'המסטרינג'],
  ['היפ טראסט עם מוט', 'thrust', 'ישבן'],
  ['פטישים עם משקולות (האמר קרל)', 'curl', 'יד קדמית'],
  [
    'סקוואט עם עצירה בתחתית',
    'squat',
    '4 ראשי',
    '1. יורדים כרגיל ועוצרים במקום הכי נמוך.\n2. סופרים שלוש שניות בלי להתרווח.\n3. עולים חזק, בלי לקפוץ מהתחתית.',
  ],
]

async function videos(sql: Sql, settings: Settings) {
  const uploads = [...new Set(withVideo.map(([, video]) => video))].map((video) => ({
    file: `videos/${video}.mp4`,
    bucket: 'coach-assets',
    path: pathOf(video),
    owner_email: roni,
  }))
  await upload(sql, settings, uploads)
  await addRows(
    sql,
    'coach_exercises',
    withVideo.map(([name, video, muscle_group, cues = null], index) => ({
      coach_email: roni,
      name,
      muscle_group,
      video_url: `/storage/v1/public/coach-assets/${pathOf(video)}`,
      cues,
      created_at: hoursAgo(2000 - index * 24),
      updated_at: hoursAgo(2000 - index * 24),
    })),
  )
}

const pathOf = (video: string) => `coach-exercises/${video}.mp4`

/** Adds videos and cues to the plans' exercises, as each save of a plan does. */
async function plansWithVideos(sql: Sql) {
  const file = await readFile(new URL('../public/data/strength_exercises.json', import.meta.url), 'utf8')
  const own = await sql<{ id: number; name: string }[]>`
    select id::int, name, muscle_group, video_url, thumb_url, cues from coach_exercises where coach_email = ${roni}`
  const library = mergeCoachExercises(baseLibrary(JSON.parse(file), []), own)
  const plans = await sql<{ client_email: string; plan: TrainingPlan }[]>`
    select client_email, plan from training_plans join clients on email = client_email where coach_email = ${roni}`
  for (const { client_email, plan } of plans) {
    const active = enrichPlanForSave(plan.active as Day[], library)
    await sql`
      update training_plans set plan = plan || ${sql.json({ active } as never)} where client_email = ${client_email}`
  }
}

interface Note {
  trainee: Trainee
  when: string
  exercise: string
  kind?: 'target' | 'pr'
  note: string
  done?: true
  reply?: [when: string, text: string]
}

const journal: Note[] = [
  {
    trainee: 'uri',
    when: hoursAgo(0.4),
    exercise: 'לחיצת חזה בשכיבה עם מוט',
    kind: 'pr',
    note: '🏆 שיא חדש! 100×1 (≈103 ק"ג 1RM)',
  },
  {
    trainee: 'uri',
    when: at(-7, '19:25'),
    exercise: 'לחיצת חזה בשכיבה עם מוט',
    kind: 'target',
    note: 'לנסות 100 ביום שיש מי שישמור עליי',
    done: true,
    reply: [at(-7, '21:40'), 'רק עם שומר, ורק אחרי חימום ל־90. תצלם!'],
  },
  {
    trainee: 'uri',
    when: at(-4, '19:50'),
    exercise: 'סקוואט עם מוט על הגב',
    kind: 'target',
    note: 'לרדת עוד שני ס״מ לפני שמוסיפים משקל',
  },
  {
    trainee: 'uri',
    when: at(-21, '19:40'),
    exercise: 'מתח באחיזה רחבה (פול אפ, מתח רחב)',
    note: 'הרצועות מחליקות, בלי מגנזיום אין מה להתחיל',
    reply: [at(-20, '08:15'), 'תביא לי בפגישה, יש לי זוג מיותר בשבילך'],
  },
  {
    trainee: 'dana',
    when: at(-5, '08:55'),
    exercise: 'היפ טראסט עם מוט',
    kind: 'target',
    note: '65 קילו בסט האחרון',
  },
  {
    trainee: 'dana',
    when: at(-12, '09:05'),
    exercise: 'היפ טראסט עם מוט',
    note: 'הספסל הכחול נמוך יותר ונוח לי בגב. לשים את המזרן מתחת למוט',
    reply: [at(-12, '12:30'), 'מצוין, תישארי עם הכחול'],
  },
  {
    trainee: 'dana',
    when: at(-9, '08:50'),
    exercise: 'ספליט סקוואט בולגרי',
    note: 'רגל שמאל הרבה יותר חלשה. זה אמור להיות ככה?',
  },
  { trainee: 'ronit', when: at(-2, '10:10'), exercise: 'היפ טראסט עם מוט', kind: 'target', note: '+2.5 ק"ג' },
  {
    trainee: 'ronit',
    when: at(-2, '10:20'),
    exercise: 'ספליט סקוואט בולגרי',
    note: 'הספסל הנמוך ליד החלון הכי נוח',
    reply: [at(-2, '13:05'), 'מעולה, תישארי עליו'],
  },
  { trainee: 'noam', when: at(-3, '13:40'), exercise: 'חתירת פנדליי', kind: 'target', note: '+2.5 ק"ג' },
  {
    trainee: 'shira',
    when: at(-2, '07:10'),
    exercise: 'גובלט סקוואט',
    note: 'עם העקבים על צלחות קטנות זה יושב לי מושלם',
  },
  {
    trainee: 'guy',
    when: at(-11, '20:35'),
    exercise: 'סקוואט עם מוט על הגב',
    kind: 'pr',
    note: '🏆 שיא חדש! 190×1 (≈196 ק"ג 1RM)',
    reply: [at(-11, '21:02'), 'מפלצת. שבוע הבא קל, בלי ויכוחים'],
  },
]

const notes = (sql: Sql) =>
  addRows(
    sql,
    'exercise_notes',
    journal.map(({ trainee, when, exercise, kind = 'note', note, done = false, reply }) => ({
      client_email: address(trainee),
      exercise_key: exercise,
      exercise_name: exercise,
      kind,
      note,
      done,
      coach_reply: reply?.[1] ?? null,
      coach_reply_at: reply?.[0] ?? null,
      created_at: when,
    })),
  )
