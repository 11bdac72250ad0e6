/** Tests that a press of a button counts once, and whole or not at all. */
import { randomUUID } from 'node:crypto'
import type { ISql } from 'postgres'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { smallWorld } from '../../tests/database.ts'
import { coach, otherCoach, otherTrainee, trainee } from '../../tests/people.ts'
import { testServer } from '../../tests/server.ts'
import { asCaller, inOwnTime, limitRest, TIMED_OUT } from '../database/transaction.ts'

const db = await smallWorld()
const server = await testServer(db.url)
afterAll(() => server.stop())

// A completed `press_button` leaves a row in `counted` and returns the number of rows, so `sum`
// shows how often the work was done. The pause of 0.1 seconds lets repeated presses overlap. A
// `returned` refusal ends before it changes a row, but only while `counted` is empty; a `raised`
// one comes after the insert, which must then be rolled back. Inserts into `slow` take two seconds
// a row.
beforeAll(() =>
  db.sql
    .unsafe(`
    create table counted (by_email text default caller_email());
    grant select on counted to signed_in;
    create function press_button(p_answer jsonb default null) returns jsonb
    language plpgsql security definer set search_path = public, pg_temp as $$
    begin
      if p_answer->>'refusal' = 'returned' and not exists (select from counted) then return p_answer; end if;
      insert into counted default values;
      perform pg_sleep(0.1);
      if p_answer->>'refusal' = 'raised' then raise exception 'refused'; end if;
      return jsonb_build_object('sum', (select count(*) from counted));
    end $$;
    grant execute on function press_button(jsonb) to signed_in;
    create table slow (a int, b int);
    alter table slow enable row level security;
    create policy all_may on slow to signed_in using (true) with check (true);
    grant insert, select on slow to signed_in;
    create function slow_down() returns trigger language plpgsql as 'begin perform pg_sleep(2); return new; end';
    create trigger trg_slow before insert on slow for each row execute function slow_down();`)
    .simple(),
)
// Lets the sums start at 1 in each test. The answers in `private.presses` stay, so each test needs
// fresh keys.
beforeEach(() => db.sql`truncate counted`)

const press = async (entry: string | null, who = coach, p_answer?: object) => {
  const changes = [{ procedure: 'press_button', args: { p_answer } }]
  const { body } = await server.post(who, '/rest/v1/transaction', { entry, changes })
  // A successful transaction answers with a list, here of one element, and a refusal is an object.
  return Array.isArray(body) ? body[0] : body
}

test('a repeated press does nothing and gets the first answer, at once or later', async () => {
  const entry = randomUUID()
  expect(await Promise.all([press(entry), press(entry), press(entry)])).toEqual(Array(3).fill({ sum: 1 }))
  expect(await press(entry)).toEqual({ sum: 1 })
  expect(await press(randomUUID())).toEqual({ sum: 2 })
  // A key counts only together with the caller's address, so the other coach's press is a new one.
  expect(await press(entry, otherCoach)).toEqual({ sum: 3 })
  expect([await press(null), await press(null)]).toEqual([{ sum: 4 }, { sum: 5 }])
})

test('a refusal isn’t kept', async () => {
  const [raised, returned] = [randomUUID(), randomUUID()]
  expect(await press(returned, coach, { refusal: 'returned' })).toEqual({ refusal: 'returned' })
  expect(await press(raised, coach, { refusal: 'raised' })).toMatchObject({ message: 'refused' })
  // The exception rolled back the row in `counted` too, so the retry with the same key gets 1, not
  // 2.
  expect(await press(raised)).toEqual({ sum: 1 })
  // `counted` has a row now, so the same request does the work this time. A stored refusal would
  // have come back instead.
  expect(await press(returned, coach, { refusal: 'returned' })).toEqual({ sum: 2 })
})

test('a press can be settled: it waits for one at work, and one that comes later does nothing', async () => {
  const settle = async (p_entry: string, who = coach) =>
    (await server.post(who, '/rest/v1/rpc/settle_press', { p_entry })).body
  const entry = randomUUID()
  const pressed = press(entry)
  const locks = () => db.sql`select from pg_locks join pg_database d on d.oid = database
    where locktype = 'advisory' and datname = current_database()`
  // Settling must begin while the press is at work, and the advisory lock shows that it has
  // started.
  await expect.poll(locks).toHaveLength(1)
  expect(await settle(entry)).toEqual({ answer: [{ sum: 1 }], ago: expect.any(Number) })
  await pressed

  const late = randomUUID()
  // Settling a key that was never pressed closes it: `once` then finds the key without an answer
  // and refuses the press.
  expect([await settle(late), await settle(late)]).toEqual([null, null])
  expect(await press(late)).toMatchObject({ code: 'closed' })
  expect(await settle(entry, otherCoach)).toBeNull()
  expect(await db.sql`select from counted`).toHaveLength(1)
})

const notes = () => db.sql`select body from client_notes order by id`.values()

test('a transaction makes all changes once', async () => {
  const sb = server.as(coach)
  const entry = randomUUID()
  const note = { client_email: trainee, coach_email: coach }
  // These give three kinds of answer: a list of rows with `returning`, null for an insert without
  // it, and the result of a procedure. The cast only satisfies the types; the name sent is
  // `press_button`.
  const changes = [
    sb.from('clients').update({ phone: '0505550100' }).eq('email', trainee).returning('phone'),
    sb.from('client_notes').insert([
      { ...note, body: 'א' },
      { ...note, body: 'ב', kind: 'call' },
    ]),
    sb.rpc('press_button' as 'expected_shares'),
  ] as const
  const answers = await Promise.all([sb.transaction(changes, entry), sb.transaction(changes, entry)])
  for (const { data } of answers) expect(data).toEqual([[{ phone: '0505550100' }], null, { sum: 1 }])
  expect(await notes()).toEqual([['א'], ['ב']])
})

test('if one change of a transaction is refused or affects no row, none is made', async () => {
  await db.sql`truncate client_notes`
  const sb = server.as(coach)
  const note = (client_email: string) =>
    sb.from('client_notes').insert({ client_email, coach_email: coach, body: 'א' })
  const rename = (email: string) => sb.from('clients').update({ phone: '1' }).eq('email', email)
  // The two renames affect no row in different ways: without `returning` the row count is 0, and
  // with it the list is `[]`. `changeAll` checks for both.
  const refused = [
    sb.from('messages').insert({ coach_email: coach, client_email: otherTrainee, sender_email: coach }),
    rename(otherTrainee),
    rename(otherTrainee).returning('phone'),
    sb.rpc('press_button' as 'expected_shares', { p_answer: { refusal: 'raised' } } as object),
  ]
  // All attempts share one key. A refused transaction stores nothing under it, so the last attempt
  // can still use it.
  const entry = randomUUID()
  for (const change of refused) {
    expect((await sb.transaction([note(trainee), change], entry)).error).toMatchObject({
      status: expect.any(Number),
    })
  }
  expect([await notes(), await db.sql`select from counted`]).toEqual([[], []])
  expect((await sb.transaction([note(trainee)], entry)).error).toBeNull()
  expect(await notes()).toEqual([['א']])
})

test('malformed transactions are refused', async () => {
  const send = async (changes: unknown) =>
    (await server.post(coach, '/rest/v1/transaction', { changes })).status
  const read = { table: 'clients', action: 'select' }
  const unknown = { table: 'clients', action: 'toString' }
  // `toString` is a name that plain objects inherit, so looking the action up in one would find
  // something. `pg_sleep` exists in PostgreSQL, but clients may not call it.
  for (const changes of [undefined, {}, [null], [[]], [read], [unknown], [{ procedure: 'pg_sleep' }]]) {
    expect([changes, await send(changes)]).toEqual([
      changes,
      expect.toSatisfy((status) => status >= 400 && status < 500),
    ])
  }
})

test('a person’s whole transaction takes at most five seconds, however many statements it has', async () => {
  const rows = [{ a: 1 }, { b: 1 }, { a: 1 }] // rows with different columns need a statement each, of two seconds
  const changes = rows.map((row) => ({ table: 'slow', action: 'insert', rows: [row] }))
  const renaming = { procedure: 'rename_client_email', args: { p_old: trainee, p_new: 'new@example.test' } }
  // Three inserts of two seconds make six, though none alone reaches five. They go as one query,
  // as separate changes, with a key, and before a rename whose own limit of 20 seconds mustn't
  // extend theirs.
  const answers = await Promise.all([
    server.post(coach, '/rest/v1/slow/insert', { rows }),
    server.post(coach, '/rest/v1/transaction', { changes }),
    server.post(coach, '/rest/v1/transaction', { entry: randomUUID(), changes }),
    server.post(coach, '/rest/v1/transaction', { changes: [...changes, renaming] }),
  ])
  expect(answers.map(({ status }) => status)).toEqual([504, 504, 504, 504])
  expect(await db.sql`select from slow`).toHaveLength(0)
})

test('a statement with a time limit of its own leaves the others theirs', async () => {
  const caller = { role: 'signed_in', email: coach, timeLimit: '1s' } as const
  const wait = (sql: ISql) => sql.unsafe('select pg_sleep(1.1)')
  const work = asCaller(db.sql, caller, async (sql) => {
    await inOwnTime(sql, '20s', () => wait(sql))
    await limitRest(sql)
    // 1.1 seconds have passed, more than the caller's limit of 1. This still succeeds because the
    // time in `inOwnTime` isn't counted; the next wait falls under the normal limit and fails.
    expect(await sql`select 1 as one`).toEqual([{ one: 1 }])
    await wait(sql)
  })
  await expect(work).rejects.toMatchObject({ code: TIMED_OUT })
})

test('a signed-out device doesn’t get the answer that it got before', async () => {
  const entry = randomUUID()
  const authorization = `Bearer ${await server.tokenOf(trainee)}`
  const ask = async () => {
    const body = JSON.stringify({ entry, changes: [{ procedure: 'press_button', args: {} }] })
    const request = { method: 'POST', headers: { authorization }, body }
    return (await fetch(`${server.url}/rest/v1/transaction`, request)).status
  }
  expect([await ask(), await ask()]).toEqual([200, 200])
  await db.sql`update identity.sessions set ends_at = now()`
  // `once` sets the caller before it returns a stored answer, so an ended session is refused even
  // though the answer exists.
  expect(await ask()).toBe(401)
})
