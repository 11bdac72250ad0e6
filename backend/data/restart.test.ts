import postgres from 'postgres'
import { afterAll, beforeAll, expect, test } from 'vitest'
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
  const trainees = () => server.as(coach).from('clients').select('email')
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
  expect(
    (await server.as(coach).from('clients').update({ phone: '050' }).eq('email', trainee)).error,
  ).toBeNull()
})
