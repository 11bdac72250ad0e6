/**
 * The way of questions to the database.
 *
 * Few are on their way at once, so that PostgreSQL and this process do not take the processors from each
 * other. As long as there is room, a question has a connection to itself. When there is none, questions wait,
 * and the next free connection takes its share of them along in one go: the busier the server, the less each
 * question costs it. One that takes long holds up only those of its own share, for it soon makes room.
 */
import { availableParallelism } from 'node:os'
import type { PendingQuery, ReservedSql, Sql } from 'postgres'
import type { Caller } from '../backend.ts'
import { onceMore, takeOn } from '../database/transaction.ts'
import { isPrepared } from './prepared.ts'
import type { Statement } from './statement.ts'

/** Connections that work at once. Processors are left for this process and for whoever else lives here. */
const AT_ONCE = Math.max(3, availableParallelism() - 3)

/** After so many milliseconds a connection no longer counts as one of them. */
const LONG = 50

/** PostgreSQL's number for the type in which every value travels. */
const TEXT = 25

/** What a caller asks in one transaction, and who waits for the answers: a JSON text for each statement. */
interface Waiting {
  caller: Caller
  statements: Statement[]
  answered(answers: Buffer[]): void
  failed(error: unknown): void
}

type Ask = (caller: Caller, statements: Statement[]) => Promise<Buffer[]>

const queues = new WeakMap<Sql, Ask>()

/** The one queue of all who ask over these connections. */
export function queueTo(sql: Sql): Ask {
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
      await Promise.all(share.map((question) => put(question, connection)))
      clearTimeout(alarm)
      connection.release()
    } catch (error) {
      // No connection was to be had.
      for (const { failed } of waiting.splice(0)) failed(error)
    }
    makeRoom()
  }
}

/** One transaction, sent in one go. The answers are JSON as PostgreSQL wrote it, and pass unread. */
async function put({ caller, statements, answered, failed }: Waiting, sql: ReservedSql): Promise<void> {
  try {
    const [, ...results] = await onceMore(() => {
      const queries = statements.map(({ text, values }) => {
        const prepare = isPrepared(text, caller)
        // Of what isn't prepared PostgreSQL would be asked first which types it takes.
        const given = prepare ? values : values.map((value) => sql.typed(value, TEXT))
        return sql.unsafe(text, given, { prepare }).raw() as unknown as PendingQuery<Buffer[][]>
      })
      return sql.batch([takeOn(sql, caller), ...queries])
    })
    answered((results as Buffer[][][]).map(([row]) => row?.[0] ?? Buffer.from('null')))
  } catch (error) {
    failed(error)
  }
}
