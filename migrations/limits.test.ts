/*
 * Writes values within and beyond the limits of the database, and expects the first to be stored
 * and the others to be refused with the message that a user reads. The tests share one database
 * and run from top to bottom. Through db.as they act as a person, a guest or the server, while
 * db.sql prepares rows directly, such as the daily counters in the schema private. Later tests
 * need the same people, so a test that removes a client or a deputy puts the row back, and used-up
 * counters are moved to yesterday or deleted.
 */
import type { TransactionSql } from 'postgres'
import { expect, test } from 'vitest'
import { israelToday } from '../domain/israel-day.ts'
import { smallWorld } from '../tests/database.ts'
import { coach, deputy, otherCoach, otherTrainee, trainee } from '../tests/people.ts'

const db = await smallWorld()

test('names, other texts and lists of injuries can’t exceed their limits', async () => {
  // A note grows with its number: 40 characters for 0 to 9, 60 up to 99, 80 up to 999, then 100.
  // The first 100 notes have 5,800 characters, the first 500 have 37,800 and all 3,000 have
  // 277,800.
  const injuries = Array.from({ length: 3000 }, (_, i) => ({ note: `${i} `.repeat(20), by: 'client' }))
  // Each case has the writer, the columns to change and whether they fit. The names of 300 and 301
  // letters stand on both sides of the limit.
  const cases: [string, object, boolean][] = [
    [trainee, { name: 'א'.repeat(300) }, true],
    [trainee, { name: 'א'.repeat(301) }, false],
    [trainee, { phone: '0'.repeat(1_900_000) }, false],
    [trainee, { injuries: injuries.slice(0, 100) }, true],
    [trainee, { injuries }, false],
    [coach, { gender: 'x'.repeat(50_000) }, false],
  ]
  for (const [who, row, fits] of cases) {
    const write = db.as(who, (sql) => sql`update clients set ${sql(row)} where email = ${trainee}`)
    // A count of 1 matters, because an update that row rules hide from the writer changes 0 rows
    // without an error.
    if (fits) expect((await write).count).toBe(1)
    else await expect(write, JSON.stringify(row).slice(0, 80)).rejects.toThrow('הטקסט ארוך מדי')
  }
  const notice = { coach_email: coach, client_email: trainee, client_name: 'דנה' }
  const tell = (prs: object) =>
    db.as(
      trainee,
      (sql) => sql`insert into coach_notifications ${sql({ ...notice, data: sql.json({ prs } as never) })}`,
    )
  expect((await tell(injuries.slice(0, 100))).count).toBe(1)
  await expect(tell(injuries.slice(0, 500))).rejects.toThrow('הטקסט ארוך מדי')
  const ask = (name: string, terms: string) =>
    db.as('guest', (sql) => sql`select request_freelancer(${name}, 'x@example.test', null, null, ${terms})`)
  const long = 'x'.repeat(10_000) // the owner's console loads all requests and reports
  await expect(ask(long, 'v1')).rejects.toThrow('הטקסט ארוך מדי')
  await expect(ask('דנה', long)).rejects.toThrow('הטקסט ארוך מדי')
  // The report below names post 1, so this must be the first post that the shared database gets. A
  // test that adds posts has to come after this one.
  await db.sql`insert into feed_posts (coach_email, author_email) values (${coach}, ${trainee})`
  const report = { post_id: 1, reporter_email: trainee, reason: long }
  await expect(db.as(trainee, (sql) => sql`insert into feed_reports ${sql(report)}`)).rejects.toThrow(
    'הטקסט ארוך מדי',
  )
})

test('documents are limited, and a plan with its archive has a higher limit', async () => {
  const long = (letters: number) => db.sql.json({ text: 'x'.repeat(letters) })
  const write = (table: string, row: object) =>
    db.as(
      trainee,
      (sql) =>
        sql`insert into ${sql(table)} ${sql({ client_email: trainee, log_date: '2026-03-01', ...row })}`,
    )
  // The two sizes enclose the limit of a common document, which lies between 90,000 and 110,000
  // letters. The plans below are tried at 2,900,000 and 3,100,000.
  expect((await write('workout_logs', { exercises: long(90_000) })).count).toBe(1)
  await expect(write('workout_logs', { exercises: long(110_000) })).rejects.toThrow('הטקסט ארוך מדי')
  // A trainee has one row here, so a second plan takes the update path of the upsert. The limit
  // has to hold for both paths.
  const plan = (letters: number) =>
    db.as(
      coach,
      (sql) => sql`insert into training_plans (client_email, plan) values (${trainee}, ${long(letters)})
      on conflict (client_email) do update set plan = excluded.plan`,
    )
  // A proposal holds a whole plan until it is decided on, so it needs the same room as the plan
  // itself. With a lower limit, a deputy couldn't propose a change to a long plan.
  const proposal = (letters: number) =>
    db.sql`insert into pending_changes (client_email, deputy_email, senior_email, kind, payload)
      values (${trainee}, ${deputy}, ${coach}, 'training_plan', ${long(letters)})`
  for (const write of [plan, proposal]) {
    expect((await write(2_900_000)).count).toBe(1)
    await expect(write(3_100_000)).rejects.toThrow('הטקסט ארוך מדי')
  }
})

test('numbers are limited, and so are lists of numbers', async () => {
  // The weight travels as text and becomes a number in PostgreSQL. A JavaScript number would turn
  // 100,000 nines into Infinity and round the long fraction before the database saw them.
  const weigh = (weight: string) =>
    db.as(
      trainee,
      (sql) => sql`update clients set current_weight = ${weight}::numeric where email = ${trainee}`,
    )
  expect((await weigh('72.5')).count).toBe(1)
  // The type numeric accepts all three: many digits before the point, many after it, and NaN. The
  // cast therefore succeeds, and the refusal has to come from the limits of the table.
  for (const weight of ['9'.repeat(100_000), `0.${'3'.repeat(10_000)}`, 'NaN'])
    await expect(weigh(weight), weight.slice(0, 10)).rejects.toThrow('מספר לא תקין')
  // A list of 100,000 small numbers breaks no limit on a single number, so the length of the list
  // needs its own. It is refused with the message for long texts.
  const charges = db.as(
    coach,
    (sql) => sql`insert into training_plans (client_email, plan, charges)
      values (${trainee}, '[]', array(select generate_series(1, 100000)))
      on conflict (client_email) do update set charges = excluded.charges`,
  )
  await expect(charges).rejects.toThrow('הטקסט ארוך מדי')
})

test('sums of money have the same limit everywhere', async () => {
  const person = { client_email: trainee, coach_email: coach }
  // Each road takes a sum and returns a function that still needs the transaction, which db.as
  // passes to it. This way one loop can send the same two sums down every road.
  const roads: [string, (sum: number) => (sql: TransactionSql) => Promise<unknown>][] = [
    [
      'a charge',
      (amount) => (sql) =>
        sql`insert into client_debt_transactions ${sql({ ...person, type: 'charge', amount })}`,
    ],
    [
      'a package',
      (amount_total) => (sql) => sql`insert into client_packages ${sql({ ...person, amount_total })}`,
    ],
    [
      'a price',
      (subscription_price) => (sql) =>
        sql`update clients set ${sql({ subscription_price })} where email = ${trainee}`,
    ],
    [
      'an expense',
      (amount) => (sql) => sql`insert into coach_expenses ${sql({ coach_email: coach, amount })}`,
    ],
    ['a receipt', (sum) => (sql) => sql`select issue_receipt(${trainee}, ${sum}, 'ייעוץ', '2026-12-01')`],
    ['an income', (amount) => (sql) => sql`select add_income('ייעוץ', ${amount})`],
  ]
  for (const [name, write] of roads) {
    // The highest sum is 9,999,999. The refused write comes first and is rolled back, so the
    // accepted one starts from the same state.
    await expect(db.as(coach, write(10_000_000)), name).rejects.toThrow('הסכום גדול מדי')
    await expect(db.as(coach, write(9_999_999)), name).resolves.toBeDefined()
  }
})

test('a stranger can write only what joining needs; a removed trainee can still log workouts', async () => {
  const stranger = 'stranger@example.test'
  const write = (me: string, table: string, row: object) =>
    db.as(me, (sql) => sql`insert into ${sql(table)} ${sql(row)}`)
  // In each row the stranger names their own address as the owner. A rule that compares the
  // address alone would let these through; the writer must also belong to a coach or studio.
  const rows: [string, object][] = [
    ['coach_activity', { coach_email: stranger, event: 'x' }],
    ['workout_logs', { client_email: stranger, log_date: '2026-03-01' }],
    ['client_notes', { coach_email: stranger, client_email: stranger, body: 'x' }],
    ['signed_documents', { client_email: stranger }],
    ['studio_slots', { owner_email: stranger, slot_start: '2099-03-01' }],
  ]
  // PostgreSQL gives the code 42501 both for a missing privilege and for a row that breaks a row
  // rule, so the check doesn't depend on which of the two refuses.
  for (const [table, row] of rows)
    await expect(write(stranger, table, row), table).rejects.toMatchObject({ code: '42501' })
  expect((await write(stranger, 'push_tokens', { user_email: stranger })).count).toBe(1)
  const signUp = { email: stranger, role: 'pending', name: 'תמר גולן', phone: '052-5550198' }
  const long = { tagline: 'x'.repeat(10_000) }
  // The same sign-up is refused with the long tagline and accepted without it, so the tagline is
  // the reason. The update below checks that the text can't be added afterwards either.
  await expect(write(stranger, 'coaches', { ...signUp, ...long })).rejects.toThrow('הטקסט ארוך מדי')
  expect((await write(stranger, 'coaches', signUp)).count).toBe(1)
  const change = db.as(stranger, (sql) => sql`update coaches set ${sql(long)} where email = ${stranger}`)
  await expect(change).rejects.toThrow('הטקסט ארוך מדי')

  // Without a row in clients the trainee differs from the stranger above by their past with a
  // coach, and may go on logging.
  await db.as(coach, (sql) => sql`delete from clients where email = ${trainee}`)
  expect(
    (await write(trainee, 'workout_logs', { client_email: trainee, log_date: '2026-03-02' })).count,
  ).toBe(1)
  // The tests below update this client by address and would find 0 rows without it.
  await db.sql`insert into clients ${db.sql({ email: trainee, coach_email: coach, coaching_start: '2026-01-01', coaching_end: '2099-01-01' })}`
})

test('a date that no page can show is refused everywhere', async () => {
  // In each statement $1 is the day, sent as text and cast to a date by PostgreSQL.
  const ways: [string, string][] = [
    [coach, `select save_cycle('${trainee}', 'natural', 'cut', '', $1::date, '[]')`],
    [coach, `select issue_receipt('${trainee}', 100, 'ליווי', $1::date)`],
    [coach, `select add_income('הרצאה', 100, $1::date)`],
    [coach, `update clients set coaching_end = $1::date where email = '${trainee}'`],
    [
      trainee,
      `insert into progress_entries (client_email, date, weight) values ('${trainee}', $1::date, 70)`,
    ],
  ]
  for (const [who, question] of ways) {
    const ask = (day: string) => db.as(who, (sql) => sql.unsafe(question, [day]))
    // All four are valid for PostgreSQL's type date, so the cast lets them pass and the schema has
    // to refuse them. Which of the two messages appears depends on the statement.
    for (const day of ['infinity', '-infinity', '0044-03-15 BC', '12026-01-01'])
      await expect(ask(day), `${question} ${day}`).rejects.toThrow(/אין תאריך כזה|התאריך הזה עוד לא הגיע/)
    // The same statement must work with an ordinary date. Otherwise a mistake in the statement
    // could pass for a refusal.
    await ask('2026-12-28')
  }
})

test('an account that has written far too much can go on tomorrow, and nobody else notices', async () => {
  // One statement writes many rows, each on a day of its own from 2020-01-02. The content of
  // exercises is a JSON text of the given length.
  const log = (who: string, rows = 1, letters = 1) =>
    db.as(
      who,
      (sql) => sql`insert into workout_logs (client_email, log_date, exercises)
        select ${who}, date '2020-01-01' + i, to_jsonb(repeat('x', ${letters})) from generate_series(1, ${rows}) i`,
    )
  // This is 600 × 90,000 = 54,000,000 letters, and the account still isn't full.
  await log(trainee, 600, 90_000)
  expect(await db.sql`select full_at from private.written where email = ${trainee}`).toEqual([
    { full_at: null },
  ])
  // Sets the counter close to its limit, which saves writing that much for real. The next large
  // write passes the limit and still succeeds; the one after it is refused, even with a single
  // letter.
  await db.sql`update private.written set portions = 49`
  await db.sql`insert into coaches (email, role) values (${trainee}, 'pending')` // anybody can sign up as a coach
  await log(trainee, 600, 90_000)
  await expect(log(trainee)).rejects.toThrow('אפשר להמשיך מחר')
  // The limit belongs to the account and not to a table: after too many workouts, a change of the
  // phone number is refused too.
  await expect(
    db.as(trainee, (sql) => sql`update clients set phone = '1' where email = ${trainee}`),
  ).rejects.toThrow('אפשר להמשיך מחר')
  expect((await log(otherTrainee)).count).toBe(1)
  // The server changes both clients, also the row of the full account. What counts is who writes,
  // not whose row it is.
  expect((await db.as('server', (sql) => sql`update clients set phone = '1'`)).count).toBe(2)
  // Moving the counter to yesterday has the effect of waiting until tomorrow.
  await db.sql`update private.written set day = day - 1`
  expect((await log(trainee)).count).toBe(1)
})

test('nobody closes a list for others: each person adds only so many rows a day, and can still delete them', async () => {
  // Returns the number of added rows or the text of the error. A refused request thus doesn't
  // reject, and Promise.all below can collect all 60 answers.
  const ask = (who: string, rows = 1) =>
    db
      .as(
        who,
        (sql) => sql`insert into token_requests (coach_email, tokens, price)
          select ${who}, 250, 100 from generate_series(1, ${rows})`,
      )
      .then(
        ({ count }) => count,
        ({ message }) => message,
      )
  const full = 'הוספת היום יותר מדי פריטים מהסוג הזה. אפשר להמשיך מחר.'
  // The 4,000 rows come in one statement and are refused together. They don't use up the day
  // either, since at least 20 of the single requests below still succeed.
  expect(await ask(coach, 4000)).toBe(full)
  const answers = await Promise.all(Array.from({ length: 60 }, () => ask(coach)))
  const stored = answers.filter((answer) => answer === 1).length
  expect(stored).toBeGreaterThanOrEqual(20)
  expect(stored).toBeLessThan(40) // those at the same moment may finish
  // The count is kept for each person, so another coach can still add a row to the same table.
  expect([await ask(coach), await ask(otherCoach)]).toEqual([full, 1])
  await db.sql`update private.rows_added set day = day - 1`
  expect(await ask(coach)).toBe(1)

  const log = (rows: number) =>
    db.as(
      trainee,
      (sql) => sql`insert into food_logs (client_email, log_date, food_name)
        select ${trainee}, '2026-01-01', 'x' from generate_series(1, ${rows})`,
    )
  expect((await log(1900)).count).toBe(1900) // five years of workouts, or a long day
  await expect(log(100_000)).rejects.toThrow(full)
  const today = israelToday().ymd
  // The upsert below leaves the number of an existing counter as it is, so this line sets it. The
  // old full_at shows that the list was full long before the next insert, which can't pass as one
  // of the same moment.
  await db.sql`update private.rows_added set number = 20000, full_at = '2020-01-01' where place = 'food_logs'`
  await db.sql`insert into private.rows_added values (${trainee}, 'food_logs', ${today}, 20000, '2020-01-01')
    on conflict (email, place) do update set day = ${today}, full_at = excluded.full_at`
  await expect(log(1)).rejects.toThrow(full)
  // Deleting works while the list is full. The count of 1,900 also shows that the refused inserts
  // left no rows behind.
  expect((await db.as(trainee, (sql) => sql`delete from food_logs`)).count).toBe(1900)

  // Removing a deputy writes to the trainees whose meetings are cancelled.
  await db.sql`insert into private.rows_added values (${coach}, 'messages', ${today}, 10000, '2020-01-01')
    on conflict (email, place) do update set day = ${today}, full_at = excluded.full_at`
  const meeting = { coach_email: deputy, client_email: trainee, starts_at: '2099-01-01' }
  await db.sql`insert into coach_meetings ${db.sql(meeting)}`
  // The coach's counter for messages is full, yet the removal must succeed and the trainee must
  // still be told. If the message were refused, the whole removal would be rolled back.
  const removed = await db.as(coach, (sql) => sql`delete from coach_deputies where deputy_email = ${deputy}`)
  expect(removed.count).toBe(1)
  const told = await db.sql`select from messages where content like '❌ הפגישה עם%'`
  expect(told).toHaveLength(1)
  await db.sql`insert into coach_deputies ${db.sql({ senior_email: coach, deputy_email: deputy })}`
  // Clears the full counters, so that the tests below can write messages again.
  await db.sql`delete from private.rows_added`
})

test('a board has 1,000 exercises of each trainee, the latest', async () => {
  const sets = [{ weight: '50', reps: '8' }]
  // The names run on from the given number: x0 to x699 on the first day and x700 to x1399 on the
  // second. No exercise repeats, so 1,400 compete for 1,000 places.
  const log = (log_date: string, from: number) => {
    const exercises = Array.from({ length: 700 }, (_, place) => ({ name: `x${from + place}`, sets }))
    return db.as(
      otherTrainee,
      (sql) =>
        sql`insert into workout_logs ${sql({ client_email: otherTrainee, log_date, exercises: sql.json(exercises) })}`,
    )
  }
  await log('2026-02-01', 0)
  await log('2026-02-02', 700)
  const [held] = await db.sql`
    select count(*)::int as all, count(*) filter (where log_date = '2026-02-02')::int as latest
    from best_sets where client_email = ${otherTrainee}`
  // All 700 of the later day stay, which leaves 300 places for the 700 of the day before.
  expect(held).toEqual({ all: 1000, latest: 700 })
})

test('chats, communities, branding and questionnaires take only files that were uploaded here', async () => {
  // The last of the writes below changes a questionnaire as this coach, who needs the role of an
  // admin for it. One form must exist, because that update has no condition and has to count 1.
  await db.sql`update coaches set role = 'admin' where email = ${otherCoach}`
  await db.sql`insert into intake_forms (full_name) values ('דנה')`
  const own = 'https://coaching.example/storage/v1/public/client-files/messages/a/1.jpg'
  const thread = { coach_email: coach, client_email: trainee, sender_email: trainee }
  const writes: [string, (url: string) => ReturnType<typeof db.as>][] = [
    [
      'messages',
      (file_url) => db.as(trainee, (sql) => sql`insert into messages ${sql({ ...thread, file_url })}`),
    ],
    [
      'group_messages',
      (file_url) =>
        db.as(
          trainee,
          (sql) =>
            sql`insert into group_messages ${sql({ coach_email: coach, sender_email: trainee, file_url })}`,
        ),
    ],
    [
      'feed_posts',
      (image_url) =>
        db.as(
          trainee,
          (sql) =>
            sql`insert into feed_posts ${sql({ coach_email: coach, author_email: trainee, image_url })}`,
        ),
    ],
    [
      'coaches',
      (logo_url) =>
        db.as(coach, (sql) => sql`update coaches set ${sql({ logo_url })} where email = ${coach}`),
    ],
    [
      'intake_forms',
      (payment_proof_url) =>
        db.as(otherCoach, (sql) => sql`update intake_forms set ${sql({ payment_proof_url })}`),
    ],
  ]
  for (const [table, write] of writes) {
    expect(await write(own), table).toMatchObject({ count: 1 })
    // The second address has the path of our storage in its query. A check that looks for this
    // path anywhere in the text would accept it.
    for (const foreign of ['https://evil.example/1.jpg', 'https://evil.example/?/storage/v1/public/1.jpg'])
      await expect(write(foreign), table).rejects.toThrow('שהועלה לכאן')
  }
})
