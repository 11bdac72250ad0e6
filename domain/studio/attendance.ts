/**
 * Attendance of a studio's classes. From the day of the class on, everybody counts as present unless they are marked as
 * absent.
 */
import { studioDay } from './week.ts'

export type AttendanceState = 'absent' | 'future' | 'present'

export const attendanceState = (
  slotStart: string,
  attended: boolean | null | undefined,
  now = new Date(),
): AttendanceState =>
  attended === false ? 'absent' : studioDay(now) < studioDay(slotStart) ? 'future' : 'present'

const HOUR = 3_600_000

/** Tells whether the trainees' workouts for a class can still be edited. They are final 15 hours before it starts. */
export const workoutIsOpen = (slotStart: string, now = Date.now()): boolean =>
  Date.parse(slotStart) - now > 15 * HOUR

export const hasBegun = (slotStart: string, now = Date.now()): boolean => Date.parse(slotStart) <= now
