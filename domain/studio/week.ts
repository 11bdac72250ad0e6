/**
 * The studio's calendar, always in Israel's time zone, whatever the browser's. Days are text, "YYYY-MM-DD". A week is
 * identified by its Sunday.
 */
import { addDays, atNoon } from '../calendar.ts'
import { onFirstUse } from '../on-first-use.ts'
import { weekStartSunday } from '../week.ts'

type Moment = Date | string

const HOUR = 3_600_000
const wall = onFirstUse(
  () =>
    new Intl.DateTimeFormat('sv-SE', {
      timeZone: 'Asia/Jerusalem',
      dateStyle: 'short',
      timeStyle: 'short',
    }),
)
/** Formats a moment in Israel's time: "2026-12-22 18:30". */
const onTheWall = (at: Moment): string => wall().format(new Date(at))

/** Returns the day in Israel: "2026-12-22". */
export const studioDay = (at: Moment = new Date()): string => onTheWall(at).slice(0, 10)

/** Returns the time in Israel: "18:30". */
export const studioTime = (at: Moment): string => onTheWall(at).slice(11)

const inWords = onFirstUse(
  () =>
    new Intl.DateTimeFormat('he-IL', {
      weekday: 'long',
      day: '2-digit',
      month: '2-digit',
      hour: '2-digit',
      minute: '2-digit',
      hourCycle: 'h23',
      timeZone: 'Asia/Jerusalem',
    }),
)
/** Formats a moment for display: "יום רביעי, 23.12, 18:15". */
export const studioWhen = (at: Moment): string => inWords().format(new Date(at))

/** Converts a day and time in Israel to a `Date`. A time skipped in spring becomes one hour later. */
export function studioMoment(day: string, time = '00:00'): Date {
  const [hours, minutes] = time.split(':').map((part) => Number(part) || 0)
  const shown = Date.parse(`${day}T00:00:00Z`) + (hours! * 60 + (minutes ?? 0)) * 60_000
  // Israel is three hours ahead of UTC in summer, and two in winter.
  const summer = new Date(shown - 3 * HOUR)
  return onTheWall(summer) === new Date(shown).toISOString().slice(0, 16).replace('T', ' ')
    ? summer
    : new Date(shown - 2 * HOUR)
}

/** Returns the Sunday that identifies the studio's week. */
export const weekStartOf = (at: Moment = new Date()): string => weekStartSunday(studioDay(at))

/** Returns the week's days from Sunday to Saturday. */
export const daysOfWeek = (sunday: string): string[] =>
  Array.from({ length: 7 }, (_, weekday) => addDays(sunday, weekday))

/** Returns the start and end of the week as UTC timestamps. `to` is exclusive. */
export const spanOf = (sunday: string): { from: string; to: string } => ({
  from: studioMoment(sunday).toISOString(),
  to: studioMoment(addDays(sunday, 7)).toISOString(),
})

/** Returns `count` days from today, and any later day that has a class, such as one at midnight after the last day. */
export function daysAhead(count: number, classes: readonly { slot_start: string }[]): string[] {
  const today = studioDay()
  const days = Array.from({ length: count }, (_, day) => addDays(today, day))
  return [...new Set([...days, ...classes.map(({ slot_start }) => studioDay(slot_start))])].filter(
    (day) => day >= today,
  )
}

interface Dated {
  recurring_id: number | null
  slot_start: string
}

/**
 * Identifies a class made from the weekly template. The database also allows only one class per template row and day.
 */
export const recurringSlotKey = ({ recurring_id, slot_start }: Dated): string =>
  `${recurring_id}|${studioDay(slot_start)}`

interface TemplateRow {
  id: number
  class_type_id: number | null
  /** 0 is Sunday. */
  weekday: number
  /** "18:30" */
  start_time: string
  duration_min: number
  coach_email: string | null
  max_trainees: number
}

interface ClassType {
  id: number
  name: string
  default_coach_email: string | null
}

/** What the classes of a week are created from. */
export interface Template {
  rows: readonly TemplateRow[]
  types: readonly ClassType[]
  /** The emails of those who teach in the studio now. Rows and types may still name a coach who has left. */
  coaches: readonly string[]
}

/**
 * Returns the template's classes that are missing from a week, ready to be stored. `present` must include hidden and
 * deleted classes, so that they aren't created again. Classes that would have begun already are left out: nobody could
 * book them or knew that they had to teach them, but they would count as hours of work.
 */
export function missingClasses(
  sunday: string,
  { rows, types, coaches }: Template,
  present: readonly Dated[],
  now: Moment = new Date(),
) {
  const keys = new Set(present.filter(({ recurring_id }) => recurring_id).map(recurringSlotKey))
  return rows
    .map((row) => {
      const type = types.find(({ id }) => id === row.class_type_id)
      const start = studioMoment(addDays(sunday, row.weekday), row.start_time || '08:00')
      return {
        recurring_id: row.id,
        class_type_id: row.class_type_id,
        coach_email:
          [row.coach_email, type?.default_coach_email].find((coach) => coach && coaches.includes(coach)) ??
          null,
        max_trainees: row.max_trainees,
        slot_start: start.toISOString(),
        slot_end: endOf(start, row.duration_min),
        title: type?.name ?? null,
      }
    })
    .filter((row) => Date.parse(row.slot_start) > new Date(now).getTime() && !keys.has(recurringSlotKey(row)))
}

export const endOf = (start: Date, minutes: number | null | undefined): string =>
  new Date(start.getTime() + (minutes || 60) * 60_000).toISOString()

/**
 * Tells whether the studio's owner can add a class on this day. Past days are closed, and later weeks open on the
 * current week's Thursday.
 */
export function canEditDay(day: string, now: Moment = new Date()): boolean {
  const today = studioDay(now)
  const isLaterWeek = weekStartSunday(day) > weekStartSunday(today)
  return day >= today && !(isLaterWeek && atNoon(today).getDay() < 4)
}
