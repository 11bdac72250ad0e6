/**
 * Signed links: a ticket names one file by its id and says until when it opens it. It goes on working when
 * the file's owner changes his address, and it tells nobody whose file it is.
 */
import { createHmac } from 'node:crypto'
import { isSame } from '../identity/same.ts'

export function ticketFor(secret: string, id: string, seconds: number): string {
  const content = `${id}.${Math.floor(Date.now() / 1000) + seconds}`
  return `${content}.${sign(secret, content).toString('base64url')}`
}

/** The id of the file that this ticket opens now, or null. */
export function readTicket(secret: string, ticket: string): string | null {
  const [id = '', until = '', signature = ''] = ticket.split('.')
  const isOurs = isSame(sign(secret, `${id}.${until}`), Buffer.from(signature, 'base64url'))
  return isOurs && Number(until) > Date.now() / 1000 ? id : null
}

// The same secret signs sign-in tokens: the word in front keeps one from ever passing for the other.
const sign = (secret: string, content: string) =>
  createHmac('sha256', secret).update(`file:${content}`).digest()
