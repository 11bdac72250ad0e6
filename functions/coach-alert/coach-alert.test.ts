import { afterAll, beforeEach, expect, test } from 'vitest'
import { standIns } from '../../backend/outside/stand-ins.ts'
import { smallWorld } from '../../tests/database.ts'
import { coach, owner, studioCoach, trainee } from '../../tests/people.ts'
import { testServer } from '../../tests/server.ts'

const db = await smallWorld()
const server = await testServer(db.url)
afterAll(() => server.stop())
const { push } = standIns(server.settings)
await db.sql`insert into push_tokens (user_email, onesignal_player_id) values (${owner}, 'phone')`

const sendAlert = (who: string, body: unknown) => server.post(who, '/functions/v1/coach-alert', body)
const storedEvents = () =>
  db.sql`select coach_email, coach_role, event, severity, meta, session_id from coach_activity order by id`
/**
 * The notice belongs to the owner, so `coach_email` holds the recipient, and the coach who raised
 * it is in `client_email`.
 */
const notifications = () =>
  db.sql`select client_email, client_name, data from coach_notifications where coach_email = ${owner} order by id`

// The expected counts start from empty tables. `push_tokens` is not emptied, so the owner's phone
// stays registered throughout.
beforeEach(async () => {
  push.reset()
  await db.sql`truncate coach_activity, coach_notifications`
})

// The body claims the role `admin` and another coach's address. Neither may reach the stored row.
test('the alert names the coach by their token and row, not by what the page claims', async () => {
  const meta = { count: 13, window_s: 60 }
  const body = {
    event: 'rapid_access',
    meta,
    session_id: 'browser',
    coach_role: 'admin',
    coach_email: studioCoach,
  }
  expect(await sendAlert(coach, body)).toEqual({ status: 200, body: { ok: true } })
  expect(await storedEvents()).toEqual([
    {
      coach_email: coach,
      coach_role: 'studio_owner',
      event: 'rapid_access',
      severity: 'alert',
      meta,
      session_id: 'browser',
    },
  ])
  const label = 'גישה מהירה להרבה לקוחות (חשד לגרידה)'
  expect(await notifications()).toMatchObject([
    { client_email: coach, client_name: 'רון לוי', data: { label, meta } },
  ])
  expect(push.sent.map(({ body }) => body)).toMatchObject([
    {
      headings: { he: '🛡️ התראת פעילות — רון לוי', en: 'Activity alert' },
      contents: { he: label, en: label },
    },
  ])
})

// Five calls store five events. They form three pairs of coach and event, hence three notices. The
// first three run at the same time, so the limit must hold for parallel calls too.
test('stores each event, but notifies the owner once per coach and event', async () => {
  await Promise.all([1, 2, 3].map(() => sendAlert(coach, { event: 'rapid_access' })))
  await sendAlert(coach, { event: 'export' })
  await sendAlert(studioCoach, { event: 'export' })
  expect([(await storedEvents()).length, (await notifications()).length, push.sent.length]).toEqual([5, 3, 3])
})

// A bare string counts as an empty record. Every object inherits `toString`, so looking it up
// without `Object.hasOwn` would find a function instead of a label.
test('unknown events share one notice, in our own words', async () => {
  for (const body of ['no record', { event: 'toString', meta: 'text' }, { event: 'התקשר אליי: 050' }])
    expect((await sendAlert(coach, body)).body).toEqual({ ok: true })
  const unknown = { event: 'alert', meta: {}, session_id: '' }
  expect(await storedEvents()).toMatchObject([unknown, unknown, unknown])
  expect(await notifications()).toMatchObject([{ data: { label: 'פעילות חריגה בפאנל' } }])
  expect(push.sent).toHaveLength(1)
})

test('accepts alerts only from approved coaches, and not from the owner', async () => {
  await db.sql`insert into coaches (email, role) values ('waits@example.test', 'pending')`
  for (const who of [trainee, 'waits@example.test', 'stranger@example.test'])
    expect([who, (await sendAlert(who, { event: 'export' })).status]).toEqual([who, 403])
  // The owner is answered before the lookup in `coaches`, so no coach's row is needed.
  expect((await sendAlert(owner, {})).body).toEqual({ ok: true, skipped: 'admin' })
  expect((await sendAlert('guest', {})).status).toBe(401)
  expect([await storedEvents(), push.sent]).toEqual([[], []])
})
