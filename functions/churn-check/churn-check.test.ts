import { afterAll, beforeEach, expect, test } from 'vitest'
import { standIns } from '../../backend/outside/stand-ins.ts'
import { smallWorld } from '../../tests/database.ts'
import { coach, deputy, otherCoach, otherTrainee, trainee } from '../../tests/people.ts'
import { testServer } from '../../tests/server.ts'
import { sanitizeHebrew } from './message.ts'
import { NEVER, scoreClient } from './score.ts'

const db = await smallWorld()
const server = await testServer(db.url)
afterAll(() => server.stop())
const { ai } = standIns(server.settings)
await db.sql`insert into coach_tokens (coach_email, balance) values (${coach}, 70)`

/**
 * The extra minute keeps the count of whole days at `days` or just above it, never a day short. A
 * negative number gives a time in the future.
 */
const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000 - 60_000)

beforeEach(async () => {
  ai.reset()
  await db.sql`truncate churn_alerts, coach_notifications, token_usage, workout_logs, food_logs, progress_entries, messages`
  // With 200 days of membership, tenure doesn't cut short the silences that the tests build.
  await db.sql`update clients set created_at = ${daysAgo(200)}, last_seen = now(), frozen_until = null, unfrozen_at = null, coaching_end = '2099-12-31'`
  // Must follow the update of all clients, which would overwrite it. With their coaching ended,
  // `otherTrainee` isn't scanned, hence the `scanned 1` below.
  await db.sql`update clients set coaching_end = '2026-01-01' where email = ${otherTrainee}`
})

async function run() {
  const answer = await fetch(`${server.url}/functions/v1/churn-check`, {
    method: 'POST',
    headers: { authorization: `Bearer ${server.settings.serverKey}` },
  })
  return `${answer.status} ${await answer.text()}`
}
const alerts = () => db.sql`select client_email, risk_score, reasons, suggested_message from churn_alerts`
const log = (table: 'workout_logs' | 'food_logs', days: number) =>
  db.sql`insert into ${db.sql(table)} (client_email, log_date) values (${trainee}, current_date - ${days}::int)`
/**
 * The conversation stays the coach's whoever writes in it, so a deputy's message counts as the
 * latest one there.
 */
const write = (sender: string, days: number, is_automatic = false) =>
  db.sql`insert into messages ${db.sql({ coach_email: coach, client_email: trainee, sender_email: sender, content: 'היי', is_automatic, created_at: daysAgo(days) })}`

test('tells the coach once that a trainee is drifting away, with the real days and a message to win them back', async () => {
  await db.sql`update clients set last_seen = ${daysAgo(8)} where email = ${trainee}`
  await log('workout_logs', 35)
  await log('food_logs', 2)
  const reasons = ['לא נכנס לאפליקציה 8 ימים', 'לא רשם אימון 35 ימים']
  // Both runs may find the trainee silent, but `add_churn_alert` returns null to the slower one,
  // which then counts no alert. Either can win, so the answers are sorted before they are
  // compared.
  const runs = await Promise.all([run(), run()])
  expect(runs.sort()).toEqual([
    '200 ok — scanned 1, alerts created 0',
    `200 ok — scanned 1, alerts created 1 [${trainee}:90]`,
  ])
  expect(await alerts()).toEqual([
    {
      client_email: trainee,
      risk_score: 90,
      reasons,
      suggested_message: expect.stringMatching(/^היי דנה, .*אימון אחד של 25 דקות/),
    },
  ])
  expect(await db.sql`select client_name, data ->> 'kind' as kind from coach_notifications`).toEqual([
    { client_name: 'דנה מזרחי', kind: 'churn_risk' },
  ])
  // The use is recorded with amount 0, so the coach's balance of 70 stays as it was.
  expect(await db.sql`select amount, label, balance_after from token_usage`).toEqual([
    { amount: 0, label: 'התראת נטישה — דנה מזרחי (90%) · כלול במנוי', balance_after: 70 },
  ])
})

test('a silence has one alert, up to date and closed for good when dismissed, until the trainee is back', async () => {
  // Runs the check first, then returns every alert, oldest first.
  const alert = async () => {
    await run()
    return (await db.sql`select risk_score, reasons, status from churn_alerts order by id`).map((row) => ({
      ...row,
    }))
  }
  // A select without columns still returns one row for each notification, so the length is the
  // count.
  const bells = async () => (await db.sql`select from coach_notifications`).length
  await db.sql`update clients set last_seen = ${daysAgo(4)} where email = ${trainee}`
  await log('workout_logs', 12)
  await log('food_logs', 5)
  const seen = (days: number) => `לא נכנס לאפליקציה ${days} ימים`
  const workout = 'לא רשם אימון 12 ימים'
  expect(await alert()).toEqual([{ risk_score: 70, reasons: [seen(4), workout], status: 'new' }])

  await db.sql`update clients set last_seen = ${daysAgo(9)} where email = ${trainee}`
  // The open alert is rewritten in place, from 70 to 90, with no second row.
  expect(await alert()).toEqual([{ risk_score: 90, reasons: [seen(9), workout], status: 'new' }])
  // Neither the dismissal nor an age of 30 days makes room for a new alert while the silence
  // lasts.
  await db.sql`update churn_alerts set status = 'dismissed', created_at = ${daysAgo(30)}`
  expect([await alert(), await bells()]).toMatchObject([[{ status: 'dismissed' }], 1])

  await db.sql`update clients set last_seen = now() where email = ${trainee}` // only looks in
  expect(await alert()).toMatchObject([{ status: 'dismissed' }])
  // A workout logged today is under the 4 days that `isBack` asks for, which ends the alert.
  await log('workout_logs', 0)
  expect(await alert()).toMatchObject([{ status: 'over' }])
  await db.sql`update clients set last_seen = ${daysAgo(9)} where email = ${trainee}`
  // Takes away today's workout, so the one from 12 days ago is the latest again and a new silence
  // begins.
  await db.sql`delete from workout_logs where log_date > current_date - 10`
  expect([await alert(), await bells()]).toMatchObject([[{ status: 'over' }, { status: 'new' }], 2])

  await db.sql`update clients set last_seen = ${daysAgo(12)}, coaching_end = '2026-01-01' where email = ${trainee}`
  // An alert that is still open is kept up to date even after the coaching has ended.
  expect((await alert())[1]).toMatchObject({ reasons: expect.arrayContaining([seen(12)]), status: 'new' })
})

test('an unanswered message from the coach counts for two weeks, and not after anybody else has written', async () => {
  await db.sql`update clients set last_seen = ${daysAgo(5)} where email = ${trainee}`
  await log('workout_logs', 6)
  await log('food_logs', 2)
  // At 15 days the message is past `MESSAGE_DAYS`, so it no longer counts as unanswered.
  await write(coach, 15)
  expect(await run()).toContain('created 0')
  await write(coach, 3)
  // The latest message is now the deputy's, so `message_by` differs from the trainee's coach and
  // nothing counts as unanswered.
  await write(deputy, 2)
  expect(await run()).toContain('created 0')
  await db.sql`delete from messages where sender_email = ${deputy}`
  await write(coach, 1, true) // a reminder
  expect(await run()).toContain(`[${trainee}:70]`)
})

test('somebody who came to the studio yesterday isn’t silent, even if they log nothing and don’t open the app', async () => {
  await db.sql`update clients set last_seen = ${daysAgo(9)} where email = ${trainee}`
  // The class was yesterday, so `workout` is 1 day, and `seen` takes the smaller of 9 and 1.
  const [slot] =
    await db.sql`insert into studio_slots ${db.sql({ owner_email: coach, slot_start: daysAgo(1) })} returning id`
  await db.sql`insert into studio_bookings ${db.sql({ slot_id: slot!.id, owner_email: coach, client_email: trainee })}`
  expect(await run()).toContain('created 0')
  // A missed class is no workout, so only the 9 days without the app are left to go by.
  await db.sql`update studio_bookings set attended = false`
  expect(await run()).toContain(`[${trainee}:100]`)
  await db.sql`update studio_bookings set attended = true`
  await run()
  expect(await db.sql`select status from churn_alerts`).toEqual([{ status: 'over' }])
  // Bookings count as workouts, so these would break the silence in later tests. The cascade also
  // empties the tables that refer to the slots.
  await db.sql`truncate studio_slots cascade`
})

test('silence counts from the end of a freeze, also of one that was ended early', async () => {
  const freeze = (frozen_until: Date | null) =>
    db.sql`update clients set last_seen = ${daysAgo(30)}, frozen_until = ${frozen_until} where email = ${trainee}`
  // 13 days is still within `MESSAGE_DAYS`, so only the freeze keeps this message from counting.
  await write(coach, 13)
  await freeze(daysAgo(1))
  expect(await run()).toContain('created 0')
  await freeze(daysAgo(-5))
  // Ends a freeze that had 5 days to go. The test doesn't write `unfrozen_at` here, yet the
  // silence must start afresh.
  await freeze(null)
  expect(await run()).toContain('created 0')
  await db.sql`update clients set unfrozen_at = ${daysAgo(8)} where email = ${trainee}`
  await run()
  // The app was last opened 30 days ago and the message is 13 days old, but both count as 8, the
  // days since the freeze ended.
  expect(await alerts()).toMatchObject([
    { reasons: expect.arrayContaining(['לא נכנס לאפליקציה 8 ימים', 'לא ענה להודעת המאמן 8 ימים']) },
  ])
})

test('skips frozen trainees and ends their alerts, writes a plain message without the AI, and doesn’t mistake a failed read for silence', async () => {
  await db.sql`update clients set last_seen = null, frozen_until = current_date + 3 where email = ${trainee}`
  expect(await run()).toBe('200 no active clients')
  await db.sql`update clients set frozen_until = null`
  // A separate statement, because ending the freeze just above counts as a fresh start, which
  // would hide the silence.
  await db.sql`update clients set unfrozen_at = null`
  // Makes the read of the food logs fail. The run must answer with an error, since missing data
  // taken for no logs would raise a false alert.
  await db.sql`alter table food_logs rename to out_of_reach`
  expect(await run()).toMatch(/^500 error: /)
  await db.sql`alter table out_of_reach rename to food_logs`
  ai.always({ unreachable: true })
  await run()
  expect((await alerts())[0]!.suggested_message).toBe(
    'היי דנה מזרחי, שמתי לב שקצת נעלמת 🙂 בוא נחזור למסלול — מה מתאים לך השבוע?',
  )
  // A frozen trainee with an open alert is still looked at, so that the alert can be closed.
  await db.sql`update clients set frozen_until = current_date + 3`
  await run()
  expect(await db.sql`select status from churn_alerts`).toEqual([{ status: 'over' }])
})

test('a coach with very many silent trainees keeps no other coach waiting, and gets plain messages after the fiftieth', async () => {
  await db.sql`update clients set last_seen = now()`
  const add = (email: string, coach_email: string) => ({
    email,
    coach_email,
    coaching_start: '2026-01-01',
    coaching_end: '2099-12-31',
    last_seen: daysAgo(30),
  })
  const many = Array.from({ length: 60 }, (_, i) => add(`silent-${i}@example.test`, coach))
  // The other coach's trainee is inserted last, behind 60 others, and would be at risk of waiting
  // for them all without turns.
  const added = [...many, add('last@example.test', otherCoach)]
  await db.sql`insert into clients ${db.sql(added)}`
  // Clients inserted a moment ago would count as newly joined and not as silent.
  await db.sql`update clients set created_at = ${daysAgo(200)}`
  try {
    const [, flagged = ''] = /\[(.*)\]/.exec(await run()) ?? []
    const order = flagged.split(', ')
    expect(order).toHaveLength(61)
    // Turn 0 holds one trainee of each coach, so this one comes first or second.
    expect(order.findIndex((one) => one.startsWith('last@'))).toBeLessThan(2)
    const plain = (await alerts()).filter(({ suggested_message }) =>
      suggested_message.includes('שמתי לב שקצת נעלמת'),
    )
    // The coach's 60 trainees get turns 0 to 59. The AI writes for turns 0 to 49, which leaves 10
    // plain messages.
    expect(plain).toHaveLength(10)

    // The 60 earlier trainees now have alerts and take no turn, so this one gets turn 0 and a
    // message from the AI.
    added.push(add('silent-later@example.test', coach))
    await db.sql`insert into clients ${db.sql(added.at(-1)!)}`
    await db.sql`update clients set created_at = ${daysAgo(200)}`
    await run()
    const later = (await alerts()).find(({ client_email }) => client_email === 'silent-later@example.test')
    expect(later!.suggested_message, 'warnings from before take no turn').not.toContain('שמתי לב')
  } finally {
    // Runs even when an expectation fails, so that the silent clients don't reach the next test.
    await db.sql`delete from clients where email in ${db.sql(added.map(({ email }) => email))}`
  }
})

test('nobody counts as silent for longer than they have been here', () => {
  // Nothing was ever recorded, so tenure alone decides: 6 days give no score, while 20 days turn
  // each missing sign into 20 days. A missing unanswered message adds no reason.
  const silent = { seen: NEVER, workout: NEVER, tracking: NEVER, unanswered: NEVER }
  expect(scoreClient({ ...silent, tenure: 6 })).toEqual({ score: 0, reasons: [] })
  expect(scoreClient({ ...silent, tenure: 20 })).toEqual({
    score: 100,
    reasons: ['לא נכנס לאפליקציה 20 ימים', 'לא רשם אימון 20 ימים', 'לא עדכן משקל/אוכל 20 ימים'],
  })
})

// The plural at the end stays as it is, because the correction skips the word when another Hebrew
// letter follows. Double and outer spaces go too.
test('corrects garbled words', () =>
  expect(sanitizeHebrew(' בואנו  נחזורה, שמנתי סטש. סטשים ')).toBe('בוא נחזור, שמתי סשן. סטשים'))
