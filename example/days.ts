/** Days and times counted from today in Israel, so that the example is up to date whenever it is filled. */
import { addDays, daysBetween } from '../domain/calendar.ts'
import { israelToday } from '../domain/israel-day.ts'

/** Returns a date as "YYYY-MM-DD". `calendarDay(-1)` is yesterday. */
export const calendarDay = (offset: number): string => addDays(israelToday().ymd, offset)

/** 0 is Sunday, as in the tables. */
export const weekdayOf = (offset: number): number => (((israelToday().dow + offset) % 7) + 7) % 7

/** `daysTo(day)` is -1 for yesterday. */
export const daysTo = (day: string): number => daysBetween(israelToday().ymd, day)

/** `daysFrom(-3, -1)` is -3, -2, -1. */
export const daysFrom = (first: number, last: number): number[] =>
  Array.from({ length: Math.max(0, last - first + 1) }, (_, index) => first + index)

/** A time on that day in Israel. For today use `hoursAgo`, because the day may have only just begun. */
export const at = (offset: number, time: string): string => `${calendarDay(offset)} ${time} Asia/Jerusalem`

export const hoursAgo = (hours: number): string => new Date(Date.now() - hours * 3_600_000).toISOString()
