/*
 * Runs the hourly punch over HTTP and compares three things: the summary it answers, the balances
 * on the cards and the log. Before each test there are no classes and each card holds 3 workouts,
 * so the expected balances follow from the number of bookings charged. Failures are provoked with
 * temporary changes to the tables, which each test takes back because later tests use the same
 * database.
 */
import { afterAll, beforeEach, expect, test } from 'vitest'
import { smallWorld } from '../../tests/database.ts'
import { coach, otherCoach, otherTrainee, trainee } from '../../tests/people.ts'
import { testServer } from '../../tests/server.ts'

const db = await smallWorld()
/**
 * Two servers share one database, so that the concurrency test can't pass thanks to a lock inside
 * one process. The other tests use the first.
 */
const servers = [await testServer(db.url), await testServer(db.url)] as const
afterAll(() => Promise.all(servers.map((server) => server.stop())))

beforeEach(async () => {
  await db.sql`truncate studio_slots, studio_punch_log cascade`
  await db.sql`update clients set sessions_remaining = 3, frozen_until = null`
  await db.sql`update clients set studio_owner_email = ${coach}, client_type = 'both' where email = ${otherTrainee}`
})

async function run(server = servers[0]) {
  const answer = await fetch(`${server.url}/functions/v1/studio-punch`, {
    method: 'POST',
    headers: { authorization: `Bearer ${server.settings.serverKey}` },
  })
  return `${answer.status} ${await answer.text()}`
}

/** Adds a class that starts in `hours` hours, and its bookings. */
async function book(hours: number, people: string[], more: object = {}) {
  // `hours` may be a fraction or negative, which places classes just inside or outside the limits.
  const start = new Date(Date.now() + hours * 3_600_000)
  const [slot] =
    await db.sql`insert into studio_slots ${db.sql({ owner_email: coach, slot_start: start, max_trainees: 9, ...more })} returning id`
  for (const client_email of people)
    await db.sql`insert into studio_bookings ${db.sql({ slot_id: slot!.id, owner_email: coach, client_email })}`
}

const balances = async () =>
  Object.fromEntries(
    (await db.sql`select email, sessions_remaining from clients`).map((row) => [
      row.email,
      row.sessions_remaining,
    ]),
  )
const log = () =>
  db.sql`select client_email, delta, reason, by_email from studio_punch_log order by client_email, id`

test('charges a booking from 24 hours before the class until three hours after its start, hidden or not', async () => {
  expect(await run()).toBe('200 ok — no slots in window')
  // A class without bookings changes the answer from "no slots in window" to "nothing to punch".
  await book(2, [])
  expect(await run()).toBe('200 ok — nothing to punch')
  // Of the four classes, those at 25 and -3.1 hours lie outside the window. Those at 23.9 and -2.9
  // are charged, so the card goes from 3 to 1.
  await book(25, [trainee])
  await book(23.9, [trainee], { visible: false })
  await book(-2.9, [trainee])
  await book(-3.1, [trainee])
  expect(await run()).toBe('200 ok — punched 2, skipped 0 frozen')
  expect((await balances())[trainee]).toBe(1)
  // The classes are still in the window, so this shows that a charged booking isn't due again.
  expect(await run()).toBe('200 ok — nothing to punch')
  const punched = { client_email: trainee, delta: -1, reason: 'auto_punch_24h', by_email: 'system' }
  expect(await log()).toEqual([punched, punched])
})

test('skips frozen trainees until they are back; an empty card stays at 0, and the class is logged', async () => {
  await book(5, [trainee, otherTrainee])
  // Frozen until today in Israel still counts as frozen. Moving the date back by one day below
  // makes the booking due.
  await db.sql`update clients set frozen_until = (now() at time zone 'Asia/Jerusalem')::date where email = ${trainee}`
  await db.sql`update clients set sessions_remaining = 0 where email = ${otherTrainee}`
  // The one punched is the trainee with the empty card: the balance can't fall below 0, but the
  // log gets its entry.
  expect(await run()).toBe('200 ok — punched 1, skipped 1 frozen')
  expect(await balances()).toEqual({ [trainee]: 3, [otherTrainee]: 0 })
  expect(await log()).toHaveLength(1)
  await db.sql`update clients set frozen_until = frozen_until - 1`
  expect(await run()).toBe('200 ok — punched 1, skipped 0 frozen')
})

test('a failed booking is reported, costs nothing, holds up no other, and is charged later', async () => {
  await book(4, [trainee, otherTrainee])
  // Blocks the log entry of one trainee. The address is written into the statement because a
  // constraint's definition takes no parameters.
  await db.sql`alter table studio_punch_log add constraint broken check (client_email <> ${db.sql.unsafe(`'${trainee}'`)})`
  expect(await run()).toMatch(/^500 error: punched 1, skipped 0 frozen; not punched: \d+: .*broken/)
  // The blocked trainee still has 3: the card's change was undone together with the log entry. The
  // other went from 3 to 2.
  expect(await balances()).toEqual({ [trainee]: 3, [otherTrainee]: 2 })
  await db.sql`alter table studio_punch_log drop constraint broken`
  // Only the booking that failed is due now, so the other trainee isn't charged twice.
  expect(await run()).toBe('200 ok — punched 1, skipped 0 frozen')
  expect(await balances()).toEqual({ [trainee]: 2, [otherTrainee]: 2 })
})

test('a failed read is not reported as an empty studio', async () => {
  await db.sql`alter table studio_slots rename to out_of_reach`
  expect(await run()).toMatch(/^500 error: /)
  // The name has to come back, since the next test's setup empties the table by it.
  await db.sql`alter table out_of_reach rename to studio_slots`
})

test('two servers at once take one workout per booking', async () => {
  const hours = [1, 2, 3, 4, 5, 6, 7, 8, 9, 10]
  // Ten classes with two trainees each make 20 bookings.
  for (const hour of hours) await book(hour, [trainee, otherTrainee])
  // Enough for ten workouts each without reaching 0, where a double charge could stay hidden: 50 -
  // 10 = 40.
  await db.sql`update clients set sessions_remaining = 50`
  // Four runs at once, two on each server.
  const answers = await Promise.all([...servers, ...servers].map(run))
  // A run that finds nothing left to punch names no number and counts as 0. How the 20 are shared
  // out doesn't matter, only their sum.
  const punched = answers.map((answer) => Number(answer.match(/punched (\d+)/)?.[1] ?? 0))
  expect(punched.reduce((sum, count) => sum + count)).toBe(20)
  expect(await balances()).toEqual({ [trainee]: 40, [otherTrainee]: 40 })
  expect(await log()).toHaveLength(20)
})

test('refuses signed-in people', async () => {
  const { url, tokenOf } = servers[0]
  // A valid token of a coach, so the refusal isn't about a broken sign-in: only the scheduler is
  // admitted.
  const authorization = `Bearer ${await tokenOf(otherCoach)}`
  const answer = await fetch(`${url}/functions/v1/studio-punch`, {
    method: 'POST',
    headers: { authorization },
  })
  expect([answer.status, await answer.text()]).toEqual([401, 'Unauthorized'])
})
