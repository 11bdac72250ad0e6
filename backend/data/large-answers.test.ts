/*
 * Tests both limits on large answers with `MB` mocked down to 50,000 bytes. `large-answers.ts`
 * computes its constants from `MB` when it loads, and Vitest hoists the mock above the imports, so
 * one answer may have 2.4 million bytes here and a person 3.2 million unread ones. The first test
 * goes through a server and a database; the second calls `trackUnread` directly with event
 * emitters as responses.
 */
import { EventEmitter } from 'node:events'
import type { ServerResponse } from 'node:http'
import { expect, test, vi } from 'vitest'
import { testDatabase } from '../../tests/database.ts'
import { addPeople, coach } from '../../tests/people.ts'
import { testServer } from '../../tests/server.ts'
import { MB } from '../body.ts'
import { trackUnread } from './large-answers.ts'

// All limits are a twentieth of the real ones. A busy machine would need too long for an answer of 48 MB.
vi.mock(import('../body.ts'), async (original) => ({ ...(await original()), MB: 50_000 as never }))

test('an answer too long for the memory is refused, and the same rows can be read in parts', async () => {
  const db = await testDatabase()
  await addPeople(db)
  // 50 rows of 50,000 characters make 2.5 million, just above the limit of 2.4 million bytes.
  await db.sql`create table sample as select n as id, repeat('x', ${MB}) as text from generate_series(1, 50) n`
  await db.sql`grant select on sample to signed_in`
  await db.sql`create function t_some() returns setof sample language sql as 'select * from sample limit 20'`
  await db.sql`create function t_all() returns setof sample language sql as 'select * from sample'`
  await db.sql`grant execute on function t_some(), t_all() to signed_in`
  const server = await testServer(db.url)
  const post = (path: string, question: object) => server.post(coach, `/rest/v1/${path}`, question)
  const refused = { status: 413, body: { code: 'too_long' } }
  expect(await post('sample/select', {})).toMatchObject(refused)
  expect((await post('sample/select', { limit: 2 })).body).toHaveLength(2)
  expect(await post('rpc/t_all', {})).toMatchObject(refused)
  // Each call returns about 1 million bytes, so none is too long alone. `changeAll` adds the sizes
  // up: three calls exceed 2.4 million, two don't.
  const changes = Array(3).fill({ procedure: 't_some' })
  expect(await post('transaction', { changes })).toMatchObject(refused)
  expect((await post('transaction', { changes: changes.slice(1) })).status).toBe(200)
  await server.stop()
  await db.close()
})

test('a client that keeps requesting large answers without reading them loses the oldest, and nobody else does', () => {
  const lost: string[] = []
  const answer = (person: string, name: string, megabytes: number) => {
    const response = new EventEmitter()
    // `trackUnread` forgets an answer only on `close`, so the fake has to emit it when destroyed.
    const destroy = () => {
      lost.push(name)
      response.emit('close')
    }
    Object.assign(response, { destroy })
    trackUnread(person, megabytes * MB, response as unknown as ServerResponse)
    return response
  }
  answer('dana', 'hers', 40)
  answer('uri', 'first', 30)
  answer('uri', 'second', 30).emit('close') // Uri has read it
  answer('uri', 'third', 30)
  expect(lost).toEqual([])
  answer('uri', 'fourth', 45)
  // Uri's unread answers come to 30 + 30 + 45 = 105 MB, above the 64 allowed. Without the first,
  // 75 are left, and without the third, 45.
  expect(lost).toEqual(['first', 'third'])
})
