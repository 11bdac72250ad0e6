/**
 * Repeats requests about people whose address is changing. The database refuses them with the code `MOVED` until the move
 * is done. Afterwards it refuses the old address, which open pages still send, so the request is sent with the new one.
 */
import type { Sql } from 'postgres'
import type { Caller } from '../backend.ts'
import { afterMove, asCaller } from '../database/transaction.ts'

/** The error codes for an old address: no permission, or no such trainee. */
const REFUSED = new Set<unknown>(['42501', '23503'])

/** Does the work with a JSON body. */
export async function followMoves<T>(
  sql: Sql,
  caller: Caller,
  body: string,
  work: (body: string) => Promise<T>,
): Promise<T> {
  try {
    return await afterMove(() => work(body))
  } catch (error) {
    if (!REFUSED.has((error as { code?: string }).code)) throw error
    const followed = await withNewAddresses(sql, caller, body)
    if (followed === body) throw error
    return afterMove(() => work(followed))
  }
}

interface Move {
  was: string
  becomes: string
}

/** Replaces the old addresses of people whom the caller can see. Nobody else may learn somebody's new address. */
async function withNewAddresses(sql: Sql, caller: Caller, body: string): Promise<string> {
  const all = await sql<Move[]>`select was, becomes from private.moves`
  const named = all.filter(({ was }) => body.includes(JSON.stringify(was)))
  if (!named.length || caller.role === 'guest') return body
  const people = named.map(({ becomes }) => becomes)
  const seen = await asCaller(
    sql,
    caller,
    (sql) => sql<{ email: string }[]>`
      select email from clients where email = any (${people}) union select email from coaches where email = any (${people})`,
  )
  return named
    .filter(({ becomes }) => seen.some(({ email }) => email === becomes))
    .reduce(
      (text, { was, becomes }) => text.replaceAll(JSON.stringify(was), () => JSON.stringify(becomes)),
      body,
    )
}
