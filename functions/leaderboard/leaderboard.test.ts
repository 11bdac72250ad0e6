/*
 * Asks for the league as several people, over logs placed on both sides of the edges of March
 * 2026. The logs are inserted once, before the tests, and no test changes their values, so both
 * tests can rely on the same totals. The second test renames a column to make a read fail, and
 * renames it back afterwards.
 */
import { afterAll, expect, test } from 'vitest'
import type { LeagueSummary } from '../../domain/league.ts'
import { smallWorld } from '../../tests/database.ts'
import { coach, otherTrainee, owner, studioCoach, trainee } from '../../tests/people.ts'
import { testServer } from '../../tests/server.ts'

const db = await smallWorld()
const server = await testServer(db.url)
afterAll(() => server.stop())

const selfServe = 'self-serve@example.test'
const left = 'left@example.test'
/**
 * The end date decides in which months somebody belongs to the team: with 2026-02-28, `left`
 * appears in February's league and no longer in March's.
 */
const until = (coaching_end: string) => ({ coaching_start: '2026-01-01', coaching_end })
await db.sql`insert into clients ${db.sql([
  { email: selfServe, coach_email: owner, client_type: 'freelancer', ...until('2099-01-01') },
  { email: left, coach_email: coach, client_type: null, ...until('2026-02-28') },
])}`
// The first and last day of March count, the days next to them don't: 2 workouts with a volume of
// 1000 + 500 = 1500. Records count only when `prs` is a list, so the object with a `length` of 9
// adds nothing and March has 1.
await db.sql`insert into workout_logs (client_email, log_date, total_volume, notice) values
  (${trainee}, '2026-02-28', 900, null), (${trainee}, '2026-03-01', 1000, '{"prs": {"length": 9}}'),
  (${trainee}, '2026-03-31', 500, '{"prs": [{}]}'), (${trainee}, '2026-04-01', 900, '{"prs": [{}]}'),
  (${otherTrainee}, '2026-03-05', 700, null)`
await db.sql`insert into food_logs (client_email, log_date, food_name) values (${trainee}, '2026-03-02', 'מים')`
// Submitted in April for a week dated in March. It counts for March.
await db.sql`insert into checkins (client_email, week_date, submitted_at) values (${trainee}, '2026-03-30', '2026-04-04')`
await db.sql`insert into daily_steps (client_email, date, steps) values (${trainee}, '2026-03-03', 12000)`

const league = async (who: string, body: unknown = { month: '2026-03' }) => {
  const answer = await server.post(who, '/functions/v1/leaderboard', body)
  return { status: answer.status, body: answer.body as LeagueSummary & { error?: string } }
}

test('a trainee and their coach get the same league, others that of their own team', async () => {
  const row = {
    email: trainee,
    workouts: 2,
    nutriDays: 1,
    checkins: 1,
    prs: 1,
    streak: 1,
    steps: 12_000,
    volume: 1500,
  }
  const { body } = await league(trainee)
  // Extra fields in a row would pass, but the list must have exactly one row, so this also shows
  // that `left` is absent.
  expect(body).toMatchObject({ month: '2026-03', me: trainee, coach, rows: [{ ...row, points: 77 }] })
  expect((await league(coach)).body).toEqual({ ...body, me: coach })
  expect((await league(otherTrainee)).body.rows.map(({ email }) => email)).toEqual([otherTrainee])
  expect((await league(coach, { month: '2026-02' })).body.rows.map(({ email }) => email).sort()).toEqual([
    left,
    trainee,
  ])
  // The answer for a team without members has no `coach` field.
  expect(await league(studioCoach)).toEqual({
    status: 200,
    body: { month: '2026-03', rows: [], me: studioCoach },
  })
  // `selfServe` has the owner as coach but is a freelancer client, which makes a team for neither
  // of them.
  for (const who of [selfServe, owner, 'stranger@example.test'])
    expect(await league(who)).toEqual({ status: 403, body: { error: 'no team' } })
  expect((await league('guest')).status).toBe(401)
})

test('an invalid month means the current one, and a failed read is an error, not lower points', async () => {
  const now = new Date().toISOString().slice(0, 7)
  // Month 13 has the right form but doesn't exist.
  expect((await league(coach, { month: '2026-13' })).body.month).toBe(now)
  await db.sql`alter table food_logs rename column log_date to day`
  expect((await league(coach)).status).toBe(500)
  await db.sql`alter table food_logs rename column day to log_date`
})
