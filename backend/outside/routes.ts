/**
 * Controls the stand-ins of a running development copy, to see how a screen looks when a service fails or is slow.
 * Needs the server key:
 *
 *   GET    /outside/v1/<ai, push, mail, formMail, bot>   returns the requests that the service received
 *   POST   /outside/v1/<service>   { next } or { always }: a reply, such as { "status": 529 } or { "after": 5000 },
 *                                  for the AI also { "spoil": "cut", "of": "menu" }
 *   DELETE /outside/v1/<service>   clears the recorded requests and the configured replies
 */
import { Hono } from 'hono'
import type { Backend } from '../backend.ts'
import { recordIn } from '../body.ts'
import { errorHandler } from '../error-handler.ts'
import { callerOf } from '../identity/caller.ts'
import { malformed, Refusal } from '../refusal.ts'
import { SPOILS } from './ai/spoil.ts'
import { REQUESTS } from './ai-answers.ts'
import { type Reply, type StandIns, standIns } from './stand-ins.ts'

export function outsideRoutes(backend: Backend): Hono {
  const app = new Hono()
  if (!backend.settings.development) return app
  const failed = errorHandler(backend)
  app.onError((error, c) => failed(error, c.req.raw))

  app.all('/outside/v1/:service', async (c) => {
    const { role } = await callerOf(backend, c.req.raw)
    if (role !== 'server') throw new Refusal(403, '42501', 'permission denied for stand-ins')
    const all = standIns(backend.settings)
    const service = c.req.param('service')
    if (!Object.hasOwn(all, service)) return c.notFound()
    const standIn = all[service as keyof StandIns]
    if (c.req.method === 'GET') return c.json(standIn.sent)
    if (c.req.method === 'DELETE') {
      standIn.reset()
      return c.json(null)
    }
    const { next, always } = (await recordIn(c.req.raw)) as { next?: Reply; always?: Reply }
    for (const { spoil, of } of [next ?? {}, always ?? {}]) {
      // A typo would go unnoticed otherwise, because the stand-in would just send its usual answer.
      if (spoil && !Object.hasOwn(SPOILS, spoil)) throw malformed(`spoil: ${Object.keys(SPOILS).join(', ')}`)
      if (of && !REQUESTS.has(of)) throw malformed(`of: ${[...REQUESTS].join(', ')}`)
    }
    if (next) standIn.next(next)
    if (always) standIn.always(always)
    return c.json(null)
  })
  return app
}
