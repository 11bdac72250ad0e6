/** The seven days before a competition, as they are stored. Amounts are strings, because an empty one isn't 0. */
import { addDays } from '../../../../domain/calendar.ts'
import { type PeakDay, readPeakDay } from '../../../../domain/peak-week.ts'
import { weekdayDate } from '../../../ui/dates.ts'

export interface PeakWeekDay extends Required<PeakDay> {
  /** 1 to 7. */
  day: number
  label: string
}

/** The dates on the trainee's profile: the first of the seven days, and the competition. */
export interface PeakWeekDates {
  start: string | null
  stage: string | null
}

export const dateOf = (index: number, { start }: PeakWeekDates): string | null =>
  start ? addDays(start, index) : null

export const isStageDay = (index: number, dates: PeakWeekDates): boolean =>
  !!dates.stage && dateOf(index, dates) === dates.stage

function labelOf(index: number, dates: PeakWeekDates): string {
  const day = dateOf(index, dates)
  return `${day ? weekdayDate(day) : `יום ${index + 1}`}${isStageDay(index, dates) ? ' 🏆' : ''}`
}

/** Returns seven days. A stored list of another length is ignored. */
export function openWeek(stored: unknown, dates: PeakWeekDates): PeakWeekDay[] {
  const known = Array.isArray(stored) && stored.length === 7 ? stored : []
  return Array.from({ length: 7 }, (_, index) => ({
    day: index + 1,
    label: labelOf(index, dates),
    ...readPeakDay(known[index]),
  }))
}

/** Updates the labels, because the dates may have changed since the days were loaded. */
export const labelled = (days: readonly PeakWeekDay[], dates: PeakWeekDates): PeakWeekDay[] =>
  days.map((day, index) => ({ ...day, label: labelOf(index, dates) }))
