/*
 * These tests check, on a real database, what reaches a coach or the owner and who may write it:
 * notifications, alerts, the activity trail, meetings, the community feed and scheduled messages.
 * `whoMay` goes through the rights on each table, and the tests after it act as one person at a
 * time through `db.as`, with `db.sql` preparing rows and reading the outcome. Nearly all of them
 * share one database and clear what they count, so a test that changes trainees or notices has to
 * restore or empty them. The upgrade test opens a database of its own.
 */
import type { ISql } from 'postgres'
import { expect, test } from 'vitest'
import { migrate } from '../backend/database/migrate.ts'
import { whoMay } from '../tests/access.ts'
import { databaseOf100, smallWorld } from '../tests/database.ts'
import { coach, deputy, otherCoach, otherTrainee, owner, trainee } from '../tests/people.ts'

const db = await smallWorld()
// The likes and reports in this file refer to post 900, so it must exist before them and stay.
// `overriding system value` lets the insert choose an id that the database would otherwise
// generate.
await db.sql`insert into feed_posts (id, coach_email, author_email) overriding system value values (900, ${coach}, ${trainee})`

const coachAndOwner = {
  read: 'coach owner',
  insert: 'coach owner',
  update: 'coach owner',
  delete: 'coach owner',
}

whoMay(db, {
  coach_notifications: {
    row: { coach_email: coach, client_email: trainee },
    change: { read: true },
    read: 'coach owner',
    insert: 'trainee',
    update: 'coach',
    delete: 'owner',
  },
  push_tokens: {
    row: { user_email: trainee },
    change: { onesignal_player_id: 'x' },
    read: 'trainee',
    insert: 'trainee',
    update: 'trainee',
    delete: 'trainee',
  },
  scheduled_messages: { row: { coach_email: coach }, change: { sent: true }, ...coachAndOwner },
  churn_alerts: {
    row: { coach_email: coach, client_email: trainee },
    change: { status: 'dismissed' },
    read: 'coach owner',
    insert: 'owner',
    update: 'coach owner',
    delete: 'owner',
  },
  assistant_log: {
    row: { coach_email: coach, query: 'מי לא התאמן?' },
    change: { answer: '' },
    ...coachAndOwner,
  },
  coach_activity: {
    row: { coach_email: coach, event: 'copy' },
    // Someone without an address tries the row under the coach's, since they have none of their
    // own to sign with.
    signed: (me) => ({ coach_email: me || coach }),
    change: { severity: 'info' },
    read: 'owner',
    insert: 'coach other-coach deputy studio-coach owner',
    update: 'nobody',
    delete: 'nobody',
  },
  coach_meetings: {
    row: { coach_email: coach, client_email: trainee, starts_at: '2026-03-01T10:00Z' },
    signed: (me) => ({ coach_email: me }),
    change: { status: 'done' },
    read: 'trainee coach owner',
    keeps: true,
    insert: 'coach deputy owner',
    update: 'coach owner',
    delete: 'coach owner',
  },
  feed_posts: {
    row: { coach_email: coach, author_email: trainee, content: 'שיא חדש' },
    signed: (me) => ({ author_email: me }),
    change: { content: '' },
    read: 'trainee coach owner',
    insert: 'trainee coach owner',
    update: 'nobody',
    delete: 'trainee coach owner',
  },
  feed_likes: {
    row: { post_id: 900, user_email: trainee },
    signed: (me) => ({ user_email: me }),
    change: { user_email: trainee },
    read: 'trainee coach owner',
    insert: 'trainee coach owner',
    update: 'trainee',
    delete: 'trainee',
  },
  feed_reports: {
    row: { post_id: 900, reporter_email: trainee, coach_email: coach, reason: 'אחר' },
    // The coach named here is the wrong one, and the row is accepted all the same: the database
    // takes the coach from the post, as a later test checks.
    signed: (me) => ({ reporter_email: me, coach_email: otherCoach }),
    change: { status: 'reviewed' },
    read: 'trainee coach owner',
    insert: 'trainee coach owner',
    update: 'owner',
    delete: 'nobody',
  },
  user_blocks: {
    row: { user_email: trainee, blocked_email: otherTrainee },
    change: { blocked_email: coach },
    read: 'trainee',
    insert: 'trainee',
    update: 'trainee',
    delete: 'trainee',
  },
})

test('nobody can add an activity row under another address, or one so long that the owner can’t load the list', async () => {
  const add = (row: object) =>
    db.as(coach, (sql) => sql`insert into coach_activity ${sql({ event: 'copy', ...row })}`)
  await expect(add({ coach_email: otherCoach })).rejects.toThrow('row-level security')
  // Ten thousand letters are too many for the `entry_is_short` constraint, so the coach's own
  // insert fails.
  const meta = db.sql.json({ text: 'x'.repeat(10_000) })
  await expect(add({ coach_email: coach, meta })).rejects.toThrow('entry_is_short')
  // An alert from the server with the same oversized details is kept, with `meta` emptied, so its
  // size can't make the alert itself disappear.
  await db.as('server', (sql) => sql`select raise_activity_alert(${coach}, 'export', '', ${meta}, 's', 'ua')`)
  expect(await db.sql`select event, meta from coach_activity where severity = 'alert'`).toEqual([
    { event: 'export', meta: {} },
  ])
  await db.sql`truncate coach_activity, coach_notifications`
})

test('a coach with many activity rows hides nobody else from the owner', async () => {
  // The coach's 500 alerts are all from the last few minutes, while the other coach's single one
  // is three days old. The newest 30 rows would all be 'copy'; the owner has to get 29 of them and
  // the 'export'.
  await db.sql`insert into coach_activity (coach_email, event, severity, created_at)
    select ${coach}, 'copy', 'alert', now() - i * interval '1 second' from generate_series(1, 500) i
    union all select ${otherCoach}, 'export', 'alert', now() - interval '3 days'`
  const latest = (who: string) =>
    db.as(who, (sql) => sql`select event from latest_activity(now() - interval '7 days', 'alert', 30)`)
  const events = (await latest(owner)).map(({ event }) => event)
  expect(events).toEqual([...Array(29).fill('copy'), 'export'])
  // The function returns nothing to a coach, even about themselves.
  expect(await latest(coach)).toEqual([])
  await db.sql`truncate coach_activity`
})

test('a device shows the notifications of whoever registered on it last', async () => {
  // Each person has one row, so registering again replaces their device.
  const register = (who: string, device: string) =>
    db.as(
      who,
      (sql) => sql`insert into push_tokens (user_email, onesignal_player_id) values (${who}, ${device})
        on conflict (user_email) do update set onesignal_player_id = excluded.onesignal_player_id`,
    )
  await register(trainee, 'shared phone')
  await register(otherTrainee, 'own phone')
  // The coach takes over the phone that the trainee registered, and the trainee's row goes, or the
  // coach's phone would keep getting the trainee's notifications. Registering a second time must
  // not remove the coach's own row.
  await register(coach, 'shared phone')
  await register(coach, 'shared phone')
  expect(
    await db.sql`select user_email as who, onesignal_player_id as device from push_tokens order by 1`,
  ).toEqual([
    { who: coach, device: 'shared phone' },
    { who: otherTrainee, device: 'own phone' },
  ])
})

test('a coach can mark a notification as read and an alert as done, but can’t rewrite them', async () => {
  // PostgreSQL checks rights on columns before it looks for rows, so this fails even if the tables
  // are empty. Table and column are pasted in as text because names can't be sent as parameters.
  for (const column of ['coach_notifications set data', 'churn_alerts set client_name'])
    await expect(db.as(coach, (sql) => sql.unsafe(`update ${column} = null`))).rejects.toThrow(
      'permission denied',
    )
})

test.each(['coach_notifications', 'coach_sales'])(
  '%s: what a trainee sends carries their own name',
  async (table) => {
    // The trainee signs with somebody else's name, and the database stores the one that belongs to
    // their address.
    const row = { client_email: trainee, coach_email: coach, client_name: 'איתי פרץ' }
    await db.as(trainee, (sql) => sql`insert into ${sql(table)} ${sql(row)}`)
    // Deleting with `returning` reads the row and clears the table in one step. It also proves
    // that there was exactly one row.
    expect(await db.sql`delete from ${db.sql(table)} returning client_name`).toEqual([
      { client_name: 'דנה מזרחי' },
    ])
  },
)

test('a workout that is saved twice notifies the coach once, never of a payment, and ends a warning', async () => {
  // The address and the start time identify a workout, so the second save below updates the first
  // one and doesn't add another.
  const log = { client_email: trainee, log_date: '2026-05-01', started_at: '2026-05-01T10:00:00Z' }
  const [alert] = await db.sql`insert into churn_alerts (client_email, coach_email)
    values (${trainee}, ${coach}) returning id`
  // The notice claims to be about a payment, but that kind is dropped on the way. The second save
  // changes the notification that is already there, so its 40 minutes become 41.
  for (const duration_min of [40, 41])
    await db.as(
      trainee,
      (
        sql,
      ) => sql`insert into workout_logs ${sql({ ...log, notice: { kind: 'payment_claim', duration_min } })}
        on conflict (client_email, started_at) do update set notice = excluded.notice`,
    )
  // `log_id` is taken out of the comparison because its value isn't known in advance. Anything in
  // `others` would be a second notification.
  const [row, ...others] = await db.sql`
    select coach_email, client_name, data - 'log_id' as data from coach_notifications where data ? 'log_id'`
  expect([row, others]).toEqual([
    { coach_email: coach, client_name: 'דנה מזרחי', data: { duration_min: 41 } },
    [],
  ])
  // The warning was open before the workout, and saving the workout has set it to 'over'.
  expect(await db.sql`delete from churn_alerts where id = ${alert!.id} returning status`).toEqual([
    { status: 'over' },
  ])
  await db.sql`delete from workout_logs`
  await db.sql`delete from coach_notifications`
})

test('a coach sees a deputy’s meetings, and nobody can meet a trainee who isn’t theirs', async () => {
  const meet = (who: string, client: string, more = {}) =>
    db.as(who, (sql) => {
      const row = { coach_email: who, client_email: client, starts_at: '2026-03-01T10:00Z', ...more }
      return sql`insert into coach_meetings ${sql(row)}`
    })
  await meet(deputy, trainee)
  const seen = await db.as(coach, (sql) => sql`select coach_email from coach_meetings`)
  expect(seen).toEqual([{ coach_email: deputy }])
  // The other trainee belongs to a different coach, so row-level security refuses the meeting.
  await expect(meet(coach, otherTrainee)).rejects.toThrow('row-level security')
  // The trainee is the coach's own here, so only the values can be wrong. 4 and 481 minutes are
  // both outside the allowed length, and 23514 is PostgreSQL's code for a failed check constraint.
  for (const wrong of [{ duration_min: 4 }, { duration_min: 481 }, { kind: 'fax' }, { status: 'late' }])
    await expect(meet(coach, trainee, wrong)).rejects.toMatchObject({ code: '23514' })
})

test('a coach can cancel a deputy’s meeting, but gets an error for any other change', async () => {
  const [row] =
    await db.sql`insert into coach_meetings ${db.sql({ coach_email: deputy, client_email: trainee, starts_at: '2099-03-01T10:00Z' })}
    returning id`
  const change = (who: string, values: object) =>
    db.as(
      who,
      async (sql) => (await sql`update coach_meetings set ${sql(values)} where id = ${row!.id}`).count,
    )
  // The coach can see the deputy's meeting, so a forbidden change has to fail loudly. Otherwise
  // the screen could take it for saved.
  await expect(change(coach, { topic: 'אחר' })).rejects.toMatchObject({ code: '42501' })
  // Putting their own address on the meeting in the same update doesn't get the coach around the
  // rule.
  await expect(change(coach, { status: 'done', coach_email: coach })).rejects.toMatchObject({ code: '42501' })
  expect([await change(coach, { status: 'cancelled' }), await change(deputy, { topic: 'שלי' })]).toEqual([
    1, 1,
  ])
  // For these two, the update finds no row that it may change: it reports 0 and raises no error.
  expect([await change(trainee, { status: 'done' }), await change(otherCoach, { status: 'done' })]).toEqual([
    0, 0,
  ])
})

test('removing a trainee cancels their upcoming meetings', async () => {
  await db.sql`delete from coach_meetings`
  const removed = {
    email: 'removed@example.test',
    coach_email: coach,
    coaching_start: '2026-01-01',
    coaching_end: '2099-01-01',
  }
  await db.sql`insert into clients ${db.sql(removed)}`
  const meeting = { client_email: removed.email, starts_at: '2099-03-01T10:00Z' }
  // The first two meetings are still to come, one with the coach and one with the deputy, and both
  // get cancelled. The third is in the past and keeps its status.
  await db.sql`insert into coach_meetings ${db.sql([
    { ...meeting, coach_email: coach },
    { ...meeting, coach_email: deputy },
    { ...meeting, coach_email: coach, starts_at: '2026-01-01T10:00Z' },
  ])}`
  await db.as(coach, (sql) => sql`delete from clients where email = ${removed.email}`)
  expect((await db.sql`select status from coach_meetings order by id`).map(({ status }) => status)).toEqual([
    'cancelled',
    'cancelled',
    'scheduled',
  ])
})

test('a coach is warned about a silence once, even by two parallel runs', async () => {
  // The function gives the id of the new alert, or null if it added none.
  const alert = () =>
    db.as('server', async (sql) => {
      const [row] = await sql`select add_churn_alert(${trainee}, 70, ${['לא נכנס']}, 'חזרי אלינו')::int as id`
      return row!.id
    })
  await db.sql`delete from churn_alerts`
  // Both runs start before either has finished, so checking first and inserting afterwards
  // wouldn't be enough to stop a second alert.
  const alerts = await Promise.all([alert(), alert()])
  expect(alerts.filter(Boolean)).toHaveLength(1)
  expect(await db.sql`select client_name, risk_score, reasons from churn_alerts`).toEqual([
    { client_name: 'דנה מזרחי', risk_score: 70, reasons: ['לא נכנס'] },
  ])
  expect(
    await db.sql`select data ->> 'kind' as kind from coach_notifications where client_email = ${trainee}`,
  ).toEqual([{ kind: 'churn_risk' }])
  // A dismissed alert goes on blocking new ones, even after 50 days. Only when it is 'over', as
  // after a workout, can the next silence raise an alert.
  await db.sql`update churn_alerts set status = 'dismissed', created_at = now() - interval '50 days'`
  expect(await alert()).toBeNull()
  await db.sql`update churn_alerts set status = 'over'`
  expect(await alert()).not.toBeNull()
})

test('signs_of_life returns each trainee’s newest activity, however old it is', async () => {
  const signs = () =>
    db.as(
      'server',
      (sql) => sql`
    select email, coach_name, workout::text, food::text, weigh_in::text, message_by, alert from signs_of_life() order by email`,
    )
  await db.sql`delete from churn_alerts`
  await db.sql`insert into workout_logs (client_email, log_date) values (${trainee}, '2025-01-01'), (${trainee}, '2025-03-01')`
  await db.sql`insert into food_logs (client_email, log_date) values (${trainee}, '2025-02-01')`
  // The coach's message of 1 March is the newest one that counts. The trainee's is older, the one
  // of 1 April is automatic, and the last was written by a coach who isn't theirs.
  await db.sql`insert into messages (coach_email, client_email, sender_email, created_at, is_automatic) values
    (${coach}, ${trainee}, ${coach}, '2025-03-01', false), (${coach}, ${trainee}, ${trainee}, '2025-02-01', false),
    (${coach}, ${trainee}, ${trainee}, '2025-04-01', true),
    (${otherCoach}, ${trainee}, ${otherCoach}, '2025-04-01', false)`
  const nothing = { workout: null, food: null, weigh_in: null, message_by: null, alert: null }
  expect(await signs()).toEqual([
    { email: otherTrainee, coach_name: 'מיכל אברהם', ...nothing },
    {
      email: trainee,
      coach_name: 'רון לוי',
      ...nothing,
      workout: '2025-03-01',
      food: '2025-02-01',
      message_by: coach,
    },
  ])
  // This isn't awaited: it is a piece of SQL that gets placed inside the two updates below.
  const today = db.sql`(now() at time zone 'Asia/Jerusalem')::date`
  // A freeze that runs until today still covers today, and coaching that ended yesterday is over,
  // so neither trainee is listed.
  await db.sql`update clients set frozen_until = ${today} where email = ${trainee}`
  await db.sql`update clients set coaching_end = ${today} - 1 where email = ${otherTrainee}`
  expect(await signs()).toEqual([])
  await db.sql`update clients set client_type = 'studio', sessions_remaining = 1 where email = ${otherTrainee}`
  expect(await signs()).toHaveLength(1) // a punch card has no end
  // Without a plan, a trainee who is given to another coach has no period before that coach enters one.
  await db.sql`update clients set client_type = 'coaching', sessions_remaining = 0, plan_type = null, has_own_dates = false`
  // The first trainee is still frozen, so the one who is listed is the other trainee, despite an
  // end date of yesterday.
  expect(await signs()).toHaveLength(1)
  // The tests below need both trainees back in running, unfrozen coaching.
  await db.sql`update clients set client_type = 'coaching', sessions_remaining = 0, frozen_until = null, coaching_end = '2099-12-31',
    has_own_dates = true`
})

test('a studio’s class counts as a workout, unless it was cancelled, missed or is still to come', async () => {
  await db.sql`truncate workout_logs`
  const seen = async () =>
    (
      await db.as('server', (sql) => sql`select workout::text from signs_of_life() where email = ${trainee}`)
    )[0]!.workout
  // `booking` changes the trainee's place in the class, and `more` changes the class itself.
  // Either of them can be cancelled.
  const classOn = async (slot_start: string, booking: object = {}, more: object = {}) => {
    const [slot] =
      await db.sql`insert into studio_slots ${db.sql({ owner_email: coach, slot_start, ...more })} returning id`
    await db.sql`insert into studio_bookings ${db.sql({ slot_id: slot!.id, owner_email: coach, client_email: trainee, ...booking })}`
  }
  // None of these four counts: the trainee didn't come, the booking was cancelled, the class was
  // cancelled, and the last one is in the future.
  await classOn('2026-03-08T10:00Z', { attended: false })
  await classOn('2026-03-07T10:00Z', { status: 'cancelled' })
  await classOn('2026-03-06T10:00Z', {}, { status: 'cancelled' })
  await classOn('2099-03-01T10:00Z')
  expect(await seen()).toBeNull()
  // 22:30 UTC is half past midnight in Israel in winter, so the class belongs to 2 March.
  await classOn('2026-03-01T22:30Z')
  expect(await seen()).toBe('2026-03-02')
  // The later of the two sources wins, and the uncounted classes of 6 to 8 March still don't.
  await db.sql`insert into workout_logs (client_email, log_date) values (${trainee}, '2026-03-05')`
  expect(await seen()).toBe('2026-03-05')
  // `cascade` also empties the tables that refer to these two, which `truncate` would otherwise
  // refuse to leave behind.
  await db.sql`truncate studio_slots, workout_logs cascade`
})

test('the owner is notified of the same alert once in ten minutes, and the audit trail keeps every one', async () => {
  // The function returns the coach's name when the owner should be told, and null when they were
  // told recently.
  const raise = (event = 'rapid_access') =>
    db.as('server', async (sql) => {
      const [row] =
        await sql`select raise_activity_alert(${coach}, ${event}, 'גישה מהירה', '{"count": 13}', 's', 'ua') as name`
      return row!.name
    })
  await db.sql`truncate coach_activity`
  // Three calls at once give a single name. Another kind of event isn't held back by it.
  expect((await Promise.all([raise(), raise(), raise()])).filter(Boolean)).toEqual(['רון לוי'])
  expect(await raise('export')).toBe('רון לוי')
  // Making the notifications older replaces the wait, and shows that the ten minutes are counted
  // from them and not from the activity rows.
  await db.sql`update coach_notifications set created_at = now() - interval '11 minutes'`
  expect(await raise()).toBe('רון לוי')
  // All calls are on record, including the two that notified nobody: 3 + 1 + 1 = 5.
  expect(await db.sql`select coach_role, severity, count(*)::int from coach_activity group by 1, 2`).toEqual([
    { coach_role: 'studio_owner', severity: 'alert', count: 5 },
  ])
})

test('the owner sees what each coach did, most alerts first', async () => {
  await db.sql`truncate coach_activity`
  const event = (coach_email: string, event: string, severity = 'info') => ({ coach_email, event, severity })
  await db.sql`insert into coach_activity ${db.sql([
    event(coach, 'view_client'),
    event(coach, 'view_client'),
    event(otherCoach, 'rapid_access', 'alert'),
    event(otherCoach, 'copy', 'warn'),
  ])}`
  const counts = (who: string) =>
    db.as(
      who,
      (sql) =>
        sql`select coach_email, views, warns, alerts from activity_by_coach(now() - interval '7 days')`,
    )
  // Both coaches have two rows, so it is the alert that puts the other coach first. That alert
  // isn't counted as a view.
  expect(await counts(owner)).toEqual([
    { coach_email: otherCoach, views: 0, warns: 1, alerts: 1 },
    { coach_email: coach, views: 2, warns: 0, alerts: 0 },
  ])
  expect(await counts(coach)).toEqual([])
})

test('the owner closes all reports on a post, whether the post is removed or kept', async () => {
  await db.sql`truncate feed_reports`
  const report = (post_id: number, reporter_email: string) => ({ post_id, reporter_email, reason: 'אחר' })
  const [post] =
    await db.sql`insert into feed_posts (coach_email, author_email) values (${coach}, ${trainee}) returning id::int`
  await db.sql`insert into feed_reports ${db.sql([report(post!.id, coach), report(post!.id, deputy), report(900, coach)])}`
  const close = (id: number, remove: boolean, me = owner) =>
    db.as(me, async (sql) => (await sql`select close_reports(${id}, ${remove}) as closed`)[0]!.closed)
  await expect(close(900, true, coach)).rejects.toThrow('רק בעל הפלטפורמה')
  // Keeping post 900 closes its one report, and asking again finds none left to close. Removing
  // the other post closes both of its reports.
  expect([await close(900, false), await close(900, false), await close(post!.id, true)]).toEqual([1, 0, 2])
  expect((await db.sql`select status from feed_reports order by id`).map(({ status }) => status)).toEqual([
    'removed',
    'removed',
    'reviewed',
  ])
  // The removed post is gone, yet its two reports are still there, marked as removed.
  expect(await db.sql`select id::int from feed_posts where id in (900, ${post!.id})`).toEqual([{ id: 900 }])
})

test('likes can be read with their post, are given under one’s own address, and are deleted with the post', async () => {
  const [post] = await db.sql`
    insert into feed_posts (coach_email, author_email) values (${coach}, ${trainee}) returning id::int`
  const like = (who: string, user = who) =>
    db.as(who, (sql) => sql`insert into feed_likes (post_id, user_email) values (${post!.id}, ${user})`)
  await like(trainee)
  await like(coach)
  // 23505 is PostgreSQL's code for a broken unique constraint: one person can like a post only
  // once.
  await expect(like(coach)).rejects.toMatchObject({ code: '23505' })
  await expect(like(coach, deputy)).rejects.toThrow('row-level security')
  const seen = (who: string) => db.as(who, async (sql) => (await sql`select from feed_likes`).length)
  // The other trainee has a different coach, so this post's likes are hidden from them.
  expect([await seen(trainee), await seen(otherTrainee)]).toEqual([2, 0])
  // Without a `where`, this would delete all likes if the rights allowed it. Only the coach's own
  // goes, which leaves the trainee's for the check that likes disappear with their post.
  expect(await db.as(coach, (sql) => sql`delete from feed_likes returning user_email`)).toEqual([
    { user_email: coach },
  ])
  await db.as(trainee, (sql) => sql`delete from feed_posts where id = ${post!.id}`)
  expect(await db.sql`select from feed_likes`).toHaveLength(0)
  // A guest gets a plain false here, neither null nor an error.
  expect(await db.as('guest', (sql) => sql`select _in_community(${coach}) as inside`)).toEqual([
    { inside: false },
  ])
})

test('a report names the author and coach of its post, whoever the reporter named', async () => {
  const stranger = { post_author: otherTrainee, coach_email: otherCoach }
  const report = { post_id: 900, reporter_email: owner, reason: 'אחר', ...stranger }
  await db.as(owner, (sql) => sql`insert into feed_reports ${sql(report)}`)
  const stored =
    await db.sql`select post_author, coach_email from feed_reports where reporter_email = ${owner}`
  expect(stored).toEqual([{ post_author: trainee, coach_email: coach }])
})

test('in the bell, no kind of notice and no trainee hides another', async () => {
  await db.sql`truncate coach_notifications`
  // The rows are a millisecond apart, so their order is definite. A null `kind` is left out of the
  // data, and `shown` counts such a notice as a workout.
  const tell = (client_email: string | null, kind: string | null, count: number, ago: string) =>
    db.sql`insert into coach_notifications (coach_email, client_email, data, created_at)
      select ${coach}, ${client_email}, jsonb_strip_nulls(jsonb_build_object('kind', ${kind}::text)), now() - ${ago}::interval + n * interval '1 ms'
      from generate_series(1, ${count}::int) n`
  // The other trainee's three notices are the oldest of all, so a single limit on the newest rows
  // would drop them behind the 450 that follow.
  await tell(otherTrainee, 'urgent_question', 1, '3 days')
  await tell(otherTrainee, 'payment_claim', 1, '3 days')
  await tell(otherTrainee, null, 1, '3 days')
  await tell(null, 'new_lead', 90, '2 days')
  await tell(trainee, 'payment_claim', 300, '1 day')
  await tell(trainee, null, 60, '1 day')
  const shown = (who: string) =>
    db.as(who, async (sql) => {
      const rows =
        await sql`select coalesce(data ->> 'kind', 'workout') as kind, client_email from bell_notices(${coach})`
      const counts: Record<string, number> = {}
      for (const { kind, client_email } of rows) {
        const about = `${kind} ${client_email === trainee ? 'trainee' : 'others'}`
        counts[about] = (counts[about] ?? 0) + 1
      }
      return counts
    })
  // The busy trainee is cut to 20 of each kind, from 300 claims and 60 workouts, and the leads to
  // 70 of 90. The three old notices all get through.
  const all = {
    'workout trainee': 20,
    'payment_claim trainee': 20,
    'new_lead others': 70,
    'workout others': 1,
    'payment_claim others': 1,
    'urgent_question others': 1,
  }
  for (const who of [coach, owner]) expect(await shown(who)).toEqual(all)
  for (const who of [otherCoach, trainee, deputy]) expect(await shown(who)).toEqual({})
})

test('a notice doesn’t wait for another about the same person, or two at once could deadlock', async () => {
  const rows = Array(20).fill({ coach_email: coach, client_email: trainee })
  const tell = (sql: ISql) => sql`insert into coach_notifications ${sql(rows)}`
  await tell(db.sql)
  // The outer transaction stays open while a second one inserts the same rows. If the second had
  // to wait, it would wait for a transaction that is itself waiting for this code to go on, and
  // the timeout of one second turns that into an error instead of a hang.
  await db.sql.begin(async (unfinished) => {
    await tell(unfinished)
    await db.sql.begin(async (sql) => {
      await sql`set local lock_timeout = '1s'`
      await tell(sql)
    })
  })
})

test('the bell knows which notices still want something from the coach', async () => {
  await db.sql`truncate coach_notifications`
  const about = { client_email: trainee, coach_email: coach }
  const [alert] = await db.sql`insert into churn_alerts ${db.sql(about)} returning id`
  // The notice below is tied to this lead by the phone number alone.
  await db.sql`insert into coach_sales ${db.sql({ coach_email: coach, lead_phone: '0525550177', status: 'lead' })}`
  for (const data of [
    { kind: 'churn_risk', alert_id: alert!.id },
    { kind: 'new_lead', phone: '0525550177' },
    { kind: 'renewal_due' },
  ])
    await db.sql`insert into coach_notifications ${db.sql({ ...about, data: db.sql.json(data as never) })}`
  // `.values()` gives each row as an array, so the two unnamed columns become the key and the
  // value that `Object.fromEntries` needs.
  const waiting = () =>
    db.as(coach, async (sql) =>
      Object.fromEntries(
        await sql`select data ->> 'kind', data -> 'is_waiting' from bell_notices()`.values(),
      ),
    )
  // A renewal notice has nothing that could be finished, so its state is null and not false.
  const open = { churn_risk: true, new_lead: true, renewal_due: null }
  expect(await waiting()).toEqual(open)
  await db.sql`update churn_alerts set status = 'sent'`
  await db.sql`update coach_sales set status = 'paid'`
  expect(await waiting()).toEqual({ ...open, churn_risk: false, new_lead: false })
})

test('an alarm stays open, and in the bell, until somebody answers the trainee or marks it as handled', async () => {
  const about = { client_email: trainee, coach_email: coach }
  const alarm = async () => {
    // Numbering starts again each time, so the two alarms always have the ids 1 and 2, which the
    // calls to `handle` rely on.
    await db.sql`truncate coach_notifications restart identity`
    const data = (text: string) => db.sql.json({ kind: 'urgent_question', text })
    await db.sql`insert into coach_notifications ${db.sql([
      { ...about, is_open: true, created_at: '2026-01-01', data: data('א') },
      { ...about, is_open: true, created_at: '2026-01-02', data: data('ב') },
    ])}`
    // Newer alarms about others, which were handled
    await db.sql`insert into coach_notifications (coach_email, client_email, is_open, data)
      select ${coach}, n || '@example.test', false, '{"kind":"urgent_question"}' from generate_series(1, 80) n`
  }
  const waiting = (who: string) =>
    db.as(who, async (sql) =>
      (
        await sql`select data ->> 'text' as text from bell_notices() where (data -> 'is_waiting')::boolean`
      ).map(({ text }) => text),
    )
  // The answer lists the ids of the alarms that were changed, and it is empty for people who have
  // no say over them.
  const handle = (who: string, id: number, handled = true) =>
    db.as(who, async (sql) =>
      (await sql`select handle_alarm(${id}, ${handled})::int as id`).map(({ id }) => id).sort(),
    )
  const write = (sender_email: string, more = {}) =>
    db.as(
      sender_email,
      (sql) => sql`insert into messages ${sql({ ...about, sender_email, content: 'היי', ...more })}`,
    )

  await alarm()
  // Both alarms are open, but the bell shows only the trainee's newest. It isn't pushed out by the
  // 80 later ones, and the deputy sees it as well.
  expect([await waiting(coach), await waiting(deputy)]).toEqual([['ב'], ['ב']])
  for (const who of [otherCoach, trainee]) expect([who, await handle(who, 2)]).toEqual([who, []])
  // Neither the trainee's own message nor an automatic one from the coach counts as an answer.
  await write(trainee)
  await write(coach, { is_automatic: true })
  expect(await waiting(coach)).toEqual(['ב'])
  // Handling the alarm on display also closes the older one behind it, which would otherwise come
  // up in its place.
  expect(await handle(coach, 2)).toEqual([1, 2])
  expect([await waiting(coach), await waiting(deputy)]).toEqual([[], []])
  // Undoing it reopens only the alarm that was named. The older one stays closed, so the deputy
  // then changes just one.
  expect(await handle(coach, 2, false)).toEqual([2])
  expect(await waiting(coach)).toEqual(['ב'])
  expect(await handle(deputy, 2)).toEqual([2])

  await alarm()
  // A concern is another kind of notice, so it stands next to the alarm. It was created just now
  // and comes first.
  await db.sql`insert into coach_notifications ${db.sql({
    ...about,
    is_open: true,
    data: db.sql.json({ kind: 'concern', text: 'חשבון' }),
  })}`
  const [bill] = await db.sql`select max(id)::int as id from coach_notifications`
  expect([await waiting(coach), await waiting(deputy)]).toEqual([
    ['חשבון', 'ב'],
    ['חשבון', 'ב'],
  ])
  // Handling the concern leaves the alarms open, because they are of a different kind.
  expect(await handle(coach, bill!.id)).toEqual([bill!.id])
  expect([await waiting(coach), await waiting(deputy)]).toEqual([['ב'], ['ב']])

  // An answer from either the coach or the deputy closes both alarms, for everyone.
  for (const who of [coach, deputy]) {
    await alarm()
    await write(who)
    await db.sql`delete from messages` // clearing the chat doesn't bring it back
    expect([who, await waiting(coach)]).toEqual([who, []])
  }
})

test('after the upgrade from version 1.0.0, only last week’s alarms that nobody has answered are open', async () => {
  const { sql, close } = await databaseOf100()
  const [one] =
    await sql`select t.email as client_email, coach_email from clients t join coaches c on c.email = coach_email limit 1`
  const tell = (text: string, ago: string) =>
    sql`insert into coach_notifications (coach_email, client_email, data, created_at)
      values (${one!.coach_email}, ${one!.client_email}, ${sql.json({ kind: 'urgent_question', text })}, now() - ${ago}::interval)`
  // Only the three alarms below and one answer should decide the outcome, so what the old database
  // already holds for them is cleared first.
  await sql`delete from coach_notifications where data ->> 'kind' = 'urgent_question'`
  await sql`delete from messages where client_email = ${one!.client_email}`
  await tell('ישן', '8 days')
  await tell('נענה', '2 days')
  // The answer is one day old. It comes after the alarm of two days ago and before the one of an
  // hour ago, so only the latter is still waiting; the alarm from eight days ago is too old to be
  // opened.
  await sql`insert into messages ${sql({ ...one, sender_email: one!.coach_email, created_at: new Date(Date.now() - 86_400_000) } as never)}`
  await tell('מחכה', '1 hour')
  await migrate(sql)
  expect(
    (await sql`select data ->> 'text' as text from coach_notifications where is_open`).map(
      ({ text }) => text,
    ),
  ).toEqual(['מחכה'])
  await close()
})

test('a scheduled message is sent by one panel at a time, and tried again only for devices that don’t have it', async () => {
  const people = [trainee, otherTrainee]
  const add = async (row: object) =>
    (
      await db.sql`insert into scheduled_messages ${db.sql({ coach_email: coach, message: 'היי', ...row })} returning id`
    )[0]!.id as number
  // The answer is the list of devices that still need the message, or null if it isn't this
  // caller's to send now. The database promises no order, so the list is sorted for comparison.
  const begin = async (id: number, day = '2026-03-01', who = coach) => {
    const [row] = await db.sql`select begin_sending(${id}, ${who}, ${day}, ${people}) as devices`
    return row!.devices?.sort() ?? null
  }
  // `taken` are the devices that accepted the message in this round, and `isDone` tells whether
  // the sending is finished.
  const end = (id: number, taken: string[], isDone: boolean, day = '2026-03-01') =>
    db.sql`select end_sending(${id}, ${day}, ${taken}, ${isDone})`
  const stored = async (id: number) =>
    (
      await db.sql`select sent, last_sent_date::text as day, reached from scheduled_messages where id = ${id}`
    ).map((row) => ({ ...row }))
  await db.sql`truncate push_tokens`
  await db.sql`insert into push_tokens (user_email, onesignal_player_id) values (${trainee}, 'a'), (${otherTrainee}, 'b')`

  const once = await add({ scheduled_time: '2026-03-01T10:00Z' })
  expect(await begin(once, undefined, otherCoach)).toBeNull()
  // The first call claims the message, so a second panel that asks meanwhile gets null.
  expect([await begin(once), await begin(once)]).toEqual([['a', 'b'], null])
  // One device has it and the sending isn't finished. The claim is released, and the device is
  // remembered so that the next round skips it.
  await end(once, ['a'], false)
  expect(await stored(once)).toEqual([{ sent: false, day: null, reached: 1 }])
  expect(await begin(once, '2026-03-02')).toEqual(['b']) // after midnight
  await end(once, ['b'], true)
  // Once the message is done, the list of reached devices is cleared, and it can't be begun again.
  expect(await stored(once)).toEqual([{ sent: true, day: null, reached: 0 }])
  expect(await begin(once)).toBeNull()

  const daily = await add({ recurring: true, time_of_day: '08:00' })
  await begin(daily)
  await end(daily, ['a'], false)
  // A recurring message starts afresh each day: 'a' got yesterday's, which doesn't count for
  // today's.
  expect(await begin(daily, '2026-03-02')).toEqual(['a', 'b'])
  await end(daily, ['a', 'b'], true, '2026-03-02')
  // A recurring message never becomes `sent`. The date of the last finished day keeps it from
  // going out twice on that day and lets it go out on the next.
  expect(await stored(daily)).toEqual([{ sent: false, day: '2026-03-02', reached: 0 }])
  expect([await begin(daily, '2026-03-02'), await begin(daily, '2026-03-03')]).toEqual([null, ['a', 'b']])
  // A claim that is 11 minutes old no longer holds, so a panel that stopped halfway doesn't block
  // the message for good.
  await db.sql`update scheduled_messages set sending_since = now() - interval '11 minutes'` // cut off
  expect(await begin(daily, '2026-03-03')).toEqual(['a', 'b'])

  // A message with `is_posted` is deleted as soon as it is done, even if no device took it. The
  // last check finds no reached devices left over from any of the three messages.
  const posted = await add({ is_posted: true, scheduled_time: '2026-03-01T10:00Z' })
  await begin(posted)
  await end(posted, [], true)
  expect(await stored(posted)).toEqual([])
  expect(await db.sql`select from private.reached_devices`).toEqual([])
})
