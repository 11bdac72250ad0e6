/**
 * Browsers and phones in which somebody has signed in before. Each keeps a signed note of it, one for each address. Whoever
 * guesses at an address has no such note, and so what slows them down doesn't keep its owner out. The website keeps the
 * note as a cookie. The phone app, from its other origin, sends no cookies: it stores the notes and sends them along.
 */
import { createHash, createHmac, randomUUID } from 'node:crypto'
import type { Settings } from '../settings.ts'
import { isKey } from './same.ts'

const YEAR = 365 * 24 * 60 * 60
/** Notes that a request may bring: as many as a client keeps. */
const MOST_NOTES = 5

/** The number of this device, if the address has signed in here. `notes`: those that came along in the body. */
export function knownDevice(
  { tokenSecret }: Settings,
  email: string,
  request: Request,
  notes: unknown,
): string | null {
  const cookies = request.headers.get('cookie')?.split(/; */) ?? []
  const start = `${nameFor(email)}=`
  const kept = cookies.find((cookie) => cookie.startsWith(start))?.slice(start.length)
  for (const note of [kept, ...(Array.isArray(notes) ? notes.slice(0, MOST_NOTES) : [])]) {
    const [device = '', signature = ''] = typeof note === 'string' ? note.split('.') : []
    if (isKey(sign(tokenSecret, email, device), signature)) return device
  }
  return null
}

export function noteOfDevice({ tokenSecret }: Settings, email: string): string {
  const device = randomUUID()
  return `${device}.${sign(tokenSecret, email, device)}`
}

/** The note as a cookie that no script reads. */
export function cookieWith(note: string, { siteUrl }: Settings, email: string): string {
  const isSecure = siteUrl.startsWith('https:')
  return `${nameFor(email)}=${note}; Path=/auth/; Max-Age=${YEAR}; HttpOnly; SameSite=Strict${isSecure ? '; Secure' : ''}`
}

const nameFor = (email: string) => `known-${createHash('sha256').update(email).digest('hex').slice(0, 16)}`

const sign = (secret: string, email: string, device: string) =>
  createHmac('sha256', secret).update(`device:${device}:${email}`).digest('base64url')
