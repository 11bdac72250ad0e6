/**
 * What anybody may ask for only so often, because it sends a mail to somebody else, rings a bell or takes a place.
 * Visitors have no account, so they are told apart by their network address, which only the proxy in front knows.
 */
import { isIPv6 } from 'node:net'
import { Often } from '../domain/often.ts'
import type { Settings } from './settings.ts'

const HOUR = 3_600_000
const asked = new Often(HOUR)

/** Counts this request. Tells whether its network has now asked for this more than `most` times within an hour. */
export function isTooOften(
  { visitorHeader }: Settings,
  request: Request,
  what: string,
  most: number,
): boolean {
  const network = visitorHeader && networkOf(request.headers.get(visitorHeader))
  return !!network && asked.count(`${what} ${network}`) > most
}

export const TOO_OFTEN = 'מהרשת הזו הגיעו הרבה פניות. אפשר לנסות שוב בעוד שעה'

/**
 * The address that the proxy has seen. Of a list it is the last: the others are what the visitor said himself. With
 * IPv6 one connection has billions of addresses, all with the same first half.
 */
export function networkOf(header: string | null): string {
  const address = header?.split(',').at(-1)?.trim() ?? ''
  if (!isIPv6(address) || address.includes('.')) return address
  const [begin = [], end = []] = address.split('::').map((part) => part.split(':').filter(Boolean))
  const zeros = Array(8 - begin.length - end.length).fill('0')
  return [...begin, ...zeros, ...end].slice(0, 4).join(':')
}
