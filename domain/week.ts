/** Weeks, of check-ins from Monday and of his summary from Sunday, and days in a row. All days are "YYYY-MM-DD". */
import { _dnoon, addDays, todayStr } from './calendar.ts'

/** A weekday's place in the week: Monday 0 … Sunday 6. The tables count from Sunday. */
const fromMonday = (weekday: number): number => (weekday + 6) % 7

/** The Monday that names a week: a Sunday belongs to the Monday six days before it. */
export const mondayOf = (day = todayStr()): string => addDays(day, -fromMonday(_dnoon(day).getDay()))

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

/** What falls on a weekday is due from then on until its week ends. */
export const isDueBy = (weekday: number, day = todayStr()): boolean =>
  fromMonday(_dnoon(day).getDay()) >= fromMonday(weekday)
