/**
 * New rows of the chats, pushed to the pages that are open.
 *
 *   POST /realtime/v1/listen   { choices: [{ table, column, value }] }
 *
 * The answer never ends by itself. It is a stream of events, `data: {"table": …, "row": {…}}`, with an empty
 * comment every 20 seconds. An `event: renew` comes shortly before the sign-in token runs out: the page then
 * asks anew, and loses no row if it does so before it lets go of this answer.
 *
 * A plain request, not a WebSocket: it passes every proxy, and its token travels in a header.
 */
import { Hono } from 'hono'
import type { Backend } from '../backend.ts'
import { KB, recordIn } from '../body.ts'
import { malformed } from '../data/refusal.ts'
import { takeOn } from '../database/transaction.ts'
import { failuresOf } from '../failures.ts'
import { AuthError, callerOf } from '../identity/caller.ts'
import { announced, type Choice, hubOf, type Listener } from './hub.ts'

const HEARTBEAT = 20_000
const RENEW_BEFORE = 30_000
/** Events that wait for a page which no longer reads them. */
const LONGEST_QUEUE = 1000

export const startRealtime = (backend: Backend): Promise<() => Promise<void>> => hubOf(backend).start()

export function realtimeRoutes(backend: Backend): Hono {
  const { listeners } = hubOf(backend)
  const app = new Hono()
  const failed = failuresOf(backend)
  app.onError((error, c) => failed(error, c.req.raw))

  app.post('/realtime/v1/listen', async (c) => {
    const caller = await callerOf(backend, c.req.raw)
    if (caller.role !== 'signed_in') throw new AuthError('PGRST302', 'Nobody is signed in')
    const { choices } = await recordIn(c.req.raw, 64 * KB)
    if (!Array.isArray(choices) || !choices.every(isAnnounced)) {
      throw malformed('No such table or column announces its rows')
    }
    await takeOn(backend.sql, caller)

    const until = expiryOf(c.req.header('authorization')!)
    const stream = eventStream(until, (listener) => {
      const full = { caller, choices, ...listener }
      listeners.add(full)
      return () => listeners.delete(full)
    })
    return c.body(stream, 200, {
      'content-type': 'text/event-stream',
      'cache-control': 'no-store',
      'x-accel-buffering': 'no', // proxies of one kind would otherwise wait for the end
    })
  })

  return app
}

const isAnnounced = (choice: Choice | null) =>
  choice !== null &&
  Object.hasOwn(announced, choice.table) &&
  announced[choice.table]!.includes(choice.column)

/** When a token that was found good runs out, in milliseconds. */
function expiryOf(authorization: string): number {
  const [, claims = ''] = authorization.split('.')
  return JSON.parse(Buffer.from(claims, 'base64url').toString()).exp * 1000
}

/** A stream of events until that time. `join` gets the ways to write to it, and gives the way out. */
function eventStream(until: number, join: (listener: Pick<Listener, 'send' | 'end'>) => () => void) {
  let leave = () => {}
  return new ReadableStream<string>(
    {
      start(controller) {
        const timers = [
          setInterval(() => write(':\n\n'), HEARTBEAT),
          setTimeout(() => end(), until - Date.now()),
        ]
        const renewal = until - RENEW_BEFORE - Date.now()
        // A page that came with an old token is not sent back at once: it would only bring it again.
        if (renewal > 0) timers.push(setTimeout(() => write('event: renew\ndata:\n\n'), renewal))
        const exit = join({
          send: (table, row) => write(`data: {"table":"${table}","row":${row}}\n\n`),
          end,
        })
        let isOpen = true
        leave = () => {
          isOpen = false
          for (const timer of timers) clearTimeout(timer)
          exit()
        }
        write(':\n\n') // the page learns that it is heard

        function write(text: string) {
          if (!isOpen) return // the page left while its row was being read
          if ((controller.desiredSize ?? 0) < -LONGEST_QUEUE) return end()
          controller.enqueue(text)
        }
        function end() {
          if (!isOpen) return
          leave()
          controller.close()
        }
      },
      cancel: () => leave(),
    },
    { highWaterMark: 1 },
  ).pipeThrough(new TextEncoderStream())
}
