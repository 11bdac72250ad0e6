import postgres from 'postgres'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { addPeople, coach, trainee } from '../../tests/people.ts'
import { type TestServer, testServer } from '../../tests/server.ts'
import { temporaryCluster } from '../database/cluster.ts'
import { migrate } from '../database/migrate.ts'

let cluster: Awaited<ReturnType<typeof temporaryCluster>>
let server: TestServer

beforeAll(async () => {
  cluster = await temporaryCluster() // the one that other tests share must go on running
  const sql = postgres(cluster.url, { max: 1, onnotice: () => {} })
  await migrate(sql)
  await addPeople({ sql })
  await sql.end()
  server = await testServer(cluster.url)
})
afterAll(async () => {
  await server?.stop()
  await cluster?.stop()
})

test('a hundred clients read on while the database restarts, and none sees an error', async () => {
  const log = vi.spyOn(console, 'error').mockReturnValue()
  const sb = server.as(coach)
  const trainees = () => sb.from('clients').select('email')
  const wanted = { data: [{ email: trainee }], error: null }
  let isOver = false
  let answers = 0
  const clients = Array.from({ length: 100 }, async () => {
    while (!isOver) {
      expect(await trainees()).toEqual(wanted)
      answers++
    }
  })
  await new Promise((done) => setTimeout(done, 500))
  await cluster.restart()
  const before = answers
  await expect.poll(() => answers, { timeout: 10_000 }).toBeGreaterThan(before + 500)
  isOver = true
  await Promise.all(clients)
  expect((await sb.from('clients').update({ phone: '050' }).eq('email', trainee)).error).toBeNull()
  // Whoever keeps the log reads of it twice, however many asked.
  await expect
    .poll(() => log.mock.calls.map(([, text]) => text.split(':')[0].split(',')[0]))
    .toEqual(['The database does not answer', 'The database answers again'])
  log.mockRestore()
})

test('a server that is told to stop gives the answers that it owes', async () => {
  const leaving = await testServer(cluster.url)
  await leaving.backend.sql.unsafe(`
    create function slow() returns int language sql as 'select 1 from pg_sleep(0.5)';
    grant execute on function slow() to signed_in;`)
  await leaving.tokenOf(coach) // he is signed in before the question counts
  const answer = leaving.post(coach, '/rest/v1/rpc/slow', {})
  await expect
    .poll(
      async () =>
        (
          await leaving.backend
            .sql`select from pg_stat_activity where query like '%slow%' and state = 'active' and pid <> pg_backend_pid()`
        ).length,
    )
    .toBe(1)
  await leaving.stop()
  expect(await answer).toEqual({ status: 200, body: 1 })
})

test('without the database a good token is not called a bad one', async () => {
  const token = await server.tokenOf(coach)
  await cluster.stop()
  const ask = async (path: string, method: string) =>
    (await fetch(server.url + path, { method, headers: { authorization: `Bearer ${token}` } })).status
  const asked = [ask('/functions/v1/admin', 'POST'), ask('/auth/v1/user', 'GET'), ask('/health', 'GET')]
  expect(await Promise.all(asked)).toEqual([503, 503, 503])
})
