/**
 * `npm run bench`: what the data interface adds to the driver, and whether it endures.
 *
 * First 100 clients read for 30 seconds while the database restarts: no request may fail, and the server's
 * memory may not grow. Then the data interface and the bare driver answer the same question over HTTP in
 * turns, so that whatever else the machine does slows both. The driver knows no callers: its connections
 * have the coach's rights from the start. The ratio of the two stands last.
 */
import { fork } from 'node:child_process'
import { fileURLToPath } from 'node:url'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { serve } from '@hono/node-server'
import { Hono } from 'hono'
import postgres from 'postgres'
import { readNames } from '../backend/data/catalogue.ts'
import { statementsFor } from '../backend/data/statement.ts'
import { temporaryCluster } from '../backend/database/cluster.ts'
import { migrate } from '../backend/database/migrate.ts'
import { addPeople, coach } from '../tests/people.ts'
import { testServer } from '../tests/server.ts'
import type { Load, LoadResult } from './bench-load.ts'
import { preparePostgres } from './system.ts'

const CLIENTS = 100
const ENDURANCE_SECONDS = 30
const ROUNDS = 5
const MB = 1024 * 1024

preparePostgres()
const cluster = await temporaryCluster()
const sql = postgres(cluster.url, { max: 1, onnotice: () => {} })
await migrate(sql)
await addPeople({ sql })
const server = await testServer(cluster.url)
const question = { columns: ['email', 'name'], where: [['coach_email', 'eq', coach]] }
const path = '/rest/v1/clients/select'

const endured = await endure()
const [ours, bare] = await compare()
console.log(`Data interface: ${Math.round(ours)} requests a second`)
console.log(`Bare driver:    ${Math.round(bare)} requests a second`)
console.log(`Ratio: ${(ours / bare).toFixed(2)}`)

await sql.end()
await server.stop()
await cluster.stop()
process.exit(endured ? 0 : 1)

async function endure(): Promise<boolean> {
  await load(server.url, 2)
  const before = usedMemory()
  const reading = load(server.url, ENDURANCE_SECONDS)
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

async function compare(): Promise<[number, number]> {
  const driver = await bareDriver()
  const sums: [number, number] = [0, 0]
  for (let round = 0; round < ROUNDS; round++) {
    sums[0] += (await load(server.url, 2)).requests / 2 / ROUNDS
    sums[1] += (await load(driver.url, 2)).requests / 2 / ROUNDS
  }
  await driver.stop()
  return sums
}

/** The same HTTP server and the same statement, and nothing in between. */
async function bareDriver() {
  const [statement] = statementsFor(await readNames(sql), 'clients', 'select', question)
  const { text, values } = statement!
  const rights = { role: 'signed_in', 'request.email': coach }
  const driver = postgres(cluster.url, { max: server.backend.sql.options.max, connection: rights })
  const app = new Hono().post(path, async (c) => {
    const [row] = (await driver
      .unsafe(text, values, { prepare: true })
      .raw()) as unknown as Uint8Array<ArrayBuffer>[][]
    return c.body(row![0]!, 200, { 'content-type': 'application/json' })
  })
  return new Promise<{ url: string; stop(): Promise<void> }>((done) => {
    const http = serve({ fetch: app.fetch, port: 0 }, ({ port }) =>
      done({
        url: `http://localhost:${port}`,
        async stop() {
          http.close()
          await driver.end()
        },
      }),
    )
  })
}

function load(url: string, seconds: number): Promise<LoadResult> {
  const body = JSON.stringify(question)
  const wanted: Load = { url, path, token: server.tokenOf(coach), body, clients: CLIENTS, seconds }
  return new Promise((done, failed) => {
    const clients = fork(fileURLToPath(new URL('./bench-load.ts', import.meta.url)), [JSON.stringify(wanted)])
    clients.once('message', (result) => done(result as LoadResult))
    clients.once('error', failed)
  })
}

/** What is still in use after a clean-up. */
function usedMemory(): number {
  setFlagsFromString('--expose-gc')
  runInNewContext('gc')()
  return process.memoryUsage().heapUsed
}
