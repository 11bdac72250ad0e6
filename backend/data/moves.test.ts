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
  await wait(200)
  const moving = db.as('server', (sql) => sql`select rename_coach_email(${coach}, ${renamed})`)
  await early
  await wait(500)

  const writes = Array.from({ length: 30 }, () =>
    server.as(trainee).from('messages').insert(message('during')),
  )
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
  expect(
    await db.sql`select content, count(*)::int from messages where coach_email = ${renamed} group by 1 order by min(id)`,
  ).toEqual([
    { content: 'before', count: 1 },
    { content: 'during', count: 30 },
    { content: 'after', count: 1 },
  ])
})
