/** The deadline for cancelling a class for free: one business day before it, as stated in the punch card's terms. */
import { addDays, atNoon } from '../calendar.ts'
import { studioDay, studioMoment, studioTime } from './week.ts'

const WEEKEND = [5, 6]

/** Returns the same time on the day before the class, or on Thursday if that day is a Friday or Saturday. */
export function freeCancelDeadline(slotStart: string): Date {
  let day = addDays(studioDay(slotStart), -1)
  while (WEEKEND.includes(atNoon(day).getDay())) day = addDays(day, -1)
  return studioMoment(day, studioTime(slotStart))
}
