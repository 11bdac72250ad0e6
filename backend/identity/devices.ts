/**
 * Recognises devices on which an address has signed in before. Each device keeps a signed note per address. Somebody
 * who guesses passwords has no such note, so the limit on their attempts doesn't lock out the address's owner. The
 * website keeps the note as a cookie. The phone app has another origin and sends no cookies, so it stores its notes and
 * sends them in the body.
 */
import { createHash, createHmac, randomUUID } from 'node:crypto'
import type { Settings } from '../settings.ts'
import { isKey } from './compare-secrets.ts'

const YEAR = 365 * 24 * 60 * 60
/** How many notes of a request are checked. Clients keep no more than this. */
const MOST_NOTES = 5

/** Returns the device's id if the address has signed in on it before. `notes` are those from the request's body. */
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

/** Returns the note as a cookie that scripts can't read. */
export function cookieWith(note: string, { siteUrl }: Settings, email: string): string {
  const isSecure = siteUrl.startsWith('https:')
  return `${nameFor(email)}=${note}; Path=/auth/; Max-Age=${YEAR}; HttpOnly; SameSite=Strict${isSecure ? '; Secure' : ''}`
}

const nameFor = (email: string) => `known-${createHash('sha256').update(email).digest('hex').slice(0, 16)}`

const sign = (secret: string, email: string, device: string) =>
  createHmac('sha256', secret).update(`device:${device}:${email}`).digest('base64url')
