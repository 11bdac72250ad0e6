/**
 * Tables and procedures over HTTP. Every question runs under the caller's own database role and address, and
 * the row rules decide.
 *
 *   POST   /rest/v1/<table>/<action>   select, insert, upsert, update or delete; the body is a `Question`
 *   POST   /rest/v1/rpc/<procedure>    the body is a record of arguments
 *   POST   /rest/v1/<table>            inserts the rows in the body
 *   DELETE /rest/v1/<table>?id=gt.0    deletes the rows that the address describes
 *
 * The last two are for programs that load data without the client library.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { type Context, Hono } from 'hono'
import type { PendingQuery } from 'postgres'
import type { Backend, Caller } from '../backend.ts'
import { takeOn } from '../database/transaction.ts'
import { callerOf } from '../identity/caller.ts'
import { Catalogue } from './catalogue.ts'
import { call } from './procedure.ts'
import { answerFailure, isOutage, recordIn } from './refusal.ts'
import { type Question, type Statement, statementsFor } from './statement.ts'

/** A read that a restart of the database cut off is asked again for this long. */
const PATIENCE = 10_000

export function dataRoutes(backend: Backend): Hono {
  const { sql } = backend
  const catalogue = new Catalogue(sql)
  const app = new Hono()
  app.onError(answerFailure)

  // One route for both: with two that fit the same address, finding the right one takes longer.
  app.post('/rest/v1/:table/:action', async (c) => {
    const caller = await callerOf(backend, c.req.raw)
    const { table, action } = c.req.param()
    const body = await recordIn(c.req.raw)
    if (table !== 'rpc') return ask(c, caller, table, action, body)
    const statement = await catalogue.use((names) => call(names, action, body))
    return answer(c, await run(caller, [statement]))
  })

  app.post('/rest/v1/:table', async (c) => {
    const caller = await callerOf(backend, c.req.raw)
    return ask(c, caller, c.req.param('table'), 'insert', { rows: await recordIn(c.req.raw) })
  })

  app.delete('/rest/v1/:table', async (c) => {
    const caller = await callerOf(backend, c.req.raw)
    const where = Object.entries(c.req.query()).map(([column, condition]) => {
      const dot = condition.indexOf('.')
      return [column, condition.slice(0, dot), condition.slice(dot + 1)]
    })
    return ask(c, caller, c.req.param('table'), 'delete', { where })
  })

  async function ask(c: Context, caller: Caller, name: string, action: string, question: Question) {
    const work = async () =>
      run(caller, await catalogue.use((names) => statementsFor(names, name, action, question)))
    const results = action === 'select' ? await patiently(work) : await work()
    return action === 'select' || question.columns !== undefined ? answer(c, results) : c.body(null, 204)
  }

  /** One transaction, sent in one go. The answers are JSON as PostgreSQL wrote it, and pass unread. */
  async function run(caller: Caller, statements: Statement[]): Promise<Buffer[]> {
    const queries = statements.map(
      ({ text, values }) =>
        sql.unsafe(text, values, { prepare: true }).raw() as unknown as PendingQuery<Buffer[][]>,
    )
    const [, ...results] = await sql.batch([takeOn(sql, caller), ...queries])
    return (results as Buffer[][][]).map(([row]) => row?.[0] ?? Buffer.from('null'))
  }

  return app
}

/** Several statements answer with a list each; together they are one. */
function answer(c: Context, results: Buffer[]) {
  const json = { 'content-type': 'application/json' }
  const [only] = results
  if (results.length === 1) return c.body(only as Uint8Array<ArrayBuffer>, 200, json)
  const inner = results.map((list) => list.toString().slice(1, -1)).filter((list) => list.trim())
  return c.body(`[${inner.join()}]`, 200, json)
}

async function patiently<T>(read: () => Promise<T>): Promise<T> {
  const until = Date.now() + PATIENCE
  while (true) {
    try {
      return await read()
    } catch (error) {
      if (!isOutage(error) || Date.now() > until) throw error
      await wait(100 + Math.random() * 200)
    }
  }
}
