/** Adds the progress reports that the coach has sent: a recent one, and one whose trainee is due for the next. */
import type { ISql as Sql } from 'postgres'
import { roni } from './coaches.ts'
import { at } from './days.ts'
import { addRows } from './rows.ts'
import { address, type Trainee } from './trainees.ts'

/**
 * Days are offsets from today, so -11 is eleven days ago. The older report comes first, and both
 * inserts keep this order.
 */
const sent: [trainee: Trainee, day: number, report: string][] = [
  [
    'lior',
    -11,
    `💪 מה התחזק — לחיצת חזה: מ-57.5 ל-62.5 ק"ג על 8 חזרות. דדליפט רומני: 5 ק"ג יותר מלפני חודש.
⚠️ מה תקוע — הרחקות לצדדים: אותו משקל כבר שישה שבועות.
📈 קצב ומשקל — ירידה יציבה של 0.4 ק"ג בשבוע, בדיוק בקצב שמתאים לחיטוב.
🎯 להוסיף סט לכתף אמצעית, לשמור על שלושה אימונים גם בשבועות של טיסות, ולהקדים את השינה בחצי שעה.`,
  ],
  [
    'shira',
    -3,
    `💪 מה התחזק — גובלט סקוואט: מ-12 ל-16 ק"ג. היפ טראסט: 10 ק"ג יותר מבתחילת החודש.
📈 קצב ומשקל — חצי קילו בשבוע, וארבעה אימונים בכל שבוע.
🎯 להמשיך בדיוק כך, ולהוסיף משקל רק כשכל החזרות נקיות.`,
  ],
]

/**
 * Writes each report twice from one list: as a report row and as a message in the trainee's thread
 * with the coach.
 */
export async function reports(sql: Sql) {
  // The time gets a neutral name here because the tables call it differently, sent_at in one and
  // created_at in the other. Computing it once keeps the two copies at the same moment.
  const rows = sent.map(([trainee, day, content]) => ({
    coach_email: roni,
    client_email: address(trainee),
    content,
    when: at(day, '21:15'),
  }))
  await addRows(
    sql,
    'client_ai_reports',
    rows.map(({ when, ...row }) => ({ ...row, sent_at: when })),
  )
  // Takes content out of the spread and puts it back under a heading and a blank line, so only the
  // message carries the heading.
  await addRows(
    sql,
    'messages',
    rows.map(({ when, content, ...thread }) => ({
      ...thread,
      sender_email: roni,
      content: `📊 דוח התקדמות מהמאמן:\n\n${content}`,
      created_at: when,
    })),
  )
}
