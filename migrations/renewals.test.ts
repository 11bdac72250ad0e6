/*
 * Tests how a trainee's months are priced and scheduled, and what the nightly run_auto_renewals
 * does with periods, charges, open months and packages. Before each test the same trainee gets a
 * plan of three months that ended in the past, and a test changes the one or two fields it is
 * about. Changes to clients and payments also set off work in the database itself, so some tests
 * empty tables or switch off a trigger to get the state they need. Other people who are added or
 * changed aren't reset, so the tests clean up after them.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { calendarDay as day } from '../example/days.ts'
import { smallWorld } from '../tests/database.ts'
import { coach, deputy, otherCoach, otherTrainee, owner, trainee } from '../tests/people.ts'

const db = await smallWorld()

type Row = Record<string, unknown>
/**
 * Writes directly, not as a certain person, so these changes skip the rights that db.as would
 * apply.
 */
const change = (row: Row, email = trainee) => db.sql`update clients set ${db.sql(row)} where email = ${email}`

beforeEach(async () => {
  await db.sql`truncate client_payments, client_debt_transactions`
  // The period has ended, so auto_renew is all that a renewal still needs. It starts on the 31st
  // to bring in months that have no such day.
  await change({
    coach_email: coach,
    plan_type: 'ליווי 3 חודשים',
    coaching_start: '2026-01-31',
    coaching_end: '2026-04-30',
    subscription_price: null,
    auto_renew: false,
    last_auto_renew_at: null,
    frozen_until: null,
    client_type: 'coaching',
  })
  // The three forms a list price can have: a number, a number as text, and text that isn't a
  // number.
  await db.sql`update coaches set plan_prices = ${db.sql.json({ 'ליווי 3 חודשים': 1000, 'ליווי חודשי': '400', 'ליווי שנתי': 'לפי בקשה' })}`
})

describe('the payment schedule', () => {
  const build = (me = coach) =>
    db.as(me, async (sql) => (await sql`select build_payment_schedule(${trainee}) as months`)[0]!.months)
  // Ordered by date and not by seq, since seq starts at 1 again with each period.
  const schedule = () => db.sql`
    select seq, total, period_start::text as starts, period_end::text as ends, amount::float8 from client_payments
    order by period_start`

  // Runs after the outer reset. Updating a client can write months by itself, and those would hide
  // what build does.
  beforeEach(() => db.sql`truncate client_payments`)

  test('has one payment for each month of the plan, counted from its start', async () => {
    expect(await build()).toBe(3)
    // Each month is counted from the start and not from the month before. Two months after 31
    // January is 31 March; going on from 28 February would give the 28th. The list price is for
    // the whole plan: 1000 / 3 = 333.33.
    expect(await schedule()).toEqual([
      { seq: 1, total: 3, starts: '2026-01-31', ends: '2026-02-28', amount: 333.33 },
      { seq: 2, total: 3, starts: '2026-02-28', ends: '2026-03-31', amount: 333.33 },
      { seq: 3, total: 3, starts: '2026-03-31', ends: '2026-04-30', amount: 333.33 },
    ])
  })

  // The trainee's own price is for one month and the list price for the whole plan, so 250 gives
  // three months of 250. A price of 0 still makes a schedule, while no price makes none.
  test.each<[string, Row, number, number?]>([
    ['the trainee’s own price comes before the list', { subscription_price: 250 }, 3, 250],
    ['free coaching also has a price', { subscription_price: 0 }, 3, 0],
    ['a list price may be written as text', { plan_type: 'ליווי חודשי' }, 1, 400],
    ['a list price that isn’t a number is ignored', { plan_type: 'ליווי שנתי' }, 0],
    ['a plan that isn’t in the list has no price', { plan_type: 'ליווי 4 חודשים' }, 0],
    ['four months', { plan_type: 'ליווי 4 חודשים', subscription_price: 100 }, 4, 100],
    ['a manual plan has no schedule', { plan_type: 'אישי', subscription_price: 100 }, 0],
  ])('%s', async (_, row, months, amount) => {
    await change(row)
    // The change above may have built the schedule already, and the months have to come from
    // build.
    await db.sql`truncate client_payments`
    expect(await build()).toBe(months)
    const amounts = (await schedule()).map((month) => month.amount)
    // Without months the expected array is empty, so those cases need no amount.
    expect(amounts).toEqual(Array(months).fill(amount))
  })

  test('follows the plan: paid months don’t change, and open months keep their ids', async () => {
    await build()
    const ids = async () => (await db.sql`select id from client_payments order by id`).map((row) => row.id)
    const before = await ids()
    // The paid month keeps its 333.33 when the price changes, and the two open ones go to 200 in
    // place. New ids would break whatever refers to a month.
    await db.sql`update client_payments set paid = true where seq = 1`
    await change({ subscription_price: 200 })
    expect(await build()).toBe(3)
    expect(await ids()).toEqual(before)
    expect((await schedule()).map((month) => month.amount)).toEqual([333.33, 200, 200])

    const next = { coaching_start: '2026-06-01', plan_type: 'ליווי חודשי' }
    // Raising periods together with the dates makes this a further period, so build returns 1 for
    // the new month and leaves the three earlier ones alone.
    await db.sql`update clients set periods = periods + 1, ${db.sql(next)} where email = ${trainee}`
    expect(await build()).toBe(1)
    // The open months of the earlier period stay: somebody still has to pay for them.
    expect((await schedule()).map((month) => month.starts)).toEqual([
      '2026-01-31',
      '2026-02-28',
      '2026-03-31',
      '2026-06-01',
    ])
  })

  test('is built for the coach, their deputy and the owner', async () => {
    // Others get 0 instead of an error. They come first, because the empty schedule afterwards has
    // to show that they built nothing.
    for (const me of [otherCoach, trainee]) expect(await build(me)).toBe(0)
    expect(await schedule()).toEqual([])
    for (const me of [deputy, owner]) expect(await build(me)).toBe(3)
  })
})

describe('the nightly renewal', () => {
  const renew = async () => (await db.sql`select renewed from run_auto_renewals()`)[0]!.renewed
  const charges = () => db.sql`
    select category, amount::float8, description, created_by, txn_date::text, status from client_debt_transactions`

  test('starts one new period from today and charges it once, even if it runs twice at once', async () => {
    await change({ auto_renew: true })
    // Which of the two runs does the renewal is open, so the answers are sorted: one finds the
    // trainee due, the other finds nothing left to do.
    expect((await Promise.all([renew(), renew()])).sort()).toEqual([0, 1])
    const [period] = await db.sql`
      select coaching_start::text as starts, coaching_end::text as ends from clients where email = ${trainee}`
    // Postgres works out the expected end, so that short months are treated alike: 30 November
    // plus three months is the last day of February.
    const [expected] = await db.sql`select (${day(0)}::date + interval '3 months')::date::text as ends`
    expect(period).toEqual({ starts: day(0), ends: expected!.ends })
    const written = (date: string) => date.split('-').reverse().join('/')
    expect(await charges()).toEqual([
      {
        category: 'מנוי',
        amount: 999.99,
        description: `חידוש אוטומטי · ליווי 3 חודשים · ${written(day(0))}–${written(expected!.ends)}`,
        created_by: 'חידוש אוטומטי',
        txn_date: day(0),
        status: 'approved',
      },
    ])
    expect(await renew()).toBe(0)
  })

  test('keeps the day when the coaching began, and so does a renewal by hand; a correction moves it', async () => {
    const began = async (email = trainee) =>
      (await db.sql`select coached_since::text as day from clients where email = ${email}`)[0]!.day
    const by = (row: Row, email = trainee) =>
      db.as(coach, (sql) => sql`update clients set ${sql(row)} where email = ${email}`)
    await db.sql`update clients set created_at = '2026-01-31' where email = ${trainee}`
    await change({ coached_since: '2026-01-31', auto_renew: true })
    await renew()
    expect(await began()).toBe('2026-01-31')
    // A later start doesn't move the day when the coaching began, but a start before that day
    // does: 15 January replaces 31 January.
    await by({ coaching_start: day(1) })
    expect(await began()).toBe('2026-01-31')
    await by({ coaching_start: '2026-01-15' })
    expect(await began()).toBe('2026-01-15')

    const email = 'new@example.test'
    // This person has just been added, with a period that is still running. Moving its start from
    // 400 to 35 days ago corrects a mistake, so the first day follows, although the new start is
    // later.
    const period = { coaching_start: day(-400), coaching_end: day(30) }
    await db.sql`insert into clients ${db.sql({ email, coach_email: coach, ...period })}`
    await by({ coaching_start: day(-35) }, email)
    expect(await began(email)).toBe(day(-35))
    await db.sql`delete from clients where email = ${email}`
  })

  // Each row changes one condition for a trainee who would otherwise be renewed. The numbers are
  // renewals and charges. The last day of a period or a freeze still belongs to it, so ending
  // today means waiting until tomorrow. The last two cases get a new period but no charge.
  test.each<[string, Row, number, number]>([
    ['who doesn’t renew automatically', { auto_renew: false }, 0, 0],
    ['whose period ends today', { coaching_end: day(0) }, 0, 0],
    ['who is frozen until today', { frozen_until: day(0) }, 0, 0],
    ['whose freeze ended yesterday', { frozen_until: day(-1) }, 1, 1],
    ['who was renewed today', { last_auto_renew_at: day(0) }, 0, 0],
    ['on a manual plan', { plan_type: '' }, 0, 0],
    ['who only holds a punch card', { client_type: 'studio' }, 0, 0],
    ['without a coach', { coach_email: null }, 0, 0],
    ['whose coach was removed', { coach_email: 'removed@example.test' }, 0, 0],
    ['who trains for free', { subscription_price: 0 }, 1, 0],
    ['without any price', { plan_type: 'ליווי שנתי' }, 1, 0],
  ])('a trainee %s', async (_, row, renewed, charged) => {
    await change({ auto_renew: true, ...row })
    expect(await renew()).toBe(renewed)
    expect(await charges()).toHaveLength(charged)
  })

  test('waits until the coach has entered a running period for somebody who was added with an old one', async () => {
    const email = 'moved-in@example.test'
    const row = {
      email,
      coach_email: coach,
      plan_type: 'ליווי חודשי',
      subscription_price: 450,
      auto_renew: true,
    }
    // The period was over when this person was added, so a renewal would charge for coaching that
    // may never have gone on. The standard trainee doesn't renew automatically and can't add to
    // the count.
    await db.sql`insert into clients ${db.sql({ ...row, coaching_start: day(-100), coaching_end: day(-70) })}`
    expect([await renew(), await charges()]).toEqual([0, []])
    const save = (from: number) =>
      db.as(
        coach,
        (sql) =>
          sql`update clients set ${sql({ coaching_start: day(from), coaching_end: day(from + 30) })} where email = ${email}`,
      )
    await save(-10)
    const [moved] =
      await db.sql`select coached_since::text as since, was_over from clients where email = ${email}`
    // A running period entered by the coach lifts the hold. The first day stays 100 days ago, and
    // the next time the period ends, the renewal goes through.
    expect(moved).toEqual({ since: day(-100), was_over: false })
    await db.sql`update clients set coaching_end = ${day(-1)} where email = ${email}`
    expect(await renew()).toBe(1)
    await db.sql`delete from clients where email = ${email}`
  })

  test('renews the others if one trainee has no valid price', async () => {
    // Code 23514 is a violated check constraint. NaN needs its own case because Postgres treats it
    // as greater than any number, so a check for at least 0 would let it in.
    for (const subscription_price of [-1, 'NaN'])
      await expect(change({ subscription_price })).rejects.toMatchObject({ code: '23514' })
    await change({ auto_renew: true, plan_type: 'ליווי שנתי' })
    await change({ auto_renew: true, subscription_price: 100, coaching_end: '2026-01-01' }, otherTrainee)
    // Both get a new period, but only the other trainee has a price, so there is one charge.
    expect(await renew()).toBe(2)
    expect(await charges()).toHaveLength(1)
    // The reset before each test covers the standard trainee alone. Left like this, the other one
    // could be renewed in later tests and spoil their counts.
    await change({ auto_renew: false, coaching_end: '2099-12-31' }, otherTrainee)
  })

  // The last column names who is held up while the table can't be written. For clients it is just
  // the renewing person, as the run has nothing to change in the paying person's own row.
  test.each([
    ['clients', 'email', ['odd-renewing@example.test']],
    ['client_packages', 'client_email', ['odd-renewing@example.test', 'odd-paying@example.test']],
    ['client_payments', 'client_email', ['odd-renewing@example.test', 'odd-paying@example.test']],
    ['client_debt_transactions', 'client_email', ['odd-renewing@example.test', 'odd-paying@example.test']],
  ])(
    'does all others if one person’s row in %s can’t be written, and that person once it can',
    async (table, column, odd) => {
      // In alphabetical order, like the query in done, so the lists can be compared directly.
      const people = ['odd-paying', 'odd-renewing', 'paying', 'renewing'].map(
        (name) => `${name}@example.test`,
      )
      const period = { coaching_start: '2026-01-31', coaching_end: '2026-04-30', coach_email: coach }
      const price = { plan_type: 'ליווי חודשי', subscription_price: 500 }
      for (const email of people) {
        await db.sql`insert into clients ${db.sql({ email, ...period, ...price, auto_renew: email.includes('renewing') })}`
        // Adding a client can build a schedule. The paying people should have just the one month
        // added below, which their 70 covers.
        await db.sql`truncate client_payments`
      }
      await db.sql`update clients set was_over = false` // they had been renewed before
      for (const client_email of people) {
        const account = { client_email, coach_email: deputy }
        await db.sql`insert into client_packages ${db.sql({ ...account, end_date: '2099-01-01' })}`
        if (client_email.includes('renewing')) continue
        // Money that is left over pays a month that begins today.
        const month = { seq: 1, total: 1, period: 1, period_start: day(0), period_end: day(30) }
        await db.sql`insert into client_debt_transactions ${db.sql({ ...account, type: 'payment', amount: 70 })}`
        await db.sql`insert into client_payments ${db.sql({ ...account, ...month, list_price: 70, amount: 70 })}`
      }
      // With the trigger on, the new end date would set the status at once. Switched off, it
      // leaves packages that are past their end but not yet expired, which the nightly run has to
      // find.
      await db.sql`alter table client_packages disable trigger trg_package_status`
      await db.sql`update client_packages set end_date = '2026-02-01'` // as if time had passed
      await db.sql`alter table client_packages enable trigger trg_package_status`
      // Runs the renewals and returns the people for whom everything is done: the renewing ones
      // have a running period and a renewal charge but no paid month, the paying ones the reverse,
      // and all have an expired package. Somebody half done isn't listed, so a partial result
      // shows up as a failure.
      const done = async () => {
        const [failed] = await db.sql`select failed from run_auto_renewals()`
        const rows = await db.sql`
        select email from clients c
        where email = any (${people}) and (coaching_end > current_date) = auto_renew
          and auto_renew = exists (select from client_debt_transactions where client_email = email and origin = 'renewal')
          and auto_renew <> exists (select from client_payments where client_email = email and paid)
          and exists (select from client_packages where client_email = email and status = 'expired')
        order by email`
        return [rows.map(({ email }) => email), failed!.failed]
      }

      // Makes each write to an odd person's row fail with a division by zero. Names of tables and
      // columns can't be parameters, so the statement is built as text.
      await db.sql.unsafe(`
      create function fail() returns trigger language plpgsql as 'begin perform 1 / 0; end';
      create trigger fail before insert or update on ${table} for each row when (new.${column} like 'odd%')
        execute function fail()`)
      const [others, failed] = await done()
      expect(others).toEqual(people.filter((email) => !odd.includes(email)))
      // The report has to name the person along with the error, so that somebody can find the row.
      for (const email of odd) expect(failed.join()).toMatch(new RegExp(`${email}[^:,]*: division by zero`))
      await db.sql.unsafe(`drop trigger fail on ${table}; drop function fail`)
      // With the obstacle gone, a second run catches up on the odd ones and leaves the others as
      // they were. Nothing failed, so the list is null and not empty.
      expect(await done()).toEqual([people, null])
      await db.sql`truncate client_packages`
      await db.sql`delete from clients where email = any (${people})`
    },
  )

  test('charges no month that was paid under a longer plan', async () => {
    await change({ coaching_start: day(-40), coaching_end: day(52) })
    // Pays all three months, from 40 days ago until about 52 days ahead. The plan is then cut to
    // one month that ended 9 days ago, so the trainee looks due although later months are already
    // paid.
    await db.as(coach, (sql) => sql`select mark_payment_paid(id) from client_payments where total = 3`)
    await change({ plan_type: 'ליווי חודשי', coaching_end: day(-9), auto_renew: true })
    const before = await charges()
    expect(await renew()).toBe(0)
    expect(await charges()).toEqual(before)
    const [row] =
      await db.sql`select coaching_end > ${day(45)} as goes_on from clients where email = ${trainee}`
    // No renewal is counted and no charge is added, but the coaching runs on to the end of the
    // paid months, beyond 45 days from now.
    expect(row!.goes_on).toBe(true)
  })

  test('updates packages when months are paid, and their status, which follows the coaching if that ends later', async () => {
    const status = async () => (await db.sql`select status from client_packages`)[0]!.status
    await db.sql`insert into client_packages (client_email, coach_email, end_date) values (${trainee}, ${coach}, '2099-01-01')`
    await db.sql`alter table client_packages disable trigger trg_package_status`
    await db.sql`update client_packages set end_date = '2026-01-01'` // as if time had passed
    await db.sql`alter table client_packages enable trigger trg_package_status`
    await renew()
    // The trainee doesn't renew automatically here, so the run's part is to notice that the
    // package is past its end.
    expect(await status()).toBe('expired')
    await change({ coaching_end: day(30) }) // renewed by hand, or frozen
    // No run in between: a new end of the coaching updates the package at once, and the later of
    // the two ends decides.
    expect(await status()).toBe('active')

    await db.sql`update client_packages set amount_total = 400, start_date = ${day(1)}, end_date = ${day(31)}`
    expect(await status()).toBe('pending')
    const month = {
      client_email: trainee,
      coach_email: coach,
      period: 1,
      period_start: day(0),
      period_end: day(30),
    }
    await db.sql`insert into client_payments ${db.sql({ ...month, seq: 1, total: 1, list_price: 400, amount: 400 })}`
    const paid = async (is_paid: boolean) => {
      await db.sql`update client_payments set paid = ${is_paid}`
      return (await db.sql`select status, months_paid::int from client_packages`).map((row) => ({ ...row }))
    }
    // The package starts tomorrow, yet the month that begins today pays for it in full and makes
    // it active early. Taking the mark back returns both the sum and the status.
    expect(await paid(true)).toEqual([{ status: 'active', months_paid: 400 }])
    expect(await paid(false)).toEqual([{ status: 'pending', months_paid: 0 }])
  })

  test('a paid month counts for one package', async () => {
    // Packages aren't part of the reset, and the reset of the trainee may have written months of
    // its own.
    await db.sql`truncate client_packages, client_payments`
    await db.sql`insert into client_payments ${db.sql(
      ['2026-12-12', '2027-01-23', '2027-02-26'].map((period_start, place) => ({
        client_email: trainee,
        coach_email: coach,
        seq: place + 1,
        total: 3,
        period: 1,
        period_start,
        period_end: period_start,
        list_price: 800,
        amount: 800,
        paid: true,
      })),
    )}`
    const add = async (start_date: string, end_date: string) => {
      const row = { client_email: trainee, coach_email: coach, start_date, end_date, amount_total: 1500 }
      await db.sql`insert into client_packages ${db.sql(row)}`
      return (await db.sql`select months_paid::int as sum from client_packages order by id`).map(
        ({ sum }) => sum,
      )
    }
    expect(await add('2026-12-26', '2027-01-26')).toEqual([800]) // the month from 23 January, but not the one before it
    // The month from 23 January moves to the new package, which starts 3 days after it, while the
    // first one started 28 days before it. Counting it for both would show 800 twice.
    expect(await add('2027-01-26', '2027-02-26')).toEqual([0, 800])
    expect(await add('2027-02-26', '2027-03-26')).toEqual([0, 800, 800])
    await db.sql`delete from client_packages where start_date = '2027-01-26'`
    // With the middle package deleted, its month falls back to the first one. The list is by id,
    // so the new package comes last although its dates are the earliest, and none of the months
    // fits it.
    expect(await add('2025-01-01', '2025-02-01')).toEqual([800, 800, 0])
    await db.sql`truncate client_packages`
  })

  test('can be started only by the scheduler', async () => {
    // Not even the owner or the server's own role may start it. Postgres itself refuses, before
    // any of the function runs.
    for (const me of [owner, 'server']) {
      await expect(db.as(me, (sql) => sql`select run_auto_renewals()`)).rejects.toThrow('permission denied')
    }
  })
})
