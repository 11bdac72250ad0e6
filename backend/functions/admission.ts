/** Decides whether a caller may use a server function. Returns the caller, or the response that refuses them. */
import type { ServerFunction } from '../../functions/function.ts'
import type { Client } from '../client/client.ts'
import { isKey } from '../identity/compare-secrets.ts'
import type { Settings } from '../settings.ts'
import { json } from './answers.ts'

export interface Admitted {
  caller: string | null
  lender?: string | null
  isEnding?: boolean
}

export async function admit(
  wanted: ServerFunction,
  request: Request,
  settings: Settings,
  sb: Client,
): Promise<Admitted | Response> {
  const nobody = { caller: null }
  const authorization = request.headers.get('authorization') ?? ''
  const isScheduler = authorization.startsWith('Bearer ') && isKey(settings.serverKey, authorization.slice(7))
  switch (wanted.admits) {
    case 'everyone':
      return nobody
    case 'scheduler':
      return isScheduler ? nobody : new Response('Unauthorized', { status: 401 })
    case 'chat-bot': {
      const shown = request.headers.get('x-telegram-bot-api-secret-token') ?? ''
      return isKey(settings.outside.botSecret, shown) ? nobody : new Response('forbidden', { status: 403 })
    }
    case 'scheduler or signed-in':
      if (isScheduler) return nobody
      return signedIn(authorization, sb, wanted.unknownCaller, wanted.unknownCaller)
    case 'signed-in':
      return signedIn(authorization, sb, 'no auth', 'unauthorized')
  }
}

/** Looks the account up, so that a deleted account is refused even if its token has not expired. */
async function signedIn(
  authorization: string,
  sb: Client,
  missing: string,
  refused: string,
): Promise<Admitted | Response> {
  const token = authorization.replace(/^bearer\s*/i, '').trim()
  if (!token) return json({ error: missing }, 401)
  const { data: user, error } = await sb.auth.userOf(token)
  if (error && error.status >= 500) return json({ error: error.message }, error.status) // the token may be valid
  if (!user?.email) return json({ error: refused }, 401)
  return { caller: user.email, lender: user.lender, isEnding: user.is_ending }
}
