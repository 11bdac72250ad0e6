import { afterAll, beforeAll, expect, test } from 'vitest'
import { standIns } from '../../backend/outside/stand-ins.ts'
import { type TestDatabase, testDatabase } from '../../tests/database.ts'
import { addPeople, coach, deputy, owner, trainee } from '../../tests/people.ts'
import { type TestServer, testServer } from '../../tests/server.ts'

let db: TestDatabase
let server: TestServer

beforeAll(async () => {
  db = await testDatabase()
  await addPeople(db)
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

test('the platform pays for coaches and trainees, and for nobody who only asked to be one', async () => {
  const [applicant, newCoach] = ['applicant@example.test', 'new-coach@example.test']
  await db.sql`select request_freelancer('אלון', ${applicant}, null, null, 'v1')`
  await db.sql`insert into coaches (email, role) values (${newCoach}, 'pending')`
  for (const who of ['guest', 'stranger@example.test', applicant, newCoach]) {
    expect([who, (await ask(who, request)).status]).toEqual([who, who === 'guest' ? 401 : 403])
  }
  await db.as(owner, (sql) => sql`select approve_freelancer(${applicant})`)
  for (const who of [trainee, coach, deputy, owner, applicant]) {
    expect([who, (await ask(who, request)).status]).toEqual([who, 200])
  }
})

test('photos and documents fit in', async () => {
  const data = 'A'.repeat(27_000_000) // 20 MB
  const content = [{ type: 'image', source: { type: 'base64', media_type: 'image/jpeg', data } }]
  expect((await ask(trainee, { ...request, messages: [{ role: 'user', content }] })).status).toBe(200)
})
