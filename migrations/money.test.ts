/*
 * These tests run real SQL against one shared database to check who may touch the money tables and
 * what the money functions do. A table of expectations goes to `whoMay` first, and the tests after
 * it act as a named person through `db.as` or `ask`. Plain `db.sql` prepares rows and reads back
 * what was stored. Rows and changes of coach outlive the test that made them, so the order of the
 * tests matters, and many begin by emptying the tables that they count or sum.
 */
import { expect, test } from 'vitest'
import { whoMay } from '../tests/access.ts'
import { smallWorld } from '../tests/database.ts'
import { coach, deputy, otherCoach, trainee } from '../tests/people.ts'

const db = await smallWorld()

const friend = 'friend@example.test'
// The friend is a second trainee of the same coach. The referral row needs one as its referrer,
// and a later test moves this trainee to another coach for good, so that `trainee` doesn't have to
// stay moved.
await db.sql`insert into clients (email, coach_email, coaching_start, coaching_end)
  values (${friend}, ${coach}, '2026-01-01', '2099-12-31')`

/**
 * Only `values` are sent as parameters, for `$1`, `$2` and so on. `question` becomes part of the
 * SQL text, which is how `settle` below can write its numbers straight into the call. The result
 * is the single answer, or undefined if no row came back.
 */
const ask = (me: string, question: string, ...values: (string | number | null)[]) =>
  db.as(me, async (sql) => (await sql.unsafe(`select ${question} as answer`, values))[0]?.answer)

/** Every writer names themselves as the coach, which doesn't make them one. */
const asCoach = (me: string) => ({ coach_email: me })

// Each entry holds a row, a change to try and the people for whom each action should work.
// `signed` replaces the fields that depend on who is writing. 'nobody' is about direct writes to
// the table: a coach can't insert a receipt, for example, yet `issue_receipt` creates one for them
// further down.
whoMay(db, {
  client_packages: {
    row: { client_email: trainee, coach_email: coach, end_date: '2099-01-01' },
    signed: asCoach,
    change: { amount_paid: 100 },
    read: 'trainee coach owner',
    keeps: true,
    insert: 'coach owner',
    update: 'coach owner',
    delete: 'coach owner',
  },
  client_debt_transactions: {
    row: { client_email: trainee, coach_email: coach, type: 'payment', status: 'pending', amount: 100 },
    // The trainee tries the row as it stands, a pending payment to their own coach, because an
    // approved one is refused from them. Everybody else tries an approved payment under their own
    // address.
    signed: (me) => (me === trainee ? {} : { ...asCoach(me), status: 'approved' }),
    change: { amount: 1 },
    read: 'trainee coach owner',
    insert: 'trainee coach owner',
    update: 'nobody',
    delete: 'coach owner',
  },
  receipts: {
    row: {
      client_email: trainee,
      coach_email: coach,
      receipt_number: 'R-2026-0001',
      amount: 100,
      receipt_date: '2026-01-01',
      split_deputy_email: deputy,
    },
    signed: asCoach,
    change: { amount: 1 },
    read: 'trainee coach owner',
    keeps: true,
    insert: 'nobody',
    update: 'nobody',
    delete: 'nobody',
  },
  client_payments: {
    row: {
      client_email: trainee,
      coach_email: coach,
      seq: 1,
      total: 1,
      period: 1,
      period_start: '2026-01-01',
      period_end: '2026-02-01',
      list_price: 100,
      amount: 100,
    },
    signed: asCoach,
    change: { paid: true },
    read: 'coach deputy owner',
    insert: 'nobody',
    update: 'nobody',
    delete: 'nobody',
  },
  coaching_splits: {
    row: { client_email: trainee, senior_email: coach, deputy_email: deputy },
    // A split names its coach in `senior_email`, so `asCoach` would set the wrong column here.
    signed: (me) => ({ senior_email: me }),
    change: { deputy_pct: 90 },
    read: 'coach deputy owner',
    keeps: true,
    insert: 'coach owner',
    update: 'coach owner',
    delete: 'coach owner',
  },
  split_settlements: {
    row: { senior_email: coach, deputy_email: deputy, amount: 100, direction: 'to_deputy' },
    change: { amount: 1 },
    read: 'coach deputy owner',
    insert: 'nobody',
    update: 'nobody',
    delete: 'nobody',
  },
  coach_expenses: {
    row: { coach_email: coach, amount: 100 },
    change: { amount: 1 },
    read: 'coach',
    insert: 'coach',
    update: 'coach',
    delete: 'coach',
  },
  coach_sales: {
    row: { coach_email: coach, client_email: trainee, status: 'lead' },
    signed: (me) => (me === trainee ? {} : asCoach(me)), // others could show a row to a stranger
    change: { status: 'paid' },
    read: 'trainee coach owner',
    insert: 'trainee coach owner',
    update: 'coach owner',
    delete: 'coach owner',
  },
  referrals: {
    row: { coach_email: coach, referrer_email: friend, referee_email: trainee },
    signed: asCoach,
    change: { status: 'rewarded' },
    read: 'trainee coach owner',
    insert: 'coach owner',
    update: 'coach owner',
    delete: 'coach owner',
  },
})

test('a trainee can report a payment to their own coach, who is notified of it, and nothing else', async () => {
  // The defaults make up a row that is accepted. Each call overrides one thing, so when a report
  // is refused, the overridden field is the reason.
  const report = (row: object) =>
    db.as(
      trainee,
      (sql) =>
        sql`insert into client_debt_transactions ${sql({
          client_email: trainee,
          coach_email: coach,
          type: 'payment',
          status: 'pending',
          amount: 100,
          ...row,
        })}`,
    )
  expect((await report({ category: 'ביט' })).count).toBe(1)
  // The trainee's insert gives back only a count, so the id is read as the highest one in the
  // table.
  const [payment] = await db.sql`select max(id)::int as id from client_debt_transactions`
  const told = () =>
    db.sql`select coach_email, client_name, data from coach_notifications where client_email = ${trainee}`
  // The notification carries the payment's category as `method`, and an absent note as an explicit
  // null.
  const data = { kind: 'payment_claim', payment_id: payment!.id, amount: 100, method: 'ביט', note: null }
  expect(await told()).toEqual([{ coach_email: coach, client_name: 'דנה מזרחי', data }])
  // `is_waiting` follows the payment and not the notification: it is true while the payment is
  // pending and turns false once `decide_claim` has approved it.
  const waits = () =>
    db.as(
      coach,
      (sql) => sql`select data -> 'is_waiting' as waits from bell_notices() where client_email = ${trainee}`,
    )
  expect(await waits()).toEqual([{ waits: true }])
  await db.as(coach, (sql) => sql`select decide_claim(${payment!.id}, 'approved')`)
  expect(await waits()).toEqual([{ waits: false }])
  const notice = { coach_email: coach, client_email: trainee, data }
  // This is the same notice that the payment has just produced, now sent by the trainee directly.
  // 42501 is PostgreSQL's code for insufficient privilege, which row-level security uses too, so a
  // claim can't reach the coach without a payment behind it.
  const byPage = db.as(trainee, (sql) => sql`insert into coach_notifications ${sql(notice)}`)
  await expect(byPage).rejects.toMatchObject({ code: '42501' })
  const refused = [
    { type: 'charge' },
    { status: 'approved' },
    { coach_email: otherCoach },
    { client_email: friend },
  ]
  for (const row of refused) await expect(report(row)).rejects.toMatchObject({ code: '42501' })
})

test('a former coach still decides payments reported to them, and settles what the trainee owes them', async () => {
  // The balances below add up whole accounts, so rows from earlier tests would change the numbers.
  await db.sql`truncate client_debt_transactions`
  const account = { client_email: trainee, coach_email: coach }
  const charge = { ...account, type: 'charge', amount: 500, status: 'approved' }
  const claim = { ...account, type: 'payment', amount: 200, status: 'pending' }
  // The rows come back in the order in which they were inserted. The charge is skipped, and the
  // claim's id is kept for `decide`.
  const [, reported] =
    await db.sql`insert into client_debt_transactions ${db.sql([charge, claim])} returning id::int`
  const open = (me: string) =>
    db.as(me, async (sql) =>
      (await sql`select client_name, balance::float8, pending::float8 from former_debts()`).map((row) => ({
        ...row,
      })),
    )
  // The status is null when the caller had no right to decide, so a refusal here shows up as a
  // value and not as an error.
  const decide = (me: string, status: string) =>
    db.as(me, async (sql) => (await sql`select (decide_claim(${reported!.id}, ${status})).status`)[0]!.status)
  const inList = (me: string) =>
    db.as(me, async (sql) =>
      (await sql`select balance::float8 from client_debts(${[trainee]})`).map(({ balance }) => balance),
    )
  // While the coach still has the trainee, the debt is in the ordinary list and not among the
  // former ones. It is 500 and not 300, because the pending 200 isn't deducted until it is
  // approved.
  expect([await open(coach), await inList(coach), await inList(otherCoach)]).toEqual([[], [500], []])
  await db.sql`update clients set coach_email = ${otherCoach} where email = ${trainee}`
  expect(await open(coach)).toEqual([{ client_name: 'דנה מזרחי', balance: 500, pending: 200 }])
  // The new coach doesn't see the old debt, and neither they nor the trainee can approve the
  // claim.
  expect([
    await open(otherCoach),
    await decide(otherCoach, 'approved'),
    await decide(trainee, 'approved'),
  ]).toEqual([[], null, null])
  // The first decision stands: rejecting the claim after it was approved still answers 'approved'.
  // The balance is now 500 - 200 = 300, which the settlements below start from.
  expect([await decide(coach, 'approved'), await decide(coach, 'rejected')]).toEqual(['approved', 'approved'])

  const settle = (me: string, amount: number, shown: number) =>
    ask(me, `settle_former_debt($1, ${amount}, ${shown})`, trainee)
  await expect(settle(otherCoach, 300, 300)).rejects.toThrow('היתרה השתנתה')
  // Both devices were showing 300. Whichever payment comes first changes the balance, so the other
  // one's 300 no longer matches and it is rejected.
  const devices = await Promise.allSettled([settle(coach, 100, 300), settle(coach, 300, 300)])
  expect(devices.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected'])
  // What is left depends on which device won. If it was the payment of 100, then 200 is still open
  // and gets settled here; if it was the payment of 300, the list is already empty.
  const [left] = await open(coach)
  if (left) await settle(coach, left.balance, left.balance)
  await db.sql`insert into client_debt_transactions ${db.sql({ ...charge, amount: 0.5 })}` // less than a shekel is no debt
  expect(await open(coach)).toEqual([])
  // The later tests expect the trainee to be with this coach again.
  await db.sql`update clients set coach_email = ${coach} where email = ${trainee}`
  await db.sql`truncate client_debt_transactions`
})

test('a former coach can read and delete what they wrote, but can’t write anything new', async () => {
  const debt = { client_email: friend, coach_email: coach, type: 'charge', amount: 100 }
  await db.as(coach, (sql) => sql`insert into client_debt_transactions ${sql(debt)}`)
  await db.sql`update clients set coach_email = ${otherCoach} where email = ${friend}`
  // The same row was accepted before the move, so only the change of coach can be the reason for
  // the refusal.
  await expect(
    db.as(coach, (sql) => sql`insert into client_debt_transactions ${sql(debt)}`),
  ).rejects.toMatchObject({ code: '42501' })
  const deleted = await db.as(
    coach,
    (sql) => sql`delete from client_debt_transactions where client_email = ${friend}`,
  )
  expect(deleted.count).toBe(1)
})

// The rows sit on the borders between the statuses. A date that has passed wins over an unpaid
// price, and an unpaid price wins over a near end: 6 days with 0 of 1000 paid is 'pending', while
// 6 days with nothing to pay is 'expiring'. One shekel is enough to stop waiting, and the seventh
// day is already 'active'.
test.each([
  [-1, 1000, 1000, 'expired'],
  [-1, 1000, 0, 'expired'],
  [0, 1000, 1, 'expiring'],
  [6, 0, 0, 'expiring'],
  [6, 1000, 0, 'pending'],
  [7, 1000, 500, 'active'],
  [90, 0, 0, 'active'], // free: no payment to wait for
])(
  'a package that ends in %i days and costs %i shekels, of which %i are paid: %s',
  async (days, total, paid, status) => {
    // The end date is counted from today in Israel, inside the database, so the time zone of the
    // machine that runs the test makes no difference. The status sent here is replaced by the
    // derived one.
    const [row] = await db.sql`
    insert into client_packages (client_email, coach_email, end_date, amount_total, amount_paid, status)
    values ('left@example.test', ${coach}, (now() at time zone 'Asia/Jerusalem')::date + ${days}::int, ${total}, ${paid}, 'whatever')
    returning status`
    expect(row!.status).toBe(status)
  },
)

test('additions to a package from two devices all count', async () => {
  const [row] = await db.sql`insert into client_packages (client_email, coach_email, end_date, amount_paid)
    values (${trainee}, ${coach}, '2099-01-01', 100) returning id::int`
  const add = (me: string, sessions: number, paid: number) =>
    db.as(
      me,
      (sql) => sql`
      select sessions_used, amount_paid from add_to_package(${row!.id}, ${sessions}, ${paid})`,
    )
  // If each call wrote back a total that it had read earlier, one of the two sessions would get
  // lost. The next call adds only money and sees both: 2 sessions, and 100 + 50 = 150 shekels.
  await Promise.all([add(coach, 1, 0), add(coach, 1, 0)])
  expect(await add(coach, 0, 50)).toEqual([{ sessions_used: 2, amount_paid: 150 }])
  // People without rights to the package get no row and no error, whereas a negative sum from the
  // coach is an error.
  for (const me of [trainee, deputy, otherCoach]) expect(await add(me, 1, 0)).toEqual([])
  await expect(add(coach, 0, -5)).rejects.toThrow('הכנס סכום תקין')
})

test('a debt is written off once, and only if it is still the balance that was shown', async () => {
  await db.sql`delete from client_debt_transactions`
  const charge = (amount: number) =>
    db.as(
      coach,
      (sql) => sql`insert into client_debt_transactions
      ${sql({ client_email: trainee, coach_email: coach, type: 'charge', amount })}`,
    )
  const reset = (shown: number, me = coach) => ask(me, 'reset_debt($1, $2)', trainee, shown)
  await charge(1234.56)
  await expect(reset(1000)).rejects.toThrow('היתרה השתנתה')
  // Both devices show the right balance, but the first reset brings it to 0, so the second one's
  // 1234.56 is out of date.
  const devices = await Promise.allSettled([reset(1234.56), reset(1234.56)])
  expect(devices.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected'])
  // Resetting a balance of 0 succeeds without writing anything: the query below still finds a
  // single payment.
  await reset(0)
  expect(
    await db.sql`select amount::float8, category, note, created_by from client_debt_transactions where type = 'payment'`,
  ).toEqual([{ amount: 1234.56, category: 'איפוס יתרה', note: 'איפוס חוב ע"י המאמן', created_by: 'רון לוי' }])
  // The balance is 0 by now, which is what these calls pass, so the refusal can only be about the
  // person.
  for (const me of [deputy, trainee, otherCoach])
    await expect(reset(0, me)).rejects.toThrow('אין הרשאה למתאמן הזה')
})

test('income is dated to the day that the coach chose', async () => {
  const add = (description = 'ייעוץ', amount = 300) =>
    db.as(coach, async (sql) => {
      const [row] = await sql`select * from add_income(${description}, ${amount}, '2026-01-31')`
      return row!
    })
  const first = await add()
  expect(first).toMatchObject({ coach_email: coach, client_name: 'ייעוץ', plan_price: 300, status: 'manual' })
  // The row is stored at midnight UTC of the chosen day and not at the time of the call, which
  // keeps the income in January.
  expect(first.created_at.toISOString()).toBe('2026-01-31T00:00:00.000Z')
  await expect(ask(trainee, "add_income('x', 1)")).rejects.toMatchObject({ code: '42501' })
  // A description made only of spaces counts as empty.
  await expect(add(' ')).rejects.toThrow('יש להזין תיאור')
  await expect(add('x', 0)).rejects.toThrow('יש להזין סכום תקין')
})

test('people with one phone number share an open lead, and nothing that they wrote gets lost', async () => {
  await db.sql`truncate coach_sales, coach_notifications`
  // The function answers with the phone number as the lead first gave it if the message added
  // something, and with null if all of it was already known.
  const write = (name: string, note: string | null, phone = '050-000 0001') =>
    ask('server', 'add_web_lead($1, $2, $3, $4)', coach, name, phone, note)
  const leads = async () =>
    (await db.sql`select client_name as name, lead_note as note from coach_sales order by id`).map((row) => ({
      ...row,
    }))
  // All these spellings are one phone number, so they end up in one lead. A message is new if its
  // name or its note is. Both are compared whole: 'דנ' and 'בהי' are only beginnings of what is
  // already there, and they still count as new.
  const told: [string, string | null, isNew: boolean, phone?: string][] = [
    ['דנה', 'בהיריון', true],
    ['דנה', 'בהיריון', false],
    ['דנה', null, false, '+972 50 0000001'],
    ['יוסי', 'אחרי התקף לב', true, '0500000001'],
    ['יוסי', 'אחרי התקף לב', false, '00972-050-0000001'],
    ['דנ', null, true, '500000001'],
    ['דנה', 'בהי', true, '972500000001'],
  ]
  // The name and the note are on both sides so that a failure shows which row it was.
  for (const [name, note, isNew, phone] of told)
    expect([name, note, await write(name, note, phone)]).toEqual([name, note, isNew ? '050-000 0001' : null])
  // Names are joined with commas and notes with line breaks. A note from somebody other than the
  // first person has their name in front of it.
  const first = { name: 'דנה, יוסי, דנ', note: 'בהיריון\nיוסי: אחרי התקף לב\nבהי' }
  expect(await leads()).toEqual([first])
  // A note this long isn't added to the first lead but opens a second one. Repeating it, or
  // repeating the old note from the first lead, gives null, so all open leads of the number are
  // searched.
  const long = 'א'.repeat(990)
  expect([await write('דנה', long), await write('דנה', long), await write('דנה', 'בהיריון')]).toEqual([
    '050-000 0001',
    null,
    null,
  ])
  // These digits contain 972 too, but after another country code, so this is a different number
  // and gets a lead of its own.
  const another = await write('דנה', null, '+1 972 500 0001')
  expect([another, await leads()]).toEqual([
    '+1 972 500 0001',
    [first, { name: 'דנה', note: long }, { name: 'דנה', note: null }],
  ])

  // Since names are joined with commas, a name that has a comma itself must still be recognized
  // when it comes a second time.
  const withComma = ['לוי, דנה', 'בהיריון', '050-000 0003'] as const
  expect([await write(...withComma), await write(...withComma)]).toEqual(['050-000 0003', null])

  const bell = (phone: string) => ({ coach_email: coach, data: { kind: 'new_lead', phone } })
  // Deleting leads also removes the notices about their phone numbers. The second number has no
  // lead, so its notice stays.
  await db.sql`insert into coach_notifications ${db.sql([bell('050-000 0001'), bell('0500000002')] as never)}`
  await db.as(coach, (sql) => sql`delete from coach_sales`)
  expect(await db.sql`select data ->> 'phone' as phone from coach_notifications`).toEqual([
    { phone: '0500000002' },
  ])
})

test('a renewal is income of the month in which it was closed', async () => {
  await db.sql`delete from coach_sales`
  // The sale was opened in January and is paid only now, so its two dates fall in different
  // months.
  const asked = { coach_email: coach, client_email: trainee, plan_price: 900, created_at: '2026-01-31' }
  await db.sql`insert into coach_sales ${db.sql(asked)}`
  const closed = async () => (await db.sql`select closed_at from coach_sales`)[0]!.closed_at
  expect(await closed()).toBeNull()
  await db.as(coach, (sql) => sql`update coach_sales set status = 'paid'`)
  expect(Date.now() - (await closed()).getTime()).toBeLessThan(60_000)
  // The database sets the closing time when the status changes. The coach may change the status
  // but not that column.
  const backdate = db.as(coach, (sql) => sql`update coach_sales set closed_at = '2026-01-31'`)
  await expect(backdate).rejects.toMatchObject({ code: '42501' })
})

test('after a trainee was deleted, their friend can be rewarded, and nobody waits for their package’s money', async () => {
  await db.sql`truncate referrals, receipts, client_packages`
  const gone = 'gone@example.test'
  await db.sql`insert into clients (email, coach_email, coaching_start, coaching_end)
    values (${gone}, ${coach}, '2026-01-01', '2099-12-31')`
  await db.sql`insert into referrals ${db.sql({ coach_email: coach, referrer_email: gone, referee_email: trainee })}`
  // Each of these packages still lacks 1000 - 250 = 750. The deleted trainee's must not be listed
  // as owed, and the one with 1200 paid must not appear as a debt of -200.
  const bought = { coach_email: coach, end_date: '2099-01-01', amount_total: 1000, amount_paid: 250 }
  await db.sql`insert into client_packages ${db.sql([
    { client_email: gone, ...bought },
    { client_email: trainee, ...bought },
    { client_email: trainee, ...bought, amount_paid: 1200 },
  ])}`
  await ask(coach, "issue_receipt($1, 100, 'ייעוץ', '2026-01-31')", gone)
  await ask(coach, "issue_receipt($1, 50.5, 'ייעוץ', '2026-02-01')", trainee)
  await db.as(coach, (sql) => sql`delete from clients where email = ${gone}`)

  // There is no `where`, so the count shows which referrals each coach is able to change: none for
  // the other coach, and the single one in the table for this coach.
  const reward = (me: string) => db.as(me, (sql) => sql`update referrals set status = 'rewarded'`)
  expect([(await reward(otherCoach)).count, (await reward(coach)).count]).toEqual([0, 1])
  const figures = (me: string) =>
    db.as(me, async (sql) => [
      ...(await sql`select client_email, amount::int from owed_packages()`),
      ...(await sql`select total::float, since::float from income_sums('2026-02-01')`),
    ])
  // The deleted trainee's receipt still counts as income: 100 + 50.5 = 150.5 in total, of which
  // 50.5 is dated 1 February or later. A coach without receipts gets zeros and not nulls.
  expect(await figures(coach)).toEqual([
    { client_email: trainee, amount: 750 },
    { total: 150.5, since: 50.5 },
  ])
  expect(await figures(otherCoach)).toEqual([{ total: 0, since: 0 }])
})

test('client_money returns all of a trainee’s money, and to each caller only what they may read', async () => {
  await db.sql`truncate receipts, client_payments, client_debt_transactions, client_packages, coaching_splits`
  // No payment is inserted in this test; the one of 300 in the result comes from this price.
  await db.sql`update clients set subscription_price = 300 where email = ${trainee}`
  await db.sql`insert into coaching_splits (client_email, senior_email, deputy_email, deputy_pct) values (${trainee}, ${coach}, ${deputy}, 30)`
  // Both packages end on the same day, and only the one that was added last is returned.
  await db.sql`insert into client_packages (client_email, coach_email, end_date, notes) values
    (${trainee}, ${coach}, '2099-01-01', 'ישנה'), (${trainee}, ${coach}, '2099-01-01', 'חדשה')`
  // Issuing a receipt also adds a line of 100 to the ledger, and the receipt takes over the
  // deputy's 30 percent.
  await ask(coach, "issue_receipt($1, 100, 'ייעוץ', '2026-01-05')", trainee)
  const money = (me: string) => ask(me, 'to_json(client_money($1))', trainee)
  expect(await money(coach)).toMatchObject({
    payments: [{ amount: 300, total: 1 }],
    splits: [{ deputy_pct: 30 }],
    next_split: expect.any(Number),
    package: { notes: 'חדשה' },
    ledger: [{ amount: 100 }],
    receipts: [{ amount: 100, split_pct: 30 }],
  })
  const next = (me: string) => db.as(me, (sql) => sql`select deputy_email from next_splits()`)
  expect([await next(coach), await next(otherCoach)]).toEqual([[{ deputy_email: deputy }], []])
  const none = { package: null, ledger: [], receipts: [] }
  // The deputy gets the payments and the splits but no package, ledger or receipts, in line with
  // the read rights above. `[{}]` asks for exactly one entry and leaves its fields open. A
  // stranger gets null for the whole answer.
  expect(await money(deputy)).toMatchObject({
    payments: [{}],
    splits: [{}],
    next_split: expect.any(Number),
    ...none,
  })
  expect(await money(otherCoach)).toBeNull()
})
