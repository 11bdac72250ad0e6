/** This week's check-in, from Monday to Sunday: sent already, or due by now. */
import type { Tables } from '../../../../backend/client/client.ts'
import { isDueBy } from '../../../../domain/week.ts'
import { sb } from '../../../backend.ts'
import { recordOf } from '../../../ui/sections.ts'
import { app, type Today } from '../../state.ts'

export type Checkin = Tables['checkins']['row']

interface Week {
  /** Null: not yet, as far as is known. */
  sent: Checkin | null | 'loading'
}

export const weekOf = recordOf((_today: Today): Week => ({ sent: 'loading' }))

export const hasCoach = (): boolean => !!app.clientData?.coach_email

export const readCheckin = (monday: string) =>
  sb.from('checkins').select().eq('client_email', app.currentEmail).eq('week_date', monday).maybeOne()

/** From the weekday that his coach chose until the week ends or it is sent. */
export function checkinIsDue(today: Today): boolean {
  const day = app.clientData?.checkin_day
  return hasCoach() && typeof day === 'number' && weekOf(today).sent === null && isDueBy(day, today.date)
}
