/*
 * Tests the timetable's date arithmetic, the claiming of runs and the jobs themselves against a
 * test database. `claim` takes the current time as an argument, so most cases pass fixed dates,
 * and only one test starts the real scheduler. All tests share the database, and the rows in
 * scheduler.runs decide what is due, so that table is emptied before each test.
 */
import postgres from 'postgres'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { type TestDatabase, testDatabase } from '../../tests/database.ts'
import { readSettings } from '../settings.ts'
import { jobsOf } from './jobs.ts'
import { claim, keepClaims, markDone, startScheduler } from './scheduler.ts'
import { lastDue, procedureJobs, type Times } from './timetable.ts'

let db: TestDatabase
beforeAll(async () => {
  db = await testDatabase()
})
beforeEach(() => db.sql`truncate scheduler.runs`)
afterAll(() => db.close())

const at = (text: string) => new Date(`2026-${text}Z`)

test('finds the last time a job was due, in UTC', () => {
  const now = at('03-01T04:59:59.500') // a Sunday
  const cases: [Times, string][] = [
    [{}, '03-01T04:59'],
    [{ minute: 0 }, '03-01T04:00'],
    [{ minute: 59 }, '03-01T04:59'],
    [{ hour: 3, minute: 10 }, '03-01T03:10'],
    [{ hour: 5, minute: 0 }, '02-28T05:00'],
    [{ weekday: 5, hour: 5, minute: 0 }, '02-27T05:00'],
    [{ weekday: 0, hour: 5, minute: 0 }, '02-22T05:00'],
  ]
  // At 04:59 on Sunday, a job for 05:00 was last due on Saturday. The Friday job goes back one
  // more day. The Sunday job goes back a whole week, because today's time hasn't come yet.
  for (const [times, due] of cases) expect([times, lastDue(times, now)]).toEqual([times, at(due)])
  // 00:30 is still ahead, so one hour is subtracted, which crosses into the previous month.
  expect(lastDue({ minute: 30 }, at('03-01T00:10'))).toEqual(at('02-28T23:30'))
})

test('only one of several servers runs a job, and a job that was missed or failed is made up on the same day', async () => {
  const jobs = { often: { times: {} }, daily: { times: { hour: 5, minute: 0 } } }
  const other = postgres(db.url, { onnotice: () => {} })
  // Four claims race over two pools. The lists are joined without removing duplicates, so a job
  // claimed twice would appear twice.
  const everybody = async (now: string) =>
    (await Promise.all([db.sql, other, db.sql, other].map((sql) => claim(sql, jobs, at(now))))).flat().sort()

  // A new installation must not send this morning's reminders.
  expect(await everybody('03-02T05:01')).toEqual(['often'])
  expect(await everybody('03-03T05:00:20')).toEqual(['daily', 'often'])
  expect(await everybody('03-03T05:00:50')).toEqual([])
  // The daily job is 40 minutes late but is claimed, because earlier runs exist and the limit is
  // 12 hours.
  expect(await everybody('03-04T05:40')).toEqual(['daily', 'often'])
  expect(await everybody('03-04T05:41')).toEqual(['often'])
  await markDone(db.sql, 'daily')
  expect(await everybody('03-04T06:41')).toEqual(['often'])
  expect(await everybody('03-05T09:00')).toEqual(['daily', 'often'])
  expect(await everybody('03-05T09:59')).toEqual(['often'])
  // The claim of 09:00 is exactly one hour old, which is enough to claim an unfinished job again;
  // 59 minutes were not.
  expect(await everybody('03-05T10:00')).toEqual(['daily', 'often'])
  await keepClaims(db.sql, ['daily'], at('03-05T10:50')) // it is still running
  expect(await everybody('03-05T11:10')).toEqual(['often'])
  // The renewed claim of 10:50 has run out, but 05:00 is now exactly 12 hours ago, and a job must
  // be less late than that.
  expect(await everybody('03-05T17:00')).toEqual(['often'])
  await other.end()
})

test('only a job that succeeded counts as done', async () => {
  const settings = readSettings({ ADMIN_DB_KEY: 'a', TOKEN_SECRET: 'b', PUBLISHABLE_KEY: 'c' })
  // Makes `studio-moved-up` fail while `autopilot` still succeeds. The table gets its name back at
  // the end, for the tests that follow.
  await db.sql`alter table studio_bookings rename to elsewhere`
  const stop = startScheduler({ settings, sql: db.sql })
  const done = async () =>
    (
      await db.sql`select distinct job, is_done from scheduler.runs where job in ('autopilot', 'studio-moved-up') order by job`
    ).map(({ is_done }) => is_done)
  await expect.poll(done, { timeout: 20_000 }).toEqual([true, false]) // a busy machine may be slow
  await stop()
  // Stopping waits for running jobs, and must not mark the failed one as done.
  expect(await done()).toEqual([true, false])
  await db.sql`alter table elsewhere rename to studio_bookings`
})

test('housekeeping and all procedures in the timetable run without errors', async () => {
  const settings = readSettings({ ADMIN_DB_KEY: 'a', TOKEN_SECRET: 'b', PUBLISHABLE_KEY: 'c' })
  const jobs = jobsOf({ settings, sql: db.sql })
  // Housekeeping collects the errors of its tasks and throws them together, so one failed task is
  // enough to fail this test.
  for (const name of ['housekeeping', ...Object.keys(procedureJobs)]) await jobs[name]!.run()
})

test('a procedure that failed for some people keeps what it did for the others, and is tried again', async () => {
  const settings = readSettings({ ADMIN_DB_KEY: 'a', TOKEN_SECRET: 'b', PUBLISHABLE_KEY: 'c' })
  await db.sql`create or replace function run_auto_renewals(out renewed int, out failed text[]) language sql as
    $$ insert into exercises (name) values ('done'); select 1, '{dana: no price,omer: no coach}'::text[] $$`
  const run = jobsOf({ settings, sql: db.sql })['auto-renewals']!.run()
  await expect(run).rejects.toThrow('run_auto_renewals failed for dana: no price; omer: no coach')
  // The row is there only because the error is thrown after the commit. Thrown inside the
  // transaction, it would have rolled the insert back.
  expect(await db.sql`select name from exercises`).toEqual([{ name: 'done' }])
})
