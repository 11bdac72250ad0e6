/** Asks for every pair of people whether one may manage the other's account. */
import { expect, test } from 'vitest'
import { smallWorld } from '../tests/database.ts'
import { coach, deputy, otherCoach, otherTrainee, owner, studioCoach, trainee } from '../tests/people.ts'

/**
 * One database serves all tests here, so they depend on their order: each finds what the one
 * before left. Most put their changes back; those at the end set up the trainee anew instead.
 */
const db = await smallWorld()

const rightsOf = async (caller: string) => {
  // This order gives each word of the expected strings its meaning. In "none none all none none
  // first password", the trainee gets "all", the deputy "first" and the studio's coach "password".
  const targets = [owner, coach, trainee, otherCoach, otherTrainee, deputy, studioCoach]
  const rows = await db.as(
    'server',
    (sql) => sql`select account_right(${caller}, email) as may from unnest(${targets}::text[]) email`,
  )
  return rows.map(({ may }) => may).join(' ')
}

test('coaches manage their trainees’ accounts, and studios those of members who have no coach', async () => {
  expect(await rightsOf(owner)).toBe('all all all all all all all')
  expect(await rightsOf(coach)).toBe('none none all none none first password')
  expect(await rightsOf(otherCoach)).toBe('none none none none all none none')
  for (const who of [trainee, deputy, studioCoach, 'stranger@example.test']) {
    expect(await rightsOf(who)).toBe('none none none none none none none')
  }
  // While the trainee has another coach, the studio has no right to the account. Without any coach
  // the right falls to the studio, which here is `coach` again. The last update restores the start
  // for the next tests.
  await db.sql`update clients set coach_email = ${otherCoach} where email = ${trainee}`
  expect(await rightsOf(coach)).toBe('none none none none none first password')
  await db.sql`update clients set coach_email = null where email = ${trainee}`
  expect(await rightsOf(coach)).toBe('none none all none none first password')
  await db.sql`update clients set coach_email = ${coach} where email = ${trainee}`
})

test('a studio sets the password of a coach who can only read and works for nobody else', async () => {
  // Reads the word for `studioCoach`, who is the last of the targets. Another target added after
  // them would make this test ask about the wrong person.
  const right = async () => (await rightsOf(coach)).split(' ').at(-1)
  // Each state has a description, a step that brings it about and a step that undoes it. The
  // undoing must be complete, because the loop expects "password" again before the next state
  // begins.
  const states: [string, () => Promise<unknown>, () => Promise<unknown>][] = [
    [
      'the coach has become a senior',
      () => db.sql`update coaches set role = 'senior' where email = ${studioCoach}`,
      () => db.sql`with s as (delete from private.seniors where email = ${studioCoach})
        update coaches set role = 'regular' where email = ${studioCoach}`,
    ],
    [
      'the coach teaches elsewhere too',
      () =>
        db.sql`insert into studio_coaches ${db.sql({ studio_owner_email: otherCoach, coach_email: studioCoach })}`,
      () => db.sql`delete from studio_coaches where studio_owner_email = ${otherCoach}`,
    ],
    [
      'the coach trains with somebody else',
      () =>
        db.sql`insert into clients ${db.sql({ email: studioCoach, coach_email: otherCoach, coaching_start: '2026-01-01', coaching_end: '2099-01-01', last_seen: '2026-01-01' })}`,
      async () => {
        await db.sql`delete from clients where email = ${studioCoach}`
        // Comes after the delete above, which can leave a record of the former coach here.
        await db.sql`delete from private.former_coaches`
      },
    ],
  ]
  for (const [why, begin, end] of states) {
    await begin()
    // The description stands on both sides so that a failure shows which state it was.
    expect([why, await right()]).toEqual([why, 'closed'])
    await end()
    expect([why, await right()]).toEqual([why, 'password'])
  }
})

test('a trainee’s account stays with their coach until they agree to be somebody’s deputy', async () => {
  await db.as(
    otherCoach,
    (sql) => sql`insert into coach_deputies ${sql({ senior_email: otherCoach, deputy_email: trainee })}`,
  )
  expect(await rightsOf(coach)).toBe('none none all none none first password')
  // The invitation alone changed nothing. With the agreement, the third word goes from "all" to
  // "closed", while the other six stay as they were.
  await db.sql`update coach_deputies set agreed_at = now()`
  expect(await rightsOf(coach)).toBe('none none closed none none first password')
  await db.sql`delete from coach_deputies where deputy_email = ${trainee}`
})

test('a coach neither moves nor deletes the account of somebody who is, or was, a member of another studio', async () => {
  await db.sql`update clients set studio_owner_email = ${otherCoach} where email = ${trainee}`
  expect(await rightsOf(coach)).toBe('none none password none none first password')
  // Leaving the other studio doesn't bring "all" back: the former membership still counts, and the
  // coach stays at "password". The lines after that clear the record and return the trainee to the
  // first studio.
  await db.as(otherCoach, (sql) => sql`select remove_from_studio(${trainee})`)
  expect(await rightsOf(coach)).toBe('none none password none none first password')
  await db.sql`delete from private.former_coaches`
  await db.sql`update clients set studio_owner_email = ${coach} where email = ${trainee}`
})

test('a trainee who had another coach gets passwords from the new one once they agree, and moves and deletes their own account', async () => {
  await db.as(coach, (sql) => sql`delete from clients where email = ${trainee}`)
  await db.as(
    otherCoach,
    (sql) => sql`insert into clients (email, coach_email, coaching_start, coaching_end)
      values (${trainee}, ${otherCoach}, '2026-01-01', '2099-01-01')`,
  )
  expect(await rightsOf(otherCoach)).toBe('none none asked none all none none')
  // 42501 is PostgreSQL's code for insufficient privilege: the new coach can't record a visit in
  // the trainee's name. The trainee's own visit isn't an agreement either, so the right stays
  // "asked" until they answer, and then becomes "password", not "all".
  const visit = db.as(otherCoach, (sql) => sql`update clients set last_seen = now() where email = ${trainee}`)
  await expect(visit).rejects.toMatchObject({ code: '42501' })
  await db.as(trainee, (sql) => sql`select update_own_last_seen()`)
  expect(await rightsOf(otherCoach)).toBe('none none asked none all none none')
  await db.as(trainee, (sql) => sql`select answer_coach(${otherCoach}, true)`)
  expect(await rightsOf(otherCoach)).toBe('none none password none all none none')
})

test('a coach whom the owner removed reaches nobody, and nobody else can get their address', async () => {
  await db.sql`update clients set coach_email = ${coach}, studio_owner_email = ${coach} where email = ${trainee}`
  await db.as(owner, (sql) => sql`delete from coaches where email = ${coach}`)
  // Counts whom a person reaches through their own access, in three ways: rows of trainees,
  // members of their studio and trainees shown to a deputy. Their own row is left out, as seeing
  // oneself is no reach.
  const reached = (who: string) =>
    db.as(who, async (sql) => {
      const [row] = await sql`select (select count(*) from clients where email <> ${who})::int as trainees,
        (select count(*) from my_studio_members())::int as members, (select count(*) from deputy_trainees())::int as shown`
      return row
    })
  const nobody = { trainees: 0, members: 0, shown: 0 }
  expect(await reached(coach)).toEqual(nobody)
  expect(await reached(deputy)).toEqual(nobody)
  await db.as(coach, (sql) => sql`insert into coaches (email, role) values (${coach}, 'pending')`) // signs up again
  expect(await reached(coach)).toEqual(nobody)
  // Takes the new sign-up away again, so that the refusals below don't come from a coach who holds
  // the address at present.
  await db.sql`delete from coaches where email = ${coach}`

  const add = (email: string) =>
    db.as(
      otherCoach,
      (sql) => sql`insert into clients (email, coach_email, coaching_start, coaching_end)
        values (${email}, ${otherCoach}, '2026-01-01', '2099-01-01')`,
    )
  await add(coach)
  // Adding the address to one's list works, but gives no hold on the account: the second word is
  // "closed".
  expect(await rightsOf(otherCoach)).toBe('none closed none none all none none')
  await db.as(otherCoach, (sql) => sql`delete from clients where email = ${coach}`)
  const move = () => db.as(otherCoach, (sql) => sql`select rename_client_email(${otherTrainee}, ${coach})`)
  await expect(move()).rejects.toThrow('הכתובת החדשה כבר קיימת במערכת')

  // The trainees now have another coach. What the removed coach wrote about them still opens only to the old address.
  await db.as(
    owner,
    (sql) => sql`update clients set coach_email = ${otherCoach} where coach_email = ${coach}`,
  )
  await db.sql`update clients set studio_owner_email = null`
  expect((await reached(otherCoach))!.trainees).toBe(2)
  await expect(move()).rejects.toThrow('הכתובת החדשה כבר קיימת במערכת')
})

test('many sign-in links are mailed to everybody who trains or works here, but not for a mere request', async () => {
  const gets = async (email: string) => (await db.sql`select private.gets_links(${email}) as gets`)[0]!.gets
  const asked = 'asked@example.test'
  // A mere request has no coach, a period that ends on the day it starts, and a pending status.
  // The address counts as known, yet `gets_links` is false for it.
  await db.sql`insert into clients ${db.sql({ email: asked, coaching_start: '2026-01-01', coaching_end: '2026-01-01', freelancer_status: 'pending' })}`
  expect(await Promise.all([trainee, coach, asked, 'nobody@example.test'].map(gets))).toEqual([
    true,
    true,
    false,
    false,
  ])
  expect((await db.sql`select is_known_address(${asked}) as known`)[0]!.known).toBe(true)
  await db.sql`delete from clients where email = ${asked}`
})
