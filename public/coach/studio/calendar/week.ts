/**
 * The data of the studio's weekly calendar. Each week has its own record, identified by its Sunday. So a late answer
 * never appears under another week's dates, and a week stays visible while it reloads.
 */
import type { Answer } from '../../../../backend/client/client.ts'
import { addDays } from '../../../../domain/calendar.ts'
import {
  daysOfWeek,
  missingClasses,
  spanOf,
  studioDay,
  type Template,
  weekStartOf,
} from '../../../../domain/studio/week.ts'
import { sb } from '../../../backend.ts'
import { isTemporary, isThereAlready } from '../../../rows/answers.ts'
import { type Incomplete, parts, reading } from '../../../rows/reading.ts'
import { update } from '../../../ui/draw.ts'
import { panel } from '../../state.ts'
import {
  askPeople,
  askTemplate,
  askTypes,
  type ClassType,
  type Slot,
  type StudioClass,
  withPeople,
} from '../classes.ts'
import { studio, studioCoaches } from '../studio.ts'

export interface Week {
  /** The Sunday on which the week starts, "YYYY-MM-DD". */
  readonly sunday: string
}

interface Read {
  /** Null if they failed to load. */
  types: ClassType[] | null
  classes: StudioClass[]
  /** How many classes of the weekly template could not be created in this week. */
  lacking: number
  /** Only for the current week: nobody can book next week's classes yet, because the owner hasn't opened that week. */
  nextIsClosed: boolean
  /** Only for the current week, once all its classes are over: the first class of the next week. */
  coming: StudioClass | null
}

/** How long a class that has begun still counts as upcoming, in ms, because some trainees come late. */
const LATE = 15 * 60_000
export const isToCome = ({ slot_start }: Pick<Slot, 'slot_start'>): boolean =>
  Date.parse(slot_start) > Date.now() - LATE

const weeks = new Map<string, Week>()
function weekOf(sunday: string): Week {
  const week = weeks.get(sunday) ?? { sunday }
  weeks.set(sunday, week)
  return week
}

/** The chosen week and day. Null means the current one, which changes by itself on a page that stays open. */
const shown = { sunday: null as string | null, day: null as string | null }

export const shownWeek = (): Week => weekOf(shown.sunday ?? weekStartOf())

/** Returns the day that a phone shows: the chosen one or today, or else the first day of the shown week. */
export function shownDay(): string {
  const days = daysOfWeek(shownWeek().sunday)
  const day = shown.day ?? studioDay()
  return days.includes(day) ? day : days[0]!
}

export const showDay = (day: string): void => update(shown, { day: day === studioDay() ? null : day })

export const shiftWeek = (by: number): void => showWeek(addDays(shownWeek().sunday, 7 * by))
export const thisWeek = (): void => showWeek(weekStartOf())

function showWeek(sunday: string): void {
  update(shown, { sunday: sunday === weekStartOf() ? null : sunday, day: null })
  void openWeek()
}

/** Chooses the week and the day of a class, before the calendar opens. */
export function showDayOf(slotStart: string): void {
  const sunday = weekStartOf(slotStart)
  shown.sunday = sunday === weekStartOf() ? null : sunday
  showDay(studioDay(slotStart))
}

export const week = reading(askWeek)

/** Loads the shown week and creates its missing classes from the weekly template. This opens the week for booking. */
export function openWeek(): Promise<unknown> {
  opened = shownWeek()
  return week.load(opened)
}
let opened: Week | null = null

/** Loads the new week when the current one has ended while the page was open. */
export function followWeek(): void {
  if (opened && opened !== shownWeek()) void openWeek()
}

/** Returns a class as it was when the week loaded. */
export function classIn(of: Week, id: number): StudioClass | null {
  const { classes = [], coming = null } = week.of(of) ?? {}
  return classes.find((one) => one.id === id) ?? (coming?.id === id ? coming : null)
}

/** Replaces one class of the week with a newer version, or removes it if `next` is null. */
export const putClass = (of: Week, id: number, next: StudioClass | null): void =>
  week.change(of, (read) => ({
    ...read,
    classes: next
      ? read.classes.map((one) => (one.id === id ? next : one))
      : read.classes.filter((one) => one.id !== id),
  }))

/** Loads a week. Only the classes themselves are essential: other parts that fail keep their old data, if any. */
async function askWeek(of: Week): Promise<Answer<Read> | Incomplete<Read>> {
  const { sunday } = of
  const isThisWeek = sunday === weekStartOf()
  const next = addDays(sunday, 7)
  const known = week.of(of)
  const { part, gathered } = parts()
  const [slots, typesRead, templateRead, coachesRead, nextSlots] = await Promise.all([
    slotsOf(sunday),
    askTypes(),
    askTemplate(),
    studioCoaches.answer(studio),
    isThisWeek ? slotsOf(next) : { data: [], error: null },
  ])
  if (slots.error) return slots
  const types = part('סוגי השיעורים', typesRead, known?.types)
  const rows = part('התבנית השבועית', templateRead)
  const coaches = part('המאמנים', coachesRead)?.map(({ coach_email }) => coach_email)
  const template = types && rows && coaches && { types, rows, coaches: [panel.coachEmail, ...coaches] }
  const later = part('השבוע הבא', nextSlots)
  const lacking = (sunday: string, slots: readonly Slot[] | null) =>
    template && slots ? missingClasses(sunday, template, slots).length : 0
  const filled = template ? part('השיעורים החדשים מהתבנית', await fill(sunday, template, slots.data)) : null

  const isOn = ({ status }: Slot) => status !== 'cancelled'
  const shown = (filled ?? slots.data).filter(isOn)
  const coming = isThisWeek && !shown.some(isToCome) ? (later?.find(isOn) ?? null) : null

  const classes = await addPeople(coming ? [...shown, coming] : shown, known?.classes ?? [], part)
  return gathered({
    types,
    classes: classes.filter(({ id }) => id !== coming?.id),
    coming: classes.find(({ id }) => id === coming?.id) ?? null,
    lacking: lacking(sunday, filled),
    nextIsClosed: isThisWeek && lacking(next, later) > 0,
  })
}

/** Adds bookings, waiting lists and coaches' requests to the classes. What fails to load is taken from `before`. */
async function addPeople(
  slots: readonly Slot[],
  before: readonly StudioClass[],
  part: ReturnType<typeof parts>['part'],
): Promise<StudioClass[]> {
  if (!slots.length) return []
  const asked = askPeople(slots)
  const answers = await Promise.all([asked.bookings, asked.waiting, asked.requests])
  const bookings = part('מי רשום', answers[0])
  const waiting = part('רשימות ההמתנה', answers[1])
  const requests = part('בקשות המאמנים', answers[2])
  return slots.map((slot) => {
    const known = before.find(({ id }) => id === slot.id)
    return {
      ...withPeople(slot, {
        bookings: bookings ?? known?.bookings ?? [],
        waiting: waiting ?? known?.waiting ?? [],
        requests: requests ?? known?.requests ?? [],
      }),
      isBare: !bookings && (!known || known.isBare),
    }
  })
}

/** Loads a week's classes, including cancelled ones: without them, the template would create those again. */
function slotsOf(sunday: string): PromiseLike<Answer<Slot[]>> {
  const { from, to } = spanOf(sunday)
  return sb
    .from('studio_slots')
    .select()
    .eq('owner_email', panel.coachEmail)
    .gte('slot_start', from)
    .lt('slot_start', to)
    .order('slot_start')
    .order('id')
}

/**
 * Creates the classes that the week lacks, and returns all of its classes. An insert stores all rows or none. So if
 * another device has just created some of them, the next try inserts the rest. Classes refused for another reason stay
 * missing, and the calendar says so.
 */
async function fill(sunday: string, template: Template, slots: Slot[]): Promise<Answer<Slot[]>> {
  for (let tries = 1; ; tries++) {
    const missing = missingClasses(sunday, template, slots)
    if (!missing.length) return { data: slots, error: null }
    const rows = missing.map((row) => ({ ...row, owner_email: panel.coachEmail }))
    const { error } = await sb.from('studio_slots').insert(rows)
    if (error && isTemporary(error)) return { data: null, error }
    const reloaded = await slotsOf(sunday)
    if (reloaded.error || !isThereAlready(error) || tries === 3) return reloaded
    slots = reloaded.data
  }
}
