/** Days for rule tests, which must pass on every day of the year. */
import { addMonths } from '../domain/calendar.ts'
import { calendarDay } from '../example/days.ts'

/**
 * Returns the day on which a month of coaching begins, "YYYY-MM-DD". `monthFrom(0)` is the current month, which began
 * three to six days ago, and `monthFrom(-1)` the one before it. No month begins after the 28th, a day that all of them
 * have: otherwise a month later and back would be another day.
 */
export function monthFrom(offset: number): string {
  const recent = calendarDay(-3)
  const began = recent.slice(8) > '28' ? `${recent.slice(0, 8)}28` : recent
  return addMonths(began, offset)
}
