/**
 * Pushes new chat messages to open pages.
 *
 *   POST /realtime/v1/listen   { choices: [{ table, column, value }] }
 *
 * The response is a stream of events, `data: {"table": …, "row": {…}}`, with an empty comment every 20 seconds. Shortly
 * before the sign-in token expires, the server sends `event: renew`. The page then opens a new stream. It misses no row
 * if it does so before closing the old one.
 *
 * This is a plain request and not a WebSocket, because it works through every proxy and can send its token in a header.
 */
import type { HttpBindings } from '@hono/node-server'
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response'
import { Hono } from 'hono'
import type { Backend } from '../backend.ts'
import { KB, recordIn } from '../body.ts'
import { setCaller } from '../database/transaction.ts'
import { errorHandler } from '../error-handler.ts'
import { AuthError, callerOf } from '../identity/caller.ts'
import { malformed } from '../refusal.ts'
import { openStream } from './event-stream.ts'
import { announcedTables, type Choice, hubOf, type Listener } from './hub.ts'

/** Each open page has one stream, or two while it renews. If a person opens more than this, the oldest are closed. */
const LINES_PER_PERSON = 20

export const startRealtime = (backend: Backend): Promise<() => Promise<void>> => hubOf(backend).start()

export function realtimeRoutes(backend: Backend) {
  const { listeners } = hubOf(backend)
  const app = new Hono<{ Bindings: HttpBindings }>()
  const failed = errorHandler(backend)
  app.onError((error, c) => failed(error, c.req.raw))

  app.post('/realtime/v1/listen', async (c) => {
    const caller = await callerOf(backend, c.req.raw)
    if (caller.role !== 'signed_in') throw new AuthError('PGRST302', 'Nobody is signed in')
    const { choices } = await recordIn(c.req.raw, 64 * KB)
    if (!Array.isArray(choices) || !choices.every(isAnnounced)) {
      throw malformed('No such table or column announces its rows')
    }
    await setCaller(backend.sql, caller)

    const { outgoing } = c.env
    if (outgoing.destroyed) return RESPONSE_ALREADY_SENT // the page has left
    const stream = openStream(outgoing, expiryOf(c.req.header('authorization')!), () =>
      listeners.delete(listener),
    )
    const listener: Listener = { caller, choices, ...stream }
    listeners.add(listener)
    const own = [...listeners].filter(({ caller: { email } }) => email === caller.email)
    for (const { end } of own.slice(0, -LINES_PER_PERSON)) end()
    return RESPONSE_ALREADY_SENT
  })

  return app
}

const isAnnounced = (choice: Choice | null) =>
  choice !== null &&
  Object.hasOwn(announcedTables, choice.table) &&
  announcedTables[choice.table]!.includes(choice.column)

/** Returns when a token expires, in ms. The token must have been checked before. */
function expiryOf(authorization: string): number {
  const [, claims = ''] = authorization.split('.')
  return JSON.parse(Buffer.from(claims, 'base64url').toString()).exp * 1000
}
