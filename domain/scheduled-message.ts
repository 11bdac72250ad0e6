/** Scheduled messages from a coach to all trainees, sent once or daily. */
import { addDays, currentDay } from './calendar.ts'

interface Scheduled {
  /** True for a daily message. */
  recurring: boolean | null
  /** The time at which a one-time message is sent. For a daily message: when it was saved. */
  scheduled_time: string | null
  sent: boolean
  /** For a daily message: the time, "08:00" on the coach's clock, and the day on which it was last sent. */
  time_of_day: string | null
  last_sent_date: string | null
}

const MINUTE = 60_000
/**
 * How long after its time yesterday's daily message is still sent, in ms. The coach's panel checks only every five
 * minutes, so it can miss a message scheduled just before midnight.
 */
const OVERNIGHT = 10 * MINUTE
/** A message that is later than this, in ms, may no longer be true ("tonight at 20:00"). */
const LATE = 120 * MINUTE

/** Tells whether a one-time message has been sent, or a daily one has been sent today. */
export const isSent = ({ recurring, sent, last_sent_date }: Scheduled, now = new Date()): boolean =>
  recurring ? last_sent_date === currentDay(now) : sent

export interface Due {
  /** The day whose message is due. */
  day: string
  /** The coach decides whether it is still sent. */
  isLate: boolean
}

/**
 * Returns null if the message isn't due. A daily message saved after its time begins on the next day. `tried`: the day whose
 * daily message has been tried already. After midnight, it goes on being tried until it is late.
 */
export function dueNow(message: Scheduled, now = new Date(), tried: string | null = null): Due | null {
  const { recurring, scheduled_time, time_of_day, last_sent_date, sent } = message
  const today = currentDay(now)
  const saved = Date.parse(scheduled_time ?? '')
  if (!recurring) {
    const delay = now.getTime() - saved
    return !sent && delay >= 0 ? { day: today, isLate: delay > LATE } : null
  }
  if (!time_of_day) return null
  const day = now.toTimeString().slice(0, 5) >= time_of_day ? today : addDays(today, -1)
  const planned = Date.parse(`${day}T${time_of_day}`)
  const delay = now.getTime() - planned
  if (saved >= planned || (last_sent_date ?? '') >= day) return null
  if (day < today && delay > (tried === day ? LATE : OVERNIGHT)) return null
  return { day, isLate: delay > LATE }
}
