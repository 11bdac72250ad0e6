/*
 * Checks who may read, insert, update and delete in the tables that track a trainee, and then what
 * the database does by itself when such rows are written. db.as runs a statement as one person, so
 * that this person's rights apply, while the setup and most of the checks go through db.sql. The
 * tests share one database and leave rows behind, so their order matters: some clear a table first
 * or afterwards for that reason.
 */
import { expect, test } from 'vitest'
import { whoMay } from '../tests/access.ts'
import { smallWorld } from '../tests/database.ts'
import { coach, otherCoach, trainee } from '../tests/people.ts'

const db = await smallWorld()

/**
 * Names the trainee together with their own coach. Rows below spread it and add what else their
 * table needs.
 */
const about = { client_email: trainee, coach_email: coach }
/**
 * The write rights of tables that the coach keeps about a trainee. Spread into an entry, it sets
 * insert, update and delete at once, so a change here alters the expectation for every table that
 * uses it.
 */
const coachWrites = { insert: 'coach owner', update: 'coach owner', delete: 'coach owner' }
const daily = { client_email: trainee, date: '2026-03-01' }

// An entry holds a row to store, a change to make to it, and for each action the people who may do
// it, separated by spaces. The word 'nobody' stands for an empty list.
whoMay(db, {
  checkins: {
    row: { ...about, week_date: '2026-03-02' },
    change: { notes: '' },
    read: 'trainee coach deputy owner',
    insert: 'trainee',
    update: 'nobody',
    delete: 'nobody',
  },
  progress_entries: {
    row: { ...about, date: '2026-03-01', weight: 80 },
    change: { weight: 79.5 },
    read: 'trainee coach deputy owner',
    insert: 'trainee coach owner',
    update: 'trainee coach owner',
    delete: 'trainee coach owner',
  },
  body_measurements: {
    row: { ...about, date: '2026-03-01' },
    change: { waist: 82 },
    read: 'trainee coach deputy owner',
    keeps: true,
    ...coachWrites,
  },
  body_photos: {
    row: { ...about, photo_paths: [`${trainee}/1_0.jpg`] },
    change: { source: 'client' },
    read: 'trainee coach deputy owner',
    insert: 'trainee coach owner',
    update: 'nobody',
    delete: 'nobody',
  },
  daily_steps: {
    row: daily,
    change: { steps: 9000 },
    read: 'trainee coach owner',
    insert: 'trainee',
    update: 'trainee',
    delete: 'trainee',
  },
  steps_logs: {
    row: { client_email: trainee, log_date: '2026-03-01' },
    change: { steps: 9000 },
    read: 'trainee coach deputy owner',
    insert: 'trainee owner',
    update: 'trainee owner',
    delete: 'trainee owner',
  },
  daily_habits: {
    row: daily,
    change: { water: true },
    read: 'trainee coach deputy studio-coach owner',
    insert: 'trainee owner',
    update: 'trainee owner',
    delete: 'trainee owner',
  },
  daily_cardio: {
    row: daily,
    change: { seconds: 1500 },
    read: 'trainee coach deputy studio-coach owner',
    insert: 'trainee owner',
    update: 'trainee owner',
    delete: 'trainee owner',
  },
  client_notes: {
    row: { ...about, body: 'מתקשה בבקרים' },
    change: { kind: 'call' },
    read: 'coach owner',
    keeps: true,
    ...coachWrites,
  },
  cycles: {
    row: about,
    change: { goal: 'cut' },
    read: 'trainee coach deputy owner',
    keeps: true,
    ...coachWrites,
  },
  cycle_history: {
    row: { ...about, status: 'natural' },
    change: { goal: 'cut' },
    read: 'trainee coach deputy owner',
    keeps: true,
    ...coachWrites,
  },
  peak_week_plans: {
    row: about,
    change: { days: [] },
    read: 'trainee coach deputy owner',
    keeps: true,
    ...coachWrites,
  },
  signed_documents: {
    row: { ...about, doc_type: 'health_declaration' },
    change: { full_name: 'אחר' },
    read: 'trainee coach deputy owner',
    insert: 'trainee',
    update: 'nobody',
    delete: 'nobody',
  },
  client_ai_reports: {
    row: { ...about, content: 'חודש מצוין' },
    change: { content: '' },
    read: 'coach deputy owner',
    insert: 'coach owner',
    update: 'nobody',
    delete: 'nobody',
  },
  weigh_in_reports: {
    row: { client_email: trainee, week_start: '2026-03-01' },
    change: { sent_at: '2026-03-06' },
    read: 'nobody',
    insert: 'nobody',
    update: 'nobody',
    delete: 'nobody',
  },
})

test('a new competition date on the profile moves the trainee’s peak week', async () => {
  // Kept as text, and the query below casts its dates to text as well, so the comparison doesn't
  // depend on how the driver turns a date into an object or on a time zone.
  const dates = { peak_week_start: '2026-12-25', stage_date: '2026-12-31' }
  // The plan starts without dates, so the ones found afterwards can only come from the update of
  // the profile.
  await db.sql`insert into peak_week_plans (client_email, coach_email) values (${trainee}, ${coach})`
  await db.as(coach, (sql) => sql`update clients set ${sql(dates)} where email = ${trainee}`)
  expect(
    await db.sql`select peak_week_start::text, stage_date::text from peak_week_plans where client_email = ${trainee}`,
  ).toEqual([dates])
  // Empties the table, because the next test stores a plan for the same trainee and counts what it
  // finds.
  await db.sql`delete from peak_week_plans`
})

test('a former coach can read what they wrote and delete it, except for weigh-ins, but can’t change it or write anything new', async () => {
  const tables = ['progress_entries', 'body_measurements', 'cycles', 'cycle_history', 'peak_week_plans']
  for (const table of tables) {
    const [row, target] = [{ client_email: trainee, coach_email: otherCoach }, db.sql(table)]
    const { date, status } = { date: { date: '2020-01-01' }, status: { status: 'natural' } }
    // Adds the column that some tables need besides the two addresses: a date for progress_entries
    // and body_measurements, a status for cycle_history, nothing for cycles and peak_week_plans.
    const more = /progress|measure/.test(table) ? date : table === 'cycle_history' ? status : {}
    await db.sql`insert into ${target} ${db.sql({ ...row, ...more })}`
    const ask = (work: Parameters<typeof db.as>[1]) => db.as(otherCoach, work) as Promise<unknown[]>
    // A select without columns still returns one empty object per row, which is enough for
    // counting. The table name is passed along so that a failure says which round of the loop it
    // was.
    expect(await ask((sql) => sql`select from ${target}`), table).toHaveLength(1)
    // Sets the column to the value it has. The data stays the same, yet the database still has to
    // check the right to update, which is all that is tested here.
    const change = () =>
      ask((sql) => sql`update ${target} set coach_email = coach_email returning client_email`)
    const remove = () => ask((sql) => sql`delete from ${target} returning client_email`)
    // The two kinds of refusal look different. For a weigh-in, the policies hide the row from
    // update and delete, so both succeed with no rows. In the other tables the update reaches the
    // row and the new version is refused with an error, while the delete goes through.
    if (table === 'progress_entries') expect([await change(), await remove()]).toEqual([[], []])
    else {
      await expect(change()).rejects.toThrow('row-level')
      expect(await remove()).toHaveLength(1)
    }
    // New rows are refused in all five tables, weigh-ins included.
    await expect(ask((sql) => sql`insert into ${target} ${sql({ ...row, ...more })}`)).rejects.toThrow(
      'row-level',
    )
  }
})

test('a cardio day counts whole minutes, and a declaration keeps the order of its questions', async () => {
  // 1559 seconds are 25 minutes and 59 seconds. The expected 25 shows that the rest is cut off;
  // rounding would give 26.
  await db.sql`insert into daily_cardio (client_email, date, seconds) values (${trainee}, '2026-03-02', 1559)`
  expect(await db.sql`select minutes from daily_cardio where date = '2026-03-02'`).toEqual([{ minutes: 25 }])
  // The longer key comes first on purpose: jsonb sorts shorter keys to the front and would swap
  // the two. The value is sent as text and then cast to json, so the driver doesn't encode the
  // string a second time.
  const answers = '{"שאלה שנייה בסדר האלף-בית": "לא", "א": "כן"}'
  const [signed] = await db.sql`
    insert into signed_documents (client_email, answers) values (${trainee}, ${answers}::text::json) returning answers::text`
  expect(signed!.answers).toBe(answers)
})

test('the coach is told of a signed declaration that answers a question with "כן"', async () => {
  const sign = (answers: unknown) =>
    db.as(
      trainee,
      (sql) =>
        sql`insert into signed_documents (client_email, answers) values (${trainee}, ${sql.json(answers as never)})`,
    )
  // Four documents are signed: one without a yes, one that is a list and has no questions, one
  // with null for answers, and one with two yeses. The last one yields the expected notification,
  // which names the two questions answered with yes and leaves out the third.
  for (const answers of [{ לב: 'לא' }, ['כן'], null, { לב: 'לא', ניתוח: 'כן', תרופות: 'כן' }])
    await sign(answers)
  // The id of the document is generated, so it is removed from the data before the comparison.
  expect(
    await db.sql`select coach_email, client_name, data - 'document_id' as data from coach_notifications`,
  ).toEqual([
    {
      coach_email: coach,
      client_name: 'דנה מזרחי',
      data: { kind: 'health_declaration', yes: ['ניתוח', 'תרופות'] },
    },
  ])
})

test('trainees remove their own photos with the files, and nobody else’s', async () => {
  const [a, b, others] = [`${trainee}/a.jpg`, `${trainee}/b.jpg`, `${coach}/c.jpg`]
  // All three files have the trainee as owner_email, also the one in the coach's folder. What
  // remove_photo does with that last file therefore can't be explained by this column.
  await db.sql`insert into storage.files ${db.sql(
    [a, b, others].map((path) => ({ bucket: 'body-photos', path, owner_email: trainee, size: 1 })),
  )}`
  await db.sql`delete from body_photos`
  // Writes measurements out even when it is null, so that the rows of the bulk insert below have
  // the same keys.
  const set = (photo_paths: string[], more = {}) => ({
    client_email: trainee,
    photo_paths,
    measurements: null,
    ...more,
  })
  await db.sql`insert into body_photos
    ${db.sql([set([a, b]), set([a]), set([a], { measurements: '{}' }), set([others])])}`
  const remove = (who: string, path: string) =>
    db.as(who, async (sql) => (await sql`select remove_photo(${path}) as done`)[0]!.done)
  // The calls run one after the other. The coach is refused, the trainee succeeds, and the second
  // attempt finds nothing left to remove.
  expect([await remove(coach, a), await remove(trainee, a), await remove(trainee, a)]).toEqual([
    false,
    true,
    false,
  ])
  expect(await remove(trainee, others)).toBe(true) // only the row was theirs
  // Of the four rows two remain. The first goes from a and b to b alone. The third loses its last
  // photo but stays with an empty list, because it has measurements. The second and fourth have
  // none and disappear with their last photo.
  expect(
    (await db.sql`select photo_paths from body_photos order by id`).map((row) => row.photo_paths),
  ).toEqual([[b], []])
  expect((await db.sql`select path from storage.files order by path`).map(({ path }) => path)).toEqual([
    others,
    b,
  ])
})

test('a weigh-in is shown to the trainee’s own coach, whichever coach its writer names', async () => {
  const entry = { client_email: trainee, coach_email: otherCoach, date: '2026-05-01', weight: 70 }
  const store = (me: string, row: object) =>
    db.as(
      me,
      (sql) => sql`insert into progress_entries ${sql(row)}
        on conflict (client_email, date) do update set coach_email = excluded.coach_email, weight = excluded.weight`,
    )
  // The first round inserts the weigh-in and the next two run into the conflict and update it, so
  // both ways of writing are covered. Each time the row names the other coach, who must still not
  // see it.
  for (const writer of [trainee, coach, trainee]) {
    await store(writer, entry)
    const seen = (me: string) =>
      db.as(me, (sql) => sql`select from progress_entries where date = '2026-05-01'`)
    expect([writer, (await seen(otherCoach)).length, (await seen(coach)).length]).toEqual([writer, 0, 1])
  }
})

test('the current weight follows the newest weigh-in; a weight from a form stays until the next one', async () => {
  // A weigh-in left from an earlier test would spoil the last step: with one of 70 from May still
  // there, the weight would fall back to that and not stay at 90.00.
  await db.sql`delete from progress_entries where client_email = ${trainee}`
  const weighed = (date: string, weight: number | null) =>
    db.as(
      trainee,
      (
        sql,
      ) => sql`insert into progress_entries (client_email, date, weight) values (${trainee}, ${date}, ${weight})
        on conflict (client_email, date) do update set weight = excluded.weight`,
    )
  const typed = (weight: number) =>
    db.as(trainee, (sql) => sql`update clients set current_weight = ${weight} where email = ${trainee}`)
  const girths = () =>
    db.as(trainee, (sql) => sql`update progress_entries set measurements = '{"waist": 80}'`)
  const remove = (date: string) =>
    db.as(coach, (sql) => sql`delete from progress_entries where date = ${date}`)
  // Each step builds on the state left by the one before, so they can't be reordered. The format
  // shows where a weight came from: '79' was typed into the profile, while '81.00' has the two
  // decimals of a weigh-in. Deleting the newest day brings back 81.00, not the typed 79. Once the
  // last weigh-in is gone, its 90.00 stays.
  const steps: [string, () => Promise<unknown>, string][] = [
    ['the first weigh-in', () => weighed('2026-06-10', 80), '80.00'],
    ['a correction', () => weighed('2026-06-10', 81), '81.00'],
    ['a form', () => typed(79), '79'],
    ['an older day', () => weighed('2026-06-01', 90), '79'],
    ['circumferences only', girths, '79'],
    ['the next weigh-in', () => weighed('2026-06-11', 78), '78.00'],
    ['the newest is deleted', () => remove('2026-06-11'), '81.00'],
    ['all are deleted', async () => [await remove('2026-06-10'), await remove('2026-06-01')], '90.00'],
  ]
  for (const [what, step, says] of steps) {
    await step()
    const [row] = await db.sql`select current_weight from clients where email = ${trainee}`
    // Compares the name of the step along with the weight, so that a failure tells which step it
    // was.
    expect([what, row!.current_weight]).toEqual([what, says])
  }
  await expect(weighed('2098-01-01', 60)).rejects.toThrow('התאריך הזה עוד לא הגיע')
})
