/*
 * Checks, by counting the statements that PostgreSQL itself lists as prepared, that guests'
 * queries aren't among them, that queries differing only in their limit share one, and that
 * invented ones stop at 500.
 */
import postgres from 'postgres'
import { expect, test } from 'vitest'
import { smallWorld } from '../../tests/database.ts'
import { coach } from '../../tests/people.ts'
import type { Caller } from '../backend.ts'
import { readNames } from './catalogue.ts'
import { queueFor } from './queue.ts'
import { statementsFor } from './statement.ts'

const db = await smallWorld()

test('the queries of pages are prepared, but a client that keeps inventing queries can not fill the memory', async () => {
  // `pg_prepared_statements` shows only those of its own session, so the queries and the count
  // must share one connection.
  const sql = postgres(db.url, { max: 1 })
  const run = queueFor(sql)
  const names = await readNames(db.sql)
  const kept = async () => {
    const [row] = await sql`
      select count(*)::int from pg_prepared_statements where statement like '%food_items%' and statement not like '%pg_prep%'`
    return row!.count
  }
  const ask = (caller: Caller, question: object) =>
    run(caller, statementsFor(names, 'food_items', 'select', question))
  /** Sends queries that all have different conditions. */
  const invent = async (caller: Caller, count: number) => {
    for (let i = 0; i < count; i++) {
      // The bits of `i` choose the operators: 5 is 101 in binary, so conditions 0 and 2 get `eq`.
      // Ten bits allow 1024 combinations, enough for 700 queries.
      const where = Array.from({ length: 10 }, (_, bit) => ['name', (i >> bit) & 1 ? 'eq' : 'neq', 'תה'])
      await ask(caller, { where, limit: i })
    }
  }
  const guest: Caller = { role: 'guest', email: null }
  const person: Caller = { role: 'signed_in', email: coach }

  // Guests go first because `isPrepared` accepts a text that is already kept, whoever sends it.
  await invent(guest, 50)
  expect(await kept()).toBe(0)
  for (let limit = 1; limit < 50; limit++) await ask(person, { limit })
  expect(await kept()).toBe(1)
  await invent(person, 700)
  expect(await kept()).toBeLessThanOrEqual(500)
  await sql.end()
})
