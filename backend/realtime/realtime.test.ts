/*
 * Runs the realtime routes on a real HTTP server with a test database, inserts rows with SQL and
 * checks what open pages hear. Channels are opened through the client's Listening class, or with
 * bare requests where a page has to misbehave. An inserted row travels through the hub and the
 * event stream to the channel's callback, which notes it in a list. The tests share one backend
 * and so one set of listeners, which several of them count, so channels must be closed between
 * tests.
 */
import { serve } from '@hono/node-server'
import { Hono } from 'hono'
import postgres from 'postgres'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { type TestDatabase, testDatabase } from '../../tests/database.ts'
import { addPeople, coach, otherCoach, trainee } from '../../tests/people.ts'
import { signInAs } from '../../tests/sign-in.ts'
import type { Backend } from '../backend.ts'
import { Listening } from '../client/listen.ts'
import { readSettings } from '../settings.ts'
import { hubOf } from './hub.ts'
import { realtimeRoutes, startRealtime } from './routes.ts'

/** Generous, because the test machine may be busy. */
const TIMEOUT = 30_000

let db: TestDatabase
let backend: Backend
let url: string
let close: () => Promise<void>
/**
 * Closers of the channels that the current test opened. A closer must tolerate a second call,
 * because a test may close a channel itself and leave its closer here.
 */
const open: (() => void)[] = []

beforeAll(async () => {
  db = await testDatabase()
  await addPeople(db)
  const settings = readSettings({
    TOKEN_SECRET: 'secret',
    PUBLISHABLE_KEY: 'key',
    ADMIN_DB_KEY: 'server key',
  })
  backend = { settings, sql: postgres(db.url, { onnotice: () => {} }) }
  const stop = await startRealtime(backend)
  const app = new Hono().route('/', realtimeRoutes(backend))
  // Port 0 lets the system pick a free port, so the URL is known only in the callback. That runs
  // after `serve` has returned, when `started` is set.
  const server = await new Promise<ReturnType<typeof serve>>((done) => {
    const started = serve({ fetch: app.fetch, port: 0 }, ({ port }) => {
      url = `http://localhost:${port}`
      done(started)
    })
  })
  // Realtime stops first, while the connections of `backend.sql` are still open. These end last.
  close = async () => {
    await stop()
    server.close()
    await backend.sql.end()
  }
})
afterEach(() => {
  // `splice(0)` empties the list while handing over the closers, so the next test starts with
  // none.
  for (const end of open.splice(0)) end()
})
afterAll(async () => {
  await close()
  await db.close()
})

const notAsked = () => {
  throw new Error('listening asks by itself')
}

/**
 * Signs in again for each request, so a reconnect brings its own token. `authorization` comes last
 * in the headers and replaces one that the client may have set.
 */
const listeningAs = (email: string) =>
  new Listening({
    url,
    ask: notAsked,
    async fetch(path, request) {
      const authorization = `Bearer ${await signInAs(backend, email)}`
      return fetch(url + path, { ...request, headers: { ...request?.headers, authorization } })
    },
  })

/** Returns a function that opens a channel on this person's page. It resolves once the server has the listener. */
function pageOf(email: string) {
  const listening = listeningAs(email)
  return async (table: string, filter: Record<string, string>) => {
    const heard: string[] = []
    // Cuts each entry to 20 characters, so a test must cut the long texts it expects in the same
    // way.
    const close = listening.open(table, filter, ({ content }) => heard.push(String(content).slice(0, 20)))
    open.push(close)
    // Compares the email too, because two people may choose the same rows: the coach and the
    // stranger below both ask for the coach's messages.
    const isKnown = () =>
      [...hubOf(backend).listeners].some(
        ({ caller, choices }) =>
          caller.email === email &&
          choices.some((choice) => choice.table === table && filter[choice.column] === choice.value),
      )
    await vi.waitFor(() => expect(isKnown()).toBe(true), TIMEOUT)
    return { heard, close }
  }
}

const write = (content: string, row: object = {}) =>
  db.sql`insert into messages ${db.sql({ coach_email: coach, client_email: trainee, sender_email: trainee, content, ...row })}`

test('new rows of any length reach the pages that chose them and may read them, in the order written', async () => {
  const byCoach = await pageOf(coach)('messages', { coach_email: coach })
  const byTrainee = await pageOf(trainee)('messages', { client_email: trainee })
  // This page chooses matching rows but may not read them. The next one belongs to a coach whose
  // filter matches none of the rows written here.
  const byStranger = await pageOf(otherCoach)('messages', { coach_email: coach })
  const ofOthers = await pageOf(coach)('messages', { coach_email: otherCoach })

  // Each letter takes two bytes in UTF-8, so this is 40,000 bytes, while a notification holds less
  // than 8000 by default.
  const long = 'א'.repeat(20_000) // longer than a PostgreSQL notification can be
  await db.sql`create function echo() returns trigger language plpgsql as $$ begin
    insert into messages (coach_email, client_email, sender_email, content)
    values (new.coach_email, new.client_email, new.coach_email, 'by a trigger'); return null; end $$`
  // The condition keeps the trigger from firing on the row it inserts itself, which would never
  // end. PostgreSQL fires triggers of the same kind in order of their names, hence the z.
  await db.sql`create trigger z_echo after insert on messages for each row when (new.content = 'question') execute function echo()`
  for (const text of ['1', '2', long, 'question']) await write(text)

  const all = ['1', '2', long.slice(0, 20), 'question', 'by a trigger']
  await vi.waitFor(() => expect(byCoach.heard).toEqual(all), TIMEOUT)
  await vi.waitFor(() => expect(byTrainee.heard).toEqual(all), TIMEOUT)
  // Checked only after the other two pages have heard everything, because an empty list proves
  // nothing before the rows were sent.
  expect([byStranger.heard, ofOthers.heard]).toEqual([[], []])
})

test('a channel can be closed and reopened at once without disturbing the page’s other channels', async () => {
  const hear = pageOf(coach)
  const group = await hear('group_messages', { coach_email: coach })
  const first = await hear('messages', { coach_email: coach })
  // Nothing is awaited between closing and reopening, so both changes reach the page's shared
  // Listening together.
  first.close()
  const second = await hear('messages', { coach_email: coach })
  await write('after')
  await db.sql`insert into group_messages ${db.sql({ coach_email: coach, sender_email: trainee, content: 'to all' })}`
  await vi.waitFor(
    () => expect([first.heard, second.heard, group.heard]).toEqual([[], ['after'], ['to all']]),
    TIMEOUT,
  )
  for (const { close } of [group, second]) close()
  await vi.waitFor(() => expect(hubOf(backend).listeners.size).toBe(0), TIMEOUT)
})

test('a channel reads missed rows when it opens, and after each interruption of the page’s or the database’s connection, or a row that could not be sent', async () => {
  const { listeners } = hubOf(backend)
  const listening = listeningAs(coach)
  const reads: string[] = []
  const hear = (name: string) => {
    // Notes the number of listeners at the moment of reading. A count of 1 shows that the server
    // already had the new stream, so no row can slip between the read and the stream.
    const read = () => reads.push(`${name} with ${listeners.size} listening`)
    open.push(listening.open('messages', { coach_email: coach }, () => {}, read))
  }
  hear('list')
  await vi.waitFor(() => expect(reads).toEqual(['list with 1 listening']), TIMEOUT)
  hear('card') // uses the stream that is already open
  const once = ['list with 1 listening', 'card with 1 listening']
  // Not awaited: with the stream already open, the second channel must read during `open` itself.
  expect(reads).toEqual(once)
  for (const listener of [...listeners]) listener.end()
  await vi.waitFor(() => expect(reads).toEqual([...once, ...once]), TIMEOUT)
  // Ends only the connections to this database whose latest query was a LISTEN. The pool's other
  // connections survive.
  await db.sql`select pg_terminate_backend(pid) from pg_stat_activity
    where datname = current_database() and query ilike 'listen %'`
  await vi.waitFor(() => expect(reads).toEqual([...once, ...once, ...once]), TIMEOUT)
  // Only the next call fails; later ones reach the real method. The spy works because `hubOf`
  // returns the same hub for the same backend.
  vi.spyOn(hubOf(backend), 'tell').mockRejectedValueOnce(new Error('the row could not be read'))
  await write('missed')
  await vi.waitFor(() => expect(reads).toEqual([...once, ...once, ...once, ...once]), TIMEOUT)
})

test('a page reconnects by itself after a lost connection and after a database outage', async () => {
  const { heard } = await pageOf(coach)('messages', { coach_email: coach })
  const { listeners } = hubOf(backend)
  for (const listener of [...listeners]) listener.end()
  // Holds without waiting, because ending a stream removes its listener at once.
  expect(listeners.size).toBe(0)
  await vi.waitFor(() => expect(listeners.size).toBe(1), TIMEOUT)

  await db.sql`select pg_terminate_backend(pid) from pg_stat_activity
    where datname = current_database() and query ilike 'listen %'`
  // Writes a new row on each attempt, because one written before the hub listens again may not be
  // pushed. The page may therefore hear several copies.
  await vi.waitFor(async () => {
    await write('again')
    expect(heard).toContain('again')
  }, TIMEOUT)
})

test('a page that stops reading is disconnected, and a person with too many streams loses the oldest', async () => {
  const { listeners } = hubOf(backend)
  const authorization = `Bearer ${await signInAs(backend, trainee)}`
  const body = JSON.stringify({ choices: [{ table: 'messages', column: 'client_email', value: trainee }] })
  const unread = () =>
    fetch(`${url}/realtime/v1/listen`, { method: 'POST', headers: { authorization }, body })
  const lines = [await unread()]
  // A set keeps the order of insertion, so the first listener is the oldest. With 21 streams, the
  // route ends all but the last 20, which is this one.
  const [oldest] = listeners
  for (let n = 0; n < 20; n++) lines.push(await unread())
  expect([listeners.size, listeners.has(oldest!)]).toEqual([20, false])

  const row = {
    coach_email: coach,
    client_email: trainee,
    sender_email: trainee,
    content: 'א'.repeat(20_000),
  }
  // One round is 50 rows of 40,000 bytes, about 2 MB for each stream. Rounds repeat until the
  // unread data makes the server drop all 20.
  const many = Array.from({ length: 50 }, () => row)
  await vi.waitFor(async () => {
    await db.sql`insert into messages ${db.sql(many)}`
    expect(listeners.size).toBe(0)
  }, TIMEOUT)
  // Cancelling a stream that the server has cut off may reject, which doesn't matter here.
  await Promise.allSettled(lines.map(({ body }) => body?.cancel()))
})

test('guests and invalid choices are refused', async () => {
  const ask = async (headers: Record<string, string>, choices: unknown) =>
    (await fetch(`${url}/realtime/v1/listen`, { method: 'POST', headers, body: JSON.stringify({ choices }) }))
      .status
  const signedIn = { authorization: `Bearer ${await signInAs(backend, coach)}` }
  expect(await ask({ apikey: 'key' }, [])).toBe(401)
  // An unannounced table, an unannounced column, and a name that every object inherits. Without
  // the `Object.hasOwn` check, the last would find a function instead of a list of columns and
  // fail with a TypeError.
  for (const choice of [
    { table: 'coach_tokens', column: 'coach_email' },
    { table: 'messages', column: 'content' },
    { table: 'constructor', column: 'name' },
  ]) {
    expect(await ask(signedIn, [{ ...choice, value: '' }])).toBe(400)
  }
  expect(await ask(signedIn, [null])).toBe(400)
  expect(await ask(signedIn, 'messages')).toBe(400)
})
