/**
 * Rate limits for visitors, on requests that mail somebody else, send a notification or use up a limited quota.
 * Visitors have no account, so they are told apart by IP address, which only the proxy in front of the server knows.
 */
import { isIPv6 } from 'node:net'
import { EventCounter } from '../domain/event-counter.ts'
import type { Settings } from './settings.ts'

const HOUR = 3_600_000
const asked = { hour: new EventCounter(HOUR), day: new EventCounter(24 * HOUR) }

/** Counts this request. Returns whether its network has now made more than `most` requests of this kind in the period. */
export function isTooOften(
  { visitorHeader }: Settings,
  request: Request,
  what: string,
  most: number,
  period: keyof typeof asked = 'hour',
): boolean {
  const network = visitorHeader && networkOf(request.headers.get(visitorHeader))
  return !!network && asked[period].count(`${what} ${network}`) > most
}

export const TOO_OFTEN = 'מהרשת הזו הגיעו הרבה פניות. אפשר לנסות שוב בעוד שעה'
export const TOO_OFTEN_TODAY = 'מהרשת הזו הגיעו הרבה פניות. אפשר לנסות שוב מחר, או להיכנס קודם עם קישור למייל'

/**
 * Returns the visitor's network. In a list of addresses only the last comes from the proxy; the visitor can forge the
 * others. An IPv6 connection has billions of addresses with the same first half, so only that half counts.
 */
export function networkOf(header: string | null): string {
  const address = header?.split(',').at(-1)?.trim() ?? ''
  if (!isIPv6(address) || address.includes('.')) return address
  const [begin = [], end = []] = address.split('::').map((part) => part.split(':').filter(Boolean))
  const zeros = Array(8 - begin.length - end.length).fill('0')
  return [...begin, ...zeros, ...end].slice(0, 4).join(':')
}
