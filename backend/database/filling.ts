/**
 * Runs the updates that migrations postponed with `private.fill_later`. Works through many rows in small batches, with
 * pauses that leave the database free for requests. After an interruption it continues where it stopped.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { Backend } from '../backend.ts'
import { logOf } from '../log.ts'

/** How long one batch should take, in ms. Requests may have to wait for the rows that it locks. */
const BATCH_TIME = 200
const PAUSE_AFTER_FAILURE = 60_000

export function startFilling(backend: Backend): () => void {
  const { sql } = backend
  const log = logOf(backend)
  const stopping = new AbortController()

  async function fill() {
    let rows = 10
    let what: string | null = 'Updates postponed by migrations'
    while (what && !stopping.signal.aborted) {
      const started = performance.now()
      const pause = await sql`select private.fill_on(${rows}) as what`.then(
        ([next]) => {
          what = next!.what
          const took = performance.now() - started
          rows = Math.max(1, Math.min(2 * rows, Math.round((rows * BATCH_TIME) / took)))
          return took
        },
        (error) => {
          log(what!, error)
          return PAUSE_AFTER_FAILURE
        },
      )
      if (what) await wait(pause, null, { signal: stopping.signal }).catch(() => {})
    }
  }

  void fill()
  return () => stopping.abort()
}
