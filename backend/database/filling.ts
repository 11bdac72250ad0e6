/**
 * Does what migrations left for afterwards (`private.fill_later`): goes through many rows, some at a time, with pauses
 * that leave the database to those who ask. Broken off, it goes on where it was.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { Backend } from '../backend.ts'
import { logOf } from '../log.ts'

/** What one portion should take, in milliseconds: others may wait for the rows that it writes. */
const PORTION = 200
const AFTER_A_FAILURE = 60_000

export function startFilling(backend: Backend): () => void {
  const { sql } = backend
  const log = logOf(backend)
  const stopping = new AbortController()

  async function fill() {
    let rows = 10
    let what: string | null = 'What earlier migrations left to do'
    while (what && !stopping.signal.aborted) {
      const started = performance.now()
      const pause = await sql`select private.fill_on(${rows}) as what`.then(
        ([next]) => {
          what = next!.what
          const took = performance.now() - started
          rows = Math.max(1, Math.min(2 * rows, Math.round((rows * PORTION) / took)))
          return took
        },
        (error) => {
          log(what!, error)
          return AFTER_A_FAILURE
        },
      )
      if (what) await wait(pause, null, { signal: stopping.signal }).catch(() => {})
    }
  }

  void fill()
  return () => stopping.abort()
}
