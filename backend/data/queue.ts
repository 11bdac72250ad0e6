/**
 * Sends queries to the database.
 *
 * Only a few connections work at once, so that PostgreSQL and this process don't compete for the processors. While one
 * is free, each query gets a connection to itself. Otherwise queries wait, and the next free connection sends its share
 * of them as one batch: the busier the server, the less each query costs. No query waits longer than `LONG` for another:
 * a slow query with others behind it is rolled back and repeated on a connection of its own.
 */
import { availableParallelism } from 'node:os'
import type { ISql, PendingQuery, ReservedSql, Sql } from 'postgres'
import type { Caller } from '../backend.ts'
import {
  leavingRoom,
  limitRest,
  retryDeadlock,
  setCaller,
  TIMED_OUT,
  transact,
} from '../database/transaction.ts'
import { isPrepared } from './prepared.ts'
import type { Statement } from './statement.ts'

/** How many connections work at once. Leaves processors for this process and for other programs on the machine. */
const AT_ONCE = Math.max(3, availableParallelism() - 3)

/** In ms. After this time, a busy connection no longer counts towards `AT_ONCE`. */
const LONG = 50

/** PostgreSQL's type id of `text`. Every value is sent as text. */
const TEXT = 25

/** A caller's statements for one transaction. `answered` gets one JSON text per statement. */
interface Waiting {
  caller: Caller
  statements: Statement[]
  answered(answers: Buffer[]): void
  failed(error: unknown): void
}

/**
 * The answer of a statement that returned no value at all. Compare it with `===`: procedures may return the JSON value
 * null, which is another buffer with the same text.
 */
export const NO_VALUE = Buffer.from('null')

type Ask = (caller: Caller, statements: Statement[]) => Promise<Buffer[]>

const queues = new WeakMap<Sql, Ask>()

/** Returns the queue for these connections. All callers share it. */
export function queueFor(sql: Sql): Ask {
  const queue = queues.get(sql) ?? newQueue(sql)
  queues.set(sql, queue)
  return queue
}

function newQueue(sql: Sql): Ask {
  const waiting: Waiting[] = []
  let atWork = 0

  return (caller, statements) =>
    new Promise((answered, failed) => {
      waiting.push({ caller, statements, answered, failed })
      serveNext()
    })

  function serveNext() {
    if (waiting.length && atWork < AT_ONCE) serve()
  }

  async function serve() {
    atWork++
    let isCounted = true
    const makeRoom = () => {
      if (!isCounted) return
      isCounted = false
      atWork--
      serveNext()
    }
    try {
      const connection = await sql.reserve()
      const alarm = setTimeout(makeRoom, LONG)
      const share = waiting.splice(0, Math.ceil(waiting.length / AT_ONCE))
      await Promise.all(share.map((question) => answer(question, connection, question === share.at(-1))))
      clearTimeout(alarm)
      connection.release()
    } catch (error) {
      // No connection could be opened, so all waiting queries fail.
      for (const { failed } of waiting.splice(0)) failed(error)
    }
    makeRoom()
  }

  /** Only the last query of a share may take longer than `LONG`: the others have queries waiting behind them. */
  async function answer(question: Waiting, connection: ReservedSql, isLast: boolean) {
    const { caller, statements, answered, failed } = question
    const send = (sql: ISql, timeLimit?: string) => sendBatch(sql, caller, statements, timeLimit)
    try {
      const sendHere = (timeLimit?: string) => retryDeadlock(() => send(connection, timeLimit))
      answered(await (isLast ? leavingRoom(sql, sendHere) : sendHere(`${LONG}ms`)))
    } catch (error) {
      if (isLast || (error as { code?: string }).code !== TIMED_OUT) failed(error)
      else transact(sql, send).then(answered, failed)
    }
  }
}

/** Sends one transaction as a single batch. PostgreSQL's JSON is passed on without parsing it. */
async function sendBatch(sql: ISql, caller: Caller, statements: Statement[], timeLimit?: string) {
  const queries = statements.map((statement) => queryFor(sql, caller, statement))
  const limited = queries.flatMap((query, index) => (index ? [limitRest(sql), query] : [query]))
  const [, ...results] = await sql.batch([setCaller(sql, caller, timeLimit), ...limited])
  return (results as Buffer[][][]).filter((_, index) => index % 2 === 0).map(([row]) => row?.[0] ?? NO_VALUE)
}

/** Returns the query for a statement. The driver doesn't parse its values. */
export function queryFor(sql: ISql, caller: Caller, { text, values }: Statement) {
  const prepare = isPrepared(text, caller)
  // Without explicit types, the driver first asks PostgreSQL for those of a statement that isn't prepared.
  const given = prepare ? values : values.map((value) => sql.typed(value, TEXT))
  return sql.unsafe(text, given, { prepare }).raw() as unknown as PendingQuery<Buffer[][]>
}
