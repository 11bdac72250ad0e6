/** Until when a place is given up for nothing, as the terms of the punch card say: one business day before the class. */
import { _dnoon, addDays } from '../calendar.ts'
import { studioDay, studioMoment, studioTime } from './week.ts'

const WEEKEND = [5, 6]

/** The day before at the same hour; from a weekend, the Thursday before it. */
export function freeCancelDeadline(slotStart: string): Date {
  let day = addDays(studioDay(slotStart), -1)
  while (WEEKEND.includes(_dnoon(day).getDay())) day = addDays(day, -1)
  return studioMoment(day, studioTime(slotStart))
}
