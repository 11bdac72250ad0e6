/*
 * Runs private.clear_old() on rows of different ages and checks which ones survive. The second
 * test runs it beside an open transaction that saves a workout, once with the saving first and
 * once with the clearing first. Both orders need two connections: one holds its transaction open
 * while the other works.
 */
import { setTimeout } from 'node:timers/promises'
import type { Sql, TransactionSql } from 'postgres'
import { expect, test } from 'vitest'
import { smallWorld } from '../tests/database.ts'
import { coach, trainee } from '../tests/people.ts'

const db = await smallWorld()

test('old rows are deleted; alerts and unread notifications are kept', async () => {
  const trail = { coach_email: coach, created_at: '2026-01-01' }
  // Only the first row goes: the second is an alert, and the third is new because its created_at
  // overrides the one from the spread. Two remain.
  await db.sql`insert into coach_activity ${db.sql([
    { ...trail, event: 'heartbeat', severity: 'info' },
    { ...trail, event: 'export', severity: 'alert' },
    { ...trail, event: 'heartbeat', severity: 'info', created_at: new Date() },
  ])}`
  const notice = { coach_email: coach, client_email: trainee, created_at: '2026-01-01' }
  await db.sql`insert into coach_notifications ${db.sql([
    { ...notice, read: true },
    { ...notice, read: false },
    { ...notice, read: true, created_at: new Date() },
  ])}`
  await db.sql`insert into identity.accounts (email) values (${trainee})`
  // Makes one session last renewed 91 days ago and one 89 days ago. Just one may remain, so the
  // limit lies between them.
  await db.sql`insert into identity.sessions (secret_hash, account_id, renewed_at)
    select age::text::bytea, id, now() - make_interval(days => age) from identity.accounts, unnest('{91,89}'::int[]) age`
  await db.sql`select private.clear_old()`
  const [left] = await db.sql`select (select count(*)::int from coach_activity) as trail,
    (select count(*)::int from coach_notifications) as notices, (select count(*)::int from identity.sessions) as devices`
  expect(left).toEqual({ trail: 2, notices: 2, devices: 1 })
})

test('exercises that nobody logs any more are forgotten, but not while somebody is saving a workout with them', async () => {
  // Takes either kind of connection, so that the workout can be saved inside an open transaction
  // or on its own.
  const save = (sql: Sql | TransactionSql) => sql`
    insert into workout_logs (client_email, log_date, exercises)
    values (${trainee}, '2026-03-01', ${sql.json([{ name: 'מתח', sets: [{ weight: '10', reps: '5' }] }])})`
  const names = async () =>
    (await db.sql`select name from private.logged_exercises order by name`).map(({ name }) => name)
  await db.sql`insert into private.logged_exercises values ('מומצא'), ('מתח')`
  await db.sql.begin(async (saving) => {
    await save(saving)
    // Runs on another connection while the workout is not committed yet. The invented name must
    // go, but the one being saved must stay.
    await db.sql`select private.clear_old()`
  })
  expect(await names()).toEqual(['מתח'])

  await db.sql`delete from workout_logs`
  const saved = await db.sql.begin(async (clearing) => {
    await clearing`select private.clear_old()`
    // Calling then starts the query, which the library otherwise sends only when it is awaited.
    const saving = save(db.sql).then(() => 'saved')
    await setTimeout(100) // until it waits for the lock
    // The array keeps the promise from being awaited here. Returned bare, it would hold the
    // transaction open until the save ends, while the save waits for that transaction's lock.
    return [saving]
  })
  expect([await saved[0], await names()]).toEqual(['saved', ['מתח']])
  await db.sql`delete from workout_logs`
  await db.sql`select private.clear_old()`
  expect(await names()).toEqual([])
})
