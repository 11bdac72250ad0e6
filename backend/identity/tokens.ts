/**
 * Sign-in tokens. Each contains a person's email address and session, signed with this installation's secret. At the
 * start of each request, the database checks that the session still exists and has the same address.
 *
 * Uses synchronous crypto, because the asynchronous functions share Node's thread pool with password hashing. That can
 * fill the pool for seconds, and every other request would have to wait.
 */
import { createHash, createHmac } from 'node:crypto'
import { HTTPException } from 'hono/http-exception'
import { isSameSecret } from './compare-secrets.ts'

export const TOKEN_SECONDS = 15 * 60

/** How far the clocks of two servers may differ, in seconds. */
const CLOCK_SECONDS = 5

/** Thrown for an invalid token or key. If nothing catches it, Hono sends its JSON response. */
export class AuthError extends HTTPException {
  constructor(
    readonly code: 'PGRST301' | 'PGRST302' | 'PGRST303',
    message: string,
  ) {
    super(401, { message, res: Response.json({ code, message }, { status: 401 }) })
  }
}

interface Claims {
  iat: number
  exp: number
  role: 'signed_in'
  email: string
  /** The session's id. */
  sid: string
}

export function issueToken(secret: string, email: string, session: string): string {
  const iat = Math.floor(Date.now() / 1000)
  const header = { alg: 'HS256', typ: 'JWT', kid: keyName(secret) }
  const claims: Claims = { iat, exp: iat + TOKEN_SECONDS, role: 'signed_in', email, sid: session }
  const content = `${encode(header)}.${encode(claims)}`
  return `${content}.${sign(secret, content).toString('base64url')}`
}

/** Returns the person and session in a token. Throws unless we signed it and it has not expired. */
export function readToken(secret: string, token: string): { email: string; session: string } {
  const claims = claimsIn(secret, token)
  const now = Date.now() / 1000
  if (claims.exp <= now) throw new AuthError('PGRST301', 'The sign-in token has expired')
  if (claims.iat > now + CLOCK_SECONDS) {
    throw new AuthError('PGRST303', 'The sign-in token was issued in the future')
  }
  return { email: claims.email, session: claims.sid }
}

/** A cache of tokens with a valid signature, because a page sends the same token with every request. */
const known = new Map<string, { secret: string; claims: Claims }>()
const MOST_KNOWN = 10_000

function claimsIn(secret: string, token: string): Claims {
  const seen = known.get(token)
  if (seen?.secret === secret) return seen.claims
  const end = token.lastIndexOf('.')
  const given = Buffer.from(token.slice(end + 1), 'base64url')
  if (!isSameSecret(sign(secret, token.slice(0, end)), given)) {
    throw new AuthError('PGRST301', 'The sign-in token is not valid')
  }
  const claims: Claims = JSON.parse(
    Buffer.from(token.slice(token.indexOf('.') + 1, end), 'base64url').toString(),
  )
  if (known.size >= MOST_KNOWN) known.clear()
  known.set(token, { secret, claims })
  return claims
}

const encode = (part: object) => Buffer.from(JSON.stringify(part)).toString('base64url')

/** The `sign-in:` prefix keeps other signatures made with this secret, such as file links, from passing as tokens. */
const sign = (secret: string, content: string) =>
  createHmac('sha256', `sign-in:${secret}`).update(content).digest()

const keyName = (secret: string) => createHash('sha256').update(`name:${secret}`).digest('hex').slice(0, 16)
