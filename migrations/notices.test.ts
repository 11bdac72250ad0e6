import { expect, test } from 'vitest'
import { smallWorld } from '../tests/database.ts'
import { coach, deputy, otherCoach, otherTrainee, trainee } from '../tests/people.ts'
import { whoMay } from './access.ts'

const db = await smallWorld()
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
    signed: (me) => ({ coach_email: me || coach }),
    change: { severity: 'info' },
    read: 'owner',
    insert: 'trainee other-trainee coach other-coach deputy studio-coach owner',
    update: 'nobody',
    delete: 'nobody',
  },
  coach_meetings: {
    row: { coach_email: coach, client_email: trainee, starts_at: '2026-03-01T10:00Z' },
    signed: (me) => ({ coach_email: me }),
    change: { status: 'done' },
    read: 'trainee coach owner',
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
    row: { post_id: 1, reporter_email: trainee, coach_email: coach, reason: 'אחר' },
    change: { status: 'reviewed' },
    read: 'trainee coach',
    insert: 'trainee',
    update: 'nobody',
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

test('nobody leaves an activity row under another address', async () => {
  const insert = db.as(
    coach,
    (sql) => sql`insert into coach_activity (coach_email, event) values (${otherCoach}, 'copy')`,
  )
  await expect(insert).rejects.toThrow('row-level security')
})

test('a device shows the notices of whoever registered on it last', async () => {
  const register = (who: string, device: string) =>
    db.as(
      who,
      (sql) => sql`insert into push_tokens (user_email, onesignal_player_id) values (${who}, ${device})
        on conflict (user_email) do update set onesignal_player_id = excluded.onesignal_player_id`,
    )
  await register(trainee, 'shared phone')
  await register(otherTrainee, 'own phone')
  await register(coach, 'shared phone')
  await register(coach, 'shared phone')
  expect(
    await db.sql`select user_email as who, onesignal_player_id as device from push_tokens order by 1`,
  ).toEqual([
    { who: coach, device: 'shared phone' },
    { who: otherTrainee, device: 'own phone' },
  ])
})

test('a coach marks a notice read and an alert done, and rewrites neither', async () => {
  for (const column of ['coach_notifications set data', 'churn_alerts set client_name'])
    await expect(db.as(coach, (sql) => sql.unsafe(`update ${column} = null`))).rejects.toThrow(
      'permission denied',
    )
})

test('a coach sees the meetings his deputy set, and nobody meets a trainee out of his reach', async () => {
  const meet = (who: string, client: string, more = {}) =>
    db.as(who, (sql) => {
      const row = { coach_email: who, client_email: client, starts_at: '2026-03-01T10:00Z', ...more }
      return sql`insert into coach_meetings ${sql(row)}`
    })
  await meet(deputy, trainee)
  const seen = await db.as(coach, (sql) => sql`select coach_email from coach_meetings`)
  expect(seen).toEqual([{ coach_email: deputy }])
  await expect(meet(coach, otherTrainee)).rejects.toThrow('row-level security')
  for (const wrong of [{ duration_min: 4 }, { duration_min: 481 }, { kind: 'fax' }, { status: 'late' }])
    await expect(meet(coach, trainee, wrong)).rejects.toMatchObject({ code: '23514' })
})

test('likes are read with their post, given in one’s own name, and go with it', async () => {
  const [post] = await db.sql`
    insert into feed_posts (coach_email, author_email) values (${coach}, ${trainee}) returning id::int`
  const like = (who: string, user = who) =>
    db.as(who, (sql) => sql`insert into feed_likes (post_id, user_email) values (${post!.id}, ${user})`)
  await like(trainee)
  await like(coach)
  await expect(like(coach)).rejects.toMatchObject({ code: '23505' })
  await expect(like(coach, deputy)).rejects.toThrow('row-level security')
  const seen = (who: string) => db.as(who, async (sql) => (await sql`select from feed_likes`).length)
  expect([await seen(trainee), await seen(otherTrainee)]).toEqual([2, 0])
  expect(await db.as(coach, (sql) => sql`delete from feed_likes returning user_email`)).toEqual([
    { user_email: coach },
  ])
  await db.as(trainee, (sql) => sql`delete from feed_posts where id = ${post!.id}`)
  expect(await db.sql`select from feed_likes`).toHaveLength(0)
  expect(await db.as('guest', (sql) => sql`select _in_community(${coach}) as inside`)).toEqual([
    { inside: false },
  ])
})
