/**
 * Decides which queries are sent as prepared statements. PostgreSQL runs those in a fraction of the time, but each
 * takes about 80 KB of memory on every connection. The limit is high enough for the queries of our own pages. Without
 * it, a client that keeps inventing queries could fill the memory of the database server.
 */
import type { Caller } from '../backend.ts'

/** Far more than the different queries of all pages together. */
const MOST = 500
const LONGEST = 2000

const kept = new Set<string>()

export function isPrepared(text: string, { role }: Caller): boolean {
  if (kept.has(text)) return true
  if (role === 'guest' || text.length > LONGEST || kept.size === MOST) return false
  kept.add(text)
  return true
}
