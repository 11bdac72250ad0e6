/** Collects everything that belongs in the trainee's calendar: meetings, studio classes, and the weekly update. */
import { sb } from '../../../backend.ts'
import type { CalendarEvent } from '../../../device/app-shell.ts'
import { app, type Trainee } from '../../state.ts'
import { checkinEvent, classEvent, meetingEvent } from './calendar-event.ts'
import { comingMeetings, meetings } from './meetings.ts'

/** Returns null when anything failed to load: with an incomplete list, the calendar would lose real events. */
export async function collectEvents(): Promise<CalendarEvent[] | null> {
  const trainee = app.clientData
  if (!trainee) return null
  // An empty list is truthy, so a trainee with no meetings still gets the classes and the weekly
  // update. Only a load that brings nothing back makes this falsy and ends in null below.
  const coming = (await meetings.load(app)) && comingMeetings()
  const classes = await classEvents(trainee)
  if (!coming || !classes) return null
  return [...coming.map(meetingEvent), ...classes, ...checkinEvent(trainee)]
}

async function classEvents({ email, studio_owner_email: owner }: Trainee): Promise<CalendarEvent[] | null> {
  // A trainee without a studio has a complete answer, which is no classes. Null here would stop
  // the whole sync.
  if (!owner) return []
  const bookings = await sb
    .from('studio_bookings')
    .select('id,slot_id')
    .eq('client_email', email)
    .neq('status', 'cancelled')
  if (bookings.error) return null
  if (!bookings.data.length) return []
  // The slots depend on the ids from the bookings, so this is a second round of queries. Slots
  // that have started or were cancelled are filtered out here, not in the bookings query.
  const [slots, types, studio] = await Promise.all([
    sb
      .from('studio_slots')
      .select('id,slot_start,slot_end,title,class_type_id,status')
      .in(
        'id',
        bookings.data.map(({ slot_id }) => slot_id),
      )
      .gt('slot_start', new Date().toISOString())
      .neq('status', 'cancelled'),
    sb.from('studio_class_types').select('id,name').eq('owner_email', owner),
    sb.from('studios').select('name').eq('owner_email', owner).limit(1),
  ])
  // Only the slots are essential. If the class types or the studio fail to load, the events are
  // still made, just without those names.
  if (slots.error) return null
  const studioName = studio.data?.[0]?.name || undefined
  // A booking whose slot was filtered out yields an empty array, which flatMap drops: with three
  // bookings, one of them for a class already over, two events come out.
  return bookings.data.flatMap(({ id, slot_id }) => {
    const slot = slots.data.find((slot) => slot.id === slot_id)
    const type = types.data?.find(({ id }) => id === slot?.class_type_id)
    return slot ? [classEvent(id, slot, type?.name, studioName)] : []
  })
}
