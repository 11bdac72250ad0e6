/**
 * Signed links: a ticket names one file by its id and says until when it opens it. It goes on working when
 * the file's owner changes his address, and it tells nobody whose file it is.
 */
import { createHmac, timingSafeEqual } from 'node:crypto'

export function ticketFor(secret: string, id: string, seconds: number): string {
  const content = `${id}.${Math.floor(Date.now() / 1000) + seconds}`
  return `${content}.${sign(secret, content).toString('base64url')}`
}

/** The id of the file that this ticket opens now, or null. */
export function readTicket(secret: string, ticket: string): string | null {
  const [id = '', until = '', signature = ''] = ticket.split('.')
  const given = Buffer.from(signature, 'base64url')
  const expected = sign(secret, `${id}.${until}`)
  const isOurs = given.length === expected.length && timingSafeEqual(given, expected)
  return isOurs && Number(until) > Date.now() / 1000 ? id : null
}

// The same secret signs sign-in tokens: the word in front keeps one from ever passing for the other.
const sign = (secret: string, content: string) =>
  createHmac('sha256', secret).update(`file:${content}`).digest()
