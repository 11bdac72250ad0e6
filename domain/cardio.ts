/** A trainee's cardio timer for one day: the seconds of finished runs, and the start of the current one. */
export interface CardioDay {
  date: string
  /** Total of the finished runs. */
  seconds: number
  running_since: string | null
}

/** Maximum total in seconds for a past day on which the trainee forgot to stop the timer. */
const FORGOTTEN = 4 * 3600

/** Returns the day's total in seconds. `today` and `now` come from the viewer's clock. */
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
