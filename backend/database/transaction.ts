/**
 * Runs transactions with the caller's rights. The role and email address are set for one transaction only, so a
 * connection never carries them over to the next request.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { ISql, PendingQuery, Row, Sql, TransactionSql } from 'postgres'
import type { Caller } from '../backend.ts'

/**
 * Sets the caller's role and email address. Must be the first statement of a transaction. Fails if the caller's token
 * is no longer valid. Outside a transaction it has no other effect, so it can be used to check a token.
 */
export const setCaller = (
  sql: ISql,
  caller: Caller,
  timeLimit = timeLimitFor(caller),
): PendingQuery<Row[]> =>
  caller.role === 'signed_in' && caller.session
    ? sql.unsafe(SET_CALLER_BY_TOKEN, [caller.role, caller.email, timeLimit, caller.session], {
        prepare: true,
      })
    : sql.unsafe(SET_CALLER, [caller.role, caller.email ?? '', timeLimit], { prepare: true })

const timeLimitFor = (caller: Caller) =>
  (caller.role !== 'server' && caller.timeLimit) || TIME_LIMITS[caller.role]

/** The time limit for a transaction; 0 means none. Whoever needs a row that it has locked waits that long. */
export const TIME_LIMITS = { guest: '5s', signed_in: '5s', server: '0' }

const SET_LIMIT = `set_config('statement_timeout', $3, true),
  set_config('request.ends_at', (clock_timestamp() + $3::interval)::text, true)`

const SET_CALLER = `select set_config('role', $1, true), set_config('request.email', $2, true), ${SET_LIMIT}`

/**
 * Also checks the session, because since the token was issued the device may have been signed out, the account's address
 * changed, or a borrowed key stopped opening the account (`identity.opens`). Procedures use `request.session` to find out
 * who lent the key.
 */
const SET_CALLER_BY_TOKEN = `select set_config('role', $1, true), set_config('request.email', coalesce((
  select a.email from identity.sessions s join identity.accounts a on a.id = s.account_id
  where s.id = $4 and a.email = $2 and (s.ends_at is null or s.ends_at > now())
    and (s.lender is null or identity.opens(s.lender, a.email))),
    private.refuse('The sign-in token is no longer valid', 'TOKEN')::text), true),
  ${SET_LIMIT}, set_config('request.session', $4::uuid::text, true)`

/**
 * PostgreSQL limits the time of each statement, not that of a transaction. So this query goes between two statements: the
 * next one gets only the time that is left.
 */
export const limitRest = (sql: ISql): PendingQuery<Row[]> => sql.unsafe(LIMIT_REST, [], { prepare: true })

const LIMIT_REST = `select set_config('statement_timeout', greatest(1, 1000 * extract(epoch from
  current_setting('request.ends_at')::timestamptz - clock_timestamp()))::int::text, true)
  where current_setting('statement_timeout') <> '0'`

/** Gives one statement a time limit of its own. The time that it takes doesn't count for the rest of the transaction. */
export async function inOwnTime<T>(sql: ISql, timeLimit: string, run: () => Promise<T>): Promise<T> {
  await sql.unsafe(
    `select set_config('statement_timeout', $1, true),
      set_config('request.left', (current_setting('request.ends_at')::timestamptz - clock_timestamp())::text, true)`,
    [timeLimit],
  )
  const result = await run()
  await sql.unsafe(`select set_config('request.ends_at',
    (clock_timestamp() + current_setting('request.left')::interval)::text, true)`)
  return result
}

/** Runs `work` in one transaction with the caller's rights. `timeLimit` is set while the server is busy (`leavingRoom`). */
export const asCaller = <T>(
  pool: Sql,
  caller: Caller,
  work: (sql: TransactionSql, timeLimit?: string) => Promise<T>,
): Promise<T> =>
  afterMove(() =>
    transact(pool, async (sql, timeLimit) => {
      await setCaller(sql, caller, timeLimit)
      return work(sql, timeLimit)
    }),
  )

/** Runs `work` in one transaction. `work` passes `timeLimit` to `setCaller`. */
export const transact = <T>(
  pool: Sql,
  work: (sql: TransactionSql, timeLimit?: string) => Promise<T>,
): Promise<T> =>
  retryDeadlock(
    () => pool.begin((sql) => leavingRoom(pool, (timeLimit) => work(sql, timeLimit))) as Promise<T>,
  )

/** The error code of a statement that reached its time limit. */
export const TIMED_OUT = '57014'

/** How many of the server's 20 connections slow transactions may use at once. The others are left for quick ones. */
const MOST_SLOW = 14

/**
 * Does the work of a transaction that has just got its connection. While more than `MOST_SLOW` connections are busy,
 * `work` gets a short time limit. If it takes longer, `afterMove` repeats it later, and it holds no connection until then.
 */
export async function leavingRoom<T>(pool: Sql, work: (timeLimit?: string) => Promise<T>): Promise<T> {
  if (pool.stats.leased <= MOST_SLOW) return work()
  return work('50ms').catch((error) => {
    throw error.code === TIMED_OUT ? Object.assign(error, { mustRepeat: true }) : error
  })
}

const DEADLOCK = '40P01'

/** Retries work once after a deadlock, which PostgreSQL resolves by rolling back one of the two transactions. */
export const retryDeadlock = <T>(work: () => Promise<T>): Promise<T> =>
  work().catch((error) => {
    if (error.code !== DEADLOCK) throw error
    return work()
  })

/** How long to retry while somebody's address is changing, in ms. Moving years of rows takes seconds. */
const LONGEST_MOVE = 20_000

/**
 * Retries work that writes about somebody whose address is changing, or that was too slow for a busy server
 * (`leavingRoom`). Holds no connection while it waits.
 */
export async function afterMove<T>(work: () => Promise<T>): Promise<T> {
  for (const until = Date.now() + LONGEST_MOVE; ; await wait(100 + Math.random() * 200)) {
    try {
      return await work()
    } catch (error) {
      const { code, mustRepeat } = error as { code?: string; mustRepeat?: boolean }
      if (!(code === 'MOVED' || mustRepeat) || Date.now() > until) throw error
    }
  }
}
