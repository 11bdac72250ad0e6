/**
 * Work in the database with the rights of the one who asks: his role and address hold for one transaction
 * only, so a connection never carries them on to the next request.
 */
import type { ISql, PendingQuery, Row, Sql, TransactionSql } from 'postgres'
import type { Caller } from '../backend.ts'

/**
 * Must be the first statement of a transaction. Every request begins with it, so it is sent as it stands. It fails
 * when the caller's token is no longer good; sent alone, it does nothing else.
 */
export const takeOn = (sql: ISql, caller: Caller): PendingQuery<Row[]> =>
  caller.role === 'signed_in' && caller.session
    ? sql.unsafe(TAKE_ON_BY_TOKEN, [caller.role, caller.email, caller.session], { prepare: true })
    : sql.unsafe(TAKE_ON, [caller.role, caller.email ?? '', LONGEST[caller.role]], { prepare: true })

/** How long one statement may take. Whoever is signed in has what the connection allows. */
const LONGEST = { guest: '5s', signed_in: '15s', server: '0' }

const TAKE_ON = `select set_config('role', $1, true), set_config('request.email', $2, true),
  set_config('statement_timeout', $3, true)`

/**
 * The device may have been signed out since the token was issued, or the account have got another address. Procedures that
 * ask whether the person's mail has proved the device know it by `request.session`.
 */
const TAKE_ON_BY_TOKEN = `select set_config('role', $1, true), set_config('request.email', coalesce((
  select a.email from identity.sessions s join identity.accounts a on a.id = s.account_id
  where s.id = $3 and a.email = $2 and (s.ends_at is null or s.ends_at > now())), identity.refuse_token()), true),
  set_config('request.session', $3::uuid::text, true)`

/** One transaction as the caller: all of it is kept, or nothing. */
export async function asCaller<T>(
  sql: Sql,
  caller: Caller,
  work: (sql: TransactionSql) => Promise<T>,
): Promise<T> {
  const result = await onceMore(() =>
    sql.begin(async (transaction) => {
      await takeOn(transaction, caller)
      return work(transaction)
    }),
  )
  return result as T
}

const DEADLOCK = '40P01'

/** Of two transactions that wait for each other PostgreSQL undoes one. It is tried again before anybody hears of it. */
export const onceMore = <T>(work: () => Promise<T>): Promise<T> =>
  work().catch((error) => {
    if (error.code !== DEADLOCK) throw error
    return work()
  })
