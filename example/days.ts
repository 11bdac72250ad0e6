/** Days and times counted from today in Israel, so that the example never grows old before it is filled. */
const israel = new Intl.DateTimeFormat('en-CA', { timeZone: 'Asia/Jerusalem' })

/** `calendarDay(-1)` is yesterday, "YYYY-MM-DD". */
export function calendarDay(offset: number): string {
  const today = Date.parse(israel.format(Date.now())) // at midnight of universal time, where every day has 24 hours
  return new Date(today + offset * 86_400_000).toISOString().slice(0, 10)
}

/** 0 is Sunday, as in the tables. */
export const weekdayOf = (offset: number): number => new Date(calendarDay(offset)).getUTCDay()

/** `daysTo(day)` is -1 for yesterday. */
export const daysTo = (day: string): number => (Date.parse(day) - Date.parse(calendarDay(0))) / 86_400_000

/** `daysFrom(-3, -1)` is -3, -2, -1. */
export const daysFrom = (first: number, last: number): number[] =>
  Array.from({ length: Math.max(0, last - first + 1) }, (_, place) => first + place)

/** A time of that day by the clocks in Israel. For today take `hoursAgo`: the day may just have begun. */
export const at = (offset: number, time: string): string => `${calendarDay(offset)} ${time} Asia/Jerusalem`

export const hoursAgo = (hours: number): string => new Date(Date.now() - hours * 3_600_000).toISOString()
