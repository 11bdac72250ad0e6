/*
 * Logs four workouts for one trainee in a small test database, then compares what league_sums
 * returns to the server for that trainee and for another who logged nothing.
 */
import { expect, test } from 'vitest'
import { smallWorld } from '../tests/database.ts'
import { otherTrainee, trainee } from '../tests/people.ts'

const db = await smallWorld()

test('league_sums adds up what each member logged in the month, and counts only lists of records', async () => {
  const log = (log_date: string, total_volume: number | null, notice: object | null = null) => ({
    client_email: trainee,
    log_date,
    total_volume,
    notice: notice && db.sql.json(notice as never),
    created_at: '2026-04-01T00:10+03:00', // a workout that ends after midnight counts as a whole for the day it began
  })
  await db.sql`insert into workout_logs
    ${db.sql([
      log('2026-03-01', 1000.5, { prs: 'many' }),
      log('2026-03-01', null),
      log('2026-03-31', 500, { prs: [{}, {}] }),
      log('2026-04-01', 900, { prs: [{}] }),
    ])}`
  // The end date is excluded, so the 900 of 1 April doesn't count. The workout without a volume
  // counts as a workout and adds 0: 1000.5 + 500 = 1500.5. The text 'many' adds no records, the
  // list of two adds 2.
  const sums = await db.as(
    'server',
    (sql) => sql`select email, workouts, trained::text, volume, prs, nutri_days, checkins, steps
      from league_sums(${[trainee, otherTrainee]}, '2026-03-01', '2026-04-01') order by email desc`,
  )
  const nothing = { nutri_days: 0, checkins: 0, steps: 0 }
  expect(sums).toEqual([
    { email: trainee, workouts: 3, trained: '{2026-03-01,2026-03-31}', volume: 1500.5, prs: 2, ...nothing },
    { email: otherTrainee, workouts: 0, trained: '{}', volume: 0, prs: 0, ...nothing },
  ])
})
