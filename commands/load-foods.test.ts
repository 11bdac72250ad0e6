/** Runs the whole command against a fake portal, which answers as each case defines. */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { createServer } from 'node:http'
import { text } from 'node:stream/consumers'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { smallWorld } from '../tests/database.ts'
import { testServer } from '../tests/server.ts'

const db = await smallWorld()
const server = await testServer(db.url)

interface Case {
  /** The number of records in the table. */
  total: number
  /** Broken responses, by offset. */
  broken?: Record<number, string>
  /** The index of a food that the database rejects. */
  refused?: number
}
/**
 * Shared by all loads, and set anew by each call of `load`, so loads that run at the same time
 * must use the same case.
 */
let portal: Case = { total: 0 }
const asked: string[] = []
const service = createServer(({ url, headers }, answer) => {
  const query = new URL(url!, 'http://portal').searchParams
  const offset = Number(query.get('offset'))
  asked.push(`${headers['user-agent']} ${offset}`)
  // Pages like the portal: a total of 2300 gives 1000, 1000 and 300 records. The 1000 has to match
  // the page size that the command requests.
  const records = Array.from({ length: Math.max(0, Math.min(1000, portal.total - offset)) }, (_, i) => ({
    shmmitzrach: `מזון ${offset + i}`,
    food_energy: offset + i === portal.refused ? '99999999999' : '100',
  }))
  answer.end(
    portal.broken?.[offset] ?? JSON.stringify({ success: true, result: { total: portal.total, records } }),
  )
})
beforeAll(() => once(service.listen(0), 'listening'))
afterAll(async () => {
  service.close()
  await server.stop()
})

/**
 * Starts the command as a process of its own, because it reads its settings from the environment
 * and ends by exiting.
 */
async function load(next: Case, key = server.settings.serverKey): Promise<[code: number, said: string]> {
  portal = next
  const { port } = service.address() as { port: number }
  const env = {
    ...process.env,
    SB_SECRET: key,
    SITE_URL: server.url,
    OPEN_DATA_URL: `http://localhost:${port}`,
  }
  const command = spawn(process.execPath, ['--import', 'tsx', 'commands/load-foods.ts'], { env })
  // Listens to all three at once: the exit could be missed by a later listener, and a full pipe
  // that nobody reads would stall the command.
  const [said, complaint, [code]] = await Promise.all([
    text(command.stdout),
    text(command.stderr),
    once(command, 'exit'),
  ])
  return [code, (said + complaint).trim()]
}

const found = async () => (await server.as('guest').rpc('search_food', { q: 'מזון', lim: 5000 })).data?.length

test('only a complete download replaces the table, and until then searches find the old foods', async () => {
  expect(await load({ total: 1 }, '')).toEqual([1, 'set SB_SECRET'])
  // Without a key the command ends before its first request. The next check of `asked` also relies
  // on this empty start.
  expect(asked).toEqual([])
  expect(await load({ total: 2300 })).toEqual([0, 'loaded 2300 foods into food_reference'])
  expect(asked).toEqual([0, 1000, 2000].map((offset) => `Mozilla/5.0 ${offset}`))

  // The third case would be requested forever if an empty page before the total didn't end the
  // load. In the last, food 1500 belongs to the batch that starts at 1000, so one batch is already
  // stored and has to be removed again.
  const failures: [Case, string][] = [
    [{ total: 2500, broken: { 2000: 'down for maintenance' } }, 'CKAN fail at 2000'],
    [{ total: 2500, broken: { 1000: '{"success":false}' } }, 'CKAN fail at 1000'],
    [{ total: 900, broken: { 0: '{"success":true,"result":{"total":900,"records":[]}}' } }, 'CKAN fail at 0'],
    [{ total: 0 }, 'no usable food came: the old ones stay'],
    [{ total: 2500, refused: 1500 }, 'batch 1000 fail 400'],
  ]
  for (const [next, said] of failures) expect(await load(next)).toEqual([1, said])
  expect((await load({ total: 10 }, 'no key'))[0]).toBe(1)
  expect(await found()).toBe(2300)
  expect(await db.sql`select from food_reference_next`).toHaveLength(0)
}, 180_000) // runs the whole command ten times

// Each load marks its rows with its own id, and the later swap replaces the earlier one: 700 foods
// remain, not 1400.
test('two simultaneous loads leave each food only once', async () => {
  const loads = await Promise.all([load({ total: 700 }), load({ total: 700 })])
  expect(loads.map(([code]) => code)).toEqual([0, 0])
  expect(await found()).toBe(700)
})
