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

/** How long after midnight yesterday's last messages still go out, in ms. Panels look every five minutes. */
const LATE = 10 * 60_000

const timeOf = (moment: Date): string => moment.toTimeString().slice(0, 5)

/**
 * The day whose message is to go out now, or null. Its time has come, however long ago; a day on which nobody looked after
 * that is left out.
 */
export function dueDay(message: Scheduled, now = new Date()): string | null {
  const { recurring, scheduled_time, time_of_day } = message
  const today = todayStr(now)
  if (!recurring)
    return !message.sent && scheduled_time && Date.parse(scheduled_time) <= now.getTime() ? today : null
  if (!time_of_day) return null
  if (timeOf(now) >= time_of_day) return isSent(message, now) ? null : today
  const before = new Date(now.getTime() - LATE)
  const day = todayStr(before)
  const isLate = day < today && timeOf(before) <= time_of_day && (message.last_sent_date ?? '') < day
  // One that was written after midnight begins today.
  const isOlder = Date.parse(scheduled_time ?? '') < Date.parse(`${day}T${time_of_day}`)
  return isLate && isOlder ? day : null
}
