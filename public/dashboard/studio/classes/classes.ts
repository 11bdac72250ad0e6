/** The studio's classes of the coming fortnight, his places in them, and his punch card. */
import type { Answer, Tables } from '../../../../backend/client/client.ts'
import { studioDay, studioMoment } from '../../../../domain/studio/week.ts'
import { sb } from '../../../backend.ts'
import { made, reading, together } from '../../../session/reading.ts'
import { app, asHim, changeOwnTrainee, type Today } from '../../state.ts'

const SLOT = 'id,owner_email,slot_start,max_trainees,booked_count,class_type_id,title,coach_email,visible'
export type Slot = Pick<
  Tables['studio_slots']['row'],
  | 'id'
  | 'owner_email'
  | 'slot_start'
  | 'max_trainees'
  | 'booked_count'
  | 'class_type_id'
  | 'title'
  | 'coach_email'
  | 'visible'
>

/** A place of his. */
export interface Booking extends Pick<Tables['studio_bookings']['row'], 'id' | 'punched' | 'workout'> {
  slot: Slot
}

export interface Classes {
  /** Open to book, in their order. */
  slots: Slot[]
  /** His places in classes that take a workout, or have not begun: in their order. */
  mine: Booking[]
  types: Pick<Tables['studio_class_types']['row'], 'id' | 'name' | 'color'>[]
  /** Who was let to teach a class that has no coach of its own. */
  teachers: { slot_id: number; coach_email: string }[]
  /** Classes for which he waits. */
  waiting: number[]
}

const HOUR = 3_600_000
const FORTNIGHT = 14 * 24 * HOUR
/** So long after its start a class is still punched. */
const PUNCHED_LATE = 3 * HOUR

export const classes = reading((_today: Today) => asHim(askClasses))

/** Others have booked and cancelled meanwhile. What was never looked at loads by itself. */
export const readClassesAgain = (today: Today): unknown => classes.of(today) && classes.load(today)

/** Each of them takes one workout off his card sooner or later. */
export const toBePunched = ({ mine }: Classes): number =>
  mine.filter(({ punched, slot }) => !punched && Date.parse(slot.slot_start) > Date.now() - PUNCHED_LATE)
    .length

async function askClasses(email: string): Promise<Answer<Classes>> {
  const studio = app.clientData?.studio_owner_email ?? ''
  const frozen = app.clientData?.frozen_until
  const from = studioMoment(studioDay())
  const first = await together({
    card: sb.from('clients').select('sessions_remaining,frozen_until').eq('email', email).one(),
    slots: sb
      .from('studio_slots')
      .select(SLOT)
      .eq('owner_email', studio)
      .gte('slot_start', from.toISOString())
      .lte('slot_start', new Date(from.getTime() + FORTNIGHT).toISOString())
      .neq('status', 'cancelled')
      .order('slot_start')
      .order('id'),
    bookings: sb
      .from('studio_bookings')
      .select('id,slot_id,punched,workout')
      .eq('client_email', email)
      .eq('owner_email', studio)
      .neq('status', 'cancelled')
      // The newest: so many places nobody has at once, and after years the rest are long over.
      .order('id', 'desc')
      .limit(200),
    types: sb.from('studio_class_types').select('id,name,color').eq('owner_email', studio),
    waiting: sb.from('studio_waitlist').select('slot_id').eq('client_email', email),
  })
  if (first.error) return first
  const { card, slots, bookings, types, waiting } = first.data
  const rest = await askRest(slots, bookings, from)
  return made(rest, ({ others, teachers }) => {
    // The page may be open for hours: its punch card follows, unless he has just lifted his freeze himself.
    if (app.clientData?.frozen_until === frozen) changeOwnTrainee(card ?? {})
    const slotOf = new Map([...slots, ...others].map((slot) => [slot.id, slot]))
    const mine = bookings
      .flatMap(({ slot_id, ...booking }) => {
        const slot = slotOf.get(slot_id)
        return slot ? [{ ...booking, slot }] : []
      })
      .sort((a, b) => Date.parse(a.slot.slot_start) - Date.parse(b.slot.slot_start))
    return {
      slots: slots.filter(({ visible }) => visible),
      mine,
      types,
      teachers,
      waiting: waiting.map(({ slot_id }) => slot_id),
    }
  })
}

/** What his card still pays for outside the fortnight, and who teaches where no coach was set. Mostly nothing. */
function askRest(
  slots: readonly Slot[],
  bookings: readonly { slot_id: number; punched: boolean }[],
  today: Date,
): Promise<Answer<{ others: Slot[]; teachers: Classes['teachers'] }>> {
  const known = new Set(slots.map(({ id }) => id))
  const others = bookings
    .filter(({ slot_id, punched }) => !punched && !known.has(slot_id))
    .map(({ slot_id }) => slot_id)
  const open = slots.filter(({ coach_email }) => !coach_email).map(({ id }) => id)
  const since = new Date(Math.min(today.getTime(), Date.now() - PUNCHED_LATE)).toISOString()
  const none = Promise.resolve({ data: [], error: null })
  return together({
    others: others.length
      ? sb
          .from('studio_slots')
          .select(SLOT)
          .in('id', others)
          .gte('slot_start', since)
          .neq('status', 'cancelled')
      : none,
    teachers: open.length
      ? sb
          .from('studio_coach_bookings')
          .select('slot_id,coach_email')
          .in('slot_id', open)
          .eq('status', 'approved')
      : none,
  })
}
