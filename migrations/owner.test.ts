/*
 * Hands the self-serve track from one owner to the next with setOwner, then queries the database
 * as different people to check who sees what. The first test gives the old owner a trainee, an
 * applicant and other records, moves them and compares both sides. The two tests share one
 * database and must run in order: the second starts from the owner that the first one left behind,
 * and expects the answer to name that address.
 */
import { expect, test } from 'vitest'
import { setOwner } from '../backend/identity/owner.ts'
import { smallWorld } from '../tests/database.ts'
import { coach, deviceOf, otherTrainee, owner, trainee } from '../tests/people.ts'

const db = await smallWorld()
const next = 'next-owner@example.test'

test('another owner takes over the self-serve track, and the former one is a senior coach without it', async () => {
  await db.sql`insert into coaches ${db.sql({ email: owner, name: 'איתמר צור', role: 'admin' })}`
  await db.sql`update clients set coach_email = ${owner}, client_type = 'freelancer' where email = ${otherTrainee}`
  await db.as('guest', (sql) => sql`select request_freelancer('נטע בר', 'asks@example.test', '', null, '1')`)
  const row = { client_email: otherTrainee, coach_email: owner }
  await db.sql`insert into messages ${db.sql([
    { ...row, sender_email: otherTrainee, content: 'שלום' },
    { ...row, sender_email: owner, content: 'היי' },
  ])}`
  await db.sql`insert into signed_documents ${db.sql({ ...row, doc_type: 'health_declaration', full_name: 'איתי' })}`
  await db.sql`insert into intake_forms (full_name) values ('דניאל רז')`
  const sees = (who: string) =>
    db.as(who, async (sql) => [
      (await sql`select from signed_documents`).length,
      (await sql`select from messages`).length,
      (await sql`select from intake_forms`).length,
      (await sql`select email from clients where coach_email = caller_email() order by email`).map(
        ({ email }) => email,
      ),
    ])

  expect(await setOwner(db.sql, owner)).toBeNull()
  expect(await setOwner(db.sql, '')).toBeNull() // one start without the setting
  // The counts come from the rows above: one trainee turned freelancer, one request from a guest,
  // two messages. Repeating the call finds nothing left to move and returns null.
  expect(await setOwner(db.sql, next)).toContain('1 trainees, 1 applicants, 2 messages')
  expect(await setOwner(db.sql, next)).toBeNull()
  expect(await sees(next)).toEqual([1, 2, 1, ['asks@example.test', otherTrainee]])
  expect(await sees(owner)).toEqual([0, 0, 0, []])
  expect(await db.sql`select role from coaches where email = ${owner}`).toEqual([{ role: 'senior' }])
  expect(await db.sql`select coach_email from clients where email = ${trainee}`).toEqual([
    { coach_email: coach },
  ])
  const approved = await db.as(
    next,
    (sql) => sql`select approve_freelancer('asks@example.test', 5, false) as done`,
  )
  expect(approved[0]!.done).not.toBeNull()
})

test('a password that the former owner set doesn’t open the next one’s account, and the operator is told of the others', async () => {
  const third = 'third-owner@example.test'
  const [own, given] = [await deviceOf(db, third), await deviceOf(db, third, 'platform')]
  await deviceOf(db, coach, 'platform')
  // Both accounts hold a password from the platform. The next owner's is cleared, so the answer
  // counts just the coach's: 1.
  await db.sql`update identity.accounts set password_hash = 'x', lender = 'platform' where email in (${third}, ${coach})`
  expect(await setOwner(db.sql, third)).toContain(`with a password from ${next}: 1.`)
  // Turns a refusal into its code, so that both devices fit in one comparison: the one made
  // without 'platform' still enters, the other gets TOKEN.
  const enter = (key: string) =>
    db.as(third, async () => 'enters', key).catch(({ code }: { code: string }) => code)
  expect([await enter(own), await enter(given)]).toEqual(['enters', 'TOKEN'])
  expect(await db.sql`select password_hash from identity.accounts where email = ${third}`).toEqual([
    { password_hash: null },
  ])
})
