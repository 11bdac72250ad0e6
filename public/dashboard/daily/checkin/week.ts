/** This week's check-in, from Monday to Sunday: sent already, or due by now. */
import type { Tables } from '../../../../backend/client/client.ts'
import { isDueBy } from '../../../../domain/week.ts'
import { reading } from '../../../rows/reading.ts'
import { hasCoach } from '../../app/coaching/coach.ts'
import { checkinOf, ownCheckin } from '../../first.ts'
import { app, asHim, type Today } from '../../state.ts'

export type Checkin = Tables['checkins']['row']

export const readCheckin = (monday: string) => asHim((email) => checkinOf(email, monday))

/** Null: he has not sent it yet. */
export const checkin = reading((_: Today) => asHim(ownCheckin))

/** From the weekday that his coach chose until the week ends or it is sent. */
export function checkinIsDue(today: Today): boolean {
  const day = app.clientData?.checkin_day
  return hasCoach() && typeof day === 'number' && checkin.of(today) === null && isDueBy(day, today.date)
}
