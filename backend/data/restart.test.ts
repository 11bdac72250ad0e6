/*
 * Runs a server against a database cluster of its own, then takes first the database and then a
 * server away under load. One cluster and one server, set up once, serve the tests in turn, and
 * the second test adds another server on the same cluster. The order matters: the last test stops
 * the cluster and doesn't start it again, so a test that needs the database must come before it.
 */
import postgres from 'postgres'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { addPeople, coach, trainee } from '../../tests/people.ts'
import { type TestServer, testServer } from '../../tests/server.ts'
import { temporaryCluster } from '../database/cluster.ts'
import { migrate } from '../database/migrate.ts'

let cluster: Awaited<ReturnType<typeof temporaryCluster>>
let server: TestServer

beforeAll(async () => {
  cluster = await temporaryCluster() // the cluster that other tests share must keep running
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

test('a hundred clients keep reading while the database restarts, and none gets an error', async () => {
  const log = vi.spyOn(console, 'error').mockReturnValue()
  const headers = { authorization: `Bearer ${await server.tokenOf(coach)}` }
  /** Uses `fetch`, because the pages' client has a timeout that a slow test machine could exceed. */
  const trainees = async () => {
    const body = JSON.stringify({ columns: ['email'] })
    return (await fetch(`${server.url}/rest/v1/clients/select`, { method: 'POST', headers, body })).json()
  }
  let isOver = false
  const answers = Array<number>(100).fill(0)
  // Each client sends its next request only after the previous answer. The promise settles early
  // only if a client fails, since the loops otherwise run until `isOver`.
  const reading = Promise.all(
    answers.map(async (_, client) => {
      while (!isOver) {
        expect(await trainees()).toEqual([{ email: trainee }])
        answers[client]!++
      }
    }),
  )
  /** Waits for two more answers per client: the first may belong to a request from before the restart. */
  const allReadOn = (before = [...answers]) =>
    vi.waitUntil(() => answers.every((count, client) => count > before[client]! + 1), 60_000)
  try {
    // The race ends the wait at once when a client fails, instead of after 60 s. A client that
    // stands at 3 answers must reach 5.
    await Promise.race([allReadOn(), reading])
    await cluster.restart()
    await Promise.race([allReadOn(), reading])
  } finally {
    isOver = true
    // Lets the last requests finish before the log is checked.
    await reading
  }
  expect(
    (await server.as(coach).from('clients').update({ phone: '050' }).eq('email', trainee)).error,
  ).toBeNull()
  // The outage is logged once when it begins and once when it ends, however many requests it hit.
  await expect
    .poll(() => log.mock.calls.map(([, text]) => text.split(':')[0].split(',')[0]))
    .toEqual(['The database does not answer', 'The database answers again'])
  log.mockRestore()
}, 120_000)

test('a stopping server finishes the requests in progress', async () => {
  const leaving = await testServer(cluster.url)
  // A single connection, because an advisory lock belongs to its session: only the one that took
  // it can release it.
  const sql = postgres(cluster.url, { max: 1, onnotice: () => {} })
  await sql.unsafe(`
    create function slow() returns int language sql as 'select 1 from pg_advisory_xact_lock(1)';
    grant execute on function slow() to signed_in;`)
  await sql`select pg_advisory_lock(1)`
  const answer = leaving.post(coach, '/rest/v1/rpc/slow', {})
  const waiting = () => sql`select from pg_locks where locktype = 'advisory' and not granted`
  // Without this wait, the server could begin to stop before the request has reached the database.
  await vi.waitUntil(async () => (await waiting()).length, 10_000)
  // Not awaited here: the request in progress can't finish until the next line releases the lock.
  const stopped = leaving.stop()
  await sql`select pg_advisory_unlock(1)`
  expect(await answer).toEqual({ status: 200, body: 1 })
  await stopped
  await sql.end()
})

test('during a database outage, a valid token gets 503 and is not rejected', async () => {
  const token = await server.tokenOf(coach)
  await cluster.stop()
  const ask = async (path: string, method: string) =>
    (await fetch(server.url + path, { method, headers: { authorization: `Bearer ${token}` } })).status
  const asked = [ask('/functions/v1/admin', 'POST'), ask('/auth/v1/user', 'GET'), ask('/health', 'GET')]
  expect(await Promise.all(asked)).toEqual([503, 503, 503])
})
