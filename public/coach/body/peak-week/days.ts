/** The seven days before a competition, as they are stored. Amounts are strings, because an empty one isn't 0. */
import { addDays } from '../../../../domain/calendar.ts'
import { recordIn, textOf } from '../../../../domain/json.ts'
import { weekdayDate } from '../../../ui/dates.ts'

export interface PeakWeekDay {
  /** 1 to 7. */
  day: number
  label: string
  sodium_mg: string
  protein_g: string
  carbs_g: string
  fat_g: string
  water_l: string
  /** What to eat, and when. */
  menu: string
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

const emptyDay = (index: number, dates: PeakWeekDates): PeakWeekDay => ({
  day: index + 1,
  label: labelOf(index, dates),
  sodium_mg: '',
  protein_g: '',
  carbs_g: '',
  fat_g: '',
  water_l: '',
  menu: '',
})

/** Returns seven days. A stored list of another length is ignored. */
export function openWeek(stored: unknown, dates: PeakWeekDates): PeakWeekDay[] {
  const known = Array.isArray(stored) && stored.length === 7 ? stored.map(recordIn) : []
  return Array.from({ length: 7 }, (_, index) => {
    const empty = emptyDay(index, dates)
    const { sodium_mg, protein_g, carbs_g, fat_g, water_l, menu } = known[index] ?? {}
    const texts = Object.entries({ sodium_mg, protein_g, carbs_g, fat_g, water_l, menu })
    return { ...empty, ...Object.fromEntries(texts.map(([key, value]) => [key, textOf(value)])) }
  })
}

/** Updates the labels, because the dates may have changed since the days were loaded. */
export const labelled = (days: readonly PeakWeekDay[], dates: PeakWeekDates): PeakWeekDay[] =>
  days.map((day, index) => ({ ...day, label: labelOf(index, dates) }))
