/**
 * `npm run bench`: what the data interface costs beside the driver, and whether it endures.
 *
 * The question is the one that coaches ask most: all that is known of each of their trainees, as the panel's
 * list reads it, from the living example. First 100 clients read for 30 seconds while the database restarts:
 * no request may fail, and the server's memory may not grow. Then the same 100 ask the data interface, and the
 * bare driver behind the same HTTP server, in turns, so that whatever else the machine does slows both; the
 * ratio of these two stands last. The driver knows no callers: its connections have the coach's rights from
 * the start. How much it answers inside this process, without any HTTP, is told beside.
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
import { roni as coach } from '../example/coaches.ts'
import { fillExample } from '../example/example.ts'
import { testServer } from '../tests/server.ts'
import type { Load, LoadResult } from './bench-load.ts'
import { preparePostgres } from './system.ts'

const CLIENTS = 100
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
await sql`analyze`
const path = '/rest/v1/clients/select'
const question = { columns: [], where: [['coach_email', 'eq', coach]], order: [['created_at', 'asc']] }

const endured = await endure()
const [ours, bare, inside] = await compare()
console.log(`Inside this process, without HTTP, the driver gives ${Math.round(inside)} answers a second.`)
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

/** Answers a second: of the data interface, of the driver behind HTTP, of the driver alone. */
async function compare(): Promise<[number, number, number]> {
  const [statement] = statementsFor(await readNames(sql), 'clients', 'select', question)
  const { text, values } = statement!
  const driver = postgres(cluster.url, {
    max: server.backend.sql.options.max,
    connection: { role: 'signed_in', 'request.email': coach },
  })
  const ask = async () => {
    const [row] = (await driver
      .unsafe(text, values, { prepare: true })
      .raw()) as unknown as Uint8Array<ArrayBuffer>[][]
    return row![0]!
  }
  const bare = await behindHttp(ask)
  await load(bare.url, 1)
  const sums: [number, number, number] = [0, 0, 0]
  for (let round = 0; round < ROUNDS; round++) {
    sums[0] += (await load(server.url, ROUND_SECONDS)).requests
    sums[1] += (await load(bare.url, ROUND_SECONDS)).requests
    sums[2] += await inTurns(ask, ROUND_SECONDS)
  }
  await bare.stop()
  await driver.end()
  return sums.map((sum) => sum / ROUNDS / ROUND_SECONDS) as [number, number, number]
}

/** The same HTTP server, and nothing between it and the answer. */
function behindHttp(ask: () => Promise<Uint8Array<ArrayBuffer>>) {
  const json = { 'content-type': 'application/json' }
  const app = new Hono().post(path, async (c) => c.body(await ask(), 200, json))
  return new Promise<{ url: string; stop(): Promise<void> }>((done) => {
    const http = serve({ fetch: app.fetch, port: 0 }, ({ port }) =>
      done({
        url: `http://localhost:${port}`,
        stop: () => new Promise((ended) => http.close(() => ended())),
      }),
    )
  })
}

/** How many answers as many askers get, each of whom asks again when he has his. */
async function inTurns(ask: () => Promise<unknown>, seconds: number): Promise<number> {
  const until = Date.now() + seconds * 1000
  let answers = 0
  const asker = async () => {
    for (; Date.now() < until; answers++) await ask()
  }
  await Promise.all(Array.from({ length: CLIENTS }, asker))
  return answers
}

function load(url: string, seconds: number): Promise<LoadResult> {
  const wanted: Load = {
    url: url + path,
    token: server.tokenOf(coach),
    body: JSON.stringify(question),
    clients: CLIENTS,
    seconds,
  }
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
