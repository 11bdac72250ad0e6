/**
 * The server's log. Each line says when something failed, in which request, and for whom. A database outage makes
 * every request fail, so it is logged only twice: when it begins and when it ends.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { Backend } from './backend.ts'
import { callerOf } from './identity/caller.ts'
import { isOutage } from './refusal.ts'

/** How often to check whether the database is back, in ms. */
const LOOK_AGAIN = 500

type Log = (during: Request | string, error: unknown) => void

const logs = new WeakMap<Backend['sql'], Log>()

/** Returns the log. All parts that use the same database share one, so that an outage is logged once. */
export function logOf(backend: Backend): Log {
  const log = logs.get(backend.sql) ?? newLog(backend)
  logs.set(backend.sql, log)
  return log
}

function newLog(backend: Backend): Log {
  let isAway = false
  return (during, error) => {
    if (!isOutage(error)) {
      describe(backend, during).then((what) => write(`${what}:`, error))
    } else if (!isAway) {
      isAway = true
      write(`The database does not answer: ${(error as Error).message}`)
      untilBack().finally(() => {
        isAway = false
      })
    }
  }

  async function untilBack() {
    const since = Date.now()
    while (true) {
      await wait(LOOK_AGAIN, null, { ref: false })
      try {
        await backend.sql`select 1`
        return write(`The database answers again, after ${Math.round((Date.now() - since) / 1000)} s`)
      } catch (error) {
        if ((error as { code?: string }).code === 'CONNECTION_ENDED') return // this server has stopped
      }
    }
  }
}

const write = (text: string, ...more: unknown[]) => console.error(new Date().toISOString(), text, ...more)

/** Describes a request by method, path and caller. Omits the query, and the ticket that would open a signed file. */
async function describe(backend: Backend, during: Request | string): Promise<string> {
  if (typeof during === 'string') return during
  const path = new URL(during.url).pathname.replace(/(\/signed\/).*/, '$1…').slice(0, 200)
  const { email, role } = await callerOf(backend, during).catch(() => ({ email: null, role: 'guest' }))
  return `${during.method} ${path} for ${email ?? role}`
}
