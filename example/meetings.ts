/** Adds the senior coach's meetings: past ones, today's, and upcoming ones. */
import type { ISql as Sql } from 'postgres'
import { roni } from './coaches.ts'
import { at, hoursAgo } from './days.ts'
import { addRows } from './rows.ts'
import { address } from './trainees.ts'

// biome-ignore format: a table reads best with a meeting on each line
const rows = [
  { who: 'hila', starts_at: at(-5, '17:00'), duration_min: 45, kind: 'in_person', location: 'הרצל 48, רחובות', topic: 'בדיקת גוף וצילומים', status: 'done' },
  { who: 'dana', starts_at: at(-9, '09:00'), duration_min: 30, kind: 'in_person', location: 'הרצל 48, רחובות', topic: 'ניתוח התקדמות', status: 'done' },
  { who: 'yuval', starts_at: at(-12, '20:00'), duration_min: 30, kind: 'phone', location: '050-5550203', topic: 'עדכון תוכנית', status: 'cancelled' },
  { who: 'karin', starts_at: hoursAgo(-3), duration_min: 30, kind: 'phone', location: '054-5550220', topic: 'ניתוח התקדמות', status: 'scheduled' },
  { who: 'michal', starts_at: at(2, '12:30'), duration_min: 45, kind: 'video', location: 'וואטסאפ', topic: 'שיחת היכרות', status: 'scheduled' },
  { who: 'uri', starts_at: at(1, '19:00'), duration_min: 45, kind: 'in_person', location: 'הרצל 48, רחובות', topic: 'בדיקת גוף וצילומים', status: 'scheduled' },
]

/**
 * Replaces `who` with the trainee's address and passes all other fields on unchanged, so the keys
 * in `rows` have to be column names. What `location` holds depends on `kind`: a street address, a
 * phone number or the app for a video call.
 */
export async function meetings(sql: Sql) {
  // The meeting at `hoursAgo(-3)` lies three hours after the moment this runs, so it is still
  // ahead when the example starts. The others have a fixed time on a day counted from today.
  await addRows(
    sql,
    'coach_meetings',
    rows.map(({ who, ...meeting }) => ({ coach_email: roni, client_email: address(who), ...meeting })),
  )
}
