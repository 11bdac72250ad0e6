/** Referral codes, and which former trainees the coach's panel lists as worth inviting back. */
import { localPart } from './address.ts'
import { atNoon, currentDay, isFrozen } from './calendar.ts'
import { hasPeriod } from './coaching-period.ts'

const SIGNS = '0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ'

const tail = (length: number): string =>
  [...crypto.getRandomValues(new Uint8Array(length))].map((value) => SIGNS[value % SIGNS.length]).join('')

export const coachCode = (): string => `CO${tail(5)}`

/** Returns a referral code that starts like the trainee's address, so that friends recognise whose it is. */
export function traineeCode(email: string): string {
  const name = localPart(email).replace(/[^a-z\d]/gi, '')
  return (name.slice(0, 4).toUpperCase() || 'VRN') + tail(4)
}

interface FormerTrainee {
  client_type: string | null
  coaching_end: string | null
  frozen_until: string | null
  sessions_remaining: number | null
  winback_sent_at: string | null
}

const DAY = 86_400_000

/** Returns the full days since noon of the last day of coaching. */
export const daysSinceEnd = (end: string, now = new Date()): number =>
  Math.floor((now.getTime() - atNoon(end).getTime()) / DAY)

/** Returns whether to list a former trainee: 14 to 120 days after the coaching ended, until an offer was sent. */
export function isWorthWinningBack(trainee: FormerTrainee, now = new Date()): boolean {
  const { coaching_end, frozen_until, sessions_remaining, winback_sent_at } = trainee
  if (!coaching_end || !hasPeriod(trainee) || winback_sent_at || sessions_remaining) return false
  if (isFrozen(frozen_until, currentDay(now))) return false
  const days = daysSinceEnd(coaching_end, now)
  return days >= 14 && days <= 120
}
