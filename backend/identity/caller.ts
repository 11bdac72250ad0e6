/** Identifies the caller of a request, by its headers only. */
import type { Backend, Caller } from '../backend.ts'
import { isKey } from './compare-secrets.ts'
import { AuthError, readToken } from './tokens.ts'

export { AuthError } from './tokens.ts'

/**
 * Returns the caller. The server key and sign-in tokens come as bearer tokens, and the publishable key alone means a
 * guest. Throws an `AuthError` if the bearer token is empty, unknown or expired. Doesn't notice a token that was
 * revoked before it expired: `setCaller` checks that at the start of every transaction.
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
