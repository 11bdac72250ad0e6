/** This week's check-in, from Monday to Sunday: whether it was sent, or is due. */
import type { Tables } from '../../../../backend/client/client.ts'
import { isDueBy, mondayOf } from '../../../../domain/week.ts'
import { reading } from '../../../rows/reading.ts'
import { hasCoach } from '../../coach.ts'
import { checkinOf, ownCheckin } from '../../first.ts'
import { app, asTrainee, type Today } from '../../state.ts'

export type Checkin = Tables['checkins']['row']

export const readCheckin = (monday: string) => asTrainee((email) => checkinOf(email, monday))

/** Null when it hasn't been sent yet. */
export const checkin = reading((_: Today) => asTrainee(ownCheckin))

/** True from the weekday that the coach chose or from a reminder on, until the check-in is sent or the week ends. */
export function checkinIsDue(today: Today): boolean {
  if (!hasCoach() || checkin.of(today) !== null) return false
  const { checkin_day: day, checkin_push_at: reminded } = app.clientData!
  return (
    (typeof day === 'number' && isDueBy(day, today.date)) ||
    (!!reminded && mondayOf(reminded) === mondayOf(today.date))
  )
}
