/**
 * Identity over HTTP. Bodies are records.
 *
 *   POST /auth/v1/sign-in    { email, password, device_notes? } → a session, a `device_note` to send next time, and the
 *                            account's recent addresses (`was`)
 *   POST /auth/v1/link       { email, return_to }: mails a link that signs in once
 *   POST /auth/v1/arrive     { token } of such a link → the same as sign-in
 *   POST /auth/v1/renew      { renewal_token } → the session with a new token
 *   POST /auth/v1/sign-out   { renewal_token, everywhere }
 *   POST /auth/v1/password   { password }: sets the caller's own password
 *   GET  /auth/v1/user       → { email, lender, is_ending } of the caller: their address, who lent the key they signed in
 *                            with, and whether it ends soon because somebody else corrected the address
 *   POST /auth/v1/accounts/<find, create, set-password>   with the server key
 */
import { type Context, Hono } from 'hono'
import type { Backend } from '../backend.ts'
import { KB, recordIn } from '../body.ts'
import { setCaller } from '../database/transaction.ts'
import { errorHandler } from '../error-handler.ts'
import { isTooOften } from '../network.ts'
import { Refusal } from '../refusal.ts'
import { createAccount, findAccount, setOwnPassword, setPassword } from './accounts.ts'
import { callerOf } from './caller.ts'
import { cookieWith, knownDevice, noteOfDevice } from './devices.ts'
import { sendLink, signInByLink } from './links.ts'
import { type DeviceSession, endSession, renewSession, signIn } from './sessions.ts'
import { AuthError } from './tokens.ts'

/** Per network. Enough for a gym full of new trainees, too few to send mail to a long list of strangers. */
const LINKS_PER_HOUR = 20

/** Reads a small body. These requests need no sign-in, and none of them needs a long body. */
const smallBody = (request: Request) => recordIn(request, 16 * KB)

export function identityRoutes(backend: Backend): Hono {
  const { sql, settings } = backend
  const app = new Hono()
  const failed = errorHandler(backend)
  app.onError((error, c) => failed(error, c.req.raw))

  app.post('/auth/v1/sign-in', async (c) => {
    const { email, password, device_notes } = await smallBody(c.req.raw)
    const deviceOf = (email: string) => knownDevice(settings, email, c.req.raw, device_notes)
    return signInResponse(c, await signIn(backend, email, password, deviceOf))
  })
  app.post('/auth/v1/link', async (c) => {
    const { email, return_to } = await smallBody(c.req.raw)
    await sendLink(backend, email, return_to, isTooOften(settings, c.req.raw, 'link', LINKS_PER_HOUR))
    return c.json(null)
  })
  app.post('/auth/v1/arrive', async (c) => {
    const { token } = await smallBody(c.req.raw)
    return signInResponse(c, await signInByLink(backend, token))
  })
  app.post('/auth/v1/renew', async (c) => {
    const { renewal_token } = await smallBody(c.req.raw)
    return c.json(await renewSession(backend, renewal_token))
  })
  app.post('/auth/v1/sign-out', async (c) => {
    const { renewal_token, everywhere } = await smallBody(c.req.raw)
    await endSession(backend, renewal_token, everywhere === true)
    return c.json(null)
  })

  app.post('/auth/v1/password', async (c) => {
    const { session } = await signedIn(c.req.raw)
    const { password } = await smallBody(c.req.raw)
    await setOwnPassword(sql, session, password)
    return c.json(null)
  })
  app.get('/auth/v1/user', async (c) => {
    const { email, session } = await signedIn(c.req.raw)
    const [key] = await sql`
      select lender, ends_at is not null as is_ending from identity.sessions where id = ${session}`
    return c.json({ email, ...key })
  })

  app.post('/auth/v1/accounts/:action', async (c) => {
    const { role } = await callerOf(backend, c.req.raw)
    if (role !== 'server') throw new Refusal(403, '42501', 'permission denied for accounts')
    const body = (await smallBody(c.req.raw)) as Record<string, string>
    // Without `set_by`, whoever has the server key acts for the platform's owner.
    const { email, password, set_by = settings.adminEmail } = body
    switch (c.req.param('action')) {
      case 'find':
        return c.json(await findAccount(sql, email!))
      case 'create':
        return c.json((await createAccount(sql, email!, password!, set_by)) ?? null)
      case 'set-password':
        return c.json((await setPassword(sql, email!, password!, set_by)) ?? null)
      default:
        return c.notFound()
    }
  })

  async function signInResponse(c: Context, session: DeviceSession): Promise<Response> {
    const device_note = noteOfDevice(settings, session.email)
    const moves = await sql<{ was: string }[]>`
      select was from private.moves where becomes = ${session.email} and private.has_left(was)`
    c.header('set-cookie', cookieWith(device_note, settings, session.email))
    return c.json({ ...session, device_note, was: moves.map(({ was }) => was) })
  }

  async function signedIn(request: Request): Promise<{ email: string; session: string }> {
    const caller = await callerOf(backend, request)
    if (caller.role !== 'signed_in') throw new AuthError('PGRST302', 'Nobody is signed in')
    await setCaller(sql, caller)
    return { email: caller.email, session: caller.session! }
  }

  return app
}
