/** Who a request speaks for. Only its headers say so, never its body or address. */
import type { Backend, Caller } from '../backend.ts'
import { isKey } from './same.ts'
import { AuthError, readToken } from './tokens.ts'

export { AuthError } from './tokens.ts'

/**
 * The server key or a sign-in token as bearer; the publishable key alone is a guest. Throws an `AuthError`
 * for a bearer that is empty, unknown or has run out. Whether a token was ended before its time is asked by
 * `takeOn`, with which every work in the database begins.
 */
export async function callerOf({ settings }: Backend, request: Request): Promise<Caller> {
  const authorization = request.headers.get('authorization')
  if (authorization === null) {
    if (request.headers.get('apikey') === settings.publishableKey) return guest
    throw new AuthError('PGRST302', 'A key or a sign-in token is missing')
  }
  const token = authorization.replace(/^bearer\s*/i, '')
  if (!token) throw new AuthError('PGRST302', 'The sign-in token is missing')
  if (isKey(settings.serverKey, token)) return server
  if (token === settings.publishableKey) return guest
  return { role: 'signed_in', ...readToken(settings.tokenSecret, token) }
}

const guest: Caller = { role: 'guest', email: null }
const server: Caller = { role: 'server', email: null }
