/*
 * Tests that bookings are charged to a trainee's punch card once, and that entries written by hand
 * name their real writer. The first test moves booked classes around the current time and runs the
 * charge as the server, and the second inserts log rows as two different people.
 */
import { expect, test } from 'vitest'
import { smallWorld } from '../tests/database.ts'
import { coach, trainee } from '../tests/people.ts'
import { studioOf } from '../tests/studio.ts'

const db = await smallWorld()
const { newClass, book } = studioOf(db)

test('a booking costs one session, even if two runs charge it, and none while the trainee is frozen', async () => {
  const [soon, later, begun, over] = [await newClass(), await newClass(), await newClass(), await newClass()]
  for (const slot of [soon, later, begun, over]) await book(trainee, slot)
  // Two of the four are due: the class 23 hours ahead and the one that began 2 hours ago. Those at
  // 25 hours ahead and 4 hours past are left out.
  for (const [slot, start] of [
    [soon, '23 hours'],
    [later, '25 hours'],
    [begun, '-2 hours'],
    [over, '-4 hours'],
  ] as const)
    await db.sql`update studio_slots set slot_start = now() + ${start}::interval where id = ${slot}`
  const run = () =>
    db
      .as('server', (sql) => sql`select punch_booking(id) as done, id from due_punches() id`)
      .then((rows) => rows.map(({ done }) => done))
  await db.sql`update clients set frozen_until = current_date + 1`
  // Frozen bookings aren't used up, so the same two come back in the runs below.
  expect(await run()).toEqual(['frozen', 'frozen'])
  await db.sql`update clients set frozen_until = null, sessions_remaining = 1`
  // Two overlapping runs may both find the same bookings, but together they must charge exactly
  // two.
  expect((await Promise.all([run(), run()])).flat().filter((done) => done === 'punched')).toHaveLength(2)
  expect(await run()).toEqual([])
  // One session was left for two charges. The balance stops at 0 instead of reaching -1, while the
  // log still records both.
  expect(await db.sql`select sessions_remaining from clients where email = ${trainee}`).toEqual([
    { sessions_remaining: 0 },
  ])
  expect(await db.sql`select delta, reason, by_email from studio_punch_log`).toEqual(
    Array(2).fill({ delta: -1, reason: 'auto_punch_24h', by_email: 'system' }),
  )
})

test('a punch card entry written by hand carries its writer’s own address, and members write none', async () => {
  await db.sql`update clients set studio_owner_email = ${coach} where email = ${trainee}`
  // by_email names the trainee on purpose. The coach's insert must store the coach's address
  // instead, and the trainee is refused even under their own.
  const row = { owner_email: coach, client_email: trainee, delta: 5, by_email: trainee }
  const write = (me: string) =>
    db.as(me, (sql) => sql`insert into studio_punch_log ${sql(row)} returning by_email`)
  expect(await write(coach)).toEqual([{ by_email: coach }])
  await expect(write(trainee)).rejects.toMatchObject({ code: '42501' })
})
