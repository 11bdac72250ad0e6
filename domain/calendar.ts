/**
 * Calendar days as text, "YYYY-MM-DD", built from the local clock and never from a universal-time stamp.
 * A day without an hour is read at local noon, so that no change of clocks moves it to its neighbour.
 */

export function dayOf(date: Date): string {
  const two = (part: number) => String(part).padStart(2, '0')
  return `${date.getFullYear()}-${two(date.getMonth() + 1)}-${two(date.getDate())}`
}

export const todayStr = (now = new Date()): string => dayOf(now)

/** The day at local noon. Only the day of a longer text counts. */
export const _dnoon = (day: string): Date => new Date(`${day.slice(0, 10)}T12:00:00`)

/** A day missing from the target month runs over: 31 January and one month is 3 March. */
export function _addMonths(day: string, months: number): string {
  const date = _dnoon(day)
  date.setMonth(date.getMonth() + months)
  return dayOf(date)
}

export function addDays(day: string, days: number): string {
  const date = _dnoon(day)
  date.setDate(date.getDate() + days)
  return dayOf(date)
}

/** Whole calendar days from one day to another; below 0 when the second comes first. */
export const daysBetween = (from: string, to: string): number =>
  Math.round((_dnoon(to).getTime() - _dnoon(from).getTime()) / 86_400_000)

/** A freeze holds through its last day. */
export const isFrozen = (frozenUntil: string | null | undefined, today = todayStr()): boolean =>
  !!frozenUntil && frozenUntil.slice(0, 10) >= today
