/** Loads the studio's classes of the next two weeks, the trainee's bookings, and the punch card. */
import type { Answer, Picked, Tables } from '../../../../backend/client/client.ts'
import { studioDay, studioMoment } from '../../../../domain/studio/week.ts'
import { sb } from '../../../backend.ts'
import { type Incomplete, parts, reading } from '../../../rows/reading.ts'
import { app, asTrainee, ownTrainee, type Today } from '../../state.ts'

const SLOT = 'id,owner_email,slot_start,max_trainees,booked_count,class_type_id,title,coach_email,visible'
export type Slot = Picked<Tables['studio_slots']['row'], typeof SLOT>

/** One of the trainee's bookings. */
export interface Booking extends Pick<Tables['studio_bookings']['row'], 'id' | 'punched' | 'workout'> {
  slot: Slot
}

export interface Classes {
  /** Classes that trainees can book, by start time. */
  slots: Slot[]
  /** The trainee's bookings that are still unpunched or haven't started, by start time. */
  mine: Booking[]
  types: Pick<Tables['studio_class_types']['row'], 'id' | 'name' | 'color'>[]
  /** The coaches who were approved for classes without a coach of their own. */
  teachers: { slot_id: number; coach_email: string }[]
  /** The ids of the classes whose waiting list the trainee is on. */
  waiting: number[]
  /** The ids of classes that were taken off the punch card before the trainee cancelled. Booking them again is free. */
  paid: number[]
  /** True if the studio's owner no longer works here. Then there are no more classes or packages. */
  isClosed: boolean
}

const HOUR = 3_600_000
const FORTNIGHT = 14 * 24 * HOUR
/** How long after its start a class can still be punched, in ms. */
const PUNCHED_LATE = 3 * HOUR

export const classes = reading((_today: Today) => asTrainee(askClasses))

/** Others may have booked or cancelled. Classes that were never shown load when they are. */
export const reloadClasses = (today: Today): unknown => classes.of(today) && classes.load(today)

/** Counts the bookings that will still take a workout off the punch card. */
export const toBePunched = ({ mine }: Classes): number =>
  mine.filter(({ punched, slot }) => !punched && Date.parse(slot.slot_start) > Date.now() - PUNCHED_LATE)
    .length

/** Whether the punch card has a workout for this class. Without one, nobody is moved up from a waiting list. */
export const hasWorkoutFor = (read: Classes, { id }: Slot): boolean =>
  read.paid.includes(id) || (app.clientData?.sessions_remaining ?? 0) > toBePunched(read)

async function askClasses(email: string): Promise<Answer<Classes> | Incomplete<Classes>> {
  const { part, gathered } = parts()
  const studio = app.clientData?.studio_owner_email ?? ''
  const from = studioMoment(studioDay())
  const [slots, bookings, types, waitlist, open, cancelled] = await Promise.all([
    sb
      .from('studio_slots')
      .select(SLOT)
      .eq('owner_email', studio)
      .gte('slot_start', from.toISOString())
      .lte('slot_start', new Date(from.getTime() + FORTNIGHT).toISOString())
      .neq('status', 'cancelled')
      .order('slot_start')
      .order('id'),
    sb
      .from('studio_bookings')
      .select('id,slot_id,punched,workout')
      .eq('client_email', email)
      .eq('owner_email', studio)
      .neq('status', 'cancelled')
      // The newest 200 are enough: nobody has more bookings at a time, and older ones are over.
      .order('id', 'desc')
      .limit(200),
    sb.from('studio_class_types').select('id,name,color').eq('owner_email', studio),
    sb.from('studio_waitlist').select('slot_id').eq('client_email', email),
    sb.rpc('my_studio'),
    sb
      .from('studio_bookings')
      .select('slot_id')
      .eq('client_email', email)
      .eq('status', 'cancelled')
      .eq('punched', true)
      .order('id', 'desc')
      .limit(200),
    ownTrainee.load(app), // the punch card: the page may have been open for hours
  ])
  if (slots.error) return slots
  if (bookings.error) return bookings
  const [beyond, taught] = await askRest(slots.data, bookings.data, from)
  const slotOf = new Map(
    [...slots.data, ...(part('שיעורים קודמים', beyond) ?? [])].map((slot) => [slot.id, slot]),
  )
  const mine = bookings.data
    .flatMap(({ slot_id, ...booking }) => {
      const slot = slotOf.get(slot_id)
      return slot ? [{ ...booking, slot }] : []
    })
    .sort((a, b) => Date.parse(a.slot.slot_start) - Date.parse(b.slot.slot_start))
  return gathered({
    slots: slots.data.filter(({ visible }) => visible),
    mine,
    types: part('סוגי השיעורים', types) ?? [],
    teachers: part('שמות המאמנים', taught) ?? [],
    waiting: (part('רשימות ההמתנה', waitlist) ?? []).map(({ slot_id }) => slot_id),
    paid: (part('השיעורים שבוטלו', cancelled) ?? []).map(({ slot_id }) => slot_id),
    isClosed: !open.error && open.data === null,
  })
}

/** Loads unpunched classes outside the two weeks, and the teachers of classes without a coach. */
function askRest(
  slots: readonly Slot[],
  bookings: readonly { slot_id: number; punched: boolean }[],
  today: Date,
): Promise<[Answer<Slot[]>, Answer<Classes['teachers']>]> {
  const known = new Set(slots.map(({ id }) => id))
  const others = bookings
    .filter(({ slot_id, punched }) => !punched && !known.has(slot_id))
    .map(({ slot_id }) => slot_id)
  const open = slots.filter(({ coach_email }) => !coach_email).map(({ id }) => id)
  const since = new Date(Math.min(today.getTime(), Date.now() - PUNCHED_LATE)).toISOString()
  const none = { data: [], error: null }
  return Promise.all([
    others.length
      ? sb
          .from('studio_slots')
          .select(SLOT)
          .in('id', others)
          .gte('slot_start', since)
          .neq('status', 'cancelled')
      : none,
    open.length
      ? sb
          .from('studio_coach_bookings')
          .select('slot_id,coach_email')
          .in('slot_id', open)
          .eq('status', 'approved')
      : none,
  ])
}
