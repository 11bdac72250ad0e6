/**
 * The weeks of the studio. Each keeps a record of its own, named by its Sunday: a late answer never stands under another
 * week's dates, and what was read of a week stays in sight while it is read anew.
 */
import type { Answer } from '../../../../backend/client/client.ts'
import { addDays } from '../../../../domain/calendar.ts'
import { daysOfWeek, missingClasses, spanOf, studioDay, weekStartOf } from '../../../../domain/studio/week.ts'
import { sb } from '../../../backend.ts'
import { isThereAlready } from '../../../rows/answers.ts'
import { isPassing } from '../../../rows/once.ts'
import { type Incomplete, parts, reading } from '../../../rows/reading.ts'
import { changed } from '../../../ui/draw.ts'
import { panel } from '../../state.ts'
import {
  askPeople,
  askTemplate,
  askTypes,
  type ClassType,
  type Slot,
  type StudioClass,
  type Template,
  withPeople,
} from '../classes.ts'

export interface Week {
  /** Its Sunday, "YYYY-MM-DD". */
  readonly sunday: string
}

interface Read {
  /** Null: not read. */
  types: ClassType[] | null
  classes: StudioClass[]
  /** Classes of the template that could not be made in this week. */
  lacking: number
  /** Of this week: classes of the next one that nobody can book yet, for its owner has not opened it. */
  nextIsClosed: boolean
  /** Of this week, when all of it is over: the first class of the next one. */
  coming: StudioClass | null
}

/** Those who come late are still at the door. */
const LATE = 15 * 60_000
export const isToCome = ({ slot_start }: Pick<Slot, 'slot_start'>): boolean =>
  Date.parse(slot_start) > Date.now() - LATE

const weeks = new Map<string, Week>()
function weekOf(sunday: string): Week {
  const week = weeks.get(sunday) ?? { sunday }
  weeks.set(sunday, week)
  return week
}

/** What is shown. Null: this week, and today, also when a page is open since yesterday. */
const shown = { sunday: null as string | null, day: null as string | null }

export const shownWeek = (): Week => weekOf(shown.sunday ?? weekStartOf())

/** On a phone: today, or of another week its first day. */
export function shownDay(): string {
  const days = daysOfWeek(shownWeek().sunday)
  const day = shown.day ?? studioDay()
  return days.includes(day) ? day : days[0]!
}

export function showDay(day: string): void {
  shown.day = day === studioDay() ? null : day
  changed()
}

export const shiftWeek = (by: number): void => showWeek(addDays(shownWeek().sunday, 7 * by))
export const thisWeek = (): void => showWeek(weekStartOf())

function showWeek(sunday: string): void {
  shown.sunday = sunday === weekStartOf() ? null : sunday
  shown.day = null
  changed()
  void openWeek()
}

export const week = reading(askWeek)

/** Reads the shown week, and makes what it lacks of the template: so it is put on sale. */
export function openWeek(): Promise<unknown> {
  opened = shownWeek()
  return week.load(opened)
}
let opened: Week | null = null

/** On a page that stays open over a Saturday's midnight this week is another one, and nobody has pressed anything. */
export function followWeek(): void {
  if (opened && opened !== shownWeek()) void openWeek()
}

/** As the week was read. */
export function classIn(of: Week, id: number): StudioClass | null {
  const { classes = [], coming = null } = week.of(of) ?? {}
  return classes.find((one) => one.id === id) ?? (coming?.id === id ? coming : null)
}

/** Puts a newer state of one class into the week; null: it is gone. */
export const putClass = (of: Week, id: number, next: StudioClass | null): void =>
  week.change(of, (read) => ({
    ...read,
    classes: next
      ? read.classes.map((one) => (one.id === id ? next : one))
      : read.classes.filter((one) => one.id !== id),
  }))

/** All of it hangs on its classes. Of what else did not come, what was known before stands. */
async function askWeek(of: Week): Promise<Answer<Read> | Incomplete<Read>> {
  const { sunday } = of
  const isThisWeek = sunday === weekStartOf()
  const next = addDays(sunday, 7)
  const known = week.of(of)
  const { part, gathered } = parts()
  const [slots, typesRead, templateRead, nextSlots] = await Promise.all([
    slotsOf(sunday),
    askTypes(),
    askTemplate(),
    isThisWeek ? slotsOf(next) : { data: [], error: null },
  ])
  if (slots.error) return slots
  const types = part('סוגי השיעורים', typesRead, known?.types)
  const template = part('התבנית השבועית', templateRead)
  const later = part('השבוע הבא', nextSlots)
  const lacking = (sunday: string, slots: readonly Slot[] | null) =>
    types && template && slots ? missingClasses(sunday, template, types, slots).length : 0
  const filled =
    types && template
      ? part('השיעורים החדשים מהתבנית', await fill(sunday, template, types, slots.data))
      : null

  const isOn = ({ status }: Slot) => status !== 'cancelled'
  const shown = (filled ?? slots.data).filter(isOn)
  const coming = isThisWeek && !shown.some(isToCome) ? (later?.find(isOn) ?? null) : null

  const classes = await peopled(coming ? [...shown, coming] : shown, known?.classes ?? [], part)
  return gathered({
    types,
    classes: classes.filter(({ id }) => id !== coming?.id),
    coming: classes.find(({ id }) => id === coming?.id) ?? null,
    lacking: lacking(sunday, filled),
    nextIsClosed: isThisWeek && lacking(next, later) > 0,
  })
}

/** The classes with those who come to them: where these can't be read, as they were known `before`. */
async function peopled(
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

/** Cancelled ones too: they keep the template from making them again. */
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
 * The week with the classes that it lacked. All are stored, or none: where another device was faster, the rest is made
 * next. What the database refuses for another reason is left out, and the week says so.
 */
async function fill(
  sunday: string,
  template: readonly Template[],
  types: readonly ClassType[],
  slots: Slot[],
): Promise<Answer<Slot[]>> {
  for (let tries = 1; ; tries++) {
    const missing = missingClasses(sunday, template, types, slots)
    if (!missing.length) return { data: slots, error: null }
    const rows = missing.map((row) => ({ ...row, owner_email: panel.coachEmail }))
    const { error } = await sb.from('studio_slots').insert(rows)
    if (error && isPassing(error)) return { data: null, error }
    const anew = await slotsOf(sunday)
    if (anew.error || !isThereAlready(error) || tries === 3) return anew
    slots = anew.data
  }
}
