/**
 * Which questions PostgreSQL keeps ready. It answers those in a fraction of the time, and keeps some 80 KB for each
 * of them on each connection. So there is room for what our own pages ask, and for no more: whoever invents one new
 * question after the other has each of them forgotten at once.
 */
import type { Caller } from '../backend.ts'

/** Far more than the pages ask, all features together. */
const MOST = 500
const LONGEST = 2000

const kept = new Set<string>()

export function isPrepared(text: string, { role }: Caller): boolean {
  if (kept.has(text)) return true
  if (role === 'guest' || text.length > LONGEST || kept.size === MOST) return false
  kept.add(text)
  return true
}
