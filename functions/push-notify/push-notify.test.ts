import { afterAll, expect, test } from 'vitest'
import { standIns } from '../../backend/outside/stand-ins.ts'
import { smallWorld } from '../../tests/database.ts'
import { coach, deputy, otherCoach, otherTrainee, owner, studioCoach, trainee } from '../../tests/people.ts'
import { testServer } from '../../tests/server.ts'

const db = await smallWorld()
const server = await testServer(db.url)
afterAll(() => server.stop())
const { push } = standIns(server.settings)

const second = 'second-trainee@example.test'
await db.sql`insert into clients ${db.sql({
  email: second,
  coach_email: coach,
  coaching_start: '2026-01-01',
  coaching_end: '2099-01-01',
})}`
await db.sql`insert into push_tokens ${db.sql(
  [coach, otherTrainee, trainee].map((user_email) => ({
    user_email,
    onesignal_player_id: `of ${user_email}`,
  })),
)}`

const asked = 'asked@example.test'
await db.as('guest', (sql) => sql`select request_freelancer('x', ${asked}, null, null, 'v1')`)

const notify = async (who: string, to: unknown, more = {}) => {
  const { status, body } = await server.post(who, '/functions/v1/push-notify', {
    to,
    title: '💬 הודעה חדשה',
    body: 'מה שלומך?',
    ...more,
  })
  return [status, body]
}

test('a coach notifies his trainees, a deputy those he sees, a trainee his coach; one other, and nobody hears', async () => {
  const forbidden = [403, { error: 'forbidden' }]
  const sent = [200, { ok: true, sent: 1 }]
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
    expect(push.sent.length).toBe(answer === sent ? 1 : 0)
  }
  await db.sql`update coach_deputies set active = false`
  expect(await notify(deputy, [trainee])).toEqual(forbidden)
  await db.sql`update coach_deputies set active = true`
  await db.sql`update clients set coach_email = ${otherCoach} where email = ${trainee}`
  expect(await notify(deputy, [trainee])).toEqual(forbidden)
  await db.sql`update clients set coach_email = ${coach} where email = ${trainee}`
  await db.sql`update coaches set role = 'pending' where email = ${coach}` // as one whom the owner removed
  expect(await notify(trainee, [coach])).toEqual(forbidden)
  await db.sql`update coaches set role = 'studio_owner' where email = ${coach}`
  expect(await notify('guest', [trainee])).toEqual([401, { error: 'unauthorized' }])
})

test('who has registered hears of it, in one request, and the others hold nobody back', async () => {
  push.reset()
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
  push.next({ unreachable: true })
  expect(await notify(coach, [trainee])).toEqual([200, { ok: false, sent: 0 }])
})

test('of a flood of messages from one person the phone rings ten times a minute, and others still reach it', async () => {
  push.reset()
  await db.sql`insert into push_tokens (user_email, onesignal_player_id) values (${second}, 'hers')`
  for (let n = 0; n < 50; n++) expect((await notify(second, [coach]))[0]).toBe(200)
  expect(push.sent).toHaveLength(10)
  expect(await notify(trainee, [coach])).toEqual([200, { ok: true, sent: 1 }])
})

test('a notice without a recipient, a title or a text is none', async () => {
  for (const [to, more] of [
    [[], {}],
    ['x@example.test', {}],
    [[trainee], { title: ' ' }],
    [[trainee], { body: null }],
  ] as const)
    expect(await notify(coach, to, more)).toEqual([400, { error: 'bad input' }])
})
