/**
 * The weeks of the studio. Each keeps a record of its own, named by its Sunday: a late answer never stands under another
 * week's dates, and what was read of a week stays in sight while it is read anew.
 */
import type { Answer } from '../../../../backend/client/client.ts'
import { addDays } from '../../../../domain/calendar.ts'
import { daysOfWeek, missingClasses, spanOf, studioDay, weekStartOf } from '../../../../domain/studio/week.ts'
import { sb } from '../../../backend.ts'
import { isThereAlready } from '../../../session/answers.ts'
import { isPassing } from '../../../session/once.ts'
import { type Incomplete, parts, reading } from '../../../session/reading.ts'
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
  const [slots, ...others] = await Promise.all([
    slotsOf(sunday),
    askTypes(),
    askTemplate(),
    isThisWeek ? slotsOf(next) : { data: [], error: null },
  ])
  if (slots.error) return slots
  const types = part('סוגי השיעורים', others[0]) ?? known?.types ?? null
  const template = part('התבנית השבועית', others[1])
  const later = part('השבוע הבא', others[2])
  const lacking = (sunday: string, slots: readonly Slot[] | null) =>
    types && template && slots ? missingClasses(sunday, template, types, slots).length : 0
  const filled =
    types && template
      ? part('השיעורים החדשים מהתבנית', await fill(sunday, template, types, slots.data))
      : null

  const isOn = ({ status }: Slot) => status !== 'cancelled'
  const shown = (filled ?? slots.data).filter(isOn)
  const coming = isThisWeek && !shown.some(isToCome) ? (later?.find(isOn) ?? null) : null

  const asked = coming ? [...shown, coming] : shown
  const people = asked.length ? askPeople(asked) : null
  const [bookings, waiting, requests] = people
    ? await Promise.all([people.bookings, people.waiting, people.requests])
    : []
  const found = {
    bookings: bookings && part('מי רשום', bookings),
    waiting: waiting && part('רשימות ההמתנה', waiting),
    requests: requests && part('בקשות המאמנים', requests),
  }
  const peopled = (slot: Slot): StudioClass => {
    const before = known?.classes.find(({ id }) => id === slot.id)
    return {
      ...withPeople(slot, {
        bookings: found.bookings ?? before?.bookings ?? [],
        waiting: found.waiting ?? before?.waiting ?? [],
        requests: found.requests ?? before?.requests ?? [],
      }),
      isBare: !found.bookings && (!before || before.isBare),
    }
  }
  return gathered({
    types,
    classes: shown.map(peopled),
    coming: coming && peopled(coming),
    lacking: lacking(sunday, filled),
    nextIsClosed: isThisWeek && lacking(next, later) > 0,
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
