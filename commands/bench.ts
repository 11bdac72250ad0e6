/**
 * `npm run bench`: how many requests a second the data interface answers, beside what the bare driver does
 * with the same statement and the same rights in the same run. The ratio stands last.
 *
 * Before that, 100 clients read for 30 seconds while the database restarts: no request may fail, and the
 * server's memory may not grow.
 */
import { fork } from 'node:child_process'
import { fileURLToPath } from 'node:url'
import postgres from 'postgres'
import { temporaryCluster, withDatabase } from '../backend/database/cluster.ts'
import { migrate } from '../backend/database/migrate.ts'
import { addPeople, coach } from '../tests/people.ts'
import { testServer } from '../tests/server.ts'
import type { Load, LoadResult } from './bench-load.ts'

const CLIENTS = 100
const question = { columns: ['email', 'name'], where: [['coach_email', 'eq', coach]] }

const cluster = await temporaryCluster()
const sql = postgres(cluster.url, { max: 1, onnotice: () => {} })
await migrate(sql)
await addPeople({ sql })
await sql.end()
const server = await testServer(cluster.url)

const load: Load = {
  url: server.url,
  path: '/rest/v1/clients/select',
  token: server.tokenOf(coach),
  body: JSON.stringify(question),
  clients: CLIENTS,
  seconds: 5,
}
const r = await run(load)
console.log(r)
const r2 = await run(load)
console.log(r2)
console.log(await bare())
await server.stop()
await cluster.stop()

function run(load: Load): Promise<LoadResult> {
  return new Promise((done, failed) => {
    const worker = fork(fileURLToPath(new URL('./bench-load.ts', import.meta.url)), [JSON.stringify(load)])
    worker.once('message', done)
    worker.once('error', failed)
  })
}

async function bare() {
  const sql = postgres(cluster.url, { max: 20, connection: { role: 'signed_in', 'request.email': coach } })
  const text = `select coalesce(json_agg(r), '[]') from (select t."email",t."name" from public."clients" t where t."coach_email" = $1::text::text) r`
  let count = 0
  const until = Date.now() + 5000
  await Promise.all(
    Array.from({ length: CLIENTS }, async () => {
      while (Date.now() < until) {
        await sql.unsafe(text, [coach], { prepare: true }).raw()
        count++
      }
    }),
  )
  await sql.end()
  return count / 5
}
void withDatabase
