/**
 * Work in the database with the rights of the one who asks: his role and address hold for one transaction
 * only, so a connection never carries them on to the next request.
 */
import type { ISql, PendingQuery, Row, Sql, TransactionSql } from 'postgres'
import type { Caller } from '../backend.ts'

/** Must be the first statement of a transaction. Every request begins with it, so it is sent as it stands. */
export const takeOn = (sql: ISql, { role, email }: Caller): PendingQuery<Row[]> =>
  sql.unsafe(TAKE_ON, [role, email ?? ''], { prepare: true })

const TAKE_ON = `select set_config('role', $1, true), set_config('request.email', $2, true)`

/** One transaction as the caller: all of it is kept, or nothing. */
export async function asCaller<T>(
  sql: Sql,
  caller: Caller,
  work: (sql: TransactionSql) => Promise<T>,
): Promise<T> {
  const result = await sql.begin(async (transaction) => {
    await takeOn(transaction, caller)
    return work(transaction)
  })
  return result as T
}
