/** Server functions over HTTP: `functions/<name>/index.ts` answers requests to `/functions/v1/<name>`. */
import { existsSync } from 'node:fs'
import { Hono } from 'hono'
import type { ServerFunction } from '../../functions/function.ts'
import type { Backend } from '../backend.ts'
import { compressedAnswer } from '../compression.ts'
import { isTooOften, TOO_OFTEN } from '../network.ts'
import { json } from './answers.ts'
import { runnerOf } from './run.ts'

export function functionRoutes(backend: Backend): Hono {
  // Made once and shared by all requests to these routes.
  const run = runnerOf(backend)
  return new Hono().all('/functions/v1/:name', async (c) => {
    const name = c.req.param('name')
    const wanted = await find(name)
    if (!wanted) return json({ error: 'no such function' }, 404)
    // Comes before `run`, so a call over the limit is refused without starting the function. A
    // function without `perHour` isn't counted here.
    if (wanted.perHour && isTooOften(backend.settings, c.req.raw, name, wanted.perHour)) {
      return json({ error: TOO_OFTEN }, 429)
    }
    return compressedAnswer(c.req.raw, await run(wanted, c.req.raw))
  })
}

/**
 * Relative to this module, so the folder from which the server was started doesn't matter.
 */
const fileOf = (name: string) => new URL(`../../functions/${name}/index.ts`, import.meta.url)

/** Whether a server function with this name exists. */
export const isFunction = (name: string) => /^[a-z][a-z-]*$/.test(name) && existsSync(fileOf(name))

/**
 * `isFunction` must check the name before the import, because the name becomes part of a path:
 * `../x` gives null, and so a 404. Node keeps an imported module, so a changed function needs a
 * restart.
 */
const find = async (name: string): Promise<ServerFunction | null> =>
  isFunction(name) ? (await import(fileOf(name).href)).default : null
