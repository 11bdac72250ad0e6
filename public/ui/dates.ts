/**
 * Formats and reads dates and times as people in Israel write them. A calendar day ("2026-12-05") is taken at local
 * noon: at midnight UTC it would be a different day in some time zones.
 */
import { addMonths, currentDay } from '../../domain/calendar.ts'
import { withoutDirectionMarks } from '../../domain/direction-marks.ts'
import { onFirstUse } from '../../domain/on-first-use.ts'

type When = string | number | Date

const style = (options: Intl.DateTimeFormatOptions) => {
  const format = onFirstUse(() => new Intl.DateTimeFormat('he-IL', options))
  return (when: When) => format().format(moment(when))
}
const two = '2-digit'

/** Formats dates that are only digits without `Intl`: on a phone, creating a formatter takes longer than a render. */
const digits = (write: (on: Date) => string) => (when: When) => write(moment(when))
const padded = (part: number) => String(part).padStart(2, '0')

/** 5.12.2026 */
export const date = digits((on) => `${on.getDate()}.${on.getMonth() + 1}.${on.getFullYear()}`)
/** 05.12 */
export const dayMonth = digits((on) => `${padded(on.getDate())}.${padded(on.getMonth() + 1)}`)
/** 05.12.26 */
export const shortDate = digits((on) => `${dayMonth(on)}.${padded(on.getFullYear() % 100)}`)
/** 5.12 */
export const shortDay = digits((on) => `${on.getDate()}.${on.getMonth() + 1}`)
/** 5/12 */
export const slashedDay = digits((on) => `${on.getDate()}/${on.getMonth() + 1}`)
/** יום שבת, 5 בדצמבר */
export const longDate = style({ weekday: 'long', day: 'numeric', month: 'long' })
/** ש׳ */
export const weekdayLetter = style({ weekday: 'narrow' })
/** שבת, 05.12 */
export const weekdayDate = style({ weekday: 'short', day: two, month: two })
const yearAndMonth = style({ month: 'long', year: 'numeric' })
/** דצמבר 2026, always on one line */
export const monthYear = (when: When): string => yearAndMonth(when).replace(' ', '\u00a0')
/** דצמבר */
export const monthName = style({ month: 'long' })
/** דצמ׳ */
export const shortMonth = style({ month: 'short' })
/** 18:05 */
export const time = digits((at) => `${padded(at.getHours())}:${padded(at.getMinutes())}`)
/** 05.12.26, 18:05 */
export const dateTime = (when: When): string => `${shortDate(when)}, ${time(when)}`

/** Indexed as in `Date.getDay()`: Sunday is 0. */
export const weekdays = ['ראשון', 'שני', 'שלישי', 'רביעי', 'חמישי', 'שישי', 'שבת']

/**
 * Which day is meant by a date without its year. Today counts as both the last and the next one.
 *   last                what has happened: a weigh-in, a receipt
 *   next                what is planned: a meeting
 *   last unless soon    a start: the next one if it is less than two months away
 *   next unless recent  an end: the last one if it was less than two months ago
 */
export type Yearless = 'last' | 'next' | 'last unless soon' | 'next unless recent'

/**
 * Reads a typed date: "28.12.2026", "28/12/2026" and "28122026" are 2026-12-28, and so are "28.12.26" and "281226" if
 * `isFinished`. So is "28.12", in the year that `yearless` says. Returns an empty string for an empty text, and null for
 * an invalid or absurd date such as "1.1.0226".
 */
export function readDate(
  text: string,
  isFinished = false,
  yearless: Yearless = 'last',
  today = currentDay(),
): string | null {
  const typed = withoutDirectionMarks(text).trim()
  if (!typed) return ''
  const [, isoYear, isoMonth, isoDay] = typed.match(/^(\d{4})-(\d\d)-(\d\d)$/) ?? []
  const [, day = '', month = '', year = ''] =
    typed.match(/^(\d{1,2})[./,\- ](\d{1,2})(?:[./,\- ](\d{4}|\d\d))?$/) ??
    typed.match(/^(\d\d)(\d\d)(\d{4}|\d\d)$/) ??
    []
  if (day && year.length < 4 && !isFinished) return null
  const dayInYear = `${month.padStart(2, '0')}-${day.padStart(2, '0')}`
  const found = isoYear
    ? `${isoYear}-${isoMonth}-${isoDay}`
    : `${year.length === 2 ? `20${year}` : year || yearOf(dayInYear, yearless, today)}-${dayInYear}`
  // `Date` would turn the 31st of February into a day in March.
  const moment = new Date(`${found}T12:00:00Z`)
  const isDay = !Number.isNaN(moment.getTime()) && moment.toISOString().startsWith(found)
  return isDay && found >= '1900' && found < '2100' ? found : null
}

/** Returns the year of a day such as "02-01". */
function yearOf(dayInYear: string, yearless: Yearless, today: string): number {
  const year = Number(today.slice(0, 4))
  const last = `${year}-${dayInYear}` <= today ? year : year - 1
  const next = `${year}-${dayInYear}` >= today ? year : year + 1
  const isSoon = `${next}-${dayInYear}` < addMonths(today, 2)
  const isRecent = `${last}-${dayInYear}` > addMonths(today, -2)
  const isLast = yearless.startsWith('last')
    ? yearless === 'last' || !isSoon
    : yearless !== 'next' && isRecent
  return isLast ? last : next
}

/** Reads a typed time of day: "18:30", "8.30" and "1830", and if `isFinished` also "830" and "18". Null if invalid. */
export function readTime(text: string, isFinished = false): string | null {
  const typed = withoutDirectionMarks(text).trim()
  if (!typed) return ''
  const [, hour, minute = '00'] =
    typed.match(/^(\d{1,2})[:.,](\d\d)(?::\d\d)?$/) ??
    typed.match(/^(\d\d)(\d\d)$/) ??
    (isFinished ? typed.match(/^(\d{1,2}?)(\d\d)?$/) : null) ??
    []
  return hour && Number(hour) < 24 && Number(minute) < 60 ? `${hour.padStart(2, '0')}:${minute}` : null
}

/** Formats whole days: "היום", "אתמול", "לפני 4 ימים". */
export const daysAgo = (days: number): string => ['היום', 'אתמול'][days] ?? `לפני ${days} ימים`

/** Returns how long ago something was: "עכשיו", "לפני 12 דק׳", "אתמול", "לפני 4 ימים", or the date after two weeks. */
export function ago(when: When, now = Date.now()): string {
  const minutes = Math.floor((now - moment(when).getTime()) / 60_000)
  const hours = Math.floor(minutes / 60)
  const days = Math.floor(hours / 24)
  if (minutes < 2) return 'עכשיו'
  if (minutes < 60) return `לפני ${minutes} דק׳`
  if (hours < 24) return hours === 1 ? 'לפני שעה' : `לפני ${hours} שע׳`
  return days < 14 ? daysAgo(days) : date(when)
}

/** Formats seconds as on a stopwatch: 64 → "1:04", 4000 → "1:06:40". */
export function clock(seconds: number): string {
  const whole = Math.max(0, Math.round(seconds))
  const parts = [Math.floor(whole / 3600), Math.floor(whole / 60) % 60, whole % 60]
  if (!parts[0]) parts.shift()
  return parts.map((part, index) => (index ? String(part).padStart(2, '0') : part)).join(':')
}

function moment(when: When): Date {
  if (when instanceof Date) return when
  return new Date(typeof when === 'string' && /^\d{4}-\d\d-\d\d$/.test(when) ? `${when}T12:00` : when)
}
