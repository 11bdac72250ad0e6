/** Adds the senior coach's messages to all trainees, and questions to the panel's assistant. */
import type { ISql as Sql } from 'postgres'
import { roni } from './coaches.ts'
import { at, calendarDay, hoursAgo } from './days.ts'
import { addRows } from './rows.ts'

const daily = [
  { message: 'בוקר טוב! כוס מים, ארוחת בוקר, ויוצאים לדרך ☀️', time_of_day: '07:30', since: -40 },
  { message: 'לא לשכוח לרשום את הארוחות של היום 🥗', time_of_day: '20:30', since: -12 },
]

const once = [
  { message: 'מחר אימון קבוצתי בפארק ב-18:00. מי בא?', scheduled_time: at(-6, '19:00'), sent: true },
  // Goes out soon, so that somebody who looks at the panel for a while can watch it.
  {
    message: 'הערב ב-20:00 שאלות ותשובות בקבוצה — תכינו שאלות 🙌',
    scheduled_time: hoursAgo(-0.5),
    sent: false,
  },
  { message: 'שבוע חדש מתחיל: שקילה בבוקר, לפני האוכל', scheduled_time: at(5, '06:45'), sent: false },
]

export async function messagesToAll(sql: Sql) {
  await addRows(
    sql,
    'scheduled_messages',
    daily.map(({ since, ...message }) => ({
      coach_email: roni,
      ...message,
      recurring: true,
      scheduled_time: at(since, '21:00'),
      sent: false,
      last_sent_date: calendarDay(isPast(message.time_of_day) ? 0 : -1),
    })),
  )
  await addRows(
    sql,
    'scheduled_messages',
    once.map((message) => ({ coach_email: roni, recurring: false, ...message })),
  )
  await addRows(
    sql,
    'assistant_log',
    asked.map(([hours, query, answer, action]) => ({
      coach_email: roni,
      query,
      answer,
      action: action ?? null,
      channel: 'panel',
      created_at: hoursAgo(hours),
    })),
  )
}

/** Returns whether this time of today has passed in Israel. If so, the message has gone out today. */
const isPast = (time: string): boolean =>
  new Date().toLocaleTimeString('he-IL', {
    timeZone: 'Asia/Jerusalem',
    hour: '2-digit',
    minute: '2-digit',
    hourCycle: 'h23',
  }) >= time

const asked: [hours: number, query: string, answer: string, action?: string][] = [
  [77, 'מי לא נכנס שבוע', 'לא נכנסו: 2'],
  [50, 'תזכורת עומר', 'תזכורת → עומר קדוש', 'reminder'],
  [26, 'מי חייב כסף', 'חוב: ₪2,120 · 5'],
  [3, 'סיכום היום', 'סיכום: 9 פע׳ · 2 סיכון · ₪14,850'],
]
