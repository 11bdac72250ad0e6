/** When a class is taken off the punch card, and until when it can be cancelled for free. */
import { addDays, atNoon } from '../calendar.ts'
import { studioDay, studioMoment, studioTime } from './week.ts'

const DAY = 24 * 3_600_000

/** Tells whether the next hourly run takes a place booked now off the punch card, instead of a day before the class. */
export const isPunchedSoon = (slotStart: string, now = Date.now()): boolean =>
  Date.parse(slotStart) - now <= DAY

const WEEKEND = [5, 6]

/**
 * Returns the deadline in the punch card's terms, one business day: the same time on the day before the class, or on
 * Thursday if that day is a Friday or Saturday.
 */
export function freeCancelDeadline(slotStart: string): Date {
  let day = addDays(studioDay(slotStart), -1)
  while (WEEKEND.includes(atNoon(day).getDay())) day = addDays(day, -1)
  return studioMoment(day, studioTime(slotStart))
}
