/** Tests how the payment schedule follows a trainee's plan. */
import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import { migrate } from '../backend/database/migrate.ts'
import { asCaller } from '../backend/database/transaction.ts'
import { addDays } from '../domain/calendar.ts'
import { clockOf } from '../tests/clock.ts'
import { databaseOf100, smallWorld } from '../tests/database.ts'
import { coach, deputy, otherCoach, owner, trainee } from '../tests/people.ts'

/**
 * One database and one clock serve the tests here, except the upgrade tests, which open their own.
 * Client rows therefore live on from test to test, and beforeEach only resets what it names.
 */
const db = await smallWorld()
const goTo = await clockOf(db.sql)

type Row = Record<string, unknown>

const today = '2027-01-08'
/** Two months of three have begun. */
const start = '2026-12-05'

// The order matters. The plan is cleared before the tables are emptied, and the list prices are in
// place before start and plan are entered, so each test begins with three fresh months of 2000 / 3
// = 666.67: 2026-12-05, 2027-01-05 and 2027-02-05. The column periods isn't reset.
beforeEach(async () => {
  await goTo(today)
  await change({ coach_email: coach, client_type: 'coaching', plan_type: null, subscription_price: null })
  await db.sql`truncate client_payments, client_debt_transactions, client_packages`
  await setPrices({ 'ליווי 3 חודשים': 2000, 'ליווי חודשי': 700 })
  await change({ coaching_start: start, plan_type: 'ליווי 3 חודשים' })
})

/**
 * Leaves periods alone, so new dates sent this way count as a correction of the present period,
 * whereas begin raises the number and starts another one.
 */
const change = (row: Row) => db.sql`update clients set ${db.sql(row)} where email = ${trainee}`
/** Begins a period, as the coach's buttons do. */
const begin = (row: Row) =>
  db.sql`update clients set periods = periods + 1, ${db.sql(row)} where email = ${trainee}`
const setPrices = (plan_prices: Record<string, number>) =>
  db.sql`update coaches set plan_prices = ${db.sql.json(plan_prices)} where email = ${coach}`
/**
 * The question is pasted into the statement as SQL and only the values are bound to $1, $2 and so
 * on. It runs as the given person, the coach by default, so the database's own access rules take
 * part in the answer.
 */
const ask = (question: string, values: unknown[] = [], me = coach) =>
  db.as(me, async (sql) => (await sql.unsafe(`select ${question} as answer`, values as string[]))[0]!.answer)

/**
 * The casts give plain numbers and date strings, since Postgres bigints and numerics would
 * otherwise arrive as strings. Hidden months are left out, and the order by start is what lets
 * tests address a month by its place.
 */
const months = () => db.sql<{ id: number; amount: number; paid: boolean; starts: string }[]>`
  select id::int, amount::float8, paid, period_start::text as starts from client_payments
  where hidden_by is null order by period_start`
const starts = async () => (await months()).map((month) => month.starts)
const amounts = async () => (await months()).map(({ amount }) => amount)
const mark = async (place: number) => ask('mark_payment_paid($1)', [(await months())[place]!.id])
/**
 * Written directly to the table and not as a signed-in person. With for_months a charge belongs to
 * those months; without it, it is a debt of its own beside them.
 */
const add = (type: 'charge' | 'payment', amount: number, for_months: number[] | null = null) =>
  db.sql`insert into client_debt_transactions ${db.sql({ client_email: trainee, coach_email: coach, type, amount, for_months })}`

// Two of the three months have begun, so 1333 is open at first (2 × 666.67, rounded). Charging a
// month moves its 666.67 from the open months to the balance, so it is never counted in both. A
// payment of 1333.33 is one agora short of 1333.34 and still settles the two.
test.each<[string, () => Promise<unknown>, balance: number, open: number]>([
  ['nobody has done anything', async () => {}, 0, 1333],
  ['the coach marks one', () => mark(0), 0, 667],
  ['the coach charges one', async () => add('charge', 666.67, [(await months())[0]!.id]), 666.67, 667],
  ['the coach drops both', async () => ask('drop_months($1)', [(await months()).map(({ id }) => id)]), 0, 0],
  ['the trainee has paid for both, but for an agora', () => add('payment', 1333.33), 0, 0],
  ['they still owe something else', () => add('charge', 200), 200, 1333],
])(
  'coach and trainee read the same sums, and the package waits for them, if %s',
  async (_, act, balance, open) => {
    // The package is inserted before the act, so its status has to follow what happens to the
    // months afterwards.
    await db.sql`insert into client_packages (client_email, coach_email, end_date, amount_total)
    values (${trainee}, ${coach}, '2099-01-01', 2000)`
    await act()
    const read = (me: string, from: string) =>
      db.as(
        me,
        async (sql) => (await sql.unsafe(`select balance::float8, open_months::float8 from ${from}`))[0],
      )
    const expected = { balance, open_months: open }
    const listed = await read(coach, `client_debts('{${trainee}}')`)
    const own = await read(trainee, 'own_debts()')
    // The two lists may have no row for somebody who owes nothing, which counts as zeros here.
    // client_money gets no such fallback below: it has to return a row even then.
    for (const row of [listed, own]) expect(row ?? { balance: 0, open_months: 0 }).toEqual(expected)
    expect(await read(coach, `client_money('${trainee}')`)).toEqual(expected)
    // The owner names the coach and reads the same row as the coach does. Another coach gets no
    // row, and naming the right coach doesn't help them.
    expect(await read(owner, `client_debts('{${trainee}}', '${coach}')`)).toEqual(listed)
    expect(await read(otherCoach, `client_debts('{${trainee}}')`)).toBeUndefined()
    expect(await read(otherCoach, `client_debts('{${trainee}}', '${coach}')`)).toBeUndefined()
    const [bought] = await db.sql`select status from client_packages`
    // Only open months hold the package back: with a balance of 200 and two open months it is
    // pending, with both months paid or dropped it is active.
    expect(bought!.status).toBe(open ? 'pending' : 'active')
  },
)

// The renewal on 2027-01-08 removes the old plan's month of 2027-02-05, which hadn't begun, but
// keeps that of 2027-01-05. The month of 2027-02-08, entered a month early, then disappears when
// the owner moves the trainee to another coach.
test('months that have begun outlive a new period, and those to come end with the coach or the plan', async () => {
  await begin({ coaching_start: today, plan_type: 'ליווי חודשי' })
  expect(await starts()).toEqual([start, '2027-01-05', today])
  await begin({ coaching_start: '2027-02-08' }) // entered early
  expect(await starts()).toEqual([start, '2027-01-05', today, '2027-02-08'])
  await db.as(owner, (sql) => sql`update clients set coach_email = ${otherCoach} where email = ${trainee}`)
  expect(await starts()).toEqual([start, '2027-01-05', today])
  expect(await db.as(coach, (sql) => sql`select from former_debts()`)).toEqual([])
})

test('somebody who now only holds a punch card keeps the months that had begun', async () => {
  await begin({ coaching_start: '2027-03-05', coaching_end: '2027-06-05' }) // entered early
  await change({ client_type: 'studio' })
  expect(await starts()).toEqual([start, '2027-01-05'])
  // Time passes the start of the period that was entered early, and the schedule is built again on
  // purpose: for a client of type studio this must not bring the month of 2027-03-05 into being.
  await goTo('2027-03-10')
  await ask('build_payment_schedule($1)', [trainee])
  expect(await starts()).toEqual([start, '2027-01-05'])
})

// Each pass moves the start, by a day, then to an earlier month, then back. The first month must
// stay paid, and the second must keep the 600 that was charged for it instead of returning to
// 666.67.
test('a corrected start keeps paid months paid, and what the coach has charged', async () => {
  await mark(0)
  await add('charge', 600, [(await months())[1]!.id])
  for (const corrected of ['2026-12-06', '2026-11-24', start]) {
    await change({ coaching_start: corrected })
    expect((await months()).map(({ paid }) => paid)).toEqual([true, false, false])
    expect([(await starts())[0], await amounts()]).toEqual([corrected, [666.67, 600, 666.67]])
  }
  // This time a new period begins, on 2026-12-25. The paid first month is followed by three
  // others, and the first of these still shows the 600 that the coach charged.
  await begin({ coaching_start: addDays(start, 20) })
  expect((await amounts()).slice(1)).toEqual([600, 666.67, 666.67])
})

// The wrong starts are 2026-12-25 and 2025-12-05. The second lies so far back that its months
// don't overlap those of the right start, and they have to go all the same.
test.each([
  ['earlier', 20],
  ['a year later', -365],
])('a wrong start leaves no months behind once the right one, %s, is entered', async (_, wrong) => {
  await change({ coaching_start: addDays(start, wrong) })
  await change({ coaching_start: start })
  expect(await starts()).toEqual([start, '2027-01-05', '2027-02-05'])
})

// 2000 covers three months of 666.67 but for an agora, so the month of 2027-02-05 is paid before
// it begins. The mistyped start moves all of them by two months and back, and no payment may get
// lost on the way.
test('months that were paid ahead stay paid, although a start was mistyped and corrected', async () => {
  await add('payment', 2000)
  const paid = async () => (await months()).map((month) => month.paid)
  expect(await paid()).toEqual([true, true, true])
  for (const typed of ['2026-10-05', start]) await change({ coaching_start: typed })
  expect(await paid()).toEqual([true, true, true])
})

// A month after 31 August falls on 30 September. From there to 12 October it is 12 days, just as
// from 31 August to 12 September, so the paid second month has to be found again as the second
// one.
test('a start on the 31st can be corrected by as many days as any other', async () => {
  await change({ coaching_start: '2026-08-31' })
  await mark(1)
  await change({ coaching_start: '2026-09-12' })
  expect((await months()).slice(0, 3).map(({ paid }) => paid)).toEqual([false, true, false])
})

// Before the correction there are three months: 2026-12-05, 2027-01-05 and the paid one of
// 2027-01-08. Moving the last onto 2027-01-05 makes two months meet on one day, and the paid one
// must be what remains.
test('a start that is corrected to the first day of an earlier open month keeps the paid month paid', async () => {
  await begin({ coaching_start: today, plan_type: 'ליווי חודשי' })
  await mark(2)
  await change({ coaching_start: '2027-01-05' })
  expect((await months()).map((month) => [month.starts, month.paid])).toEqual([
    [start, false],
    ['2027-01-05', true],
  ])
})

// After the correction to 2027-01-10 one month has begun, so 500 is asked for, or nothing if 500
// was paid before. The three-month case shows that the months since 2026-10-12 vanish too.
test.each<[string, plan: string, typed: string, ends: string, paid: number, asked: number]>([
  ['a month', 'ליווי חודשי', '2026-12-11', '2027-01-11', 0, 500],
  ['a month that is paid', 'ליווי חודשי', '2026-12-11', '2027-01-11', 500, 0],
  ['three months', 'ליווי 3 חודשים', '2026-10-12', '2027-01-12', 0, 500],
])(
  'a first start that was typed too early, and renewed by a night, can be corrected: %s',
  async (_, plan_type, typed, ends, paid, asked) => {
    await goTo('2027-01-10')
    const email = 'mistyped@example.test'
    const period = { coaching_start: typed, coaching_end: ends }
    const row = { email, coach_email: coach, plan_type, auto_renew: true, subscription_price: 500, ...period }
    await db.sql`insert into clients ${db.sql(row)}`
    if (paid) await ask('(add_payment($1, $2)).id', [email, paid])
    // The nights cover both end dates, 2027-01-11 and 2027-01-12, and the one after, so each case
    // has been renewed exactly once before the coach corrects it.
    for (const night of ['2027-01-11', '2027-01-12', '2027-01-13']) {
      await goTo(night)
      await db.sql`select run_auto_renewals()`
    }
    // Credit doesn't reduce what is asked for, because a negative balance counts as zero. The left
    // join keeps the client's row when there is no account, and the sum is then 0.
    const read = async () =>
      (
        await db.sql`
        select periods, coached_since::text as since, coalesce(greatest(balance, 0) + open_months, 0)::int as asked
        from clients left join private.accounts(array[${email}]) on client_email = email where email = ${email}`
      )[0]
    const before = await read()
    // Start and number change in one statement: one period fewer takes the renewal back, and the
    // new start corrects the first period with it. The date since when the client is coached has
    // to follow as well.
    await db.as(
      coach,
      (sql) =>
        sql`update clients set coaching_start = '2027-01-10', periods = periods - 1 where email = ${email}`,
    )
    expect(before).toMatchObject({ periods: 2, since: typed })
    expect(await read()).toEqual({ periods: 1, since: '2027-01-10', asked })
    // The next case inserts the same address, and beforeEach doesn't delete clients.
    await db.sql`delete from clients where email = ${email}`
  },
)

describe('other dates mean what the coach says:', () => {
  const monthly = 'ליווי חודשי'
  const ana = 'ana@example.test'
  const as = (who: string, row: Row) =>
    db.as(who, (sql) => sql`update clients set ${sql(row)} where email = ${ana}`)
  /** The number of a period, and what its coach asks for in all. */
  const read = async (coach_email = coach) => {
    const [row] = await db.sql`
      select periods, coaching_end::text as ends, has_own_dates, coalesce((
        select greatest(balance, 0) + open_months from private.accounts(array[${ana}]) a where a.coach_email = ${coach_email}
      ), 0)::int as asked from clients where email = ${ana}`
    return { ...row }
  }
  // The row is inserted directly, with one month from 2027-01-05 at 500 unless the caller
  // overrides something. The clock stands at 2027-01-08, so that month has already begun.
  const add = (row: Row = {}) =>
    db.sql`insert into clients ${db.sql({
      email: ana,
      coach_email: coach,
      plan_type: monthly,
      subscription_price: 500,
      coaching_start: '2027-01-05',
      coaching_end: '2027-02-05',
      ...row,
    })}`
  const night = async (...days: string[]) => {
    for (const day of days) {
      await goTo(day)
      await db.sql`select run_auto_renewals()`
    }
  }

  afterEach(async () => {
    await db.sql`delete from clients where email = ${ana}`
    await db.sql`delete from client_payments where client_email = ${ana}`
  })

  test('without a number, they correct the present period, however far they are and whatever it was before', async () => {
    await add()
    await goTo('2027-02-05')
    await as(coach, { coaching_start: '2027-02-05', coaching_end: '2027-03-05', periods: 2 })
    // The number stays 2 while the start moves back into the first period, onto its first day,
    // before it, and home again. At the end both months must still be there: 500 + 500 = 1000.
    for (const coaching_start of ['2027-01-06', '2027-01-05', '2026-06-05', '2027-02-05'])
      await as(coach, { coaching_start })
    expect(await read()).toMatchObject({ periods: 2, asked: 1000 })
  })

  test('one more begins the next period, also on the second day of the present one', async () => {
    await add()
    await goTo('2027-01-06')
    // The two starts are only a day apart, so the dates alone would look like a correction. The
    // higher number decides that a second month of 500 is due.
    await as(coach, { coaching_start: '2027-01-06', coaching_end: '2027-02-06', periods: 2 })
    expect(await read()).toMatchObject({ periods: 2, asked: 1000 })
  })

  test('one fewer takes the renewal back: plan, price, months and freeze days are the earlier ones', async () => {
    await add({ plan_type: 'ליווי 3 חודשים', coaching_end: '2027-04-05' })
    await goTo('2027-02-06')
    await as(coach, { coaching_end: '2027-04-15' }) // after a freeze
    // On 2027-02-06 two months at 500 have begun and stay owed, and the renewal adds 700, which
    // makes 1700.
    await as(coach, {
      ...{ coaching_start: '2027-02-06', coaching_end: '2027-03-06', periods: 2 },
      ...{ plan_type: monthly, subscription_price: 700 },
    })
    expect(await read()).toMatchObject({ asked: 1700 })
    const [row] = await db.sql`select earlier_period as earlier from clients where email = ${ana}`
    // What remains after removing period_months and entered are columns that can be written back
    // to the client as they are, which is how the step back is made below.
    const { period_months, entered, ...earlier } = row!.earlier
    expect([period_months, entered]).toEqual([3, '2027-01-08'])
    await as(coach, { ...earlier, periods: 1 })
    expect(await read()).toMatchObject({ periods: 1, ends: '2027-04-15', asked: 1000 })
    // The third month of the restored plan begins on this day and adds another 500, so the step
    // back has revived the months to come as well.
    await goTo('2027-03-05')
    expect(await read()).toMatchObject({ asked: 1500 })
  })

  // The first month was made at the list price of 700. The new list gives 2700 / 3 = 900 for a
  // month of the renewal, so 1600 is asked for. After the step back it is 700 again, not the new
  // 800.
  test('the earlier months keep their list price, and get one that the coach corrects with the step back', async () => {
    await add({ subscription_price: null })
    await setPrices({ [monthly]: 800, 'ליווי 3 חודשים': 2700 })
    const renewal = { coaching_start: '2027-01-08', coaching_end: '2027-04-08', plan_type: 'ליווי 3 חודשים' }
    const back = { coaching_start: '2027-01-05', coaching_end: '2027-02-05', plan_type: monthly }
    await as(coach, { ...renewal, periods: 2 })
    expect(await read()).toMatchObject({ asked: 1600 })
    await as(coach, { ...back, periods: 1 })
    expect(await read()).toMatchObject({ asked: 700 })
    await as(coach, { ...renewal, subscription_price: 900, periods: 2 })
    // The price sent with the step back is meant for the restored month, so 650 replaces 700. It
    // also stays with the trainee: the next renewal costs 650 too, and 2 × 650 = 1300.
    await as(coach, { ...back, subscription_price: 650, periods: 1 })
    expect(await read()).toMatchObject({ asked: 650 })
    await as(coach, { ...renewal, periods: 2 }) // it comes again, and costs what the trainee pays now
    expect(await read()).toMatchObject({ asked: 1300 })
  })

  // Both renewals have number 2. If the dropped month were remembered by number alone, the second
  // renewal would start out dropped and only 500 would be asked for instead of 1000.
  test('what was dropped of a renewal that was taken back isn’t dropped of the next one', async () => {
    await add()
    await goTo('2027-01-20')
    await as(coach, { coaching_start: '2027-01-20', coaching_end: '2027-02-20', periods: 2 })
    const [wrong] = await db.sql`select id from client_payments where client_email = ${ana} and period = 2`
    await ask('drop_months($1)', [[wrong!.id]])
    await as(coach, { coaching_start: '2027-01-05', coaching_end: '2027-02-05', periods: 1 })
    await goTo('2027-02-05')
    await as(coach, { coaching_start: '2027-02-05', coaching_end: '2027-03-05', periods: 2 })
    expect(await read()).toMatchObject({ asked: 1000 })
  })

  // Two months, from 2027-01-05 and 2027-02-05, have begun when the plan becomes monthly, so the
  // period counts 2 months and not 1. This plan isn't in the price list either, so the count can't
  // depend on amounts.
  test('a shorter plan keeps the months that have begun, also if the coach has set no price', async () => {
    await add({ plan_type: 'ליווי 4 חודשים', subscription_price: null, coaching_end: '2027-05-05' })
    await goTo('2027-02-10')
    await as(coach, { plan_type: monthly, coaching_end: '2027-03-05' })
    expect(await db.sql`select period_months from clients where email = ${ana}`).toEqual([
      { period_months: 2 },
    ])
  })

  // Only a neighbouring number is accepted, and one fewer only if there is a period to return to.
  // The single step back uses that up, so going from 1 to 0 fails afterwards as it did at first.
  test('any other number is refused, and so is a second step back', async () => {
    await add()
    for (const periods of [0, 3]) await expect(as(coach, { periods })).rejects.toThrow('המנוי השתנה בינתיים')
    await as(coach, { coaching_start: '2027-02-05', periods: 2 })
    await as(coach, { coaching_start: '2027-01-05', periods: 1 })
    await expect(as(coach, { periods: 0 })).rejects.toThrow('המנוי השתנה בינתיים')
  })

  // Dates and plan of the former coach aren't the new coach's own. The first entry therefore
  // raises the number to 2 without being asked to, and has_own_dates then turns later entries into
  // corrections.
  test.each<[string, Row]>([
    ['dates', { coaching_start: '2027-01-20', coaching_end: '2027-02-20' }],
    ['plan', { plan_type: 'ליווי 3 חודשים' }],
  ])('a coach’s first %s begin a period, and the next ones correct it', async (_, first) => {
    await add()
    await as(owner, { coach_email: otherCoach })
    await as(otherCoach, first)
    expect(await read(otherCoach)).toMatchObject({ periods: 2, has_own_dates: true })
    await as(otherCoach, { coaching_start: '2027-01-25' })
    expect(await read(otherCoach)).toMatchObject({ periods: 2 })
    await goTo('2027-01-25')
    expect(await read(otherCoach)).toMatchObject({ asked: 500 })
  })

  // The plan first makes a month from 2027-01-05, the date in the row. Putting the start off must
  // move that month, not add one: 450 and not 900.
  test('somebody who applied and got a plan is asked for the first month once if the start is put off', async () => {
    await add({ coach_email: null, plan_type: null, freelancer_status: 'pending', subscription_price: null })
    await as(owner, { coach_email: coach })
    await as(coach, { plan_type: monthly, subscription_price: 450 })
    await as(coach, { coaching_start: '2027-01-12', coaching_end: '2027-02-12' })
    await goTo('2027-01-12')
    expect(await read()).toMatchObject({ asked: 450 })
  })

  // With the same coach and start the paid month is recognised and nothing is asked for, even at
  // the new price of 550. A different start or coach makes it a second period, whose month costs
  // 550.
  test.each<[string, coach: string, starts: string, periods: number, asked: number]>([
    ['goes on with the same start', coach, '2027-01-05', 1, 0],
    ['doesn’t with another start', coach, '2027-01-06', 2, 550],
    ['doesn’t with another coach', otherCoach, '2027-01-05', 2, 550],
  ])(
    'the paid period of somebody who was removed and is added again %s',
    async (_, coach_email, coaching_start, periods, asked) => {
      await add()
      const paid = { client_email: ana, coach_email: coach, type: 'payment', amount: 500 }
      await db.sql`insert into client_debt_transactions ${db.sql(paid)}`
      await db.sql`delete from clients where email = ${ana}`
      await add({ coach_email, coaching_start })
      // Their account was deleted with them, so nothing could pay the month again.
      await as(coach_email, { coaching_start: addDays(coaching_start, 7) })
      await as(coach_email, { subscription_price: 550 })
      await ask('reprice_paid_months($1, 500)', [ana], coach_email)
      // The latest of the moved starts is 2027-01-13, so the month has begun in all three cases.
      await goTo('2027-01-13')
      expect(await read(coach_email)).toMatchObject({ periods, asked })
    },
  )

  // The other coach entered nothing in between, so the period is still the first coach's and the
  // new start only corrects it.
  test('back at the coach who gave the present period, it goes on', async () => {
    await add()
    await as(owner, { coach_email: otherCoach })
    await as(owner, { coach_email: coach, coaching_start: '2027-01-07' })
    expect(await read()).toMatchObject({ periods: 1, asked: 500 })
  })

  // The first coach's number 2 was taken back, and the other coach's dates then make a new number
  // 2. On return, the first coach must not find the old renewal in its place: has_own_dates is
  // false.
  test('a renewal that was taken back doesn’t return with its coach after another one has begun a period', async () => {
    await add()
    await as(coach, { coaching_start: '2027-01-08', coaching_end: '2027-02-08', periods: 2 })
    await as(coach, { coaching_start: '2027-01-05', coaching_end: '2027-02-05', periods: 1 })
    await as(owner, { coach_email: otherCoach })
    await as(otherCoach, { coaching_start: '2027-02-05', coaching_end: '2027-03-05' })
    await as(owner, { coach_email: coach })
    expect(await read()).toMatchObject({ periods: 2, has_own_dates: false })
  })

  // The plan in the second case is the one add() had entered before. It still begins a period,
  // because the time as a studio client lies in between.
  test.each<[string, Row]>([
    ['dates', { coaching_start: '2027-03-01', coaching_end: '2027-04-01' }],
    ['plan', { plan_type: monthly }],
  ])('the first %s after a punch card begin a period', async (_, first) => {
    await add()
    await as(coach, { client_type: 'studio' })
    await goTo('2027-03-01')
    await as(coach, { client_type: 'both', ...first })
    expect(await read()).toMatchObject({ periods: 2 })
  })

  // The new coach has entered neither dates nor a plan. A freeze must not pass for the first
  // dates, which would begin a period as in the test above.
  test('a freeze gives no period to somebody who has none', async () => {
    await add({ plan_type: null })
    await as(owner, { coach_email: otherCoach })
    await db.as(otherCoach, (sql) => sql`select set_freeze(${ana}, '2027-01-08', '2027-01-20')`)
    expect(await read()).toMatchObject({ periods: 1, has_own_dates: false })
  })

  // The yearly plan would have had months until 2028. Three of them are paid, then a monthly
  // period replaces it and is paid too, so any month that returned on the later nights would show
  // up as 500.
  test('a plan that was replaced doesn’t come back', async () => {
    await add({ plan_type: 'ליווי שנתי', coaching_end: '2028-01-05' })
    for (const day of ['2027-01-05', '2027-02-05', '2027-03-05']) {
      await night(day)
      await ask('(add_payment($1, 500)).id', [ana])
    }
    await goTo('2027-04-05')
    await as(coach, {
      coaching_start: '2027-04-05',
      coaching_end: '2027-05-05',
      plan_type: monthly,
      periods: 2,
    })
    await ask('(add_payment($1, 500)).id', [ana])
    for (const day of ['2027-04-06', '2027-05-06', '2027-08-06']) {
      await night(day)
      await ask('build_payment_schedule($1)', [ana])
      expect(await read()).toMatchObject({ asked: 0 })
    }
  })

  // Three months have begun and the renewal adds three: 6 × 500 = 3000. An end on 2027-05-05
  // leaves only one of the renewed months, so 4 × 500 = 2000, until the former end brings the
  // other two back.
  test('whoever leaves early isn’t asked for the months after that, and is again with the former end', async () => {
    await add({ plan_type: 'ליווי 3 חודשים', coaching_end: '2027-04-05', auto_renew: true })
    await night('2027-04-06') // charges the next three months at once
    expect(await read()).toMatchObject({ periods: 2, asked: 3000 })
    await as(coach, { coaching_end: '2027-05-05', auto_renew: false })
    expect(await read()).toMatchObject({ asked: 2000 })
    await night('2027-07-20')
    expect(await read()).toMatchObject({ asked: 2000 })
    await as(coach, { coaching_end: '2027-07-05', auto_renew: true })
    expect(await read()).toMatchObject({ asked: 3000 })
  })
})

// The list price is fixed for a period once it has begun, so 3000 changes nothing at first. The
// period from 2027-01-20 costs 3000 / 3 = 1000 and, still to come, follows the list to 3300 / 3 =
// 1100.
test('a new price list counts from the next period; a new price for the trainee counts at once', async () => {
  await setPrices({ 'ליווי 3 חודשים': 3000 })
  expect(await amounts()).toEqual([666.67, 666.67, 666.67])
  await change({ subscription_price: 500 })
  expect(await amounts()).toEqual([500, 500, 500])
  await begin({ subscription_price: null, coaching_start: '2027-01-20' })
  expect((await amounts()).at(-1)).toBe(1000)
  await setPrices({ 'ליווי 3 חודשים': 3300 })
  expect((await amounts()).at(-1)).toBe(1100) // not begun yet
})

// Shortening the plan, or removing it, takes months away, and the longer plan brings them back.
// They must cost what the trainee pays by then, 600 and later 550, and not the 650 they had when
// they left.
test('months that return have the price that was corrected in the meantime', async () => {
  await change({ coaching_start: today, plan_type: 'ליווי חצי שנה', subscription_price: 650 })
  await change({ plan_type: 'ליווי חודשי', subscription_price: 600 })
  await change({ plan_type: 'ליווי 3 חודשים' })
  expect(await amounts()).toEqual([600, 600, 600])

  await change({ plan_type: null, subscription_price: 550 })
  await change({ plan_type: 'ליווי 3 חודשים' })
  expect(await amounts()).toEqual([550, 550, 550])
})

test('the form reads beforehand what a change will ask for, and nothing is stored by that', async () => {
  const owed = async (changes: Row[], me = coach) =>
    (
      await db.as(
        me,
        (sql) => sql`select owed_after(${trainee}, ${sql.json(changes as never)})::float8[] as sums`,
      )
    )[0]!.sums
  await change({ subscription_price: 500 })
  // The number has to be read, since it grows with each begin in earlier tests and nothing resets
  // it.
  const [row] = await db.sql`select periods from clients where email = ${trainee}`
  const before = await db.sql`select * from clients where email = ${trainee}`
  const renewal = { coaching_start: '2027-03-05', coaching_end: '2027-04-05', plan_type: 'ליווי חודשי' }
  const changes = [
    {},
    { coaching_start: '2026-12-08' },
    { ...renewal, periods: row!.periods + 1 },
    { subscription_price: 400 },
  ]
  // Each change is judged on its own against the stored state, and the month still to come counts
  // too: 3 × 500 = 1500, a month more for the renewal, or 3 × 400 = 1200.
  expect(await owed(changes)).toEqual([1500, 1500, 2000, 1200])
  await add('payment', 1700)
  // 1700 pays all three months at 500 and leaves a credit of 200. A price of 400 no longer touches
  // paid months, so the last sum is -200 and not 1200 - 1700 = -500.
  expect(await owed(changes)).toEqual([-200, -200, 300, -200])
  expect(await db.sql`select * from clients where email = ${trainee}`).toEqual(before)
  // There is one null for each change instead of an error, and the trainee in question is refused
  // as well.
  for (const stranger of [otherCoach, trainee, deputy])
    await expect(owed([{}, {}], stranger)).resolves.toEqual([null, null])
})

test('after the upgrade from version 1.0.0, a renewal can be taken back, and nobody is asked for months after an early end', async () => {
  const { sql, close } = await databaseOf100()
  const [who] = await sql`select email, coach_email from clients where coach_email <> '' limit 1`
  const email = who!.email as string
  const row = (next: Row) => sql`update clients set ${sql(next)} where email = ${email}`
  await sql`delete from client_payments where client_email = ${email}`
  await row({ plan_type: 'ליווי 3 חודשים', subscription_price: 500, coaching_start: '2026-06-10' })
  // The renewal is stored the way the old schema allowed: a yearly plan whose end is only a month
  // after its start.
  await row({
    ...{ periods: 2, coaching_start: '2026-09-15', coaching_end: '2026-10-15' },
    ...{ plan_type: 'ליווי שנתי', subscription_price: 400, last_auto_renew_at: '2026-09-16' },
  })
  await migrate(sql)
  // The loop has no body because the condition does the work: fill_on is called until it reports
  // nothing more, and the checks below need it to have finished.
  while ((await sql`select private.fill_on(100) as what`)[0]!.what);
  const [stored] = await sql`select earlier_period as earlier from clients where email = ${email}`
  // The earlier period is rebuilt from what the old database held. It ends on 2026-09-15, where
  // the renewal begins, although three months from 2026-06-10 would end on 2026-09-10.
  expect(stored!.earlier).toEqual({
    coaching_start: '2026-06-10',
    coaching_end: '2026-09-15',
    plan_type: 'ליווי 3 חודשים',
    subscription_price: 500,
    period_months: 3,
    entered: expect.any(String),
  })
  const asked = await sql`
    select period_start::text as starts from client_payments
    where client_email = ${email} and period = 2 and not is_dropped`
  // The yearly plan would go on, but the end on 2026-10-15 leaves just one month to ask for.
  expect(asked).toEqual([{ starts: '2026-09-15' }])
  await close()
})

test('after the upgrade, the start of a first plan with a coach can be put off, and a period that ends on its last day renews', async () => {
  const { sql, close } = await databaseOf100()
  // Does what db.as does elsewhere, but on this test's own database. The names owner and coach
  // below likewise hide the imported people.
  const as = (email: string, next: Row, who: string) =>
    asCaller(
      sql,
      { role: 'signed_in', email },
      (sql) => sql`update clients set ${sql(next)} where email = ${who}`,
    )
  const [owner, coach, given] = ['owner@example.test', 'sagi@example.test', 'liat@example.test']
  await as(owner, { coach_email: coach }, given)
  await as(coach, { plan_type: 'ליווי חודשי', subscription_price: 450 }, given)
  await migrate(sql)
  // As pages of version 1.1.0 left them.
  const ends = { 'dor@example.test': 1, 'guy@example.test': 2 }
  // With the cast, a whole number of days is subtracted from the date, and the result is a date
  // again.
  for (const [email, early] of Object.entries(ends))
    await sql`update clients set would_renew = true, auto_renew = false, coaching_start = current_date,
      coaching_end = (current_date + make_interval(months => period_months))::date - ${early}::int where email = ${email}`
  while ((await sql`select private.fill_on(100) as what`)[0]!.what);
  await as(coach, { coaching_start: '2026-09-01', coaching_end: '2026-10-01' }, given)
  const months =
    await sql`select period_start::text from client_payments where client_email = ${given} and not is_dropped`
  // The single month shows that the start was moved and that nothing from the first start is still
  // asked for.
  expect(months).toEqual([{ period_start: '2026-09-01' }])
  const renewed = await sql`select email from clients where email = any (${Object.keys(ends)}) and auto_renew`
  expect(renewed).toEqual([{ email: 'dor@example.test' }])
  await close()
})
