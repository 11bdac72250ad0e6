/** The class that is open: what is known of it now, and what changes it. */
import type { Answer } from '../../../../backend/client/client.ts'
import { sb } from '../../../backend.ts'
import { refusal, succeeded } from '../../../rows/answers.ts'
import { storeRow } from '../../../rows/latest.ts'
import { isPassing } from '../../../rows/once.ts'
import { made, reading, together } from '../../../rows/reading.ts'
import type { Dialog } from '../../../ui/dialog.ts'
import { changed } from '../../../ui/draw.ts'
import { toast } from '../../../ui/toast.ts'
import { classIn, putClass, type Week, week } from '../calendar/week.ts'
import { askPeople, type Booking, type Slot, type StudioClass, withPeople } from '../classes.ts'

export interface Opened {
  readonly week: Week
  readonly id: number
  readonly start: string
  /** Its own: a late answer closes no class that was opened after it. */
  window?: Dialog
  /** What was typed over the stored coach and capacity, while their line is open. */
  typed: { coach_email?: string | null; max_trainees?: number | null } | null
  /** Workouts that are typed and not saved, by booking. */
  readonly workouts: Map<number, string>
  /** Attendance on its way to the database, by booking: shown already. */
  readonly marks: Map<number, boolean | null>
  /** Marks that were not stored: each went back to what it was. */
  readonly failed: Set<number>
  /** When rows came or went, and others moved under the thumb. */
  movedAt: number
}

export const newOpened = (of: Week, { id, slot_start }: Slot): Opened => ({
  week: of,
  id,
  start: slot_start,
  typed: null,
  workouts: new Map(),
  marks: new Map(),
  failed: new Set(),
  movedAt: 0,
})

/** As it is now. Null: it was deleted. */
export const freshClass = reading(async ({ id }: Opened): Promise<Answer<StudioClass | null>> => {
  const slot = await sb.from('studio_slots').select().eq('id', id).neq('status', 'cancelled').maybeOne()
  const { data } = slot
  if (!data) return slot as Answer<null>
  return made(await together(askPeople([data])), (people) => withPeople(data, people))
})

/** Which workout of his plan it is for each in this week, by booking: "אימון 2: PULL". Nobody waits for it. */
export const proposals = reading(async ({ start }: Opened) => {
  const p_to = new Date(Date.parse(start) + 1000).toISOString()
  return made(
    await sb.rpc('studio_week_workouts', { p_from: start, p_to }),
    (rows) =>
      new Map(rows.map(({ booking_id, seq, label }) => [booking_id, label && `אימון ${seq}: ${label}`])),
  )
})

/** What the week knew of it stands until it was read anew. */
export function classOf(of: Opened): StudioClass | null {
  const fresh = freshClass.of(of)
  return fresh === undefined ? classIn(of.week, of.id) : fresh
}

/** This morning's list is wrong now. */
export async function readClass(of: Opened): Promise<void> {
  void proposals.load(of)
  const before = placesIn(classOf(of))
  await freshClass.load(of)
  const fresh = freshClass.of(of)
  if (placesIn(classOf(of)) !== before) of.movedAt = performance.now()
  if (fresh !== undefined) putClass(of.week, of.id, fresh)
}

const placesIn = (one: StudioClass | null): string =>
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

const GONE = 'השיעור כבר נמחק'

/** Changes the class itself, unless it was deleted meanwhile. Whether it was stored; if not, why is told. */
export async function changeClass(
  of: Opened,
  values: Partial<Pick<Slot, 'coach_email' | 'max_trainees' | 'status' | 'visible'>>,
): Promise<boolean> {
  const answer = await storeRow('studio_slots', { id: of.id }, values, {
    follows: classOf(of),
    isStill: ({ status }) => status !== 'cancelled',
  })
  if (!succeeded(answer, GONE)) return false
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

/** So long after rows have moved a press may have been meant for what stood there before. */
const MOMENT = 350
export const hasJustMoved = ({ movedAt }: Opened): boolean => performance.now() - movedAt < MOMENT

/**
 * True: he came; false: he did not, and the database writes to him, once for each time; null: as if nobody had marked
 * him. What is marked already stays so.
 */
export async function markAttendance(of: Opened, { id }: Booking, attended: boolean | null): Promise<void> {
  const booking = classOf(of)?.bookings.find((row) => row.id === id)
  if (!booking || booking.attended === attended || of.marks.has(id)) return
  of.marks.set(id, attended)
  of.failed.delete(id)
  changed()
  const answer = await changedBooking(id, { attended })
  // An answer that got lost says nothing of the mark.
  const isLost = answer.error && isPassing(answer.error) && (await markOf(id)) === attended
  of.marks.delete(id)
  const why = isLost ? null : refusal(answer, CANCELLED)
  if (why === null) {
    changeBooking(of, id, { attended })
    toast(attended === false ? 'סומן כנעדר 🚫' : 'חזר לנוכח ✅')
    return
  }
  of.failed.add(id)
  changed()
  toast(`שגיאה: ${why}`, 'err')
}

const changedBooking = (id: number, values: { attended: boolean | null } | { workout: string | null }) =>
  sb.from('studio_bookings').update(values).eq('id', id).neq('status', 'cancelled').returning('id')

const markOf = async (id: number): Promise<boolean | null | undefined> =>
  (await sb.from('studio_bookings').select('attended').eq('id', id).maybeOne()).data?.attended

/** A studio's coach asked to teach it. A class has one: approving a request settles the others. */
export async function answerRequest(of: Opened, id: number, status: 'approved' | 'rejected'): Promise<void> {
  const answer = await sb.from('studio_coach_bookings').update({ status }).eq('id', id).returning('id')
  if (!succeeded(answer, 'המאמן ביטל את הבקשה')) return readClass(of)
  change(of, (one) => ({
    ...one,
    requests: one.requests.map((row) =>
      row.id === id ? { ...row, status } : status === 'approved' ? { ...row, status: 'rejected' } : row,
    ),
  }))
  toast(status === 'approved' ? 'המאמן אושר ✓' : 'נדחה')
}
