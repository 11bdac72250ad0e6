/*
 * Changes addresses in a test database while people write, and checks that requests with an old
 * address end up under the new one. The moves happen in SQL functions, and most writes go through
 * the test server, which repeats refused ones. Transactions held open by a promise, together with
 * short waits, force the overlaps under test. The tests share one database and a rename stays in
 * place unless a test undoes it, so their order matters.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, expect, test } from 'vitest'
import { smallWorld } from '../../tests/database.ts'
import { coach, otherCoach, otherTrainee, trainee } from '../../tests/people.ts'
import { type TestServer, testServer } from '../../tests/server.ts'

const db = await smallWorld()
const server: TestServer = await testServer(db.url)
afterAll(() => server.stop())

const renamed = 'renamed@example.test'
const message = (content: string) => ({
  coach_email: coach,
  client_email: trainee,
  sender_email: trainee,
  content,
})

test('what trainees write while their coach’s address changes arrives under the new one', async () => {
  let release = () => {}
  const held = new Promise<void>((done) => {
    release = done
  })
  // The move waits for this row, after it has updated all other tables.
  const holding = db.sql.begin(async (sql) => {
    await sql`select from clients where email = ${trainee} for update`
    await held
  })
  // This message is written before the move begins, but not committed.
  const early = db.as(trainee, async (sql) => {
    await sql`insert into messages ${sql(message('before'))}`
    await wait(500)
  })
  // The row lock and the uncommitted message must exist before the move starts. The message
  // commits after about 500 ms, so the move overlaps with it.
  await wait(200)
  const moving = db.as('server', (sql) => sql`select rename_coach_email(${coach}, ${renamed})`)
  await early
  await wait(500)

  const writes = Array.from({ length: 30 }, () =>
    server.as(trainee).from('messages').insert(message('during')),
  )
  // These two people aren't moving. Their message has to get through while the move still waits
  // for the held row, because `release` is called only after this answer.
  const others = { ...message('else'), coach_email: otherCoach, client_email: otherTrainee }
  const { error } = await server
    .as(otherTrainee)
    .from('messages')
    .insert({ ...others, sender_email: otherTrainee })
  expect(error).toBeNull() // before the move is done
  release()
  await Promise.all([holding, moving])

  expect((await Promise.all(writes)).filter((answer) => answer.error)).toEqual([])
  // An open page goes on sending the old address.
  expect((await server.as(trainee).from('messages').insert(message('after'))).error).toBeNull()
  // The exact counts show that repeating a refused request neither loses a message nor stores it
  // twice. `min(id)` sorts the groups by their first message.
  expect(
    await db.sql`select content, count(*)::int from messages where coach_email = ${renamed} group by 1 order by min(id)`,
  ).toEqual([
    { content: 'before', count: 1 },
    { content: 'during', count: 30 },
    { content: 'after', count: 1 },
  ])
})

test('a move with other changes of the trainee’s row doesn’t get stuck with a weigh-in that waits for that row', async () => {
  const fresh = 'fresh@example.test'
  const sb = server.as(otherCoach)
  let release = () => {}
  const released = new Promise<void>((done) => {
    release = done
  })
  const otherMove = db.sql.begin(async (sql) => {
    await sql`select private.wait_for_other_moves()`
    await released
  })
  await wait(200)
  // The changes run in this order, so the update has already locked the trainee's row when the
  // rename has to wait for the other move. The weigh-in then comes upon a locked row.
  const moving = sb.transaction([
    sb.from('clients').update({ name: 'דנה' }).eq('email', otherTrainee),
    sb.rpc('rename_client_email', { p_old: otherTrainee, p_new: fresh }),
  ])
  await wait(300)
  const weighIn = { client_email: otherTrainee, coach_email: otherCoach, date: '2026-01-01', weight: 60 }
  const weighing = sb.from('progress_entries').insert(weighIn)
  const answers = Promise.all([moving, weighing])
  await wait(300)
  // Timed from the release, so the deliberate waits before it don't count.
  const began = Date.now()
  release()
  expect((await answers).map(({ error }) => error)).toEqual([null, null])
  expect(Date.now() - began).toBeLessThan(8000) // when a stuck move gives up
  await otherMove
  expect(await db.sql`select from progress_entries where client_email = ${fresh}`).toHaveLength(1)
  // The next test starts from the old address again.
  await db.as('server', (sql) => sql`select rename_client_email(${fresh}, ${otherTrainee})`)
})

test('open pages and server functions that know an old address write to the new one', async () => {
  const moved = 'moved@example.test'
  const note = (who: string) =>
    server
      .as(who)
      .from('client_notes')
      .insert({ coach_email: otherCoach, client_email: otherTrainee, body: who })
  await db.as('server', (sql) => sql`select rename_client_email(${otherTrainee}, ${moved})`)
  for (const who of [otherCoach, 'server']) expect((await note(who)).error).toBeNull()
  expect(await db.sql`select client_email from client_notes`).toEqual([
    { client_email: moved },
    { client_email: moved },
  ])

  // Somebody else has the old address now.
  await db.sql`insert into clients ${db.sql({ email: otherTrainee, coach_email: otherCoach, coaching_start: '2026-01-01', coaching_end: '2099-01-01' })}`
  await note(otherCoach)
  // Nor is what is written to them stored under the first one's new address once they have been removed.
  await db.as(otherCoach, (sql) => sql`delete from clients where email = ${otherTrainee}`)
  await note(otherCoach)
  expect(await db.sql`select from client_notes where client_email = ${moved}`).toHaveLength(2)
  // One note is from before the removal and one from after it. Both keep the address they were
  // sent with, although a move away from it is on record.
  expect(await db.sql`select from client_notes where client_email = ${otherTrainee}`).toHaveLength(2)
})

test('nobody learns the new address of people whom they can’t see', async () => {
  await db.as('server', (sql) => sql`select rename_client_email(${trainee}, 'hidden@example.test')`)
  await db.as('server', (sql) => sql`select rename_coach_email(${otherCoach}, 'own@example.test')`)
  // The request is refused because of the caller's own old address, and repeated with the new one.
  const { data } = await server
    .as('own@example.test')
    .from('coach_foods')
    .insert({ coach_email: otherCoach, name: trainee })
    .returning('coach_email,name')
  expect(data).toEqual([{ coach_email: 'own@example.test', name: trainee }])
})
