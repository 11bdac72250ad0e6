import { afterAll, beforeAll, expect, test } from 'vitest'
import { standIns } from '../../backend/outside/stand-ins.ts'
import { type TestDatabase, testDatabase } from '../../tests/database.ts'
import { trainee } from '../../tests/people.ts'
import { type TestServer, testServer } from '../../tests/server.ts'

let db: TestDatabase
let server: TestServer

beforeAll(async () => {
  db = await testDatabase()
  await db.sql`insert into identity.accounts (email) values (${trainee})`
  server = await testServer(db.url)
})
afterAll(async () => {
  await server?.stop()
  await db.close()
})

const request = { model: 'claude-sonnet-4-6', max_tokens: 500, messages: [{ role: 'user', content: 'שלום' }] }
const ask = (who: string, body: unknown) => server.post(who, '/functions/v1/ai', body)

test('request and answer go through as they are, failures too', async () => {
  const { ai } = standIns(server.settings)
  const reply = { content: [{ type: 'text', text: 'היי' }], usage: { input_tokens: 3, output_tokens: 2 } }
  ai.next({ body: reply })
  expect(await ask(trainee, request)).toEqual({ status: 200, body: reply })
  expect(ai.sent[0]).toMatchObject({
    url: expect.stringMatching(/\/v1\/messages$/),
    headers: { 'anthropic-version': '2023-06-01', 'content-type': 'application/json' },
    body: request,
  })

  const failure = { error: { type: 'invalid_request_error', message: 'max_tokens: too large' } }
  ai.next({ status: 400, body: failure })
  expect(await ask(trainee, request)).toEqual({ status: 400, body: failure })
  ai.next({ unreachable: true })
  expect(await ask(trainee, request)).toEqual({ status: 500, body: { error: 'fetch failed' } })
})

test('a running copy can be told how its stand-ins answer, by whoever holds the server key', async () => {
  const tell = (who: string) =>
    server.post(who, '/outside/v1/ai', { next: { status: 529, body: { error: { message: 'busy' } } } })
  expect((await tell(trainee)).status).toBe(403)
  expect((await tell('server')).status).toBe(200)
  expect(await ask(trainee, request)).toEqual({ status: 529, body: { error: { message: 'busy' } } })
  const sent = await fetch(`${server.url}/outside/v1/ai`, {
    headers: { authorization: `Bearer ${await server.tokenOf('server')}` },
  })
  expect((await sent.json()).at(-1).body).toEqual(request)
})

test('photos and documents fit in, strangers do not', async () => {
  const data = 'A'.repeat(27_000_000) // 20 MB
  const content = [{ type: 'image', source: { type: 'base64', media_type: 'image/jpeg', data } }]
  expect((await ask(trainee, { ...request, messages: [{ role: 'user', content }] })).status).toBe(200)
  expect((await ask('guest', request)).status).toBe(401)
})
