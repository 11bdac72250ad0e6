import { afterAll, beforeEach, expect, test } from 'vitest'
import { standIns } from '../../backend/outside/stand-ins.ts'
import { addDays } from '../../domain/calendar.ts'
import { israelToday } from '../../domain/israel-day.ts'
import { smallWorld } from '../../tests/database.ts'
import { coach, deputy, otherCoach, otherTrainee, owner, trainee } from '../../tests/people.ts'
import { testServer } from '../../tests/server.ts'

const db = await smallWorld()
const server = await testServer(db.url)
afterAll(() => server.stop())
const { push } = standIns(server.settings)
const { ymd, dow, monday } = israelToday()

beforeEach(async () => {
  push.reset()
  // Without a weekday, nobody is due, so a timetable run finds only those to whom the test itself
  // gives today's.
  await db.sql`update clients set checkin_push_at = null, checkin_day = null`
  await db.sql`delete from messages`
})

const remind = async (who: string, client_email: unknown = trainee) => {
  const { status, body } = await server.post(who, '/functions/v1/checkin-reminder', { client_email })
  return [status, body]
}

/**
 * Calls with the server key instead of a person, which leads to `remindAll`. The body stays text
 * because only a dry run answers in JSON.
 */
const runTimetable = async (query = '') => {
  const answer = await fetch(`${server.url}/functions/v1/checkin-reminder${query}`, {
    method: 'POST',
    headers: { authorization: `Bearer ${server.settings.serverKey}` },
  })
  return [answer.status, await answer.text()] as const
}

/**
 * Lists whoever carries today's mark, including clients that a test inserted with it.
 */
const remindedToday = async () =>
  (await db.sql`select email from clients where checkin_push_at = ${ymd} order by email`).map(
    ({ email }) => email,
  )

const already = [200, { ok: false, reason: 'already_today' }]

test('a coach, their deputy and the owner can remind a trainee at once, and nobody else can', async () => {
  for (const who of [coach, deputy, owner]) {
    // Yesterday's mark lets the next person remind the same trainee, and shows that only today's
    // date blocks.
    await db.sql`update clients set checkin_push_at = ${addDays(ymd, -1)}`
    expect([who, await remind(who)]).toEqual([who, [200, { ok: true, via: 'chat' }]])
    expect(await remind(who)).toEqual(already)
  }
  expect(await remind(otherCoach)).toEqual([403, { error: 'אין הרשאה למתאמן הזה' }])
  expect(await remind('guest')).toEqual([401, { error: 'לא מזוהה' }])
  expect(await remind(coach, ' ')).toEqual([400, { error: 'חסר מתאמן' }])
  const written = await db.sql`select sender_email, content from messages`
  // One message for each of the three who may remind. The repeated presses and the refused calls
  // wrote nothing.
  expect(written).toHaveLength(3)
  expect(written[0]).toEqual({
    sender_email: coach,
    content:
      '⚖️ הגיע הזמן לעדכון השבועי — שקילה, תמונות ועדכון קצר למאמן — לוקח דקה. אפשר לשלוח מתוך האפליקציה: מסך הבית ← "הגיע הזמן לעדכון השבועי".',
  })

  // A trainee who has sent it has no such line on the home screen.
  await db.sql`insert into checkins (client_email, week_date) values (${trainee}, ${monday})`
  // The loop above left today's mark, which would turn this press into `already_today`.
  await db.sql`update clients set checkin_push_at = null`
  expect(await remind(coach)).toEqual([200, { ok: true, via: 'chat' }])
  const [again] = await db.sql`select content from messages order by id desc limit 1`
  // The text ends with the notice's body, so the pointer to the home screen is gone.
  expect(again!.content).toMatch(/לוקח דקה\.$/)
  // The reset before each test keeps check-ins, and this one would make the timetable skip the
  // trainee.
  await db.sql`delete from checkins`
})

test('simultaneous presses and the timetable send one reminder', async () => {
  // Makes the trainee due today, so that the timetable run really competes with the presses.
  await db.sql`update clients set checkin_day = ${dow} where email = ${trainee}`
  // With a token the reminder goes out as a push, so the chat must stay empty.
  await db.sql`insert into push_tokens (user_email, onesignal_player_id) values (${trainee}, 'phone')`
  await Promise.all([remind(coach), remind(deputy), runTimetable(), remind(coach)])
  expect(push.sent).toHaveLength(1)
  expect(push.sent[0]!.body).toMatchObject({ web_url: expect.stringMatching(/\/dashboard\/\?go=checkin$/) })
  expect(await db.sql`select from messages`).toHaveLength(0)
  expect(await remind(coach)).toEqual(already)
  await db.sql`delete from push_tokens`
})

test('the timetable reminds trainees on their day, unless they are frozen, finished, without a coach, or have sent it', async () => {
  const address = (name: string) => `${name}@example.test`
  // Due on every count: `coaching_end` is today, and the last day still belongs to the period.
  // Each case below changes only what it is about.
  const due = { checkin_day: dow, coach_email: coach, coaching_start: '2026-01-01', coaching_end: ymd }
  const cases: Record<string, object> = {
    today: {},
    'no-type': { client_type: null },
    tomorrow: { checkin_day: (dow + 1) % 7 },
    'no-day': { checkin_day: null },
    ended: { coaching_end: addDays(ymd, -1) },
    frozen: { frozen_until: ymd },
    thawed: { frozen_until: addDays(ymd, -1) },
    'self-serve': { client_type: 'freelancer' },
    'punch-card': { client_type: 'studio', sessions_remaining: 1, coaching_end: addDays(ymd, -1) },
    'used-card': { client_type: 'studio', sessions_remaining: 0 },
    'coach-removed': { coach_email: address('removed') },
    told: { checkin_push_at: ymd },
    sent: {},
    'sent-last-week': {},
  }
  // The case is spread last, so its values win over those in `due`, even a null.
  for (const [name, more] of Object.entries(cases))
    await db.sql`insert into clients ${db.sql({ email: address(name), ...due, ...more })}`
  await db.sql`insert into checkins ${db.sql([
    { client_email: address('sent'), week_date: monday },
    { client_email: address('sent-last-week'), week_date: addDays(monday, -7) },
  ])}`
  const reminded = ['no-type', 'punch-card', 'sent-last-week', 'thawed', 'today'].map(address)

  const [status, dry] = await runTimetable('?dry=1')
  expect([status, await remindedToday()]).toEqual([200, [address('told')]])
  const { plan, summary, today } = JSON.parse(dry)
  // Of the 14 cases, `tomorrow`, `no-day` and `ended` don't pass the query, which leaves 11 due.
  // The later filter drops `frozen`, `self-serve`, `used-card`, `coach-removed` and `told`. Of the
  // remaining 6, `sent` is skipped, so 5 are reminded.
  expect([today, summary]).toEqual([ymd, expect.stringContaining(`ok — dow ${dow}, due 11, sent 0`)])
  expect(plan.sort((a: { email: string }, b: { email: string }) => a.email.localeCompare(b.email))).toEqual(
    [
      ...reminded.map((email) => ({ email, would: 'remind' })),
      { email: address('sent'), skip: 'already sent this week' },
    ].sort((a, b) => a.email.localeCompare(b.email)),
  )

  expect(await runTimetable()).toEqual([200, expect.stringContaining(`ok — dow ${dow}, due 11, sent 5`)])
  expect(await remindedToday()).toEqual([...reminded, address('told')].sort())
  // The five now carry today's mark and drop out before anything is sent.
  expect(await runTimetable()).toEqual([200, expect.stringContaining('sent 0')])
  // The next test gives every client today's weekday, so these would be reminded there too.
  await db.sql`delete from clients where email = any(${Object.keys(cases).map(address)})`
})

test('a trainee who can’t be reached is reported, stays due, and holds up nobody else', async () => {
  await db.sql`update clients set checkin_day = ${dow}`
  // A missing coach passes the filter, unlike a removed one, so the run tries this trainee and
  // fails.
  await db.sql`update clients set coach_email = null where email = ${otherTrainee}`
  const [status, text] = await runTimetable()
  expect([status, text]).toEqual([500, expect.stringContaining(otherTrainee)])
  expect(await remindedToday()).toEqual([trainee])
  expect(await remind(owner, otherTrainee)).toEqual([500, { error: expect.stringContaining('אין לו מאמן') }])
  // A failed attempt leaves no mark, so the trainee can still be reminded today.
  expect(await remindedToday()).toEqual([trainee])
})
