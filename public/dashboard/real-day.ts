/** Finds the real day on a device whose date is days ahead, so that nothing is logged on a day to come. */
import { serverTime } from '../../backend/client/client.ts'
import { addDays, currentDay } from '../../domain/calendar.ts'
import { date } from '../ui/dates.ts'

const DAY = 86_400_000

/** How many whole days the device is ahead. 0 before the first answer from the server, or if it is only hours off. */
const daysAhead = (now = Date.now()): number =>
  Math.max(0, Math.round((now - Date.parse(serverTime(now))) / DAY))

const realToday = (): string => addDays(currentDay(), -daysAhead())

/** Returns the real day of something that was logged on a day to come. The device's date may be correct by now. */
export function realDay(day: string): string {
  if (day <= realToday()) return day
  return daysAhead() ? addDays(day, -daysAhead()) : realToday()
}

/** Says that the device's date is ahead. Null if it isn't. */
export const wrongDate = (): string | null =>
  daysAhead() ? `התאריך במכשיר הוא ${date(currentDay())}, אבל היום ${date(realToday())}.` : null
