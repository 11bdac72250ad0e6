/** Scheduled messages from a coach to all trainees, sent once or daily. */
import { currentDay } from './calendar.ts'

interface Scheduled {
  /** True for a daily message. */
  recurring: boolean | null
  /** The time at which a one-time message is sent. */
  scheduled_time: string | null
  sent: boolean
  /** For a daily message: the time, "08:00" on the coach's clock, and the day on which it was last sent. */
  time_of_day: string | null
  last_sent_date: string | null
}

/** Tells whether a one-time message has been sent, or a daily one has been sent today. */
export const isSent = ({ recurring, sent, last_sent_date }: Scheduled, now = new Date()): boolean =>
  recurring ? last_sent_date === currentDay(now) : sent

/**
 * How long after midnight yesterday's last messages are still sent, in ms. The coach's panel checks only every five
 * minutes, so it can miss a message scheduled just before midnight.
 */
const LATE = 10 * 60_000

const timeOf = (moment: Date): string => moment.toTimeString().slice(0, 5)

/**
 * Returns the day whose message must be sent now, or null. A one-time message is sent however late it is. A daily one
 * can still be sent later the same day, but is skipped if no panel was open after its time.
 */
export function dueDay(message: Scheduled, now = new Date()): string | null {
  const { recurring, scheduled_time, time_of_day } = message
  const today = currentDay(now)
  if (!recurring)
    return !message.sent && scheduled_time && Date.parse(scheduled_time) <= now.getTime() ? today : null
  if (!time_of_day) return null
  if (timeOf(now) >= time_of_day) return isSent(message, now) ? null : today
  const before = new Date(now.getTime() - LATE)
  const day = currentDay(before)
  const isLate = day < today && timeOf(before) <= time_of_day && (message.last_sent_date ?? '') < day
  // A daily message created after midnight starts today, not yesterday.
  const isOlder = Date.parse(scheduled_time ?? '') < Date.parse(`${day}T${time_of_day}`)
  return isLate && isOlder ? day : null
}
