/** Adds what the platform's owner contributed to the exercises: new ones with cues, and videos for existing ones. */
import type { ISql as Sql } from 'postgres'
import type { Settings } from '../backend/settings.ts'
import { hoursAgo } from './days.ts'
import { upload } from './files.ts'
import { addRows } from './rows.ts'

/**
 * Stores four videos, adds new exercises, and then gives some exercises of the catalogue a video.
 * Path and address both come from a short name such as `squat`, so the stored files and the rows
 * that point to them agree.
 */
const additions: { name: string; muscle: string; video?: string; cues?: string }[] = [
  {
    name: 'סקוואט ספרדי עם רצועה',
    muscle: '4 ראשי',
    video: 'squat',
    cues: '1. הרצועה מאחורי הברכיים, צעד אחורה עד שהיא מתוחה.\n2. יורדים לאט כשהשוקיים נשארות זקופות.\n3. עולים בלי לנעול את הברכיים.',
  },
  {
    name: 'דדליפט מבלוקים',
    muscle: 'המסטרינג',
    video: 'deadlift',
    cues: '1. המוט בגובה אמצע השוק.\n2. גב ישר, מושכים את המוט אל הרגליים.\n3. דוחפים את הרצפה ומסיימים בכיווץ ישבן.',
  },
  { name: 'כפיפת מרפקים בשיטת 21', muscle: 'יד קדמית', video: 'curl' },
  {
    name: 'כפיפת ברכיים נורדית',
    muscle: 'המסטרינג',
    cues: '1. מישהו מחזיק את הקרסוליים.\n2. יורדים קדימה כמה שיותר לאט, האגן פתוח.',
  },
]

/** Exercises of the catalogue that have a video. */
const withVideo: readonly (readonly [name: string, video: string])[] = [
  ['סקוואט עם מוט על הגב', 'squat'],
  ['דדליפט רומני', 'deadlift'],
  ['היפ טראסט עם מוט', 'thrust'],
]

const pathOf = (video: string) => `exercise-videos/${video}.mp4`
/**
 * The bucket in this address has to be the one that the upload below names.
 */
const addressOf = (video: string) => `/storage/v1/public/coach-assets/${pathOf(video)}`

export async function libraries(sql: Sql, settings: Settings) {
  // Each video named in `additions` or `withVideo` has to be in this list, or its address would
  // lead to no file.
  await upload(
    sql,
    settings,
    ['squat', 'deadlift', 'thrust', 'curl'].map((video) => ({
      file: `videos/${video}.mp4`,
      bucket: 'coach-assets',
      path: pathOf(video),
      owner_email: settings.adminEmail,
    })),
  )
  // The first addition is the newest, at 700 hours ago, and the fourth the oldest, at 820.
  await addRows(
    sql,
    'custom_exercises',
    additions.map(({ name, muscle, video, cues = null }, index) => ({
      name,
      muscle_group: muscle,
      video_url: video ? addressOf(video) : null,
      cues,
      created_at: hoursAgo(700 + index * 40),
    })),
  )
  // Finds exercises by exact name, so they must be in the table already. A name without a row
  // changes nothing and raises no error.
  for (const [name, video] of withVideo)
    await sql`update exercises set video_url = ${addressOf(video)} where name = ${name}`
}
