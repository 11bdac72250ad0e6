/** The state of the class whose window is open, and the actions on it. */
import type { Answer } from '../../../../backend/client/client.ts'
import { sb } from '../../../backend.ts'
import { succeeded } from '../../../rows/answers.ts'
import { storeRow } from '../../../rows/latest.ts'
import { once } from '../../../rows/once.ts'
import { mapAnswer, reading, together } from '../../../rows/reading.ts'
import type { Dialog } from '../../../ui/dialog.ts'
import { changed } from '../../../ui/draw.ts'
import { toast } from '../../../ui/toast.ts'
import { classIn, putClass, type Week, week } from '../calendar/week.ts'
import { askPeople, type Booking, type Slot, type StudioClass, withPeople } from '../classes.ts'
import { loadStudioWaiting } from '../studio.ts'

export interface Opened {
  readonly week: Week
  readonly id: number
  readonly start: string
  /** Kept for each opening, so that a late answer can't close the window of a class opened later. */
  window?: Dialog
  /** Whether the section for coach and capacity is open. */
  isSettingsOpen: boolean
  /** Unsaved texts of workout fields, by booking id. */
  readonly workouts: Map<number, string>
  /** Attendance that is being stored, by booking id. It is shown already. */
  readonly marks: Map<number, boolean | null>
  /** The ids of bookings whose attendance wasn't stored. They show the old value again. */
  readonly failed: Set<number>
  /** When rows last appeared or disappeared, so that others moved (a `performance.now()` time). */
  movedAt: number
}

export const newOpened = (of: Week, { id, slot_start }: Slot): Opened => ({
  week: of,
  id,
  start: slot_start,
  isSettingsOpen: false,
  workouts: new Map(),
  marks: new Map(),
  failed: new Set(),
  movedAt: 0,
})

/** The class with its people, as stored now. Null if it was deleted. */
export const freshClass = reading(async ({ id }: Opened): Promise<Answer<StudioClass | null>> => {
  const slot = await sb.from('studio_slots').select().eq('id', id).neq('status', 'cancelled').maybeOne()
  const { data } = slot
  if (!data) return slot as Answer<null>
  return mapAnswer(await together(askPeople([data])), (people) => withPeople(data, people))
})

/**
 * Which of the week's workouts this class is for each trainee, according to their plan: "אימון 2: PULL". By booking id.
 * The window doesn't wait for it.
 */
export const proposals = reading(async ({ start }: Opened) => {
  const p_to = new Date(Date.parse(start) + 1000).toISOString()
  return mapAnswer(
    await sb.rpc('studio_week_workouts', { p_from: start, p_to }),
    (rows) =>
      new Map(rows.map(({ booking_id, seq, label }) => [booking_id, label && `אימון ${seq}: ${label}`])),
  )
})

/** Returns the class, or the calendar's older copy until it has loaded. */
export function classOf(of: Opened): StudioClass | null {
  const fresh = freshClass.of(of)
  return fresh === undefined ? classIn(of.week, of.id) : fresh
}

/** Loads the class again, because people may have booked or cancelled since. */
export async function readClass(of: Opened): Promise<void> {
  void proposals.load(of)
  const before = peopleIn(classOf(of))
  await freshClass.load(of)
  const fresh = freshClass.of(of)
  if (peopleIn(classOf(of)) !== before) of.movedAt = performance.now()
  if (fresh !== undefined) putClass(of.week, of.id, fresh)
}

const peopleIn = (one: StudioClass | null): string =>
  JSON.stringify([
    one?.bookings.map(({ id }) => id),
    !!one?.waiting.length,
    one?.requests.map(({ id }) => id),
  ])

function change(of: Opened, apply: (one: StudioClass) => StudioClass): void {
  freshClass.change(of, (one) => one && apply(one))
  week.change(of.week, (read) => ({
    ...read,
    classes: read.classes.map((one) => (one.id === of.id ? apply(one) : one)),
  }))
}

const changeBooking = (of: Opened, id: number, values: Partial<Booking>): void =>
  change(of, (one) => ({
    ...one,
    bookings: one.bookings.map((row) => (row.id === id ? { ...row, ...values } : row)),
  }))

/** Changes the class, unless it was deleted. Returns whether the change was stored. If not, tells the user why. */
export async function changeClass(
  of: Opened,
  values: Partial<Pick<Slot, 'coach_email' | 'max_trainees' | 'status' | 'visible'>>,
): Promise<boolean> {
  const answer = await storeRow('studio_slots', { id: of.id }, values, {
    follows: classOf(of),
    unless: { status: 'cancelled' },
  })
  if (!succeeded(answer, 'השיעור כבר נמחק')) return false
  change(of, (one) => ({ ...one, ...answer.data[0] }))
  return true
}

const CANCELLED = 'השיבוץ בוטל בינתיים'

export async function saveWorkout(of: Opened, { id }: Booking): Promise<void> {
  const typed = of.workouts.get(id)
  if (typed === undefined) return
  const workout = typed.trim() || null
  const answer = await changedBooking(id, { workout })
  if (!succeeded(answer, CANCELLED)) return
  if (of.workouts.get(id) === typed) of.workouts.delete(id)
  changeBooking(of, id, { workout })
  toast('סוג האימון נשמר ✓')
}

/** How long presses are ignored after rows have moved, in ms: they may have been meant for another row. */
const MOMENT = 350
export const hasJustMoved = ({ movedAt }: Opened): boolean => performance.now() - movedAt < MOMENT

/**
 * Marks a trainee as present (true) or absent (false), or removes the mark (null). When the mark changes to absent, the
 * database sends the trainee a message. So this does nothing if the booking already has that mark.
 */
export async function markAttendance(of: Opened, { id }: Booking, attended: boolean | null): Promise<void> {
  const booking = classOf(of)?.bookings.find((row) => row.id === id)
  if (!booking || booking.attended === attended || of.marks.has(id)) return
  of.marks.set(id, attended)
  of.failed.delete(id)
  changed()
  const answer = await changedBooking(id, { attended })
  of.marks.delete(id)
  if (!succeeded(answer, CANCELLED)) {
    of.failed.add(id)
    return changed()
  }
  changeBooking(of, id, { attended })
  toast(attended === false ? 'סומן כנעדר 🚫' : 'חזר לנוכח ✅')
}

const changedBooking = (id: number, values: { attended: boolean | null } | { workout: string | null }) =>
  once(sb.from('studio_bookings').update(values).eq('id', id).neq('status', 'cancelled'))

/** Answers a coach's request to teach the class. Approving one rejects the others, because a class has one coach. */
export async function answerRequest(of: Opened, id: number, status: 'approved' | 'rejected'): Promise<void> {
  const answer = await sb.from('studio_coach_bookings').update({ status }).eq('id', id).returning('id')
  if (!succeeded(answer, 'המאמן ביטל את הבקשה')) return readClass(of)
  const before = classOf(of)?.requests.find((row) => row.id === id)?.status
  change(of, (one) => ({
    ...one,
    requests: one.requests.map((row) =>
      row.id === id ? { ...row, status } : status === 'approved' ? { ...row, status: 'rejected' } : row,
    ),
  }))
  toast(status === 'approved' ? 'המאמן אושר ✓' : 'נדחה')
  if (before === 'approved') void readClass(of) // the requests that were rejected for this one wait again
  void loadStudioWaiting()
}
