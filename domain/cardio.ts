/** How long somebody did his cardio on a day: the runs of the clock that ended, and the one that goes on. */
export interface CardioDay {
  date: string
  /** Of the runs that ended. */
  seconds: number
  running_since: string | null
}

/** A clock that nobody stopped ends with its day's total here. */
const FORGOTTEN = 4 * 3600

/** `today` and `now` by the clock of whoever looks. */
export function cardioSeconds(
  { date, seconds, running_since }: CardioDay,
  today: string,
  now: number,
): number {
  if (!running_since) return seconds
  const total = seconds + Math.max(0, Math.floor((now - Date.parse(running_since)) / 1000))
  return date < today ? Math.min(total, FORGOTTEN) : total
}

export const cardioMinutes = (day: CardioDay, today: string, now: number): number =>
  Math.floor(cardioSeconds(day, today, now) / 60)
