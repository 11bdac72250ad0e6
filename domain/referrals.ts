/** Friends who are brought, and trainees who are won back. */
import { localPart } from './address.ts'
import { _dnoon, isFrozen, todayStr } from './calendar.ts'

const SIGNS = '0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ'

const tail = (length: number): string =>
  [...crypto.getRandomValues(new Uint8Array(length))].map((value) => SIGNS[value % SIGNS.length]).join('')

export const coachCode = (): string => `CO${tail(5)}`

/** It begins as his address does, so that his friends know it for his. */
export function traineeCode(email: string): string {
  const name = localPart(email).replace(/[^a-z\d]/gi, '')
  return (name.slice(0, 4).toUpperCase() || 'VRN') + tail(4)
}

interface Left {
  coaching_end: string | null
  frozen_until: string | null
  sessions_remaining: number | null
  winback_sent_at: string | null
}

const DAY = 86_400_000

/** Since his coaching ended, at noon of its last day. */
export const daysSinceEnd = (end: string, now = new Date()): number =>
  Math.floor((now.getTime() - _dnoon(end).getTime()) / DAY)

/** Long enough gone to be missed, not so long that he has forgotten; and nobody is asked twice. */
export function isWorthWinningBack(trainee: Left, now = new Date()): boolean {
  const { coaching_end, frozen_until, sessions_remaining, winback_sent_at } = trainee
  if (!coaching_end || winback_sent_at || sessions_remaining || isFrozen(frozen_until, todayStr(now)))
    return false
  const days = daysSinceEnd(coaching_end, now)
  return days >= 14 && days <= 120
}
