/**
 * Weeks and streaks of days. The week of check-ins starts on Monday; the studio's week and the trainee's weekly summary
 * start on Sunday. All days are "YYYY-MM-DD".
 */
import { addDays, atNoon, currentDay, dayOf } from './calendar.ts'

/** Converts a weekday as stored in the tables (Sunday 0) to one counted from Monday (Monday 0 … Sunday 6). */
const fromMonday = (weekday: number): number => (weekday + 6) % 7

/** Returns the Monday that identifies the day's week. For a Sunday, that is six days earlier. */
export const mondayOf = (day = currentDay()): string => addDays(day, -fromMonday(atNoon(day).getDay()))

/** The hour on Monday until which a check-in that was started on Sunday still counts for Sunday's week. */
const NIGHT_ENDS = 5

/** Returns the Monday of the week that a check-in sent now counts for. `begun`: the Monday of the week it was started in. */
export function checkinWeek(begun: string | null, now = new Date()): string {
  const monday = mondayOf(dayOf(now))
  const isSundayNight = now.getDay() === 1 && now.getHours() < NIGHT_ENDS
  return isSundayNight && begun && begun < monday ? addDays(monday, -7) : monday
}

export const weekStartSunday = (day = currentDay()): string => addDays(day, -atNoon(day).getDay())

/** Counts the consecutive days in `days`, backwards from `last`. */
export function daysInARow(days: ReadonlySet<string>, last: string): number {
  let count = 0
  while (days.has(addDays(last, -count))) count++
  return count
}

/** Returns the length of the current streak in days. A missing today doesn't break it, because today isn't over yet. */
export const runOfDays = (days: ReadonlySet<string>, today: string): number =>
  daysInARow(days, days.has(today) ? today : addDays(today, -1))

/** Tells whether something planned for `weekday` is due on `day`: from that weekday until the week ends on Sunday. */
export const isDueBy = (weekday: number, day: string): boolean =>
  fromMonday(atNoon(day).getDay()) >= fromMonday(weekday)
