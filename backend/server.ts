/** Starts the whole server as one application: the parts of the backend, and the built pages. */
import type { Server as HttpServer } from 'node:http'
import { setTimeout as wait } from 'node:timers/promises'
import { serve } from '@hono/node-server'
import { Hono } from 'hono'
import postgres from 'postgres'
import type { Backend } from './backend.ts'
import { SLOWEST_UPLOAD } from './body.ts'
import { type Answerer, withCors } from './cors.ts'
import { dataInterface } from './data/routes.ts'
import { startFilling } from './database/filling.ts'
import { errorHandler } from './error-handler.ts'
import { functionRoutes } from './functions/routes.ts'
import { setOwner } from './identity/owner.ts'
import { identityRoutes } from './identity/routes.ts'
import { outsideRoutes } from './outside/routes.ts'
import { pageRoutes } from './pages.ts'
import { realtimeRoutes, startRealtime } from './realtime/routes.ts'
import { startScheduler } from './scheduler/scheduler.ts'
import type { Settings } from './settings.ts'
import { storageRoutes } from './storage/routes.ts'

/** How long a stopping server keeps working on requests in progress, in ms. One may be a video upload. */
const LAST_ANSWERS = 20_000

export interface Server {
  backend: Backend
  url: string
  stop(): Promise<void>
}

/**
 * Starts everything on one port. `pages` is the folder of the built pages; without it only the backend answers.
 * `timetable: false` starts no scheduled jobs: tests call the job under test themselves.
 */
export async function startServer(
  settings: Settings,
  pages?: string,
  { timetable = true } = {},
): Promise<Server> {
  // max: short queries need only a few connections. The driver opens the others when some queries take long.
  // backoff: by default the driver waits up to 20 seconds before it reconnects to a restarted database.
  // lock_timeout: a query that waits for a locked row keeps its connection, so one forgotten transaction could
  // use up all of them.
  // statement_timeout: no user's request is worth more than a few seconds of database time.
  // jit: PostgreSQL would compile some queries, such as saving a workout. That takes twenty times as long as
  // running them.
  const sql = postgres(settings.databaseUrl, {
    max: 20,
    backoff: 0.2,
    connection: { TimeZone: 'UTC', lock_timeout: 10_000, statement_timeout: 15_000, jit: 'off' },
    onnotice: () => {},
  })
  const backend: Backend = { settings, sql }
  const { adminEmail, brandCoach } = settings
  await sql`update private.settings set brand_coach = ${brandCoach} where brand_coach <> ${brandCoach}`
  const takeover = await setOwner(sql, adminEmail)
  if (takeover) console.log(`  ${takeover}`)

  const site = new Hono().get('/health', async (c) => {
    await sql`select 1`
    return c.text('ok')
  })
  const failed = errorHandler(backend)
  site.onError((error, c) => failed(error, c.req.raw))
  if (pages) site.route('/', await pageRoutes(settings, pages))
  // The first segment of the path selects the part. Matching against the routes of all parts would take a tenth of
  // the server's time.
  const parts = new Map<string, Answerer>([
    ['auth', withCors(identityRoutes(backend).fetch)],
    ['rest', withCors(dataInterface(backend))],
    ['storage', withCors(storageRoutes(backend).fetch)],
    ['realtime', withCors(realtimeRoutes(backend).fetch)],
    ['outside', withCors(outsideRoutes(backend).fetch)],
    ['functions', withCors(functionRoutes(backend).fetch, 'POST, OPTIONS')],
  ])
  const answerTo: Answerer = (request, env) => {
    const [, , , folder = ''] = request.url.split('/', 4)
    return (parts.get(folder) ?? site.fetch)(request, env)
  }

  const stopRealtime = await startRealtime(backend)
  const stopScheduler = timetable ? startScheduler(backend) : () => {}
  const stopFilling = startFilling(backend)
  const { server, port } = await listen(answerTo, settings)
  return {
    backend,
    url: `http://localhost:${port}`,
    async stop() {
      stopFilling()
      await Promise.all([close(server), stopScheduler(), stopRealtime()])
      await sql.end({ timeout: 5 })
    },
  }
}

/** Lets requests in progress finish first. Otherwise a page would report a failed save that had succeeded. */
async function close(server: HttpServer) {
  let isClosed = false
  server.close(() => {
    isClosed = true
  })
  for (const until = Date.now() + LAST_ANSWERS; !isClosed && Date.now() < until; await wait(20)) {
    server.closeIdleConnections()
  }
  server.closeAllConnections()
}

function listen(fetch: Answerer, { port, host: hostname }: Settings) {
  return new Promise<{ server: HttpServer; port: number }>((done, failed) => {
    const serverOptions = { requestTimeout: SLOWEST_UPLOAD }
    const server = serve({ fetch, port, hostname, serverOptions }, (address) =>
      done({ server, port: address.port }),
    ) as HttpServer
    server.once('error', failed)
  })
}
