/** A message to all trainees that waits for its time: once, or every day anew. */
import { todayStr } from './calendar.ts'

interface Scheduled {
  /** Every day. */
  recurring: boolean | null
  /** Of one that goes out once: the moment. */
  scheduled_time: string | null
  sent: boolean
  /** Of a daily one: "08:00", by the coach's own clock, and the day on which it last went out. */
  time_of_day: string | null
  last_sent_date: string | null
}

/** Has it gone out: a daily one, today? */
export const isSent = ({ recurring, sent, last_sent_date }: Scheduled, now = new Date()): boolean =>
  recurring ? last_sent_date === todayStr(now) : sent

/** Its time has come, however long ago. A day on which nobody looked after that is left out. */
export function isDue(message: Scheduled, now = new Date()): boolean {
  const { recurring, scheduled_time, time_of_day } = message
  if (isSent(message, now)) return false
  if (recurring) return !!time_of_day && now.toTimeString().slice(0, 5) >= time_of_day
  return !!scheduled_time && Date.parse(scheduled_time) <= now.getTime()
}
