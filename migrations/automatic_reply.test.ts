/*
 * Tests automatic replies to trainees from the message to the stored answer, against one database
 * that all tests here share. Inserting a message queues a question; a run then claims it once it
 * is due and either stores a reply, releases it after a failure or leaves it to the coach. The
 * helpers at the top call these database functions as the server and write messages as their
 * sender. Time is never waited for: tests move the stored times into the past instead. Tests that
 * change coaches, clients or table names put them back, since only the tables of messages, queue,
 * logs and notices are emptied in between. The last group covers buying hours with credits.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { whoMay } from '../tests/access.ts'
import { smallWorld } from '../tests/database.ts'
import { coach, deputy, otherCoach, otherTrainee, owner, trainee } from '../tests/people.ts'

const db = await smallWorld()

// The coach can read the log of replies, but not the queue itself. Everything else in both tables
// is left to the owner.
whoMay(db, {
  autopilot_queue: {
    row: { coach_email: coach, client_email: trainee, process_after: '2026-03-01' },
    change: { processing: true },
    read: 'owner',
    insert: 'owner',
    update: 'owner',
    delete: 'owner',
  },
  autopilot_logs: {
    row: { coach_email: coach, client_email: trainee },
    change: { escalated: true },
    read: 'coach owner',
    insert: 'owner',
    update: 'owner',
    delete: 'owner',
  },
})

/**
 * Sets the switch and the end of the hours together, because a question is queued only if both
 * allow it. The default end is far enough away to count as hours left.
 */
const hours = (active: boolean, until = '2099-01-01') =>
  db.sql`update coaches set autopilot_active = ${active}, autopilot_until = ${until} where email = ${coach}`

beforeEach(async () => {
  // Restarting the ids matters as much as emptying the tables: the tests refer to their first
  // question as 1 and to the next one as 2.
  await db.sql`truncate autopilot_queue, autopilot_logs, messages, token_usage, coach_notifications restart identity`
  await hours(true)
})

/**
 * Inserts as the sender, so the sender's own rights apply. `more` is spread last and can therefore
 * replace the defaults, as the message in the coach's own chat does with client_email.
 */
const write = (sender_email: string, content: string | null, more = {}) =>
  db.as(sender_email, (sql) => {
    const message = { coach_email: coach, client_email: trainee, sender_email, content, ...more }
    return sql`insert into messages ${sql(message)}`
  })
/**
 * Reduces processed_at to a yes or no, so that whole rows can be compared without knowing the
 * time.
 */
const queued = () => db.sql`
  select message_text, processing, processed_at is not null as done, skipped from autopilot_queue order by id`
/**
 * Ends the wait of every queued question at once, in place of the two minutes.
 */
const due = () => db.sql`update autopilot_queue set process_after = now() - interval '1 second'`
const run = async (question: string, ...values: (string | number)[]) =>
  db.as('server', (sql) => sql.unsafe(question, values))
/**
 * The ids become an array literal: claim(1) sends {1}, and claim() sends {}. Questions named here
 * are claimed before they are due, the others only afterwards.
 */
const claim = async (...dangerous: number[]) =>
  (
    await run('select id::int, message_text, state from claim_replies($1::text::bigint[])', `{${dangerous}}`)
  ).map((item) => ({ ...item }))
/**
 * Returns a number if the reply was stored and null if it was refused. Of the token counts, 100
 * and 20 are added up to the 120 in the log, while 138 is what is billed. The last argument is the
 * notice for the coach, here none.
 */
const store = async (id: number, text = 'אורז ועוף') =>
  (await run(`select store_reply($1, $2, 'm', 100, 20, 138, null)::int as id`, id, text))[0]!.id
/**
 * Gives a claimed question back after a failed attempt. The result is the address of whoever was
 * alerted, or null if nobody was.
 */
const release = async (id: number) => (await run('select release_reply($1) as told', id))[0]!.told
/**
 * Closes a question without a reply and returns who was notified, or null. If no text is given,
 * the notice carries the question's own words.
 */
const leave = async (id: number, notice: string, text = '') =>
  (await run(`select leave_reply($1, $2, nullif($3, '')) as told`, id, notice, text))[0]!.told
const told = async () =>
  (
    await db.sql`select coach_email, data ->> 'kind' as kind, data ->> 'text' as text from coach_notifications order by id`
  ).map(({ coach_email, kind, text }) => [coach_email, kind, text])

test('a trainee’s question is queued for two minutes while the coach has hours left', async () => {
  // Each of the next six messages fails one condition: the hours have ended, the switch is off,
  // there is only a file and no text, the message is automatic, or it comes from the coach or the
  // deputy.
  await hours(true, '2020-01-01')
  await write(trainee, 'מה אוכלים?')
  await hours(false)
  await write(trainee, 'מה אוכלים?')
  await hours(true)
  await write(trainee, null, { file_url: 'https://example.test/storage/v1/public/client-files/voice.webm' })
  await write(trainee, '⚖️ שקילות השבוע — דנה\n…', { is_automatic: true })
  await write(coach, 'היי')
  await write(deputy, 'היי')
  expect(await queued()).toEqual([])
  await write(trainee, 'מה אוכלים?')
  // Both times come from the same row, so the 120 seconds are exact however slowly the test runs.
  expect(
    await db.sql`select coach_email, client_email, message_text,
      extract(epoch from process_after - created_at)::int as delay from autopilot_queue`,
  ).toEqual([{ coach_email: coach, client_email: trainee, message_text: 'מה אוכלים?', delay: 120 }])

  // Makes the coach a client of their own. Sender and client are then the same address, yet a note
  // to oneself must not be queued, so the count stays at 1.
  const period = { coaching_start: '2026-01-01', coaching_end: '2099-01-01' }
  await db.sql`insert into clients ${db.sql({ email: coach, coach_email: coach, ...period })}`
  await write(coach, 'לעצמי', { client_email: coach })
  expect(await queued()).toHaveLength(1)
})

test('a message is sent even if its automatic reply can’t be queued', async () => {
  // With its table gone, queueing is bound to fail, and the insert of the message must survive
  // that. The name is restored below for the tests that follow.
  await db.sql`alter table autopilot_queue rename to autopilot_queue_gone`
  await write(trainee, 'שולחת')
  expect(await db.sql`select from messages`).toHaveLength(1)
  await db.sql`alter table autopilot_queue_gone rename to autopilot_queue`
})

test('several short lines become one question, and the wait starts again with each line', async () => {
  await write(trainee, 'היי')
  // Makes the question due now. Otherwise the wait from the first line would still be nearly two
  // minutes, and the check for a restarted wait would pass without any restart.
  await db.sql`update autopilot_queue set created_at = now() - interval '1 minute', process_after = now()`
  // The two lines arrive in parallel and must neither overwrite each other nor open a second
  // question. Their order is open, which is why the lines are sorted before they are compared.
  await Promise.all([
    write(trainee, 'תראה', {
      file_url: 'https://example.test/storage/v1/public/client-files/a.jpg',
      file_name: 'a.jpg',
    }),
    write(trainee, null, {
      file_url: 'https://example.test/storage/v1/public/client-files/v.webm',
      file_name: 'voice-note.webm',
    }),
  ])
  // A restarted wait is 120 seconds; asking for more than 110 leaves ten seconds for a slow run.
  const [item] =
    await db.sql`select message_text, process_after > now() + interval '110 seconds' as later from autopilot_queue`
  expect(item!.message_text.split('\n').sort()).toEqual(['[הודעה קולית]', 'היי', 'תראה [קובץ]'].sort())
  expect([item!.later, (await queued()).length]).toEqual([true, 1])
})

test('a reminder in the coach’s name answers nothing', async () => {
  await write(trainee, 'מה אוכלים?')
  await due()
  // An ordinary message from the coach would close the waiting question. This one is marked as
  // automatic, so the question must still be claimed with the state "reply".
  await write(coach, '⚖️ הגיע הזמן לעדכון השבועי', { is_automatic: true })
  expect(await claim()).toMatchObject([{ message_text: 'מה אוכלים?', state: 'reply' }])
})

test.each([false, true])(
  'a question that the coach has answered doesn’t come back with a later line; claimed before the answer: %s',
  async (isHeld) => {
    await write(trainee, 'כואב חזק בכתף')
    await due()
    // If the question is already held when the coach answers, its run finds out on release: nobody
    // is alerted, and the question isn't put back in the queue. Both variants must end with the
    // same two rows.
    if (isHeld) await claim()
    await write(coach, 'תעצרי היום')
    await write(trainee, 'תודה!')
    if (isHeld) expect(await release(1)).toBeNull()
    expect(await queued()).toEqual([
      { message_text: 'כואב חזק בכתף', processing: false, done: true, skipped: true },
      { message_text: 'תודה!', processing: false, done: false, skipped: false },
    ])
  },
)

test('only one of two parallel runs answers, and the reply is stored with its ledger and log rows', async () => {
  await write(trainee, 'מה אוכלים?')
  expect(await claim()).toEqual([])
  await due()
  // Both runs compete for the same due question. Flattening their results shows that one got it
  // and the other got an empty list.
  const claimed = (await Promise.all([claim(), claim()])).flat()
  expect(claimed).toEqual([{ id: 1, message_text: 'מה אוכלים?', state: 'reply' }])
  // Question 1 is held at this moment, so the new line opens question 2 and isn't swallowed by the
  // reply to the first.
  await write(trainee, 'ועוד משהו')
  // Storing twice must give one reply and one null. The default sort compares as text, which puts
  // 1 before null.
  expect((await Promise.all([store(1), store(1)])).sort()).toEqual([1, null])

  expect(await db.sql`select sender_email, content, tokens_used from messages where is_ai_reply`).toEqual([
    { sender_email: coach, content: 'אורז ועוף', tokens_used: 138 },
  ])
  // The reply is entered with an amount of 0: its 138 tokens are named in the label, but no
  // credits are taken, as the hours were paid for beforehand.
  expect(await db.sql`select amount, kind, label from token_usage`).toEqual([
    { amount: 0, kind: 'autopilot', label: 'תשובה ל-דנה מזרחי (138 טוקני AI · כלול במנוי)' },
  ])
  expect(await db.sql`select client_message, total_tokens, tokens_billed from autopilot_logs`).toEqual([
    { client_message: 'מה אוכלים?', total_tokens: 120, tokens_billed: 138 },
  ])
  expect(await queued()).toEqual([
    { message_text: 'מה אוכלים?', processing: false, done: true, skipped: false },
    { message_text: 'ועוד משהו', processing: false, done: false, skipped: false },
  ])
})

test('nobody gets an automatic reply after the coach’s own, after leaving the coach, or once it is off', async () => {
  const left = () => db.sql`update clients set coach_email = ${otherCoach} where email = ${trainee}`
  const off = () =>
    db.as(coach, (sql) => sql`update coaches set autopilot_active = false where email = ${coach}`)
  const removed = () => db.sql`update coaches set role = 'pending' where email = ${coach}`
  // Each case holds its name, the event that stops the reply, the state a later claim reports, and
  // who is alerted. The alert follows the responsibility: to the new coach after a move, to the
  // owner if the coach was removed, and to nobody if the coach has answered.
  const cases: [string, () => Promise<unknown>, string, string | null][] = [
    ['the coach answered', () => write(coach, 'אורז'), 'answered', null],
    ['the trainee has another coach', left, 'over', otherCoach],
    ['switched off', off, 'over', coach],
    ['the owner removed the coach', removed, 'over', owner],
  ]
  for (const [why, stop, state, rings] of cases) {
    for (const isHeld of [false, true]) {
      // Each pass starts from a fresh question. The coach's role isn't reset here, which is why
      // the case that changes it comes last.
      await db.sql`truncate autopilot_queue, messages, coach_notifications restart identity`
      await db.sql`update clients set coach_email = ${coach} where email = ${trainee}`
      await hours(true)
      await write(trainee, 'קשה לי לנשום')
      await due()
      // Either the question is claimed before the event, and only storing can notice it, or
      // afterwards, and the claim already reports it. Storing must refuse in both.
      if (isHeld) await claim()
      await stop()
      if (!isHeld) expect([why, await claim()]).toMatchObject([why, [{ state }]])
      expect([why, isHeld, await store(1)]).toEqual([why, isHeld, null])
      // A cry for help still reaches somebody.
      expect([why, await leave(1, 'urgent_question')]).toEqual([why, rings])
      expect(await told()).toEqual(rings ? [[rings, 'urgent_question', 'קשה לי לנשום']] : [])
      expect([why, await queued()]).toMatchObject([why, [{ done: true, skipped: true }]])
    }
  }
  // Undoes the move and the removal for the tests that follow.
  await db.sql`update clients set coach_email = ${coach} where email = ${trainee}`
  await db.sql`update coaches set role = 'studio_owner' where email = ${coach}`
})

test('a dangerous question doesn’t wait, and further lines delay no question for more than five minutes', async () => {
  await write(trainee, 'היי')
  // Id 2 doesn't exist yet, and question 1 isn't due, so naming the wrong id must not release it
  // early.
  expect(await claim(2)).toEqual([])
  expect(await claim(1)).toMatchObject([{ id: 1, state: 'reply' }])
  expect(await claim(1)).toEqual([]) // another run holds it
  await write(trainee, 'עוד שאלה')
  // A further line would normally set the wait back to two minutes. Asked four minutes ago, the
  // question has only one minute left of its five, so it must be due within a minute.
  await db.sql`update autopilot_queue set asked_at = now() - interval '4 minutes' where id = 2`
  await write(trainee, 'וגם')
  expect(
    await db.sql`select process_after <= now() + interval '1 minute' as soon from autopilot_queue where id = 2`,
  ).toEqual([{ soon: true }])
})

// The changes are made after queueing, since a question wouldn't be queued at all once the hours
// have ended. 61 minutes is just past the hour allowed for a reply; a question is also late 11
// minutes after the hours ended.
test.each([
  ['asked more than an hour ago', 'update autopilot_queue set created_at = $1', '61 minutes'],
  ['the bought hours have ended', 'update coaches set autopilot_until = $1', '11 minutes'],
])('a question is left to the coach if it is too late for a reply: %s', async (_why, change, age) => {
  await write(trainee, 'מה אוכלים?')
  await due()
  // parseInt reads the number at the start of the text, so "61 minutes" becomes a time 61 × 60,000
  // milliseconds ago.
  await db.sql.unsafe(change, [new Date(Date.now() - Number.parseInt(age, 10) * 60_000)])
  expect(await claim()).toMatchObject([{ id: 1, state: 'late' }])
  // The second call returns null because the question is already closed, so the coach gets a
  // single notice.
  expect([await leave(1, 'question'), await leave(1, 'question')]).toEqual([coach, null])
  expect(await told()).toEqual([[coach, 'question', 'מה אוכלים?']])
})

test('after five minutes of failures the coach is told once, the attempts go on for an hour, and new words ring again', async () => {
  // Moves the start of the failures into the past, so that the limits of five minutes and one hour
  // can be passed at will.
  const failing = (time: string) =>
    db.sql`update autopilot_queue set failing_since = now() - ${time}::interval`
  const alarm = (text: string) => [coach, 'urgent_question', text]
  // One complete failed attempt: the question is made due, claimed and released. The result is
  // whoever the release alerted.
  const again = async (id: number) => {
    await due()
    expect(await claim()).toMatchObject([{ id, state: 'reply' }])
    return release(id)
  }
  await write(trainee, 'מה אוכלים?')
  expect(await again(1)).toBeNull()
  await failing('6 minutes')
  // At six minutes the first release alerts the coach, and the next one stays silent although the
  // failures go on.
  expect([await again(1), await again(1)]).toEqual([coach, null])
  expect(await told()).toEqual([alarm('מה אוכלים?')])

  await write(trainee, 'הלו?') // waits in the same question
  // The added line makes the question count as new: no alarm at first, and then another one once
  // it has failed for over five minutes.
  expect(await again(1)).toBeNull()
  await failing('6 minutes')
  await due()
  await claim()
  await write(trainee, 'יש שם מישהו?') // waits in one of its own, until the first attempt has failed
  // Releasing question 1 also joins it with question 2, which was opened while it was held. The
  // joined question lives on under id 2.
  expect(await release(1)).toBe(coach)
  expect(await queued()).toEqual([
    { message_text: 'מה אוכלים?\nהלו?\nיש שם מישהו?', processing: false, done: false, skipped: false },
  ])
  await failing('6 minutes')
  expect(await again(2)).toBe(coach)
  // After more than an hour the question is given up: it is closed as skipped, without a further
  // alarm. That leaves three alarms in all, one for each time new words came in.
  await failing('61 minutes')
  expect(await again(2)).toBeNull()
  expect(await queued()).toMatchObject([{ done: true, skipped: true }])
  expect(await told()).toHaveLength(3)
})

test('a question is searched for cries for help once, and again together with each further line', async () => {
  const unsearched = async () =>
    (await run('select message_text from unsearched_questions()')).map(({ message_text }) => message_text)
  await write(trainee, 'אני כבר לא רוצה')
  // The calls in the array run one after the other, so the second shows that the first has marked
  // the question as searched.
  expect([await unsearched(), await unsearched()]).toEqual([['אני כבר לא רוצה'], []])
  await write(trainee, 'לחיות')
  expect([await unsearched(), await unsearched()]).toEqual([['אני כבר לא רוצה\nלחיות'], []])
})

test('a short cry for help is searched before the long texts that others sent earlier', async () => {
  // Queues 20 texts of 5 × 3000 = 15,000 characters ahead of the short one. It must be in the
  // first batch all the same.
  await db.sql`insert into autopilot_queue (coach_email, client_email, message_text, process_after)
    select ${otherCoach}, ${otherTrainee}, repeat('ארוך ', 3000), now() from generate_series(1, 20)`
  await write(trainee, 'הצילו')
  const found = await run('select id::int from unsearched_questions() where message_text = $1', 'הצילו')
  expect(found).toHaveLength(1)
})

test('what would make a waiting question too long begins a new one, and a name of 290 letters fits into the ledger', async () => {
  // With a line break and the six characters of the second line, this would grow to 20,002
  // characters, which is too long. The second line therefore opens a new question, and the third
  // joins that one.
  const long = 'א'.repeat(19_995)
  for (const line of [long, 'הצילו!', 'מהר']) await write(trainee, line)
  expect((await queued()).map(({ message_text }) => message_text)).toEqual([long, 'הצילו!\nמהר'])
  await due()
  await claim()
  await release(1) // can't be joined with anything
  expect(await queued()).toHaveLength(2)
  // The label in the ledger contains the trainee's name. If it didn't fit, storing the reply would
  // fail with it.
  await db.sql`update clients set name = ${'ש'.repeat(290)} where email = ${trainee}`
  expect(await store(2)).toEqual(expect.any(Number))
  await db.sql`update clients set name = 'דנה מזרחי' where email = ${trainee}`
})

test('an alarm because the AI didn’t answer ends when it does, unless the question is dangerous', async () => {
  const open = async () => (await db.sql`select from coach_notifications where is_open`).length
  // Pairs the notice that comes with the late reply with the number of alarms still open
  // afterwards.
  for (const [notice, left] of [
    ['urgent_question', 1],
    ['concern', 1], // in its place
    ['question', 0],
    [null, 0],
  ] as const) {
    await db.sql`truncate autopilot_queue, coach_notifications restart identity`
    await write(trainee, 'מה אוכלים?')
    // Six minutes of failures make the next release raise the alarm whose end is tested here.
    await db.sql`update autopilot_queue set failing_since = now() - interval '6 minutes'`
    await due()
    await claim()
    expect([await release(1), await open()]).toEqual([coach, 1])
    // In the last case both parameters of nullif are equal, so the reply is stored with no notice
    // at all.
    await run('select store_reply(1, $1, $1, 1, 1, 1, nullif($2, $3))', 'אורז', notice ?? '', '')
    expect([notice, await open()]).toEqual([notice, left])
  }
})

test('a question held by an interrupted run is free again after ten minutes', async () => {
  await write(trainee, 'מה אוכלים?')
  await due()
  await claim()
  const heldFor = (time: string) => db.sql`update autopilot_queue set claimed_at = now() - ${time}::interval`
  // The question stays due throughout, so only the age of the claim decides: nine minutes still
  // blocks others, eleven no longer does.
  await heldFor('9 minutes')
  expect(await claim()).toEqual([])
  await heldFor('11 minutes')
  expect(await claim()).toHaveLength(1)
})

describe('hours of automatic replies', () => {
  const buy = (me: string, hours: number | null) =>
    db.as(me, async (sql) => (await sql`select buy_autopilot_hours(${hours}) as answer`)[0]!.answer)
  // Runs after the outer beforeEach, which has emptied the ledger and set hours far into the
  // future. The wallet may exist from an earlier test, hence the update on conflict.
  beforeEach(async () => {
    await db.sql`insert into coach_tokens (coach_email, balance) values (${coach}, 1000)
      on conflict (coach_email) do update set balance = 1000`
  })
  const ledger = () => db.sql`select amount, kind, label, balance_after from token_usage order by id`
  // Rounding to whole hours hides the moments between the purchase and this query.
  const hoursLeft = async () => {
    const [row] = await db.sql`
      select extract(epoch from autopilot_until - now()) / 3600 as hours, autopilot_active, autopilot_plan
      from coaches where email = ${coach}`
    return { ...row, hours: Math.round(Number(row!.hours)) }
  }

  test('are added to the hours left, even after switching off, and begin now if none are left', async () => {
    // Added to the old end, ten hours would leave only one. The expected 10 shows that the time is
    // counted from now.
    await db.sql`update coaches set autopilot_until = now() - interval '9 hours' where email = ${coach}`
    expect(await buy(coach, 10)).toMatchObject({ ok: true, balance: 890, until: expect.any(String) })
    expect(await hoursLeft()).toEqual({ hours: 10, autopilot_active: true, autopilot_plan: '10h' })
    await db.as(coach, (sql) => sql`update coaches set autopilot_active = false where email = ${coach}`)
    // Switching off doesn't forfeit hours: 10 + 3 = 13. The balance falls from 890 to 850, so
    // these three hours cost 40 credits, after 110 for the first ten.
    expect(await buy(coach, 3)).toMatchObject({ ok: true, balance: 850 })
    expect(await hoursLeft()).toEqual({ hours: 13, autopilot_active: true, autopilot_plan: '3h' })
    expect((await ledger())[1]).toEqual({
      amount: 40,
      kind: 'subscription',
      label: 'מנוי מאמן אוטומטי — 3 שעות',
      balance_after: 850,
    })
  })

  test('are not switched on if the wallet has too few credits', async () => {
    // Switched off first, so that a refused purchase that turned the replies on anyway would be
    // noticed.
    await db.sql`update coaches set autopilot_active = false where email = ${coach}`
    expect(await buy(coach, 100)).toEqual({ ok: false, reason: 'insufficient', balance: 1000 })
    expect(await hoursLeft()).toMatchObject({ autopilot_active: false })
  })

  // Invalid requests raise an error, unlike a wallet with too few credits, which gives an answer
  // with ok: false. 721 is the first number above the limit.
  test.each([
    [coach, 0, 'הזן מספר שעות תקין'],
    [coach, null, 'הזן מספר שעות תקין'],
    [coach, 721, 'מקסימום 720 שעות'],
    [trainee, 1, 'אין ארנק לחשבון הזה'],
  ])('%s, %s hours: %s', async (me, hours, message) => {
    await expect(buy(me, hours)).rejects.toThrow(message)
  })
})
