import { afterAll, beforeEach, describe, expect, test } from 'vitest'
import { outsideOf } from '../../backend/outside/outside.ts'
import { standIns } from '../../backend/outside/stand-ins.ts'
import { israelToday } from '../../domain/israel-day.ts'
import { smallWorld } from '../../tests/database.ts'
import { coach, deputy, otherCoach, owner, studioCoach, trainee } from '../../tests/people.ts'
import { testServer } from '../../tests/server.ts'
import { askAi } from './ai.ts'
import { recordFreeUse } from './free-use.ts'
import { hebrewDate, traineeName } from './names.ts'
import { notifyTrainee, pushNotice } from './push.ts'
import { dryRunAnswer, isDryRun, withPushMark } from './run.ts'
import { traineeFor } from './trainee.ts'

const db = await smallWorld()
const server = await testServer(db.url)
afterAll(() => server.stop())

const { settings } = server
/**
 * Uses the server's own database role, as the functions do. Row rules don't apply to it, so a
 * refusal in these tests comes from the helper's code.
 */
const tools = { sb: server.as('server'), outside: outsideOf(settings), settings }
const services = standIns(settings)
// Without this, `services.push.sent` would still hold the notices of earlier tests.
beforeEach(() => services.push.reset())

/** Makes every query on this table fail while `work` runs. */
async function without(table: string, work: () => Promise<unknown>) {
  // A renamed table gives a real database error, which an empty table would not.
  await db.sql`alter table ${db.sql(table)} rename to out_of_reach`
  try {
    await work()
  } finally {
    // Renames it back even if an expectation in `work` fails; otherwise every later test that uses
    // the table would fail too.
    await db.sql`alter table out_of_reach rename to ${db.sql(table)}`
  }
}

describe('a function may work on a trainee', () => {
  // Turns both outcomes into one string: the trainee's name, or the status and message. An error
  // without a status, such as one thrown by `read`, shows as 500.
  const asked = (caller: string, email: unknown = trainee) =>
    traineeFor({ ...tools, caller }, email).then(
      ({ name }) => name,
      ({ status = 500, message }) => `${status} ${message}`,
    )

  test('for the owner, the trainee’s coach and the deputies who see the trainee', async () => {
    // The address is given in capitals with spaces around it, so this also checks that it is
    // normalised before it is compared with the caller's trainees.
    for (const caller of [owner, coach, deputy])
      expect([caller, await asked(caller, ` ${trainee.toUpperCase()} `)]).toEqual([caller, 'דנה מזרחי'])
    for (const caller of [trainee, otherCoach, studioCoach])
      expect([caller, await asked(caller)]).toEqual([caller, '403 אין הרשאה למתאמן הזה'])
    expect(await asked(coach, null)).toBe('400 חסר מתאמן')
    // A coach who has trainees gets as far as the lookup and sees 404. The stranger below has none
    // and is refused before it, so a real and an unknown address get the same answer.
    expect(await asked(coach, 'nobody@example.test')).toBe('404 המתאמן לא נמצא')
    // Others can't find out whether an address is a trainee's.
    for (const address of [trainee, 'nobody@example.test'])
      expect(await asked('stranger@example.test', address)).toBe('403 אין הרשאה למתאמן הזה')
  })

  test('for a deputy only while active, and while their senior is the trainee’s coach', async () => {
    await db.sql`update coach_deputies set active = false`
    expect(await asked(deputy)).toContain('403')
    await db.sql`update coach_deputies set active = true`
    // The deputy is active again here, so the refusal can only come from the trainee's new coach.
    await db.sql`update clients set coach_email = ${otherCoach} where email = ${trainee}`
    expect(await asked(deputy)).toContain('403')
    // Gives the trainee back to the first coach, whom the tests below also expect.
    await db.sql`update clients set coach_email = ${coach} where email = ${trainee}`
    expect(await asked(deputy)).toBe('דנה מזרחי')
  })

  // Had the error been dropped, the missing row would have given 404.
  test('and a failed lookup is not reported as a missing trainee', () =>
    without('clients', async () => expect(await asked(coach)).toMatch(/^500/)))
})

describe('a reminder reaches a trainee', () => {
  const person = { email: trainee, coach_email: coach }
  const notice = { title: 'תזכורת', body: 'הגיע הזמן', page: 'dashboard/?go=checkin' }
  const remind = (who: { email: string; coach_email: string | null } = person) =>
    notifyTrainee(tools, who, notice, 'תזכורת — הגיע הזמן')
  // Deletes the messages as it returns them, so each check sees only what was written since the
  // one before.
  const chat = () =>
    db.sql`delete from messages returning coach_email, client_email, sender_email, content, is_automatic`
  // Keeps one row for each person: registering again replaces the device.
  const register = (device: string | null) =>
    db.sql`insert into push_tokens (user_email, onesignal_player_id) values (${trainee}, ${device})
      on conflict (user_email) do update set onesignal_player_id = excluded.onesignal_player_id`
  const message = {
    coach_email: coach,
    client_email: trainee,
    sender_email: coach,
    content: 'תזכורת — הגיע הזמן',
    is_automatic: true,
  }

  // Goes through the ways to end up in the chat: no device, a push service that answers 500, and a
  // device lookup that fails. `notifyTrainee` treats all three as zero devices reached. When the
  // push is accepted, the chat must stay empty, or the trainee would be told twice.
  test('on their device, or else in the chat, in their coach’s name', async () => {
    expect([await remind(), await chat()]).toEqual(['chat', [message]])
    await register('phone')
    expect([await remind(), await chat()]).toEqual(['push', []])
    // The notice has no `englishTitle`, so the Hebrew title is expected under `en` as well.
    expect(services.push.sent.map(({ body }) => body)).toEqual([
      expect.objectContaining({
        include_subscription_ids: ['phone'],
        headings: { he: 'תזכורת', en: 'תזכורת' },
        contents: { he: 'הגיע הזמן', en: 'הגיע הזמן' },
        web_url: `${settings.siteUrl}/dashboard/?go=checkin`,
      }),
    ])
    services.push.next({ status: 500 })
    expect([await remind(), await chat()]).toEqual(['chat', [message]])
    await without('push_tokens', async () => expect(await remind()).toBe('chat'))
  })

  test('or fails if neither was possible, so that the trainee isn’t marked as told', async () => {
    await register(null)
    // An empty coach address counts as no coach, so it fails before anything is written.
    await expect(remind({ ...person, coach_email: '' })).rejects.toThrow('אין לו מאמן')
    // Here there is a coach, but storing the message fails, and `read` turns that into an
    // exception.
    await without('messages', () => expect(remind()).rejects.toThrow())
  })

  test('and a browser that will never receive again is deleted', async () => {
    const keys = { p256dh: Buffer.alloc(65).toString('base64url'), auth: 'BTBZMqHH6r4Tts7J_aSIgg' }
    // A browser is stored as its whole push subscription in JSON, in the same column that holds
    // 'phone' above.
    await register(JSON.stringify({ endpoint: 'https://fcm.googleapis.com/1', keys }))
    // Status 410 means that the subscription is gone for good. `pushTo` then deletes the row,
    // whereas after the 500 above the device stayed registered.
    services.push.next({ status: 410 })
    expect(await pushNotice(tools, [trainee], notice)).toBe(0)
    expect(await db.sql`select from push_tokens`).toHaveLength(0)
  })
})

test('a refusal of the AI throws its first words, and an answer returns its first text', async () => {
  const request = {
    model: 'claude-haiku-4-5-20251001',
    max_tokens: 5,
    system: '',
    messages: [{ role: 'user', content: 'היי' }],
  } as const
  const ask = () => askAi(tools, { ...request, messages: [...request.messages] })
  // The service's own 529 becomes 502, and its 400 characters are cut to 300.
  services.ai.next({ status: 529, body: 'x'.repeat(400) })
  await expect(ask()).rejects.toMatchObject({ status: 502, message: `AI error: ${'x'.repeat(300)}` })
  // The first block has no text and must be skipped. Only the first text block is returned, so the
  // '!' is dropped.
  const content = [{ type: 'thinking' }, { type: 'text', text: 'שלום' }, { type: 'text', text: '!' }]
  services.ai.next({ body: { content, usage: { input_tokens: 3, output_tokens: 2 } } })
  expect(await ask()).toEqual({ text: 'שלום', inputTokens: 3, outputTokens: 2 })
})

test('free work appears in the coach’s history and leaves the balance unchanged', async () => {
  const label = 'תשובה לדנה (כלול במנוי)'
  // Recorded before the coach has a balance row, so `balance_after` is null, not 0.
  await recordFreeUse(tools.sb, coach, 'autopilot', label)
  await db.sql`insert into coach_tokens (coach_email, balance) values (${coach}, 70)
    on conflict (coach_email) do update set balance = 70`
  await recordFreeUse(tools.sb, coach, 'churn', label)
  expect(
    await db.sql`select kind, amount, balance_after from token_usage where coach_email = ${coach} order by id`,
  ).toEqual([
    { kind: 'autopilot', amount: 0, balance_after: null },
    { kind: 'churn', amount: 0, balance_after: 70 },
  ])
  expect(await db.sql`select balance from coach_tokens where coach_email = ${coach}`).toEqual([
    { balance: 70 },
  ])
})

test('a run reports what it did or would do, and whether push is not set up', async () => {
  // 22:30 UTC on 1 March is already 00:30 on 2 March in Israel, so the run must report the 2nd.
  const today = israelToday(new Date('2026-03-01T22:30Z'))
  // With an empty name, the part of the address before the @ is used.
  const who = traineeName({ name: '', email: trainee })
  const plan = [{ email: trainee, would: `remind ${who} on ${hebrewDate(today.ymd)}` }]
  expect(isDryRun({ query: new URLSearchParams('dry=1') })).toBe(true)
  expect(await dryRunAnswer(today, 'ok — sent 0', plan).json()).toEqual({
    dry: true,
    today: '2026-03-02',
    summary: 'ok — sent 0',
    plan: [{ email: trainee, would: 'remind trainee on 2.3.2026' }],
  })
  // Turning `development` off in the test settings is enough for push to count as not set up.
  const real = { ...settings, development: false }
  expect(withPushMark(tools, 'ok')).toBe('ok')
  expect(withPushMark({ outside: outsideOf(real) }, 'ok')).toBe('ok (ONESIGNAL_REST_KEY is empty)')
})
