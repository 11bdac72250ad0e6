/**
 * Browsers in which somebody has signed in before. Each keeps a signed note of it, one for each address. Whoever
 * guesses at an address has no such note, and so what slows him down does not keep its owner out.
 */
import { createHash, createHmac, randomUUID } from 'node:crypto'
import type { Settings } from '../settings.ts'
import { isKey } from './same.ts'

const YEAR = 365 * 24 * 60 * 60

/** The number of this browser, if the address has signed in here. */
export function knownDevice({ tokenSecret }: Settings, email: string, request: Request): string | null {
  const cookies = request.headers.get('cookie')?.split(/; */) ?? []
  const start = `${nameFor(email)}=`
  const note = cookies.find((cookie) => cookie.startsWith(start))?.slice(start.length) ?? ''
  const [device = '', signature = ''] = note.split('.')
  return isKey(sign(tokenSecret, email, device), signature) ? device : null
}

/** The note, as a cookie that no script reads. */
export function noteOfDevice({ tokenSecret, siteUrl }: Settings, email: string): string {
  const device = randomUUID()
  const note = `${nameFor(email)}=${device}.${sign(tokenSecret, email, device)}`
  const isSecure = siteUrl.startsWith('https:')
  return `${note}; Path=/auth/; Max-Age=${YEAR}; HttpOnly; SameSite=Strict${isSecure ? '; Secure' : ''}`
}

const nameFor = (email: string) => `known-${createHash('sha256').update(email).digest('hex').slice(0, 16)}`

const sign = (secret: string, email: string, device: string) =>
  createHmac('sha256', secret).update(`device:${device}:${email}`).digest('base64url')
