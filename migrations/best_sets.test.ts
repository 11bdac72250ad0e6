/*
 * Tests the table of each trainee's best set per exercise, which the database derives from the
 * workout logs, and the boards, ranks and step lists of teams. The tests write logs as the trainee
 * and then read the derived rows directly. Estimates are compared with the function that the pages
 * use, so the two calculations can't drift apart. Logs are deleted before each test, while the
 * additional trainees created at the top stay for the whole file.
 */
import { beforeEach, expect, test } from 'vitest'
import { oneRepMax } from '../domain/training/one-rep-max.ts'
import { whoMay } from '../tests/access.ts'
import { smallWorld } from '../tests/database.ts'
import { coach, deputy, otherCoach, otherTrainee, owner, studioCoach, trainee } from '../tests/people.ts'

const db = await smallWorld()

// Nobody may write here, not even the owner, because the rows follow from the logs. An edit by
// hand would contradict them.
whoMay(db, {
  best_sets: {
    row: {
      client_email: trainee,
      exercise_name: 'מתח',
      weight: '10',
      reps: '5',
      kilos: 10,
      orm: 11.7,
      log_date: '2026-03-01',
    },
    change: { orm: 300 },
    read: 'trainee',
    insert: 'nobody',
    update: 'nobody',
    delete: 'nobody',
  },
})

const second = 'second@example.test'
const selfServe = 'self-serve@example.test'
const visitor = 'visitor@example.test'
const period = { coaching_start: '2026-01-01', coaching_end: '2099-12-31' }
// Adds a teammate with a blank name, an active trainee without a coach's team, and one who isn't
// admitted yet. The columns are taken from the first object, so each one spells out the same keys,
// even those that are null.
await db.sql`insert into clients ${db.sql([
  { email: second, name: ' ', coach_email: coach, client_type: null, freelancer_status: null, ...period },
  {
    email: selfServe,
    name: 'אלון',
    coach_email: owner,
    client_type: 'freelancer',
    freelancer_status: 'active',
    ...period,
  },
  {
    email: visitor,
    name: 'סתם',
    coach_email: owner,
    client_type: null,
    freelancer_status: 'pending',
    ...period,
  },
])}`

// Deleting the logs clears the records too, since these follow every change of a log.
beforeEach(() => db.sql`delete from workout_logs`)

type Typed = string | number | null
const sets = (...typed: [weight: Typed, reps: Typed][]) => typed.map(([weight, reps]) => ({ weight, reps }))

/**
 * Saves a log as the trainee and returns its id. An object is a short form for exercises by name;
 * an array is stored as it is, so that tests can also save malformed entries.
 */
async function log(client_email: string, log_date: string, exercises: Record<string, object[]> | unknown[]) {
  const stored = Array.isArray(exercises)
    ? exercises
    : Object.entries(exercises).map(([name, sets]) => ({ name, sets }))
  const [row] = await db.as(
    client_email,
    (
      sql,
    ) => sql`insert into workout_logs ${sql({ client_email, log_date, exercises: sql.json(stored as never) })}
      returning id::int`,
  )
  return row!.id as number
}

/**
 * Gives weight, reps, estimate and date by exercise. The date is cut to month and day: 2026-03-01
 * becomes 03-01.
 */
const best = async (email = trainee) =>
  Object.fromEntries(
    (
      await db.sql`select exercise_name, weight, reps, orm, log_date::text from best_sets
        where client_email = ${email} order by exercise_name`
    ).map(({ exercise_name, weight, reps, orm, log_date }) => [
      exercise_name,
      [weight, reps, orm, log_date.slice(5)],
    ]),
  )

test('any typed text can be saved, and a set counts by the numbers at its start, as on the pages', async () => {
  // Each pair gets an exercise of its own, named by its index, so that no set can hide behind a
  // better one.
  const typed: [Typed, Typed][] = [
    ['82.5 ק״ג', '8-10'],
    ['72,5', '8'],
    [' 100', ' 5 '],
    [60, 12],
    ['-20', '8'],
    ['.5', '3'],
    ['+40.', '+6'],
    ['29.95', '17'],
    ['', '8'],
    ['100', ''],
    ['100', '0'],
    ['100', '-3'],
    ['גוף', 'עד כשל'],
    [null, null],
    ['٥٠', '٨'],
    ['1'.repeat(400), '5'.repeat(400)],
    ['NaN', 'Infinity'],
  ]
  await log(
    trainee,
    '2026-03-01',
    Object.fromEntries(typed.map((set, i) => [`${i}`.padStart(2, '0'), sets(set)])),
  )
  const found = await best()
  typed.forEach(([weight, reps], i) => {
    // The 400 digits exceed what a JavaScript number can hold, so there is no estimate to compare.
    // It is enough that the log could be saved.
    if (String(weight).length > 100) return
    // A set that doesn't count has no row. It is read as 0, which is what oneRepMax must return
    // for it.
    const [, , orm = 0] = found[`${i}`.padStart(2, '0')] ?? []
    expect([weight, reps, orm]).toEqual([weight, reps, oneRepMax(weight, reps)])
  })
  // None of these entries may make saving fail or leave a record: wrong types, missing names, sets
  // that aren't lists, and in the next log a name of 5000 letters. The list of exercises must
  // therefore stay the same.
  await log(trainee, '2026-03-02', [null, 7, 'מתח', [], { sets: 5 }, { name: 'מתח', sets: [null, 'x', {}] }])
  await log(trainee, '2026-03-02', { ['א'.repeat(5000)]: sets(['100', '5']), '': sets(['100', '5']) })
  expect(Object.keys(await best())).toEqual(Object.keys(found))
})

test('estimates are rounded as on the pages, whatever the weight', async () => {
  // Combines weights from 0 to 498.75 in steps of 1.25 with 1 to 29 reps. 400 and 29 have no
  // common divisor, so no pair occurs twice.
  const typed = Array.from({ length: 1000 }, (_, i) => [`${(i % 400) * 1.25}`, `${1 + (i % 29)}`] as const)
  await log(trainee, '2026-03-01', Object.fromEntries(typed.map((set, i) => [`${i}`, sets([...set])])))
  const found = await best()
  // Collects every mismatch instead of stopping at the first, so a failure shows which values
  // round differently.
  const differing = typed.filter((set, i) => (found[i]?.[2] ?? 0) !== oneRepMax(...set))
  expect(differing).toEqual([])
})

test('of equal estimates the heavier set counts, and of equal sets the later one', async () => {
  // 87.5 × (1 + 10/30) and 100 × (1 + 5/30) both give 116.7, so the weight has to decide. The same
  // 87.5 a week later doesn't win either, whereas the repeated set of 10 × 5 takes the later date.
  await log(trainee, '2026-03-01', { סקוואט: sets(['87.5', '10'], ['100', '5']), מתח: sets(['10', '5']) })
  await log(trainee, '2026-03-08', { סקוואט: sets(['87.5', '10']), מתח: sets(['10', '5']) })
  expect(await best()).toEqual({ סקוואט: ['100', '5', 116.7, '03-01'], מתח: ['10', '5', 11.7, '03-08'] })
})

test('deleting, correcting or merging logs updates the records', async () => {
  const heavy = await log(trainee, '2026-03-01', { סקוואט: sets(['140', '5']), מתח: sets(['10', '5']) })
  const light = await log(trainee, '2026-03-02', { סקוואט: sets(['100', '5']) })
  await db.as(trainee, (sql) => sql`delete from workout_logs where id = ${heavy}`)
  // The next best set returns from the other log. The second exercise was only in the deleted log
  // and disappears.
  expect(await best()).toEqual({ סקוואט: ['100', '5', 116.7, '03-02'] })

  const typo = await log(trainee, '2026-03-03', { סקוואט: sets(['1000', '5']) })
  // Corrected to 90, the set is worse than the earlier 100, so that one must become the record
  // again.
  const corrected = [{ name: 'סקוואט', sets: sets(['90', '5']) }]
  await db.as(
    trainee,
    (sql) => sql`update workout_logs set exercises = ${sql.json(corrected)} where id = ${typo}`,
  )
  expect(await best()).toEqual({ סקוואט: ['100', '5', 116.7, '03-02'] })

  const part = await log(trainee, '2026-03-04', { סקוואט: sets(['110', '5']) })
  // The merged log keeps the earlier date, so the 110 from 03-04 is now a record of 03-02.
  await db.as(coach, (sql) => sql`select merge_workout_logs(${[light, part]}::bigint[])`)
  expect(await best()).toEqual({ סקוואט: ['110', '5', 128.3, '03-02'] })
})

test('records move with a trainee to a new address, are removed with the trainee, and return with them', async () => {
  const [old, moved] = ['moving@example.test', 'moved@example.test']
  const row = { email: old, coach_email: coach, ...period }
  await db.sql`insert into clients ${db.sql(row)}`
  // Logs can exist for an address that has no client. They give no records until somebody takes
  // that address.
  await db.sql`insert into workout_logs (client_email, log_date, exercises) values
    (${moved}, '2026-02-01', ${db.sql.json([{ name: 'סקוואט', sets: sets(['200', '1']) }])})` // of an earlier trainee
  expect(await best(moved)).toEqual({})
  await log(old, '2026-03-01', { סקוואט: sets(['100', '5']) })
  await db.as(coach, (sql) => sql`select rename_client_email(${old}, ${moved})`)
  // The logs found under the new address now count as well: 200 × 1 gives 206.7 and beats the
  // 116.7 that moved along.
  expect([await best(old), await best(moved)]).toEqual([{}, { סקוואט: ['200', '1', 206.7, '02-01'] }])

  // Deleting the client removes the records but keeps the logs, from which they are derived again
  // as soon as the client is back.
  await db.as(coach, (sql) => sql`delete from clients where email = ${moved}`)
  expect(await best(moved)).toEqual({})
  await db.sql`insert into clients ${db.sql({ ...row, email: moved })}`
  expect(Object.keys(await best(moved))).toEqual(['סקוואט'])
  await db.as('server', (sql) => sql`select delete_client_data(${moved})`)
  expect(await best(moved)).toEqual({})
})

async function teams() {
  // With five reps each, the estimates are 116.7 and 128.3 for the first trainee, then 140, 151.7
  // and 163.3. The expected orders and ranks below rest on these numbers.
  await log(trainee, '2026-03-01', { סקוואט: sets(['100', '5']), squat: sets(['110', '5']) })
  await log(second, '2026-03-02', { סקוואט: sets(['120', '5']) })
  await log(otherTrainee, '2026-03-03', { סקוואט: sets(['130', '5']) })
  await log(selfServe, '2026-03-04', { סקוואט: sets(['140', '5']) })
  // Steps aren't cleared before each test, and this function runs in several of them.
  await db.sql`delete from steps_logs`
  await db.sql`insert into steps_logs (client_email, log_date, steps) values
    (${trainee}, '2026-03-04', 9000), (${second}, '2026-03-04', 11000), (${second}, '2026-03-03', 500),
    (${otherTrainee}, '2026-03-04', 20000), (${coach}, '2026-03-04', 15000)`
}

test('each board shows the best three of its own people, by name and never by address', async () => {
  await teams()
  const board = (who: string, of: string) =>
    db.as(who, async (sql) => {
      const rows = await sql`select * from record_holders(${of}) where exercise = 'סקוואט'`
      // Searches the complete rows, so that no column can give away an address, including those
      // the test doesn't look at.
      expect(JSON.stringify(rows)).not.toContain('@')
      // Leaves out an empty coach and a false is_me, so "second true" means the caller's own line
      // and a third word in between is the coach.
      return rows.map(({ name, coach, is_me }) => [name, coach, is_me].filter(Boolean).join(' '))
    })
  const team = ['second', 'דנה מזרחי']
  // Only three places are shown, so the first trainee, with the fourth best estimate, is missing
  // even from the board they ask for.
  const everybody = ['אלון', 'איתי פרץ other-coach', 'second coach']
  // Coaches see their people under "trainees" and nothing under the other two. An unknown kind of
  // board is empty rather than an error, and so is every board for those who aren't admitted.
  const cases: [who: string, of: string, names: string[]][] = [
    [trainee, 'team', ['second', 'דנה מזרחי true']],
    [second, 'team', ['second true', 'דנה מזרחי']],
    [otherTrainee, 'team', ['איתי פרץ true']],
    [selfServe, 'team', []],
    [visitor, 'team', []],
    [coach, 'team', []],
    [coach, 'trainees', team],
    [deputy, 'trainees', ['דנה מזרחי']],
    [otherCoach, 'trainees', ['איתי פרץ']],
    [trainee, 'trainees', []],
    [studioCoach, 'trainees', []],
    [trainee, 'all', everybody],
    [selfServe, 'all', ['אלון true', ...everybody.slice(1)]],
    [visitor, 'all', []],
    [coach, 'all', []],
    ['stranger@example.test', 'all', []],
    [trainee, 'whatever', []],
  ]
  for (const [who, of, names] of cases) expect([who, of, await board(who, of)]).toEqual([who, of, names])
  // Without a signed-in person the function itself is refused, instead of returning an empty
  // board.
  for (const who of ['guest', 'server']) await expect(board(who, 'all')).rejects.toThrow('permission denied')
})

test('a trainee is one holder under all exercise names, and only better people count for their rank', async () => {
  await teams()
  const holders = await db.as(
    trainee,
    (sql) => sql`select holder, exercise from record_holders('team') where is_me`,
  )
  // Two exercises give two rows, but both carry the same holder, so a page can recognise one
  // person under several names.
  expect([new Set(holders.map(({ holder }) => holder)).size, holders.length]).toEqual([1, 2])

  const rank = (who: string, names: string[], of: string) =>
    db.as(who, async (sql) => (await sql`select record_rank(${names}, ${of}) as rank`)[0]!.rank)
  const names = ['סקוואט', 'squat']
  // The better of the trainee's two exercises counts, 128.3. One teammate is ahead with 140, and
  // three people are ahead overall.
  expect([await rank(trainee, names, 'team'), await rank(trainee, names, 'all')]).toEqual([2, 4])
  expect([await rank(selfServe, names, 'team'), await rank(otherTrainee, names, 'all')]).toEqual([1, 2])
  // 120 × 5 equals the teammate's 140. An equal result doesn't push anyone down, so the rank is 1
  // in the team and 3 overall.
  await log(trainee, '2026-03-09', { squat: sets(['120', '5']) })
  expect([await rank(trainee, names, 'team'), await rank(trainee, names, 'all')]).toEqual([1, 3])
})

test('invented exercises of one coach’s people aren’t on the board of all, nor are people whose coach was removed', async () => {
  await teams()
  // Puts this exercise on the common list, so a single coach's trainee can appear with it on the
  // board of all. The other name used below isn't on the list.
  await db.sql`insert into exercises (name) values ('לחיצת רגליים')`
  const board = async () => {
    const rows = await db.as(selfServe, (sql) => sql`select exercise, name from record_holders('all')`)
    return rows.map(({ exercise, name }) => `${exercise}: ${name}`)
  }
  const rank = async () =>
    (await db.as(selfServe, (sql) => sql`select record_rank('{לחיצת רגליים}', 'all') as rank`))[0]!.rank
  await log(selfServe, '2026-03-09', { 'לחיצת רגליים': sets(['100', '5']) })
  await log(otherTrainee, '2026-03-09', { 'לחיצת רגליים': sets(['200', '5']), מומצא: sets(['200', '5']) })
  expect(await board()).toEqual(expect.arrayContaining(['לחיצת רגליים: איתי פרץ', 'לחיצת רגליים: אלון']))
  expect(await board()).not.toContain('מומצא: איתי פרץ')
  // Now trainees of two different coaches have logged the invented name, and that is enough for
  // the board of all.
  await log(trainee, '2026-03-10', { מומצא: sets(['20', '5']) })
  expect([await board(), await rank()]).toEqual([expect.arrayContaining(['מומצא: איתי פרץ']), 2])

  // Without their coach, these trainees vanish from the board and no longer count for the rank,
  // which rises from 2 to 1.
  await db.sql`delete from coaches where email = ${otherCoach}`
  expect((await board()).filter((line) => line.includes('איתי'))).toEqual([])
  expect([await board(), await rank()]).toEqual([expect.arrayContaining(['לחיצת רגליים: אלון']), 1])
  // Puts the coach back for the next test, which expects the team's steps again.
  await db.sql`insert into coaches (email, role) values (${otherCoach}, 'senior')`
})

test('team_steps returns the steps of the caller and of their team', async () => {
  await teams()
  const steps = (who: string) =>
    db.as(who, async (sql) => {
      const rows = await sql`select * from team_steps('2026-03-04')`
      return rows.map(({ name, steps, is_me }) => [name, steps, is_me])
    })
  // The teammate's 500 steps belong to another day, and the coach's 15,000 don't count as the
  // team's. People without a team get an empty list, even with steps of their own.
  expect(await steps(trainee)).toEqual([
    ['דנה מזרחי', 9000, true],
    ['second', 11000, false],
  ])
  expect(await steps(otherTrainee)).toEqual([['איתי פרץ', 20000, true]])
  expect([await steps(selfServe), await steps(coach)]).toEqual([[], []])
})
