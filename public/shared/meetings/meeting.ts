/** Names, times and labels of meetings, shared by the coach's and the trainee's pages. */
import type { Failure, Tables } from '../../../backend/client/client.ts'
import { addDays, currentDay, dayOf } from '../../../domain/calendar.ts'
import { studioDay, studioTime } from '../../../domain/studio/week.ts'
import { dayMonth, time, weekdayDate } from '../../ui/dates.ts'

export type Meeting = Tables['coach_meetings']['row']
export type Kind = 'in_person' | 'video' | 'phone'

export const KIND = {
  in_person: { icon: '🤝', name: 'פרונטלית', place: 'כתובת', example: 'רחוב, עיר' },
  video: { icon: '🎥', name: 'וידאו', place: 'קישור לשיחה', example: 'Zoom / Google Meet / WhatsApp' },
  phone: { icon: '📞', name: 'שיחה', place: 'טלפון', example: '050-0000000' },
} as const satisfies Record<Kind, object>

/** An unknown kind is shown as a video call. */
export const kindOf = ({ kind }: Pick<Meeting, 'kind'>) => KIND[kind as Kind] ?? KIND.video

const MINUTE = 60_000

export const startOf = ({ starts_at }: Pick<Meeting, 'starts_at'>): number => Date.parse(starts_at)
export const endOf = (meeting: Pick<Meeting, 'starts_at' | 'duration_min'>): number =>
  startOf(meeting) + meeting.duration_min * MINUTE

/** "היום", "מחר", or a date such as "שבת, 05.12". */
export function dayLabel(moment: string): string {
  const day = dayOf(new Date(moment))
  if (day === currentDay()) return 'היום'
  return day === addDays(currentDay(), 1) ? 'מחר' : weekdayDate(moment)
}

/** "מחר · 18:30" */
export const whenLabel = ({ starts_at }: Pick<Meeting, 'starts_at'>): string =>
  `${dayLabel(starts_at)} · ${time(starts_at)}`

/**
 * "05.12 · 18:30 שעון ישראל". Chat messages name a meeting's time like this, because their reader may be in another time
 * zone, and may read "tomorrow" a day later. The chat shows it by the reader's own clock (notice.ts).
 */
export const israelLabel = ({ starts_at }: Pick<Meeting, 'starts_at'>): string =>
  `${dayMonth(studioDay(starts_at))} · ${studioTime(starts_at)} שעון ישראל`

/**
 * Returns the address to open if the meeting's place is a web page, with or without "https://" in front. Others, such as
 * `javascript:`, aren't safe to open.
 */
export function linkOf(place: string | null): string | undefined {
  const address = place?.trim() ?? ''
  if (/^https?:\/\/\S+$/i.test(address)) return address
  return /^([a-z\d-]+\.)+[a-z]{2,}(:\d+)?([/?#]\S*)?$/i.test(address) ? `https://${address}` : undefined
}

/** Whether a request failed because the database has no table for meetings yet. */
export const missingTable = ({ code, message }: Failure): boolean =>
  ['42P01', 'PGRST205'].includes(code) || /coach_meetings.*(exist|find|schema)/i.test(message)
