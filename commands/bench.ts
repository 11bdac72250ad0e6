/**
 * `npm run bench`: compares the data interface's speed with the plain database driver's, and tests it under load.
 *
 * The query is the most frequent one of coaches: the list of their trainees with all columns, from the example data.
 * First, 100 clients read for 30 seconds while the database restarts: no request may fail, and the server's memory may
 * not grow. Then 100 clients of the data interface and 100 loops that use only the driver take turns, so that other
 * load on the machine slows both equally. The driver's connections have the coach's rights from the start. The last
 * line is the ratio of the two.
 */
import { fork } from 'node:child_process'
import { fileURLToPath } from 'node:url'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import postgres from 'postgres'
import { readNames } from '../backend/data/catalogue.ts'
import { statementsFor } from '../backend/data/statement.ts'
import { temporaryCluster } from '../backend/database/cluster.ts'
import { migrate } from '../backend/database/migrate.ts'
import { roni as coach } from '../example/coaches.ts'
import { fillExample } from '../example/example.ts'
import { testServer } from '../tests/server.ts'
import type { Load, LoadResult } from './bench-load.ts'
import { preparePostgres } from './system.ts'

const CLIENTS = 100
/** The clients belong to several coaches, because one account may run only a few requests at once. */
const COACHES = 20
const ENDURANCE_SECONDS = 30
const ROUNDS = 5
const ROUND_SECONDS = 2
const MB = 1024 * 1024

preparePostgres()
const cluster = await temporaryCluster()
const sql = postgres(cluster.url, { max: 1, onnotice: () => {} })
await migrate(sql)
const server = await testServer(cluster.url)
await fillExample(sql, server.settings)
const coaches = await copyCoach()
await sql`analyze`
const questionOf = (coach: string) => ({
  columns: [],
  where: [['coach_email', 'eq', coach]],
  order: [['created_at', 'asc']],
})

const endured = await endure()
const [ours, driver] = await compare()
console.log(`Data interface:   ${Math.round(ours)} requests a second`)
console.log(`The driver alone: ${Math.round(driver)} requests a second`)
console.log(`Ratio: ${(ours / driver).toFixed(2)}`)

await sql.end()
await server.stop()
await cluster.stop()
process.exit(endured ? 0 : 1)

/** Adds coaches with the same list of trainees as the first one's. Returns their addresses. */
async function copyCoach(): Promise<string[]> {
  await sql`set session_replication_role = replica` // without triggers
  const copies = await sql<{ email: string }[]>`
    insert into coaches overriding system value
    select (jsonb_populate_record(c, jsonb_build_object('id', -n, 'email', n || c.email, 'referral_code', null))).*
    from coaches c, generate_series(1, ${COACHES}) n where email = ${coach} returning email`
  await sql`
    insert into clients select (jsonb_populate_record(c, jsonb_build_object(
      'email', n || c.email, 'coach_email', n || c.coach_email, 'referral_code', null))).*
    from clients c, generate_series(1, ${COACHES}) n where coach_email = ${coach}`
  await sql`reset session_replication_role`
  return copies.map(({ email }) => email)
}

async function endure(): Promise<boolean> {
  await load(2)
  const before = usedMemory()
  const reading = load(ENDURANCE_SECONDS)
  await new Promise((done) => setTimeout(done, (ENDURANCE_SECONDS * 1000) / 2))
  await cluster.restart()
  const { requests, failures } = await reading
  const growth = (usedMemory() - before) / MB
  console.log(
    `${CLIENTS} clients for ${ENDURANCE_SECONDS} s with a restart of the database: ${requests} requests, ` +
      `${failures.length} failed, memory ${growth < 0 ? '' : '+'}${growth.toFixed(1)} MB`,
  )
  if (failures.length) console.log(failures[0])
  return !failures.length && growth < 20
}

/** Returns the answers per second of the data interface and of the driver. */
async function compare(): Promise<[number, number]> {
  const [statement] = statementsFor(await readNames(sql), 'clients', 'select', questionOf(coach))
  const { text, values } = statement!
  const driver = postgres(cluster.url, { connection: { role: 'signed_in', 'request.email': coach } })
  const ask = () => driver.unsafe(text, values, { prepare: true }).raw()
  await inTurns(ask, 1)
  const sums: [number, number] = [0, 0]
  for (let round = 0; round < ROUNDS; round++) {
    sums[0] += (await load(ROUND_SECONDS)).requests
    sums[1] += await inTurns(ask, ROUND_SECONDS)
  }
  await driver.end()
  return sums.map((sum) => sum / ROUNDS / ROUND_SECONDS) as [number, number]
}

/** Runs `CLIENTS` loops that each repeat the query, and returns the total number of answers. */
async function inTurns(ask: () => Promise<unknown>, seconds: number): Promise<number> {
  const until = Date.now() + seconds * 1000
  let answers = 0
  const asker = async () => {
    for (; Date.now() < until; answers++) await ask()
  }
  await Promise.all(Array.from({ length: CLIENTS }, asker))
  return answers
}

async function load(seconds: number): Promise<LoadResult> {
  const wanted: Load = {
    url: `${server.url}/rest/v1/clients/select`,
    people: await Promise.all(
      coaches.map(async (coach) => ({
        token: await server.tokenOf(coach),
        body: JSON.stringify(questionOf(coach)),
      })),
    ),
    clients: CLIENTS,
    seconds,
  }
  return new Promise((done, failed) => {
    const clients = fork(fileURLToPath(new URL('./bench-load.ts', import.meta.url)), [JSON.stringify(wanted)])
    clients.once('message', (result) => done(result as LoadResult))
    clients.once('error', failed)
  })
}

/** Returns the heap size after a garbage collection, in bytes. */
function usedMemory(): number {
  setFlagsFromString('--expose-gc')
  runInNewContext('gc')()
  return process.memoryUsage().heapUsed
}
