/**
 * Repeats requests about people whose address is changing. The database refuses them with the code `MOVED` until the move
 * is done. Afterwards it refuses the old address, which open pages still send, so the request is sent with the new one.
 */
import type { Sql } from 'postgres'
import { afterMove } from '../database/transaction.ts'

/** Does the work with a JSON body. */
export async function followMoves<T>(sql: Sql, body: string, work: (body: string) => Promise<T>): Promise<T> {
  try {
    return await afterMove(() => work(body))
  } catch (error) {
    if ((error as { code?: string }).code !== '42501') throw error
    const moves = await sql<{ was: string; becomes: string }[]>`select was, becomes from private.moves`
    const followed = moves.reduce(
      (text, { was, becomes }) => text.replaceAll(JSON.stringify(was), () => JSON.stringify(becomes)),
      body,
    )
    if (followed === body) throw error
    return work(followed)
  }
}
