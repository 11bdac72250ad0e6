import { afterAll, beforeAll, expect, test } from 'vitest'
import { runnerOf } from '../../backend/functions/run.ts'
import { standIns } from '../../backend/outside/stand-ins.ts'
import { type TestDatabase, testDatabase } from '../../tests/database.ts'
import { addPeople, coach, deputy, otherCoach, owner, trainee } from '../../tests/people.ts'
import { type TestServer, testServer } from '../../tests/server.ts'
import ai from './index.ts'

/**
 * Both are set in beforeAll. The server needs the database's address, so the database comes first
 * and is closed last.
 */
let db: TestDatabase
let server: TestServer

beforeAll(async () => {
  db = await testDatabase()
  await addPeople(db)
  server = await testServer(db.url)
})
afterAll(async () => {
  // The server is undefined if the setup failed before it started; the database must still be
  // closed then.
  await server?.stop()
  await db.close()
})

/**
 * A body that passes every check as it stands. The other tests spread it and spoil or add one
 * field at a time.
 */
const request = { model: 'claude-sonnet-4-6', max_tokens: 500, messages: [{ role: 'user', content: 'שלום' }] }
const ask = (who: string, body: unknown) => server.post(who, '/functions/v1/ai', body)

test('passes requests and answers through unchanged, failures included', async () => {
  const { ai } = standIns(server.settings)
  const reply = { content: [{ type: 'text', text: 'היי' }], usage: { input_tokens: 3, output_tokens: 2 } }
  ai.next({ body: reply })
  expect(await ask(trainee, request)).toEqual({ status: 200, body: reply })
  // The body is rebuilt field by field on the way, yet must come out equal: a request without a
  // system text must not gain an empty one.
  expect(ai.sent[0]).toMatchObject({
    url: expect.stringMatching(/\/v1\/messages$/),
    headers: { 'anthropic-version': '2023-06-01', 'content-type': 'application/json' },
    body: request,
  })

  const failure = { error: { type: 'invalid_request_error', message: 'max_tokens: too large' } }
  ai.next({ status: 400, body: failure })
  expect(await ask(trainee, request)).toEqual({ status: 400, body: failure })
  // Here the service gives no answer that could be passed on, so the function itself fails with
  // 500. The 400 above was the service's own.
  ai.next({ unreachable: true })
  expect(await ask(trainee, request)).toEqual({ status: 500, body: { error: 'fetch failed' } })
})

test('the holder of the server key can tell a running copy how its stand-ins answer', async () => {
  const tell = (who: string) =>
    server.post(who, '/outside/v1/ai', { next: { status: 529, body: { error: { message: 'busy' } } } })
  expect((await tell(trainee)).status).toBe(403)
  expect((await tell('server')).status).toBe(200)
  expect(await ask(trainee, request)).toEqual({ status: 529, body: { error: { message: 'busy' } } })
  // Without a body, the same address returns the requests sent so far, the latest last.
  const sent = await fetch(`${server.url}/outside/v1/ai`, {
    headers: { authorization: `Bearer ${await server.tokenOf('server')}` },
  })
  expect((await sent.json()).at(-1).body).toEqual(request)
})

test('the platform pays for coaches and trainees, but not for people who only applied', async () => {
  const [applicant, newCoach] = ['applicant@example.test', 'new-coach@example.test']
  await db.sql`select request_freelancer('אלון', ${applicant}, null, null, 'v1')`
  await db.sql`insert into coaches (email, role) values (${newCoach}, 'pending')`
  for (const who of ['guest', 'stranger@example.test', applicant, newCoach]) {
    // Comparing pairs makes a failed check name the person. Only the guest, who isn't signed in,
    // gets 401; the others are known but not admitted.
    expect([who, (await ask(who, request)).status]).toEqual([who, who === 'guest' ? 401 : 403])
  }
  // The applicant refused above is admitted below, so it is the approval that counts.
  await db.as(owner, (sql) => sql`select approve_freelancer(${applicant})`)
  for (const who of [trainee, coach, deputy, owner, applicant]) {
    expect([who, (await ask(who, request)).status]).toEqual([who, 200])
  }
})

test('forwards only what pages send: their model, length, texts and files', async () => {
  const { ai } = standIns(server.settings)
  const user = (content: unknown) => ({ ...request, messages: [{ role: 'user', content }] })
  const link = { type: 'image', source: { type: 'url', url: 'https://example.test/1.jpg' } }
  const sent = ai.sent.length
  // Some cases lie just past a limit: 8193 tokens where 8192 are allowed, 100,001 letters where
  // 100,000 are. A null message must be refused like any other, not crash the function.
  const foreign: [body: object, status: number][] = [
    [{ ...request, model: 'claude-opus-4-1' }, 400],
    [{ ...request, max_tokens: 8193 }, 400],
    [{ ...request, max_tokens: '500' }, 400],
    [{ ...request, messages: [] }, 400],
    [{ ...request, messages: [null] }, 400],
    [{ ...request, messages: [{ role: 'system', content: 'x' }] }, 400],
    [user([link]), 400],
    [user('א'.repeat(100_001)), 413],
    [{}, 400],
  ]
  for (const [body, status] of foreign) {
    expect([body, (await ask(coach, body)).status]).toEqual([body, status])
  }
  expect(ai.sent).toHaveLength(sent)
  // Exactly 8192 tokens still pass. Unknown fields cause no error: tools and stream are simply
  // left out of what is forwarded.
  await ask(coach, { ...request, tools: [{ type: 'web_search' }], stream: true, max_tokens: 8192 })
  expect(ai.sent.at(-1)!.body).toEqual({ ...request, max_tokens: 8192 })
})

test('without an AI key, the error says whom to ask, not what is missing', async () => {
  // The function is run directly, on the same backend but with development off. The running
  // server's token is therefore valid here too.
  const production = runnerOf({ ...server.backend, settings: { ...server.settings, development: false } })
  const headers = { authorization: `Bearer ${await server.tokenOf(coach)}` }
  const call = new Request('http://x', { method: 'POST', headers, body: JSON.stringify(request) })
  const answer = await production(ai, call)
  expect([answer.status, await answer.json()]).toEqual([503, { error: expect.stringContaining('פנה למנהל') }])
})

test('limits each person’s requests per day, even if many are sent at once', async () => {
  // Makes sure that the account has a count for today before the next line sets it.
  await ask(trainee, request)
  await db.sql`update identity.accounts set ai_requests = 298 where email = ${trainee}`
  // From 298, two more requests reach the limit of 300 and the other four get 429. Counting must
  // be atomic, or several of the six would see the same number and pass.
  const answers = await Promise.all(Array.from({ length: 6 }, () => ask(trainee, request)))
  expect(answers.map(({ status }) => status).sort()).toEqual([200, 200, 429, 429, 429, 429])
  expect((await ask(coach, request)).status).toBe(200)
  // Dates the used-up count to yesterday, which frees the trainee again.
  await db.sql`update identity.accounts set ai_day = ai_day - 1 where email = ${trainee}`
  expect((await ask(trainee, request)).status).toBe(200)
})

test('trainees whose plan and menu are locked get no AI; those without credits do, as they may have paid with them', async () => {
  const today = new Date().toISOString().slice(0, 10)
  const end = (email: string, day: string) =>
    db.sql`update clients set coaching_end = ${day} where email = ${email}`
  // The end date itself is already locked, not just the days after it.
  await end(trainee, today)
  expect(await ask(trainee, request)).toMatchObject({
    status: 403,
    body: { error: expect.stringContaining('הסתיים') },
  })
  // With automatic renewal, also somebody who moved in with a past period, although the nights don't renew it.
  await db.sql`update clients set auto_renew = true, was_over = true where email = ${trainee}`
  expect((await ask(trainee, request)).status).toBe(200)
  await db.sql`update clients set auto_renew = false, was_over = false where email = ${trainee}`
  expect((await ask(trainee, request)).status).toBe(403)
  await db.sql`update clients set client_type = 'studio' where email = ${trainee}` // a punch card has no end date
  expect((await ask(trainee, request)).status).toBe(200)
  await db.sql`update clients set client_type = 'coaching' where email = ${trainee}`
  await end(trainee, '2099-12-31')
  expect((await ask(trainee, request)).status).toBe(200)

  await db.sql`update clients set client_type = 'freelancer', tokens_balance = 0 where email = ${trainee}`
  expect((await ask(trainee, request)).status).toBe(200)
  // A coach who once trained with another coach is still a coach.
  const period = {
    email: coach,
    coach_email: otherCoach,
    coaching_start: '2026-01-01',
    coaching_end: '2026-02-01',
  }
  await db.sql`insert into clients ${db.sql(period)}`
  expect((await ask(coach, request)).status).toBe(200)
})

test('accepts photos and documents', async () => {
  // File data isn't counted as text. Otherwise these six million characters would exceed the limit
  // of 100,000 and get 413.
  const data = 'A'.repeat(6_000_000) // longer than any other request may be
  const content = [{ type: 'image', source: { type: 'base64', media_type: 'image/jpeg', data } }]
  expect((await ask(trainee, { ...request, messages: [{ role: 'user', content }] })).status).toBe(200)
})
