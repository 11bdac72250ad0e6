/*
 * Sends notices through the server as different people and checks both the answer and the requests
 * that reach a replacement for the push service. The tests share one database and one server, and
 * with it the server's count of notices per sender and recipient, so notices sent in one test use
 * up part of the minute's ten in the next. Changes to roles and coaches are undone within their
 * test, but devices added on the way stay. The order of the tests therefore matters.
 */
import { afterAll, expect, test } from 'vitest'
import { standIns } from '../../backend/outside/stand-ins.ts'
import { smallWorld } from '../../tests/database.ts'
import { coach, deputy, otherCoach, otherTrainee, owner, studioCoach, trainee } from '../../tests/people.ts'
import { testServer } from '../../tests/server.ts'

const db = await smallWorld()
const server = await testServer(db.url)
afterAll(() => server.stop())
const { push } = standIns(server.settings)

/**
 * Has the same coach as `trainee`, but the deputy doesn't see this one.
 */
const second = 'second-trainee@example.test'
await db.sql`insert into clients ${db.sql({
  email: second,
  coach_email: coach,
  coaching_start: '2026-01-01',
  coaching_end: '2099-01-01',
})}`
// `second` gets no device here, because the test about skipped recipients needs somebody without
// one.
await db.sql`insert into push_tokens ${db.sql(
  [coach, otherTrainee, trainee].map((user_email) => ({
    user_email,
    onesignal_player_id: `of ${user_email}`,
  })),
)}`

/** A subscription from the standard's example. */
const browser = JSON.stringify({
  endpoint: 'https://fcm.googleapis.com/fcm/send/1',
  keys: {
    p256dh: 'BCVxsr7N_eNgVRqvHtD0zTZsEc6-VV-JvLexhqUzORcxaOzi6-AYWXvTBHm4bjyPjs7Vd8pZGH6SRpkNtoIAiw4',
    auth: 'BTBZMqHH6r4Tts7J_aSIgg',
  },
})
/**
 * Has asked to become a freelancer but isn't a trainee of the owner, and so may not notify them.
 */
const asked = 'asked@example.test'
await db.as('guest', (sql) => sql`select request_freelancer('x', ${asked}, null, null, 'v1')`)

/**
 * `more` can replace the title and the text, or add the fields of a scheduled message.
 */
const notify = async (who: string, to: unknown, more = {}) => {
  const { status, body } = await server.post(who, '/functions/v1/push-notify', {
    to,
    title: '💬 הודעה חדשה',
    body: 'מה שלומך?',
    ...more,
  })
  return [status, body]
}

test('coaches notify their trainees, deputies those they see, trainees their coach; one wrong recipient refuses all', async () => {
  const forbidden = [403, { error: 'forbidden' }]
  const sent = [200, { ok: true, sent: 1 }]
  // In the second case, one address in capitals with a space before it, the same address again and
  // an empty one come down to a single recipient.
  const cases: [string, string[], unknown[]][] = [
    [coach, [trainee], sent],
    [coach, [` ${trainee.toUpperCase()}`, trainee, ''], sent],
    [deputy, [trainee], sent],
    [trainee, [coach], sent],
    [coach, [trainee, otherTrainee], forbidden],
    [deputy, [second], forbidden],
    [deputy, [coach], forbidden],
    [trainee, [otherCoach], forbidden],
    [trainee, [second], forbidden],
    [trainee, [trainee], forbidden],
    [studioCoach, [trainee], forbidden],
    [owner, [trainee], forbidden],
    [asked, [owner], forbidden],
  ]
  for (const [who, to, answer] of cases) {
    push.reset()
    expect([who, to, await notify(who, to)]).toEqual([who, to, answer])
    // Compares by identity, which works because the cases share the same two answer arrays. A
    // refused request must not reach the push service, not even for its allowed recipients.
    expect(push.sent.length).toBe(answer === sent ? 1 : 0)
  }
  // A deputy's reach depends on the present state: it ends when the deputy is made inactive, and
  // also when the trainee moves to another coach. Each change is undone before the next, so that
  // every refusal has one cause.
  await db.sql`update coach_deputies set active = false`
  expect(await notify(deputy, [trainee])).toEqual(forbidden)
  await db.sql`update coach_deputies set active = true`
  await db.sql`update clients set coach_email = ${otherCoach} where email = ${trainee}`
  expect(await notify(deputy, [trainee])).toEqual(forbidden)
  await db.sql`update clients set coach_email = ${coach} where email = ${trainee}`
  await db.sql`update coaches set role = 'pending' where email = ${coach}` // as after the owner removed the coach
  expect(await notify(trainee, [coach])).toEqual(forbidden)
  await db.sql`update coaches set role = 'studio_owner' where email = ${coach}`
  expect(await notify('guest', [trainee])).toEqual([401, { error: 'unauthorized' }])
})

test('notifies all recipients with a device in one request, and skips the others', async () => {
  push.reset()
  // Having no device isn't a refusal: `second` is an allowed recipient and just isn't counted in
  // `sent`.
  expect(await notify(coach, [second, trainee])).toEqual([200, { ok: true, sent: 1 }])
  expect(push.sent.map(({ body }) => body)).toEqual([
    {
      app_id: '',
      include_subscription_ids: [`of ${trainee}`],
      headings: { he: '💬 הודעה חדשה', en: '💬 הודעה חדשה' },
      contents: { he: 'מה שלומך?', en: 'מה שלומך?' },
    },
  ])
  expect(await notify(coach, [second])).toEqual([200, { ok: false, sent: 0 }])
  // A push service that can't be reached gives the same answer as a recipient without a device,
  // not a server error.
  push.next({ unreachable: true })
  expect(await notify(coach, [trainee])).toEqual([200, { ok: false, sent: 0 }])
})

test('one sender can ring a phone ten times a minute, and other senders still get through', async () => {
  push.reset()
  await db.sql`insert into push_tokens (user_email, onesignal_player_id) values (${second}, 'hers')`
  // All fifty are answered with 200, but those after the tenth ring nothing, which shows in
  // `push.sent` alone.
  for (let n = 0; n < 50; n++) expect((await notify(second, [coach]))[0]).toBe(200)
  expect(push.sent).toHaveLength(10)
  // The limit is counted for each pair of sender and recipient, so the same coach's phone still
  // rings for somebody else.
  expect(await notify(trainee, [coach])).toEqual([200, { ok: true, sent: 1 }])
})

test('refuses a notice without a recipient, a title or a text', async () => {
  // The second case is an address outside a list, which counts as no recipient. A title of spaces
  // counts as none.
  for (const [to, more] of [
    [[], {}],
    ['x@example.test', {}],
    [[trainee], { title: ' ' }],
    [[trainee], { body: null }],
  ] as const)
    expect(await notify(coach, to, more)).toEqual([400, { error: 'bad input' }])
})

test('a scheduled message counts as sent once every device has it, and goes again only to those that don’t', async () => {
  push.reset()
  // Replaces the device from an earlier test. The two recipients are now reached in different
  // ways, so one can fail while the other succeeds.
  await db.sql`insert into push_tokens (user_email, onesignal_player_id) values (${second}, ${browser})
    on conflict (user_email) do update set onesignal_player_id = ${browser}`
  const add = async () =>
    (
      await db.sql`insert into scheduled_messages (coach_email, message, scheduled_time) values (${coach}, 'היי', now()) returning id::int`
    )[0]!.id as number
  const isSent = async (id: number) =>
    (await db.sql`select sent from scheduled_messages where id = ${id}`)[0]!.sent
  const day = '2026-03-01'
  const message = await add()
  // Passing undefined for `to` selects both trainees, so a test can change `more` alone.
  const send = (who = coach, to = [trainee, second], more = {}) => notify(who, to, { message, day, ...more })

  // Refused before the sending begins, so the message can still be sent below.
  expect(await send(coach, undefined, { day: 'היום' })).toEqual([400, { error: 'bad input' }])
  expect(await send(deputy, [trainee])).toEqual([200, { ok: false, sent: 0, left: null }]) // not the deputy's message
  push.next({ unreachable: true }) // the phones' service; the browser gets its notice
  // The browser has taken the notice and the phone still waits: `left` is 1, so the message isn't
  // marked as sent.
  expect(await send()).toEqual([200, { ok: true, sent: 1, left: 1 }])
  expect(await isSent(message)).toBe(false)
  push.reset()
  expect(await send()).toEqual([200, { ok: true, sent: 1, left: 0 }])
  // The second attempt makes one request, to the phone. The browser isn't notified twice.
  expect(push.sent.map(({ body }) => body.include_subscription_ids)).toEqual([[`of ${trainee}`]])
  expect(await isSent(message)).toBe(true)
  // Once everybody has it there is nothing to begin, which `left` shows as null rather than 0.
  expect(await send()).toEqual([200, { ok: false, sent: 0, left: null }])

  const toNobody = await add()
  // With no recipients no device is waiting, so `left` is 0 and the message counts as sent, though
  // `ok` is false.
  expect(await notify(coach, [], { message: toNobody, day })).toEqual([200, { ok: false, sent: 0, left: 0 }])
  expect(await isSent(toNobody)).toBe(true)

  // After ten lines in the chat, her phone stays quiet for a minute. She still gets the message, at the next attempt.
  for (let n = 0; n < 10; n++) await notify(coach, [second])
  const afterChat = await add()
  // The quiet device isn't tried but is counted as waiting: 0 tried + 1 quiet gives a `left` of 1,
  // which keeps the message open.
  expect(await notify(coach, [second], { message: afterChat, day })).toEqual([
    200,
    { ok: false, sent: 0, left: 1 },
  ])
  expect(await isSent(afterChat)).toBe(false)
})
