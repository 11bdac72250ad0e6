/** One answer to "whose account may I manage", asked as everybody about everybody. */
import { expect, test } from 'vitest'
import { smallWorld } from '../tests/database.ts'
import { coach, deputy, otherCoach, otherTrainee, owner, studioCoach, trainee } from '../tests/people.ts'

const db = await smallWorld()

const rightsOf = async (caller: string) => {
  const targets = [owner, coach, trainee, otherCoach, otherTrainee, deputy, studioCoach]
  const rows = await db.as(
    'server',
    (sql) => sql`select account_right(${caller}, email) as may from unnest(${targets}::text[]) email`,
  )
  return rows.map(({ may }) => may).join(' ')
}

test('a trainee’s account is his coach’s and his studio’s to manage; whoever has a panel has his own', async () => {
  expect(await rightsOf(owner)).toBe('all all all all all all all')
  expect(await rightsOf(coach)).toBe('none none all none none open none')
  expect(await rightsOf(otherCoach)).toBe('none none none none all none none')
  for (const who of [trainee, deputy, studioCoach, 'stranger@example.test']) {
    expect(await rightsOf(who)).toBe('none none none none none none none')
  }
  await db.sql`update clients set coach_email = ${otherCoach} where email = ${trainee}`
  expect(await rightsOf(coach)).toBe('none none all none none open none') // his studio's still
  await db.sql`update clients set coach_email = ${coach} where email = ${trainee}`
})

test('another’s appointment takes nobody’s account away until he agrees', async () => {
  await db.as(
    otherCoach,
    (sql) => sql`insert into coach_deputies ${sql({ senior_email: otherCoach, deputy_email: trainee })}`,
  )
  expect(await rightsOf(coach)).toBe('none none all none none open none')
  await db.sql`update coach_deputies set agreed_at = now()`
  expect(await rightsOf(coach)).toBe('none none none none none open none')
  await db.sql`delete from coach_deputies where deputy_email = ${trainee}`
})

test('who had another coach before is managed from his first visit on, and deletes his account himself', async () => {
  await db.as(coach, (sql) => sql`delete from clients where email = ${trainee}`)
  await db.as(
    otherCoach,
    (sql) => sql`insert into clients (email, coach_email, coaching_start, coaching_end)
      values (${trainee}, ${otherCoach}, '2026-01-01', '2099-01-01')`,
  )
  expect(await rightsOf(otherCoach)).toBe('none none waits none all none none')
  const visit = (me: string) =>
    db.as(me, (sql) => sql`update clients set last_seen = now() where email = ${trainee}`)
  await expect(visit(otherCoach)).rejects.toMatchObject({ code: '42501' })
  await visit(trainee)
  expect(await rightsOf(otherCoach)).toBe('none none keys none all none none')
})
