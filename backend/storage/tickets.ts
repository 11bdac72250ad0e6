/**
 * Tickets for signed links. A ticket contains a file's id and an expiry time. Unlike the path, the id doesn't reveal
 * whose file it is, and stays the same when the owner's email address changes.
 */
import { createHmac } from 'node:crypto'
import { isSameSecret } from '../identity/compare-secrets.ts'

export function ticketFor(secret: string, id: string, seconds: number): string {
  const content = `${id}.${Math.floor(Date.now() / 1000) + seconds}`
  return `${content}.${sign(secret, content).toString('base64url')}`
}

/** Returns the file's id, or null if the ticket is invalid or has expired. */
export function readTicket(secret: string, ticket: string): string | null {
  const [id = '', until = '', signature = ''] = ticket.split('.')
  const isOurs = isSameSecret(sign(secret, `${id}.${until}`), Buffer.from(signature, 'base64url'))
  return isOurs && Number(until) > Date.now() / 1000 ? id : null
}

// The same secret signs sign-in tokens. The `file:` prefix keeps a ticket from passing as a token, and the reverse.
const sign = (secret: string, content: string) =>
  createHmac('sha256', secret).update(`file:${content}`).digest()
