/** Creates the events that the phone app writes to the trainee's calendar: meetings, classes, the weekly check-in. */
import type { Tables } from '../../../../backend/client/client.ts'
import type { CalendarEvent } from '../../../device/app-shell.ts'
import { endOf, kindOf, linkOf, type Meeting, startOf } from '../../../shared/meetings/meeting.ts'
import { coachOrOwner } from '../../coach.ts'
import type { Trainee } from '../../state.ts'

/** In ms, as `start` and `end`. */
const MINUTE = 60_000
/** In seconds, as `alarms`. */
const [HOUR, DAY] = [3600, 86_400]

export function meetingEvent(meeting: Meeting): CalendarEvent {
  const { icon, name } = kindOf(meeting)
  const { id, kind, location, topic } = meeting
  const link = kind === 'video' ? linkOf(location) : undefined
  const place = kind === 'in_person' ? location : kind === 'phone' ? 'שיחת טלפון' : 'שיחת וידאו'
  const reach = location && { phone: `טלפון: ${location}`, video: `קישור: ${location}` }[kind]
  return {
    key: `meet-${id}`,
    title: `${icon} פגישה עם ${coachOrOwner().the} · ${name}`,
    start: startOf(meeting),
    end: endOf(meeting),
    ...(place ? { location: place } : {}),
    ...(link ? { url: link } : {}),
    notes: [topic, reach, 'נקבע ב-Zorvane'].filter(Boolean).join('\n'),
    alarms: [-DAY, -HOUR],
  }
}

type Slot = Pick<Tables['studio_slots']['row'], 'slot_start' | 'slot_end' | 'title'>

export function classEvent(
  id: number,
  slot: Slot,
  type: string | undefined,
  place: string | undefined,
): CalendarEvent {
  const start = Date.parse(slot.slot_start)
  const end = slot.slot_end ? Date.parse(slot.slot_end) : 0
  return {
    key: `studio-${id}`,
    title: `🏋️ ${type || slot.title || 'שיעור'}${place ? ` · ${place}` : ''}`,
    start,
    end: end > start ? end : start + 60 * MINUTE,
    ...(place ? { location: place } : {}),
    notes: 'שיעור בסטודיו — Zorvane',
    alarms: [-DAY, -2 * HOUR],
  }
}

/**
 * Creates the weekly event at nine o'clock, or none if the trainee has no check-in day. `checkin_day`: 0 is Sunday. On
 * the day itself, the event starts today, even after nine.
 */
export function checkinEvent(
  { checkin_day }: Pick<Trainee, 'checkin_day'>,
  now = new Date(),
): CalendarEvent[] {
  if (checkin_day === null || !(checkin_day >= 0 && checkin_day <= 6)) return []
  const day = now.getDate() + ((checkin_day - now.getDay() + 7) % 7)
  const start = new Date(now.getFullYear(), now.getMonth(), day, 9).getTime()
  return [
    {
      key: 'checkin',
      title: `📋 עדכון שבועי ${coachOrOwner().to}`,
      start,
      end: start + 15 * MINUTE,
      notes: `שקילה, צילומים ועדכון קצר ${coachOrOwner().to} באפליקציית Zorvane`,
      alarms: [0],
      weekly: true,
    },
  ]
}
