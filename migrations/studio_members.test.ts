/*
 * Checks who may add people to a studio or remove them, what happens to their places and sessions
 * when they leave, and who can see their names. Queries run through db.as as the owner, a studio
 * coach, an outside coach or a trainee, and the results are compared with the seats and waiting
 * lists of real classes. Membership is the studio_owner_email of a client's row, which the tests
 * change and partly restore in one shared database.
 */
import { expect, test } from 'vitest'
import { smallWorld } from '../tests/database.ts'
import { coach, otherCoach, otherTrainee, studioCoach, trainee } from '../tests/people.ts'
import { first, second, studioOf, third } from '../tests/studio.ts'

const db = await smallWorld()
const { newClass, book, cancel, wait, seats, waiting } = studioOf(db)

test('only a studio’s owner and coaches can add members to it, and only its owner can remove any member', async () => {
  const give = (me: string, who: string, row: object) =>
    db.as(me, (sql) => sql`update clients set ${sql(row)} where email = ${who} returning email`)
  // 42501 is Postgres's code for insufficient privilege. The message names the refused column,
  // which shows which rule stopped the change.
  const refused = (field: string) => ({ code: '42501', message: `אין הרשאה לשנות את השדה ${field}` })
  const place = { studio_owner_email: coach, sessions_remaining: 99 }
  await expect(give(otherCoach, otherTrainee, place)).rejects.toMatchObject(refused('studio_owner_email'))
  await expect(give(otherCoach, first, { sessions_remaining: 99 })).rejects.toMatchObject(
    refused('sessions_remaining'),
  )
  // Creating a client who is already in the studio must be refused like the update, or a new row
  // would be a way around the rule.
  await expect(
    db.as(
      otherCoach,
      (sql) =>
        sql`insert into clients ${sql({
          email: 'new@example.test',
          coach_email: otherCoach,
          coaching_start: '2026-01-01',
          coaching_end: '2099-01-01',
          ...place,
        })}`,
    ),
  ).rejects.toMatchObject(refused('studio_owner_email'))

  const [taken, waited] = [await newClass(), await newClass()]
  await book(first, taken)
  await book(second, waited)
  await wait(waited, first)
  const remove = (me: string) =>
    db.as(me, async (sql) => (await sql`select remove_from_studio(${first}) as done`)[0]!.done)
  // Without permission the function returns false instead of raising an error, even for the member
  // themselves.
  expect([await remove(otherCoach), await remove(studioCoach), await remove(first)]).toEqual([
    false,
    false,
    false,
  ])
  expect(await remove(coach)).toBe(true)
  // Frees the place that first was waiting for. It stays empty only if the removal also took them
  // off the waiting list.
  await cancel(second, waited)
  expect([await seats(taken), await seats(waited)]).toEqual([[], []])
  expect(await db.as(first, (sql) => sql`select my_studio()`)).toEqual([{ my_studio: null }])

  // The same change that was refused above passes once this coach belongs to the studio.
  await db.sql`insert into studio_coaches (studio_owner_email, coach_email) values (${coach}, ${otherCoach})`
  expect(await give(otherCoach, first, place)).toHaveLength(1)
  await db.sql`delete from studio_coaches where coach_email = ${otherCoach}`
  // Taking a trainee out again needs no place in the studio: their own coach may do it.
  expect(await give(otherCoach, first, { studio_owner_email: null })).toHaveLength(1)
})

test('a trainee who leaves a studio loses future places and keeps paid sessions, however they leave', async () => {
  const leave: [string, (who: string) => Promise<unknown>][] = [
    ['the studio removes them', (who) => db.as(coach, (sql) => sql`select remove_from_studio(${who})`)],
    [
      'their coach takes them out of the studio',
      (who) =>
        db.as(otherCoach, (sql) => sql`update clients set studio_owner_email = null where email = ${who}`),
    ],
    [
      'their coach deletes them',
      (who) => db.as(otherCoach, (sql) => sql`delete from clients where email = ${who}`),
    ],
  ]
  // Pairs each way of leaving with a different trainee, as each needs someone who is still a
  // member. The third one's row is deleted, so only the first two can be checked for their
  // sessions afterwards.
  for (const [[how, go], who] of leave.map((way, n) => [way, [first, second, third][n]!] as const)) {
    const [taken, waited] = [await newClass(), await newClass()]
    await book(who, taken)
    await book(trainee, waited)
    await wait(waited, who)
    await go(who)
    // The name of the way is part of both sides, so a failure shows which one it was.
    expect([how, await seats(taken), await waiting(waited)]).toEqual([how, [], []])
    await cancel(trainee, waited)
  }
  expect(await db.sql`select sessions_remaining from clients where email in (${first}, ${second})`).toEqual(
    Array(2).fill({ sessions_remaining: 10 }),
  )
  const kept = await newClass()
  await book(trainee, kept)
  // A new address for the owner isn't a departure: members keep their bookings. It is changed back
  // for the tests that follow.
  await db.as('server', (sql) => sql`select rename_coach_email(${coach}, 'renamed@example.test')`)
  expect(await seats(kept)).toEqual([trainee])
  await db.as('server', (sql) => sql`select rename_coach_email('renamed@example.test', ${coach})`)
})

test('a studio’s owner sees the names and phone numbers of their own members only', async () => {
  // The next test expects this phone number as well.
  await db.sql`update clients set studio_owner_email = ${coach}, phone = '050-1234567' where email = ${trainee}`
  const people = (me: string) =>
    db.as(me, (sql) => sql`select email, name, phone from studio_people() order by email`)
  expect(await people(coach)).toContainEqual({ email: trainee, name: 'דנה מזרחי', phone: '050-1234567' })
  expect([await people(otherCoach), await people(studioCoach), await people(trainee)]).toEqual([[], [], []])
})

test('a studio coach can read the names of its members, but not their rows', async () => {
  const ask = (me: string, question: string) =>
    db.as(me, async (sql) => (await sql.unsafe(question)).map((row) => ({ ...row })))
  // Asks for a member and an outsider together. Only the member may come back, and the outsider is
  // left out without an error.
  const names = `select name, phone from people_in_classes('{${trainee},${otherTrainee}}')`
  expect(await ask(studioCoach, names)).toEqual([{ name: 'דנה מזרחי', phone: '050-1234567' }])
  expect(await ask(otherCoach, names)).toEqual([])
  // The function hands out names and phone numbers, while the table itself shows this coach no
  // rows.
  expect(await ask(studioCoach, 'select from clients')).toEqual([])
})
