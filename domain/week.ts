/** Weeks, of check-ins from Monday and of his summary from Sunday, and days in a row. All days are "YYYY-MM-DD". */
import { _dnoon, addDays, todayStr } from './calendar.ts'

/** The Monday that names a week: a Sunday belongs to the Monday six days before it. */
export const mondayOf = (day = todayStr()): string => addDays(day, -((_dnoon(day).getDay() + 6) % 7))

export const weekStartSunday = (day = todayStr()): string => addDays(day, -_dnoon(day).getDay())

/** How many days in a row are among these, counted back from the last one. */
export function daysInARow(days: ReadonlySet<string>, last: string): number {
  let count = 0
  while (days.has(addDays(last, -count))) count++
  return count
}

/** The run that goes on today. A day that is not over yet doesn't end it. */
export const runOfDays = (days: ReadonlySet<string>, today = todayStr()): number =>
  daysInARow(days, days.has(today) ? today : addDays(today, -1))
