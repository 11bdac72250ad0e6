/**
 * Calendar days as text, "YYYY-MM-DD", always in local time and never taken from a UTC timestamp. A day is converted to
 * a `Date` at local noon, so that a daylight-saving change can't move it to the day before or after.
 */

export function dayOf(date: Date): string {
  const two = (part: number) => String(part).padStart(2, '0')
  return `${date.getFullYear()}-${two(date.getMonth() + 1)}-${two(date.getDate())}`
}

export const currentDay = (now = new Date()): string => dayOf(now)

/** Returns the day at local noon. Ignores the time in a longer timestamp. */
export const atNoon = (day: string): Date => new Date(`${day.slice(0, 10)}T12:00:00`)

/** Adds months. A day that the target month lacks rolls over into the next: 31 January plus one month is 3 March. */
export function addMonths(day: string, months: number): string {
  const date = atNoon(day)
  date.setMonth(date.getMonth() + months)
  return dayOf(date)
}

export function addDays(day: string, days: number): string {
  const date = atNoon(day)
  date.setDate(date.getDate() + days)
  return dayOf(date)
}

/** Returns the number of calendar days between two days; negative when `to` is earlier than `from`. */
export const daysBetween = (from: string, to: string): number =>
  Math.round((atNoon(to).getTime() - atNoon(from).getTime()) / 86_400_000)

/** Tells whether a trainee's coaching is frozen today. `frozenUntil` is the last frozen day. */
export const isFrozen = (frozenUntil: string | null | undefined, today = currentDay()): boolean =>
  !!frozenUntil && frozenUntil.slice(0, 10) >= today
