/*
 * Checks who may do what in the tables for exercises, plans and workouts, and then the rules that
 * the database itself keeps when workouts are saved, merged and deleted, when a deload starts, and
 * when plans are stored. The helpers log and merge, defined halfway down, serve the tests after
 * them: log stores a workout directly, and merge calls the database function as a given person.
 * The tests share one database and run in order, so rows and settings of one are still there in
 * the next, such as the studio owner that an early test gives to the other trainee.
 */
import { expect, test } from 'vitest'
import { whoMay } from '../tests/access.ts'
import { smallWorld } from '../tests/database.ts'
import { coach, deputy, otherCoach, otherTrainee, owner, trainee } from '../tests/people.ts'

const db = await smallWorld()

/**
 * For tables that can be read even without an account: the list includes the guest.
 */
const everybody = 'guest trainee other-trainee coach other-coach deputy studio-coach owner'

// The stored and the changed plan of training_plans have different shapes, an object with active
// and a bare list, since both formats occur.
whoMay(db, {
  exercises: {
    row: { name: 'סקוואט' },
    change: { compound: true },
    read: everybody,
    insert: 'owner',
    update: 'owner',
    delete: 'owner',
  },
  custom_exercises: {
    row: { name: 'סקוואט גובלט' },
    change: { cues: 'גב ישר' },
    read: everybody,
    insert: 'owner',
    update: 'owner',
    delete: 'owner',
  },
  coach_exercises: {
    row: { coach_email: coach, name: 'סקוואט' },
    change: { cues: 'גב ישר' },
    read: 'trainee coach owner',
    insert: 'coach owner',
    update: 'coach owner',
    delete: 'coach owner',
  },
  training_plans: {
    row: { client_email: trainee, plan: { active: [] } },
    change: { plan: [] },
    read: 'trainee coach deputy owner',
    insert: 'coach owner',
    update: 'coach owner',
    delete: 'coach owner',
  },
  plan_templates: {
    row: { coach_email: coach, kind: 'training', name: 'פול באדי', plan: [] },
    change: { name: 'פול באדי למתחילים' },
    read: 'coach owner',
    insert: 'coach owner',
    update: 'coach owner',
    delete: 'coach owner',
  },
  workout_logs: {
    row: { client_email: trainee, log_date: '2026-03-01' },
    change: { notes: 'משך אימון: 40 דקות' },
    read: 'trainee coach deputy owner',
    insert: 'trainee',
    update: 'trainee',
    delete: 'trainee',
  },
  exercise_notes: {
    row: { client_email: trainee, exercise_key: 'סקוואט', note: 'ברך' },
    change: { coach_reply: 'נוריד משקל' },
    read: 'trainee coach deputy',
    insert: 'trainee',
    update: 'trainee coach',
    delete: 'trainee',
  },
})

test('a coach with the role admin can add to the shared exercise library', async () => {
  // The role is set directly in the database, so the insert after it is the only step that depends
  // on the coach's own rights.
  await db.sql`update coaches set role = 'admin' where email = ${otherCoach}`
  await db.as(otherCoach, (sql) => sql`insert into custom_exercises (name) values ('מתח רחב')`)
  // Takes the role admin away again before the later tests, which expect this coach to be refused
  // for a trainee of somebody else.
  await db.sql`update coaches set role = 'senior' where email = ${otherCoach}`
})

test('a studio’s owner can read the pain notes of members who have another coach, and reply to them', async () => {
  // Makes the coach the owner of the studio while the other trainee keeps their own coach. This is
  // not undone, so it also holds for the tests below.
  await db.sql`update clients set studio_owner_email = ${coach} where email = ${otherTrainee}`
  await db.sql`insert into exercise_notes (client_email, exercise_key, note, kind) values (${otherTrainee}, 'מתח', 'כתף', 'pain')`
  // With returning, PostgreSQL requires the right to read the row as well as the right to update
  // it, so one statement checks both.
  const replied = await db.as(
    coach,
    (sql) =>
      sql`update exercise_notes set coach_reply = 'ננוח' where client_email = ${otherTrainee} returning note`,
  )
  expect(replied).toEqual([{ note: 'כתף' }])

  // The two dates lie on either side of the limit of 21 days that is asked for below: the note
  // from 20 days ago has to be found, the one from 22 days ago must not be.
  await db.sql`insert into exercise_notes (client_email, exercise_key, note, kind, created_at) values
    (${trainee}, 'סקוואט', 'ברך', 'pain', now() - interval '20 days'),
    (${trainee}, 'סקוואט', 'קרסול', 'pain', now() - interval '22 days')`
  const pains = (who: string) =>
    db.as(who, async (sql) => {
      const found = await sql`select note from recent_pains(now() - interval '21 days')`
      return found.map(({ note }) => note)
    })
  // The coach gets the note of the studio member and the recent one of their own trainee. The
  // other coach gets only that of their own trainee. The trainee gets an empty list, not an error,
  // although the notes are about them.
  expect([await pains(coach), await pains(otherCoach), await pains(trainee)]).toEqual([
    ['כתף', 'ברך'],
    ['כתף'],
    [],
  ])
})

/**
 * Name and sets can both be missing, so that tests can store incomplete exercises too.
 */
type LoggedExercise = { name?: string; sets?: unknown[] }
/**
 * Stores a workout without going through anybody's rights and returns its id. The id is cast to
 * int because the driver would hand over a bigint as a string, which wouldn't equal the numbers in
 * the expected results.
 */
async function log(
  client: string,
  date: string,
  exercises: LoggedExercise[] | null,
  more: { minutes?: number; notes?: string; volume?: number } = {},
) {
  const { minutes = null, notes = null, volume = null } = more
  const [row] = await db.sql`
    insert into workout_logs (client_email, log_date, day_name, exercises, minutes, notes, total_volume)
    values (${client}, ${date}, 'יום א', ${db.sql.json((exercises ?? []) as never)}, ${minutes}, ${notes}, ${volume}) returning id::int`
  return row!.id as number
}
/**
 * Accepts null for the list and inside it, so that invalid calls can be tested as well. The cast
 * tells the database the type of the list even when it is null or holds a null.
 */
const merge = (who: string, ids: (number | null)[] | null) =>
  db.as(who, async (sql) => (await sql`select merge_workout_logs(${ids}::bigint[]) as report`)[0]!.report)

test('the parts of one workout become one log, and the answer reports what was merged', async () => {
  const set = (weight: string) => ({ weight, reps: '8' })
  // The later part is stored first and so gets the lower id, and it is also named first in the
  // call below. That the other part becomes the base thus follows from its date, not from an id or
  // the order of the list.
  const last = await log(
    trainee,
    '2026-04-02',
    [{ name: 'לחיצת חזה', sets: [set('60')] }, { sets: [set('5')] }],
    {
      minutes: 25,
      notes: 'משך אימון: 25 דקות · יעד 50 דקות',
      volume: 480,
    },
  )
  const first = await log(
    trainee,
    '2026-04-01',
    [{ name: 'לחיצת חזה', sets: [set('40'), set('50')] }, { name: 'בטן' }, { sets: [set('4')] }],
    { minutes: 30, notes: 'משך אימון: 30 דקות', volume: 720 },
  )
  // A third log of the same day, which isn't part of the merge. The answer is expected to report
  // same_day as 1, and this log must not add to merged or deleted.
  await log(trainee, '2026-04-01', [])

  expect(await merge(coach, [last, first])).toEqual({
    base_id: first,
    merged: 2,
    deleted: 1,
    same_day: 1,
    log_date: '2026-04-01',
    day_name: 'יום א',
  })
  const [kept] =
    await db.sql`select exercises, minutes, notes, total_volume::int from workout_logs where id = ${first}`
  // Sets of the same exercise are joined in the order of the dates: 40 and 50, then 60. Exercises
  // without a name are not joined with each other, and missing sets become an empty list. The
  // minutes add up to 30 + 25 = 55, also inside the note, which keeps the target of 50 from the
  // other part. The volume is 720 + 480 = 1200.
  expect(kept).toEqual({
    exercises: [
      { name: 'לחיצת חזה', sets: [set('40'), set('50'), set('60')] },
      { name: 'בטן', sets: [] },
      { sets: [set('4')] },
      { sets: [set('5')] },
    ],
    minutes: 55,
    notes: 'משך אימון: 55 דקות · יעד 50 דקות',
    total_volume: 1200,
  })
  expect(await db.sql`select from workout_logs where id = ${last}`).toHaveLength(0)
})

test('a workout that is saved again stays one log, until it is merged with another', async () => {
  const save = (day_name: string, started_at: string) =>
    db.as(
      trainee,
      (sql) => sql`
        insert into workout_logs ${sql({ client_email: trainee, log_date: '2026-04-20', day_name, started_at })}
        on conflict (client_email, started_at) do update set day_name = excluded.day_name returning id::int`,
    )
  const [first] = await save('רגליים', '2026-04-20T17:00:00.123Z')
  // The same start means the same workout: the name of the day is updated and the id stays.
  expect(await save('רגליים וגב', '2026-04-20T17:00:00.123Z')).toEqual([first])
  // One millisecond later is already another workout, so there are two logs to merge.
  const [second] = await save('גב', '2026-04-20T17:00:00.124Z')
  await merge(coach, [first!.id, second!.id])
  // Saving with the start of the first part again must not overwrite the merged log. The higher id
  // proves that a new row was inserted, and no conflict was found with the merged one.
  const [again] = await save('גב', '2026-04-20T17:00:00.123Z')
  expect(again!.id).toBeGreaterThan(second!.id)
})

test('an announced record is taken back with its workout, also if the workout was merged', async () => {
  const first = await log(trainee, '2026-04-22', [])
  const second = await log(trainee, '2026-04-22', [])
  const other = await log(trainee, '2026-04-23', [])
  // Writes the notice straight into the log, so the messages about it can be set up by hand below.
  const prs = (log: number, exercise: string) =>
    db.sql`update workout_logs set notice = ${db.sql.json({ prs: [{ exercise }] })} where id = ${log}`
  await prs(first, 'סקוואט')
  await prs(second, 'דדליפט')
  const told = (sender_email: string, log_id: number) => ({ coach_email: coach, sender_email, log_id })
  // Three messages: one about the part that gets merged, one about another workout, and one by a
  // different sender that also points to the merged part.
  await db.sql`insert into group_messages
    ${db.sql([told(trainee, second), told(trainee, other), told(otherTrainee, second)])}`
  await merge(coach, [first, second])
  // The merged log takes over the records of both parts, those of the base first.
  expect(await db.sql`select notice from workout_logs where id = ${first}`).toEqual([
    { notice: { prs: [{ exercise: 'סקוואט' }, { exercise: 'דדליפט' }] } },
  ])
  await db.as(trainee, (sql) => sql`delete from workout_logs where id = ${first}`)
  // After the merge, the messages about the second part pointed to the first. Deleting that log
  // removes the message its own trainee sent. The message of the other sender stays, now with the
  // id of the first log, and so does the one about the other workout.
  expect(await db.sql`select sender_email, log_id::int from group_messages order by id`).toEqual([
    { sender_email: trainee, log_id: other },
    { sender_email: otherTrainee, log_id: first },
  ])
})

test('the journal and the coach’s bell forget the records of a deleted workout', async () => {
  const times = ['2026-04-24T17:00:00Z', '2026-04-25T17:00:00Z']
  // Puts the journal and the coach's notifications into one sorted list. The filters on exercise
  // and day name keep out what other tests have stored.
  const left = () =>
    db.sql`select note as text from exercise_notes where client_email = ${trainee} and exercise_key = 'מתח'
      union all select data ->> 'day_name' from coach_notifications where data ->> 'day_name' in ('א', 'ב') order by text`
  for (const [i, started_at] of times.entries())
    await db.as(trainee, async (sql) => {
      const about = { client_email: trainee, started_at }
      const day_name = ['א', 'ב'][i]!
      // Saving a workout with such a notice is what makes the coach's notification; no statement
      // here inserts one. An empty list of records is enough.
      const notice = sql.json({ day_name, prs: [] })
      await sql`insert into workout_logs ${sql({ ...about, log_date: started_at.slice(0, 10), exercises: '[]', day_name, notice } as never)}`
      const note = { ...about, exercise_key: 'מתח' }
      // The notes carry the start of the workout, not its id, and that is how they belong to it.
      await sql`insert into exercise_notes ${sql([
        { ...note, kind: 'pr', note: `שיא ${day_name}` },
        { ...note, kind: 'pain', note: `כאב ${day_name}` },
      ])}`
    })
  // Two workouts with three entries each: a record, a pain note and a notification.
  expect(await left()).toHaveLength(6)
  await db.as(trainee, (sql) => sql`delete from workout_logs where started_at = ${times[0]!}`)
  // For the first workout the record and the notification are gone, but the pain note stays: it
  // says something about the trainee that is still true without the workout.
  expect((await left()).map(({ text }) => text)).toEqual(['ב', 'כאב א', 'כאב ב', 'שיא ב'])
})

test('merging workouts keeps what the coach’s bell says of each, until the merged one is deleted', async () => {
  const told = async () =>
    (
      await db.sql`select data ->> 'day_name' as day, (data ->> 'log_id')::int as log from coach_notifications
        where data ->> 'day_name' in ('ג', 'ד') order by id`
    ).map(({ day, log }) => [day, log])
  const parts: number[] = []
  for (const day_name of ['ג', 'ד']) {
    const row = { client_email: trainee, log_date: '2026-04-26', exercises: '[]', day_name }
    const [saved] = await db.as(
      trainee,
      (sql) =>
        sql`insert into workout_logs ${sql({ ...row, notice: sql.json({ day_name, prs: [] }) } as never)} returning id::int`,
    )
    parts.push(saved!.id)
  }
  // Both parts have the same date, and the first one saved becomes the base.
  await merge(coach, parts)
  // There are still two notifications, each with its own day name, but both now point to the
  // merged log. Otherwise the deletion below would leave the second one behind.
  expect(await told()).toEqual([
    ['ג', parts[0]],
    ['ד', parts[0]],
  ])
  await db.as(trainee, (sql) => sql`delete from workout_logs where id = ${parts[0]!}`)
  expect(await told()).toEqual([])
})

test('an older state of a workout that arrives late changes nothing', async () => {
  // The statement doesn't compare versions itself; the database has to refuse the older one.
  const save = (version: number, notes: string) =>
    db.as(trainee, (sql) => {
      const row = { client_email: trainee, log_date: '2026-04-21', started_at: '2026-04-21T17:00:00Z' }
      return sql`
        insert into workout_logs ${sql({ ...row, version, notes })}
        on conflict (client_email, started_at) do update set version = excluded.version, notes = excluded.notes
        returning notes`
    })
  await save(2, 'with the last set')
  // Version 1 arrives after version 2 and is skipped without an error, so returning yields no row.
  // The same version sent again is accepted, so a repeated request still gets an answer.
  expect([await save(1, 'late'), await save(2, 'sent again')]).toEqual([[], [{ notes: 'sent again' }]])
})

test('a merge that isn’t allowed or has invalid logs changes nothing', async () => {
  const [a, b] = [await log(trainee, '2026-05-01', []), await log(trainee, '2026-05-01', [])]
  const stranger = await log(otherTrainee, '2026-05-01', [])
  const count = async () => (await db.sql`select from workout_logs`).length
  const before = await count()
  // Who calls, with which logs, and the message expected. Naming one log twice doesn't count as
  // two workouts, and a null is treated as a log that wasn't found. In the last three cases the
  // logs are fine and the caller is not allowed to merge them.
  const cases: [string, (number | null)[] | null, string][] = [
    ['server', [a, b], 'permission denied'],
    [coach, null, 'צריך לפחות שני אימונים למיזוג'],
    [coach, [a], 'צריך לפחות שני אימונים למיזוג'],
    [coach, [a, a], 'חלק מהאימונים לא נמצאו'],
    [coach, [a, null], 'חלק מהאימונים לא נמצאו'],
    [coach, [a, stranger], 'האימונים אינם של אותו מתאמן'],
    [deputy, [a, b], 'אין הרשאה למתאמן הזה'],
    [trainee, [a, b], 'אין הרשאה למתאמן הזה'],
    [otherCoach, [a, b], 'אין הרשאה למתאמן הזה'],
  ]
  for (const [who, ids, message] of cases)
    await expect(merge(who, ids), `${who} ${ids}`).rejects.toThrow(message)
  // Checked once after all cases: if one of them had merged something before it failed, a log
  // would be missing.
  expect(await count()).toBe(before)
})

test('of two parallel merges the second fails, and no set is duplicated', async () => {
  const set = { weight: '20', reps: '10' }
  const parts = [await log(trainee, '2026-06-01', [{ name: 'כפיפות', sets: [set] }])]
  parts.push(await log(trainee, '2026-06-01', [{ name: 'כפיפות', sets: [set] }]))
  // Both calls start before either is awaited, by two people who are allowed to merge, and with
  // the logs in opposite order.
  const results = await Promise.allSettled([merge(coach, parts), merge(owner, [...parts].reverse())])
  // Sorted, because it isn't fixed which of the two wins.
  expect(results.map((result) => result.status).sort()).toEqual(['fulfilled', 'rejected'])
  const [kept] = await db.sql`select exercises from workout_logs where id = ${parts[0]!}`
  // The base is the first log whichever call wins. Exactly two sets must be left, one from each
  // part; a second merge that went through could add sets again.
  expect(kept!.exercises).toEqual([{ name: 'כפיפות', sets: [set, set] }])
})

test('only a trainee’s coach starts a deload, and learns for how many exercises there is a weight', async () => {
  // Any earlier workout with a weight would change the count of exercises below.
  await db.sql`delete from workout_logs`
  // The name has spaces around it and the first set has no weight, so a usable weight has to be
  // found in the second set.
  const bench = (weight: unknown) => ({ name: ' לחיצת חזה ', sets: [{ weight: '' }, { weight }] })
  await log(trainee, '2026-01-15', [bench('80'), { name: 'סקוואט', sets: [{ weight: 70.5 }] }])
  await log(trainee, '2026-01-22', [bench('0'), { name: 'מתח', sets: [{ weight: '0' }] }, { name: 'בטן' }])

  const start = (who: string, client: string) =>
    db.as(who, async (sql) => (await sql`select start_deload(${client}) as answer`)[0]!.answer)
  // The en-CA locale writes a date as year-month-day, like the database. The time zone is given
  // because around midnight the day of the machine running the tests can be another one.
  const today = new Date().toLocaleDateString('en-CA', { timeZone: 'Asia/Jerusalem' })
  // Two exercises count: the bench press with 80 from the older workout, since the later '0' is no
  // weight, and the squat with 70.5, which is stored as a number and not as text. The pull-up has
  // only a 0 and the last exercise has no sets.
  expect(await start(coach, trainee)).toEqual({ start_date: today, exercises: 2 })
  const deload = async () => (await db.sql`select deload from clients where email = ${trainee}`)[0]!.deload
  expect(await deload()).toEqual({ start_date: today })

  for (const who of [deputy, trainee, otherCoach]) {
    await expect(start(who, trainee)).rejects.toThrow('אין הרשאה למתאמן הזה')
    await expect(db.as(who, (sql) => sql`select cancel_deload(${trainee})`)).rejects.toThrow(
      'אין הרשאה למתאמן הזה',
    )
  }
  // Even the owner is refused for an address that belongs to nobody, with the same message as for
  // a missing right.
  await expect(start(owner, 'nobody@example.test')).rejects.toThrow('אין הרשאה למתאמן הזה')
  // A trainee without any logged weight can start as well; the count is then 0.
  expect(await start(otherCoach, otherTrainee)).toEqual({ start_date: today, exercises: 0 })

  await db.as(coach, (sql) => sql`select cancel_deload(${trainee})`)
  expect(await deload()).toBeNull()
})

test('the database sets the time when a plan was saved, whatever the writer sent', async () => {
  const row = { client_email: otherTrainee, plan: '[]', updated_at: '2020-01-01' }
  // The same statement runs twice with the same old date: the second run meets the row of the
  // first and takes the update path, so both ways of writing are checked.
  for (const _ of ['inserted', 'updated']) {
    // In PostgreSQL now() is the start of the transaction and doesn't move within it, so the
    // stored time can be compared for exact equality.
    const [saved] = await db.as(
      otherCoach,
      (sql) => sql`insert into training_plans ${sql(row)}
        on conflict (client_email) do update set updated_at = excluded.updated_at
        returning updated_at = now() as now`,
    )
    expect(saved).toEqual({ now: true })
  }
})

test('whoever may read a plan can read it without its archive, in both formats', async () => {
  const active = [{ day: 'רגליים' }]
  // One plan is an object with an archive, the other a bare list. The conflict clause is needed
  // because the test before has already saved a plan for the other trainee.
  await db.sql`insert into training_plans ${db.sql([
    { client_email: trainee, plan: db.sql.json({ active, archive: [{ days: active }] }) },
    { client_email: otherTrainee, plan: db.sql.json(active) },
  ])} on conflict (client_email) do update set plan = excluded.plan`
  const seenBy = (person: string) => db.as(person, (sql) => sql`select client_email, plan from active_plans`)
  // The archive is gone and the active part keeps its shape. The coach doesn't get the plan of the
  // other trainee, although they own that trainee's studio since an earlier test.
  expect(await seenBy(coach)).toEqual([{ client_email: trainee, plan: { active } }])
  expect(await seenBy(otherTrainee)).toEqual([{ client_email: otherTrainee, plan: active }])
})

test('a plan follows its trainee to a new address, and is deleted with the trainee', async () => {
  const row = { email: 'new@example.test', coaching_start: '2026-01-01', coaching_end: '2026-02-01' }
  await db.sql`insert into clients ${db.sql(row)}`
  await db.sql`insert into training_plans (client_email) values ('new@example.test')`
  await db.sql`insert into nutrition_plans (client_email) values ('new@example.test')`
  await db.sql`update clients set email = 'newer@example.test' where email = 'new@example.test'`
  // The join yields a row only if both kinds of plan are found under the new address.
  const plans = () => db.sql`
    select from training_plans join nutrition_plans using (client_email) where client_email = 'newer@example.test'`
  expect(await plans()).toHaveLength(1)
  await db.sql`delete from clients where email = 'newer@example.test'`
  expect(await plans()).toHaveLength(0)
})

test('workouts with an exercise are found however long ago they were: the last ten of each', async () => {
  const log = (log_date: string, ...names: string[]) => ({
    client_email: trainee,
    log_date,
    exercises: names.map((name) => ({ name })),
  })
  // The first workout has the same exercise twice, once with spaces around it, and must be listed
  // once. Front squats were done on eleven days, 10 to 20 January 2021, one more than the limit.
  const rows = [
    log('2020-01-01', 'דדליפט', ' דדליפט '),
    log('2020-01-02', 'כפיפות'),
    ...Array.from({ length: 11 }, (_, day) => log(`2021-01-${10 + day}`, 'סקוואט קדמי')),
  ]
  await db.sql`insert into workout_logs ${db.sql(rows as never)}`
  // A log whose exercises are null must not break the search.
  await db.sql`insert into workout_logs ${db.sql({ client_email: trainee, log_date: '2020-01-03', exercises: null })}`
  // The limit on the date keeps out workouts that other tests have stored for this trainee.
  const find = (me: string) =>
    db.as(
      me,
      (sql) =>
        sql`select log_date::text as day from workouts_with(${trainee}, ${['סקוואט קדמי', 'דדליפט']}) where log_date < '2022-01-01'`,
    )
  const days = (await find(trainee)).map(({ day }) => day)
  // The ten newest front squat days come first, from the 20th down to the 11th, and the 10th is
  // dropped. The deadlift of 2020 is still there, which a limit of ten over both exercises
  // together would have cut off.
  expect(days).toEqual([...Array.from({ length: 10 }, (_, day) => `2021-01-${20 - day}`), '2020-01-01'])
  // Asking for the workouts of somebody else gives an empty list, not an error.
  expect(await find(otherTrainee)).toHaveLength(0)
})
