/*
 * Runs the nudge function over HTTP against one test server and database, then compares its
 * summary line, the chat messages, the pushes and the coaches' bells. Each test puts trainees in
 * the database, posts to the function, and posts again to see what the marks in the rows hold
 * back. The database and server are shared, so the tests depend on the cleanup before each of
 * them. Expected days are counted from one Israeli day read at the start, the same calendar the
 * function uses.
 */
import { afterAll, beforeEach, expect, test } from 'vitest'
import { standIns } from '../../backend/outside/stand-ins.ts'
import { addDays } from '../../domain/calendar.ts'
import { israelToday } from '../../domain/israel-day.ts'
import { smallWorld } from '../../tests/database.ts'
import { coach, otherCoach, owner } from '../../tests/people.ts'
import { testServer } from '../../tests/server.ts'
import { hebrewDate } from '../jobs/names.ts'

const db = await smallWorld()
const server = await testServer(db.url)
afterAll(() => server.stop())
const { push } = standIns(server.settings)
const { ymd } = israelToday()
const address = (name: string) => `${name}@example.test`

// Rows in coaches aren't restored here, so a role or price list set by one test is still there in
// the next.
beforeEach(async () => {
  push.reset()
  await db.sql`truncate messages, coach_notifications, push_tokens, client_debt_transactions`
  await db.sql`delete from clients`
})

type Row = { coaching_end?: string; [column: string]: unknown }

/** Adds a trainee whose period was running when they were added. */
async function add(name: string, { coaching_end = '2099-12-31', ...more }: Row) {
  // The far end date keeps a trainee out of both period windows unless a case sets its own. It is
  // inserted first and the real end follows as an update, because a row inserted with a past end
  // counts as moved in and gets no message, as 'moved-in' below shows.
  const email = address(name)
  const row = { email, coach_email: coach, client_type: 'coaching', coaching_start: '2026-01-01', ...more }
  await db.sql`insert into clients ${db.sql({ ...row, coaching_end: '2099-12-31' })}`
  await db.sql`update clients set coaching_end = ${coaching_end} where email = ${email}`
}

async function run(query = '') {
  const answer = await fetch(`${server.url}/functions/v1/renewal-nudge${query}`, {
    method: 'POST',
    headers: { authorization: `Bearer ${server.settings.serverKey}` },
  })
  // The status comes first, so one string shows both a failed run and its summary.
  return `${answer.status} ${await answer.text()}`
}
const counts = (period: number, card: number, resets: number, charge: number, ended: number, chat: number) =>
  `ok — period ${period}, card ${card}, resets ${resets}, charge ${charge}, ended ${ended}, chat-fallback ${chat}`
/**
 * Sorted by address and not by sending order, so expected lists are alphabetical by name.
 */
const told = async () =>
  (await db.sql`select client_email, content from messages order by client_email, id`).map(
    ({ client_email, content }) => `${client_email.split('@')[0]}: ${content}`,
  )

test('tells trainees once that their period or card is running out or over, however often it runs', async () => {
  // The last day inside the window, since the query includes both ends. The 'in-8' case falls just
  // outside.
  const end = addDays(ymd, 7)
  // Most cases differ from a told one in a single respect. 'empty-card' and 'new-member' both have
  // 0 workouts, but one has a punch logged. 'yesterday' is told despite automatic renewal, because
  // its end did not move. 'no-count' drops out because null fails the comparison with 2.
  const cases: Record<string, Row> = {
    today: { coaching_end: ymd },
    'in-7': { coaching_end: end, client_type: null },
    'renews-by-itself': { coaching_end: end, auto_renew: true, plan_type: 'ליווי חודשי' },
    'in-8': { coaching_end: addDays(ymd, 8) },
    frozen: { coaching_end: end, frozen_until: ymd },
    'told-of-another-end': { coaching_end: end, renewal_nudge_end: ymd },
    'told-already': { coaching_end: end, renewal_nudge_end: end },
    studio: { coaching_end: end, client_type: 'studio', sessions_remaining: 2 },
    'no-count': { client_type: 'studio', sessions_remaining: null },
    'empty-card': { client_type: 'both', sessions_remaining: 0 },
    'new-member': { client_type: 'studio', sessions_remaining: 0 },
    'in-another-studio': { client_type: 'studio', sessions_remaining: 0, studio_owner_email: otherCoach },
    'filled-up': { client_type: 'studio', sessions_remaining: 10, renewal_nudge_card: true },
    yesterday: { coaching_end: addDays(ymd, -1), auto_renew: true, plan_type: 'ליווי חודשי' },
    'three-days-ago': { coaching_end: addDays(ymd, -3) },
    'self-serve': { coaching_end: ymd, client_type: 'freelancer' },
    applicant: { coaching_end: addDays(ymd, -1), coach_email: owner, freelancer_status: 'pending' },
    'not-agreed': { coaching_end: ymd },
    nobodys: { coaching_end: ymd, coach_email: null },
    'coach-removed': { coaching_end: ymd, coach_email: address('removed') },
    'studio-closed': { client_type: 'studio', sessions_remaining: 1, studio_owner_email: address('removed') },
    'card-coach-removed': { client_type: 'studio', sessions_remaining: 1, coach_email: address('removed') },
  }
  // A studio counts as open if a coach with this role has its address. Without this,
  // 'in-another-studio' would be left out just as 'studio-closed' is.
  await db.sql`update coaches set role = 'studio_owner' where email = ${otherCoach}`
  for (const [name, more] of Object.entries(cases)) await add(name, more)
  // One logged punch is enough to make an empty card a used one. The size of the change isn't
  // read.
  await db.sql`insert into studio_punch_log (owner_email, client_email, delta) values (${coach}, ${address('empty-card')}, -1),
    (${otherCoach}, ${address('in-another-studio')}, -1)`
  await db.sql`update clients set is_asked = true where email = ${address('not-agreed')}`

  // Cuts off the status and the space after it, "200 ", to leave the JSON.
  const dry = JSON.parse((await run('?dry=1')).slice(4))
  expect(dry).toMatchObject({
    dry: true,
    today: ymd,
    summary: expect.stringContaining(counts(3, 3, 1, 0, 1, 0)),
  })
  // Steps come in the order they run, and by address within each. The refilled card is counted
  // under resets but adds nothing to the plan.
  expect(
    dry.plan.map(({ step, email }: { step: string; email: string }) => `${step} ${email.split('@')[0]}`),
  ).toEqual([
    'ending-soon in-7',
    'ending-soon today',
    'ending-soon told-of-another-end',
    'low-card empty-card',
    'low-card in-another-studio',
    'low-card studio',
    'ended yesterday',
  ])
  expect(await told()).toEqual([])

  // Both runs can read the same unmarked rows. One message each means that only the run that sets
  // the mark sends.
  await Promise.all([run(), run()])
  const ending = (when: string, day: string) =>
    `⏳ הליווי שלך מסתיים ${when} (${hebrewDate(day)}). בוא נשמור על המומנטום — דבר איתי לחידוש ונמשיך חזק 💪`
  expect(await told()).toEqual([
    'empty-card: 🎫 נגמרה הכרטיסייה שלך. רוצה להמשיך להתאמן? אפשר לבקש חידוש חבילה מהאפליקציה ואאשר לך 🙌',
    `in-7: ${ending('בעוד 7 ימים', end)}`,
    'in-another-studio: 🎫 נגמרה הכרטיסייה שלך. רוצה להמשיך להתאמן? אפשר לבקש חידוש חבילה מהאפליקציה 🙌',
    'studio: 🎫 נשארו לך רק 2 אימונים בכרטיסייה. כדאי לחדש כדי לא לעצור את הרצף — אפשר לבקש חידוש מהאפליקציה 🙌',
    `today: ${ending('היום', ymd)}`,
    `told-of-another-end: ${ending('בעוד 7 ימים', end)}`,
    'yesterday: ⏳ תקופת הליווי הסתיימה. כדי להמשיך בליווי, הסדר את התשלום לחודש הנוכחי מול המאמן.',
  ])
  const bell = await db.sql`select data from coach_notifications where client_email = ${address('in-7')}`
  expect(bell).toEqual([{ data: { kind: 'renewal_due', reason: 'period', days_left: 7, coaching_end: end } }])
  // The bell for a card goes to the studio that sells it, even though the trainee's own coach is
  // somebody else.
  expect(
    await db.sql`select client_email from coach_notifications where coach_email = ${otherCoach}`,
  ).toEqual([{ client_email: address('in-another-studio') }])
  expect(await run()).toContain(counts(0, 0, 0, 0, 0, 0))
})

test('tells trainees that a new month was charged if they owe that coach money, even while frozen', async () => {
  const charge = { type: 'charge', status: 'approved', coach_email: coach, txn_date: ymd }
  const renewal = { ...charge, amount: 1250.5, origin: 'renewal' }
  // 'owes' comes to 1250.5 − 50 = 1200.5, as the pending 999 doesn't count. 'paid-ahead' comes to
  // 1250.5 − 2000, below zero, so nothing is sent. That leaves two people to tell.
  const rows: Record<string, object[]> = {
    owes: [
      renewal,
      { ...charge, type: 'payment', amount: 50 },
      { ...charge, type: 'payment', status: 'pending', amount: 999 },
    ],
    'paid-ahead': [renewal, { ...charge, type: 'payment', amount: 2000 }],
    // Money paid ahead to another coach changes nothing.
    'owes-this-one': [renewal, { ...charge, coach_email: otherCoach, type: 'payment', amount: 5000 }],
    yesterday: [{ ...renewal, txn_date: addDays(ymd, -1) }],
    // The present coach would read in the chat what the trainee owes the earlier one.
    'with-another-coach': [{ ...renewal, coach_email: otherCoach }],
  }
  for (const [name, movements] of Object.entries(rows)) {
    await add(name, { frozen_until: ymd })
    for (const row of movements)
      await db.sql`insert into client_debt_transactions ${db.sql({ client_email: address(name), ...row })}`
  }
  // One of the two has a device, so the other's notice goes to the chat and the fallback count is
  // 1.
  await db.sql`insert into push_tokens (user_email, onesignal_player_id) values (${address('owes')}, 'phone')`
  expect(await run()).toContain(counts(0, 0, 0, 2, 0, 1))
  expect(push.sent.map(({ body }) => body)).toMatchObject([
    {
      headings: { he: '📅 חודש חדש בליווי התחיל' },
      contents: { he: 'יתרה לתשלום: 1,200.50 ₪. אפשר להסדיר מול המאמן.' },
      web_url: expect.stringMatching(/\/dashboard\/$/),
    },
  ])
  expect(await told()).toEqual([
    'owes-this-one: 📅 חודש חדש בליווי התחיל 💪 יתרה לתשלום: 1,250.50 ₪. אפשר להסדיר מול המאמן.',
  ])
  expect(await run()).toContain(counts(0, 0, 0, 0, 0, 0))
})

test('whoever has paid for the next month isn’t asked for money when the period ends, but the coach hears of it', async () => {
  const ended = { coaching_end: addDays(ymd, -1), plan_type: 'ליווי חודשי' }
  // Each pair is the trainee's own price, if any, and what they paid. Paid ahead means price minus
  // credit is under 1: 700 − 700 = 0 passes, 850 − 400 = 450 doesn't. A price of 0 is a known
  // price, so 'free' passes too.
  const people: Record<string, [Row, number]> = {
    'by-price-list': [{}, 700],
    free: [{ subscription_price: 0 }, 0],
    'paid-ahead': [{ subscription_price: 850 }, 850],
    'paid-in-part': [{ subscription_price: 850 }, 400],
  }
  await db.sql`update coaches set plan_prices = '{"ליווי חודשי": 700}' where email = ${coach}`
  for (const [name, [more, amount]] of Object.entries(people)) {
    await add(name, { ...ended, ...more })
    await db.sql`update client_payments set is_let_go = true where client_email = ${address(name)}`
    const payment = { type: 'payment', client_email: address(name), coach_email: coach, amount }
    await db.sql`insert into client_debt_transactions ${db.sql({ ...payment, for_months: [] })}`
  }
  // Their coach added them with their first period, which was over. The present one may be paid.
  const movedIn = { email: address('moved-in'), coach_email: coach, coaching_start: '2026-01-01', ...ended }
  // Inserted directly, not through add, so that the period is already over on arrival.
  await db.sql`insert into clients ${db.sql(movedIn)}`
  expect(await run()).toContain(counts(0, 0, 0, 0, 1, 1))
  expect(await told()).toEqual([expect.stringMatching(/^paid-in-part: .*הסדר את התשלום/)])
  const bells =
    await db.sql`select client_email, data -> 'is_paid' as paid from coach_notifications order by 1`
  // All five bells ring, though one trainee was written to. The is_paid key is left out unless it
  // is true, hence the nulls.
  expect(bells.map(({ client_email, paid }) => [client_email.split('@')[0], paid])).toEqual([
    ['by-price-list', true],
    ['free', true],
    ['moved-in', null],
    ['paid-ahead', true],
    ['paid-in-part', null],
  ])
  // Skipped trainees are marked as well, otherwise their coach's bell would ring again on each
  // run.
  expect(await run()).toContain(counts(0, 0, 0, 0, 0, 0))
})

test('whoever goes on with a punch card isn’t asked for another month when the period ends', async () => {
  // Ten workouts are too many for the low-card notice, so the count can come only from the ended
  // period.
  const ended = {
    coaching_end: addDays(ymd, -1),
    plan_type: 'ליווי חודשי',
    client_type: 'both',
    sessions_remaining: 10,
  }
  // Days since the card was approved. Today is on or after yesterday's end, so 'new-card' is
  // skipped. Twenty days ago is before it, so 'old-card' is asked to pay.
  const cards: Record<string, number> = { 'new-card': 0, 'old-card': 20 }
  for (const [name, days] of Object.entries(cards)) {
    await add(name, ended)
    await db.sql`insert into studio_package_orders (owner_email, client_email, kind, applied, approved_at)
      values (${coach}, ${address(name)}, 'sessions', true, now() - ${days} * interval '1 day')`
  }
  expect(await run()).toContain(counts(0, 0, 0, 0, 1, 1))
  expect(await told()).toEqual([expect.stringMatching(/^old-card: /)])
  expect(await run()).toContain(counts(0, 0, 0, 0, 0, 0))
})

test('a trainee who can’t be told now is told by the next run, and holds up nobody else', async () => {
  for (const name of ['a', 'b']) await add(name, { coaching_end: ymd })
  // Makes the database refuse the chat message to 'a', who comes first by address, so 'b' shows
  // that the loop carries on. The address is written into the statement because a table change
  // takes no bound parameters.
  await db.sql`alter table messages add constraint nothing_for_a check (client_email <> ${db.sql.unsafe(`'${address('a')}'`)})`
  expect(await run()).toMatch(/^500 error: ok — period 1, .*not told: a@example.test/)
  expect(await told()).toEqual([expect.stringMatching(/^b: /)])
  await db.sql`alter table messages drop constraint nothing_for_a`
  // The 1 is now 'a', whose mark was put back after the failure. The mark of 'b' stayed, so the
  // total is two messages and not three.
  expect(await run()).toContain('period 1')
  expect(await told()).toHaveLength(2)
})
