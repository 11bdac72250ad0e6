/** Who came to a class. From the day of the class on everybody counts as present, and only those who did not come are marked. */
import { studioDay } from './week.ts'

export type AttendanceState = 'absent' | 'future' | 'present'

export const attendanceState = (
  slotStart: string,
  attended: boolean | null | undefined,
  now = new Date(),
): AttendanceState =>
  attended === false ? 'absent' : studioDay(now) < studioDay(slotStart) ? 'future' : 'present'

const HOUR = 3_600_000

/** So near the class it is settled what each of them does in it. */
export const workoutIsOpen = (slotStart: string, now = Date.now()): boolean =>
  Date.parse(slotStart) - now > 15 * HOUR

export const hasBegun = (slotStart: string, now = Date.now()): boolean => Date.parse(slotStart) <= now
