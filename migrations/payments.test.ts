import { beforeEach, expect, test } from 'vitest'
import { migrate } from '../backend/database/migrate.ts'
import { addDays, addMonths } from '../domain/calendar.ts'
import { calendarDay as day } from '../example/days.ts'
import { databaseOf100, smallWorld } from '../tests/database.ts'
import { coach, deputy, otherCoach, owner, trainee } from '../tests/people.ts'

const db = await smallWorld()

type Row = Record<string, unknown>

/** Two months of three have begun. */
const start = addMonths(day(-3), -1)

beforeEach(async () => {
  await change({
    coach_email: coach,
    client_type: 'coaching',
    coaching_start: start,
    plan_type: 'ליווי 3 חודשים',
    subscription_price: null,
    auto_renew: false,
    last_auto_renew_at: null,
  })
  await db.sql`update coaches set plan_prices = '{"ליווי 3 חודשים": 2000, "ליווי חודשי": 700}' where email = ${coach}`
  await db.sql`truncate client_payments, client_debt_transactions, receipts`
  await openCard()
})

const ask = (question: string, values: unknown[] = [], me = coach) =>
  db.as(me, async (sql) => (await sql.unsafe(`select ${question} as answer`, values as string[]))[0]!.answer)
const change = (row: Row) => db.sql`update clients set ${db.sql(row)} where email = ${trainee}`
const openCard = () => ask('build_payment_schedule($1)', [trainee])

const months = () => db.sql<{ id: number; amount: number; paid: boolean; starts: string }[]>`
  select id::int, amount::float8, paid, period_start::text as starts from client_payments order by period_start`
/** The first days of the months for which somebody still has to pay by the schedule, or has paid. */
const shown = async () => {
  await openCard()
  const rows = await db.sql`
    select period_start::text as starts from client_payments
    where paid or charge_id is null and not is_dropped order by 1`
  return rows.map(({ starts }) => starts)
}
const monthAt = async (place: number) => (await months())[place]!.id
const mark = async (place: number, paidWith: number[] = [], receipts: number[] = []) =>
  ask('mark_payment_paid($1, null, $2, $3)', [await monthAt(place), paidWith, receipts])
const unmark = async (place: number) => ask('unmark_payment_paid($1)', [await monthAt(place)])

/** What the trainee owes, as the coach's list says. */
async function owes(): Promise<number> {
  const [row] = await db.as(coach, (sql) => sql`select balance::float8 from client_debts(${[trainee]})`)
  return row?.balance ?? 0
}

async function add(type: 'charge' | 'payment', amount: number, more: Row = {}): Promise<number> {
  const row = {
    client_email: trainee,
    coach_email: coach,
    type,
    amount,
    category: type === 'charge' ? 'מנוי' : 'ביט',
    ...more,
  }
  const [added] = await db.sql`insert into client_debt_transactions ${db.sql(row)} returning id::int`
  return added!.id
}

/** The recorded payments, or receipts without one, that the coach is asked about before this month is marked. */
const offered = (place: number, me = coach) =>
  db.as(me, async (sql) =>
    (await sql`select coalesce(id, receipt_id)::int as id from money_for_month(${await monthAt(place)})`).map(
      ({ id }) => id,
    ),
  )

const MONTH = 666.67

test.each<[string, () => Promise<unknown>, number, number]>([
  ['nothing charges them', async () => {}, 0, 0],
  ['the coach has charged one month', () => add('charge', MONTH, { txn_date: start }), MONTH, 0],
  [
    'the coach has charged one month in whole shekels',
    () => add('charge', 667, { txn_date: start }),
    667,
    667 - MONTH,
  ],
  [
    'the coach has charged two months',
    () => add('charge', 1333, { txn_date: start }),
    1333,
    1333 - 2 * MONTH,
  ],
  [
    'the coach has charged the whole package',
    () => add('charge', 2000, { txn_date: start }),
    2000,
    2000 - 2 * 666.67,
  ],
  [
    'the automatic renewal has charged them',
    () => add('charge', 2000.01, { txn_date: start, created_by: 'חידוש אוטומטי' }),
    2000.01,
    666.67,
  ],
])(
  'every month is asked for once if %s, and two marked months leave other debts',
  async (_, charge, before, after) => {
    await charge()
    await openCard()
    await add('charge', 200, { category: 'ציוד' })
    expect(await owes()).toBeCloseTo(200 + before)
    await mark(0)
    await mark(1)
    expect(await owes()).toBeCloseTo(200 + after)
    await unmark(0)
    await unmark(1)
    expect(await owes()).toBeCloseTo(200 + before)
  },
)

test.each<[string, () => Promise<unknown>, number, number]>([
  ['nobody has done anything', async () => {}, 0, 2 * MONTH],
  ['the coach marks one', () => mark(0), 0, MONTH],
  ['the coach charges one', () => add('charge', MONTH, { txn_date: start }), MONTH, MONTH],
  ['the coach charges two at once', () => add('charge', 1333), 1333, 0],
  ['the coach drops one', async () => ask('drop_months($1)', [[await monthAt(0)]]), 0, MONTH],
  ['the coach drops both', async () => ask('drop_months($1)', [[await monthAt(0), await monthAt(1)]]), 0, 0],
  ['the trainee has paid for one', () => add('payment', MONTH), -MONTH, MONTH],
  ['the trainee has paid for all, but for an agora', () => add('payment', 1333.33), -1333.33, 0],
  [
    'version 1.0.0 marked one without charging it',
    async () => {
      await add('payment', MONTH)
      await db.sql`update client_payments set paid = true where id = ${await monthAt(0)}`
    },
    -MONTH,
    MONTH,
  ],
  ['they still owe something else', () => add('charge', 200, { category: 'ציוד' }), 200, 2 * MONTH],
])(
  'coach and trainee read the same sum of open months, and the package waits for it, if %s',
  async (_, act, balance, open) => {
    await db.sql`delete from client_packages`
    await db.sql`insert into client_packages (client_email, coach_email, end_date, amount_total)
      values (${trainee}, ${coach}, '2099-01-01', 2000)`
    await act()
    await openCard()
    const read = (me: string, from: string) =>
      db.as(me, async (sql) => (await sql.unsafe(`select * from ${from}`))[0])
    const [listed, card, own] = [
      await read(coach, `client_debts('{${trainee}}')`),
      await read(coach, `client_money('${trainee}')`),
      await read(trainee, 'own_open_months() as open_months'),
    ]
    expect(Number(listed?.balance ?? 0)).toBeCloseTo(balance)
    for (const row of [listed, card, own]) expect(Number(row?.open_months ?? 0)).toBe(Math.round(open))
    const [bought] = await db.sql`select status from client_packages`
    expect(bought!.status).toBe(Math.max(open, balance) > 0 ? 'pending' : 'active')
    expect(await read(owner, `client_debts('{${trainee}}', '${coach}')`)).toEqual(listed)
    expect(await read(otherCoach, `client_debts('{${trainee}}')`)).toBeUndefined()
    expect(await read(otherCoach, `client_debts('{${trainee}}', '${coach}')`)).toBeUndefined()
  },
)

test('a month takes over a payment that is already recorded, and one payment covers several months', async () => {
  const paid = await add('payment', 2000, { txn_date: start })
  await add('payment', 50, { category: 'איפוס יתרה' })
  expect([await offered(0), await offered(0, deputy), await offered(0, otherCoach)]).toEqual([
    [paid],
    [paid],
    [],
  ])
  expect([await mark(0, [paid]), await mark(1, [paid])]).toEqual(['recorded', 'recorded'])
  expect(await offered(2)).toEqual([paid]) // older than a month before, but it has paid other months of the period
  expect(await mark(2, [paid])).toBe('recorded')
  expect(await db.sql`select from receipts`).toHaveLength(0)
  expect(await owes()).toBeCloseTo(-50)

  await unmark(1)
  expect(await owes()).toBeCloseTo(-50 - MONTH)
  expect(await offered(1)).toEqual([paid])
})

test('a receipt whose payment was deleted from the account is offered too, and puts it back', async () => {
  const issue = (amount: number, date: string) =>
    ask("(issue_receipt($1, $2, 'ליווי', $3)).id::int", [trainee, amount, date])
  const deletePayment = (receipt: number) =>
    db.as(coach, (sql) => sql`delete from client_debt_transactions where receipt_id = ${receipt}`)
  const receipt = await issue(MONTH, start)
  await deletePayment(receipt)
  expect(await offered(0)).toEqual([receipt])
  expect(await mark(0, [], [receipt])).toBe('recorded')
  expect(await owes()).toBe(0)
  expect(await offered(1)).toEqual([])

  const twin = await add('payment', 700, { txn_date: day(0) })
  await deletePayment(await issue(700, day(-1))) // it was recorded twice
  expect(await offered(1)).toEqual([twin])
  expect(await db.sql`select from receipts`).toHaveLength(2)
})

test('a month takes over smaller payments too, and only what is missing is written', async () => {
  const first = await add('payment', 300)
  expect(await offered(1)).toEqual([first])
  expect(await mark(1, [first])).toMatch(/^R-/)
  const [receipt] = await db.sql`select amount::float8 from receipts`
  expect(receipt!.amount).toBe(366.67)
  expect([await owes(), await offered(2)]).toEqual([0, []])
  await expect(mark(2, [first])).rejects.toThrow('התשלום השתנה')

  const others = [await add('payment', 350), await add('payment', 317)]
  expect(await mark(2, others)).toBe('recorded')
  await unmark(1)
  expect(await offered(1)).toEqual([first])
})

test('what a month has left of its payments is offered to the next, also after marks were taken back', async () => {
  const large = await add('payment', 1000)
  expect([await mark(0, [large]), await mark(1, [large])]).toEqual(['recorded', expect.stringMatching(/^R-/)])
  await unmark(0)
  expect(await mark(0, [large])).toBe('recorded')
  expect(await owes()).toBe(0)

  await unmark(1)
  await unmark(0)
  const small = await add('payment', 500)
  expect([await mark(0, [large, small]), await offered(1)]).toEqual(['recorded', [large, small]])
})

test('each month is first offered the payment nearest to its beginning', async () => {
  const [late, early] = [await add('payment', 700), await add('payment', 700, { txn_date: start })]
  expect([await offered(0), await offered(1)]).toEqual([
    [early, late],
    [late, early],
  ])
})

test('a month that is paid after its debt was written off leaves no credit', async () => {
  await add('charge', 2000, { txn_date: start })
  await openCard()
  await mark(0)
  expect(await ask('reset_debt($1, $2)', [trainee, await owes()])).toBe('ok')
  expect(await shown()).toEqual([start])
  await mark(1)
  expect(await owes()).toBe(0)
  await unmark(1)
  await unmark(0)
  expect(await owes()).toBeCloseTo(MONTH)
  await mark(0)
  expect(await owes()).toBe(0)

  const before = await add('payment', 700)
  await add('charge', 1300, { category: 'ציוד' })
  expect(await ask('reset_debt($1, $2)', [trainee, await owes()])).toBe('ok')
  expect(await mark(2, [before])).toBe('recorded')
  expect(await owes()).toBe(0)
})

test('a payment for something else is no part of a month', async () => {
  await add('charge', 200, { category: 'ציוד' })
  await add('payment', 200)
  const part = await add('payment', 300)
  expect(await offered(1)).toEqual([part])
})

test('money that the coach has called another payment’s is not asked about again for that month', async () => {
  await add('payment', 700)
  expect(await mark(1)).toMatch(/^R-/)
  await unmark(1)
  expect(await offered(1)).toEqual([])
  expect(await offered(2)).toHaveLength(1)
})

test.each([
  ['a month', 600, [1]],
  ['a month', 750, [1]],
  ['a package', 1800, [0, 1, 2]],
])('%s charged at another price (%d) is asked for once, at that price', async (_, sum, places) => {
  const charge = await add('charge', sum)
  const ids = await Promise.all(places.map(monthAt))
  const reprice = (me: string) => ask('reprice_months($1, $2)', [ids, charge], me)
  expect([await reprice(otherCoach), await reprice(deputy), await reprice(coach)]).toEqual([
    false,
    false,
    true,
  ])
  expect(await shown()).not.toContain(day(-3))
  const paid = await add('payment', sum)
  for (const place of places) expect(await mark(place, [paid])).toBe('recorded')
  expect(await owes()).toBe(0)
})

test('a month that the coach has charged by hand keeps that price when the trainee gets another', async () => {
  await add('charge', 667)
  await openCard()
  await change({ subscription_price: 900 })
  await mark(1)
  expect([await owes(), (await months()).map(({ amount }) => amount)]).toEqual([0, [900, 666.67, 900]])
})

test('a charge by hand on the day of an automatic renewal stands for the months before it', async () => {
  await add('charge', 2000)
  await change({ coaching_end: day(-1), auto_renew: true })
  await db.sql`select run_auto_renewals()`
  expect(await shown()).toEqual([])
})

test('open months outlive a renewal until they are dropped, unless they are charged already', async () => {
  await change({ coaching_start: day(0), plan_type: 'ליווי חודשי' })
  await openCard()
  expect((await months()).map(({ starts }) => starts)).toEqual([start, day(-3), day(0)])
  const earlier = [await monthAt(0), await monthAt(1)]
  expect(await ask('drop_months($1)', [earlier], deputy)).toBe(0)
  expect(await ask('drop_months($1)', [earlier])).toBe(2)
  expect(await shown()).toEqual([day(0)])

  await add('charge', 700, { txn_date: day(0), created_by: 'חידוש אוטומטי' })
  await change({ coaching_start: day(20) })
  await openCard()
  expect(await shown()).toEqual([day(20)])
})

test('a charge for one month stands for no other, however often the card is opened', async () => {
  const begin = async (...days: number[]) => {
    for (const begins of days) {
      await change({ coaching_start: day(begins), plan_type: 'ליווי חודשי' })
      await openCard()
    }
  }
  await db.sql`truncate client_payments`
  await begin(-80, -50)
  await add('charge', 700, { txn_date: day(-25) }) // late for one month, or early for the next
  await openCard()
  await begin(-20, 0, 0)
  expect(await shown()).toEqual([day(-80), day(-20), day(0)])
})

test('a late charge for one month stands for an open month, if the later ones are paid', async () => {
  await mark(1)
  const late = { client_email: trainee, coach_email: coach, type: 'charge', category: 'מנוי', amount: 667 }
  await db.as(coach, (sql) => sql`insert into client_debt_transactions ${sql(late)}`)
  for (const begins of [start, day(0)]) {
    await change({ coaching_start: begins })
    expect((await shown()).includes(start)).toBe(false)
  }
})

test.each([
  ['a whole period', 2000, 0],
  ['two months', 1333, 1],
])('a charge for %s that is about to begin leaves the months before it open', async (_, sum, open) => {
  await add('charge', sum, { txn_date: day(-1) })
  await openCard()
  await change({ coaching_start: day(0) })
  const [first, second, ...later] = await shown()
  expect([first, second, later.length]).toEqual([start, day(-3), open])
  await mark(2)
  expect(await owes()).toBeCloseTo(sum - MONTH)
})

test('months that nothing charges are no debt, and those to come end when the trainee gets another coach', async () => {
  expect(await owes()).toBe(0)
  await change({ coaching_start: day(0) })
  await db.as(owner, (sql) => sql`update clients set coach_email = ${otherCoach} where email = ${trainee}`)
  expect(await db.as(coach, (sql) => sql`select from former_debts()`)).toEqual([])
  const left =
    await db.sql`select period_start::text as starts from client_payments where coach_email = ${coach} order by 1`
  expect(left.map(({ starts }) => starts)).toEqual([start, day(-3), day(0)])
})

test('a renewal’s charge stands for its months, and drops them when the coach deletes it', async () => {
  await change({ coaching_end: day(-1), auto_renew: true })
  await db.sql`select run_auto_renewals()`
  expect(await owes()).toBeCloseTo(3 * MONTH)
  await change({ subscription_price: 500 })
  expect(await owes()).toBe(3 * 500)
  await change({ plan_type: 'ליווי חודשי' })
  expect(await owes()).toBe(500)
  const remove = "delete from client_debt_transactions where created_by = 'חידוש אוטומטי'"
  await db.as(coach, (sql) => sql.unsafe(remove))
  expect(await owes()).toBe(0)
})

test('a marked month is charged once, also if the coach charges the whole package before or after it, and deletes that', async () => {
  const row = { client_email: trainee, coach_email: coach, type: 'charge', category: 'מנוי', amount: 2000 }
  const chargeAll = () => db.as(coach, (sql) => sql`insert into client_debt_transactions ${sql(row)}`)
  const deleteIt = () => db.as(coach, (sql) => sql`delete from client_debt_transactions where amount = 2000`)
  for (const steps of [
    [chargeAll, () => mark(0)],
    [() => mark(0), chargeAll],
  ]) {
    for (const step of steps) await step()
    expect(await owes()).toBeCloseTo(2000 - MONTH)
    await deleteIt()
    expect(await owes()).toBe(0)
    await unmark(0)
    expect(await owes()).toBe(0)
  }
})

test('somebody who now only holds a punch card keeps the months that had begun', async () => {
  await change({ client_type: 'studio' })
  expect((await months()).map(({ starts }) => starts)).toEqual([start, day(-3)])
})

test('a corrected start keeps paid months paid', async () => {
  await mark(0)
  for (const corrected of [addMonths(day(-2), -1), addMonths(day(-14), -1), start]) {
    await change({ coaching_start: corrected })
    expect(await openCard()).toBe(3)
    expect((await months()).map(({ paid }) => paid)).toEqual([true, false, false])
    expect((await months())[0]!.starts).toBe(corrected)
  }
})

test.each([
  ['earlier', 20],
  ['a year later', -365],
])('a wrong start leaves no months behind once the right one, %s, is entered', async (_, wrong) => {
  await change({ coaching_start: addDays(start, wrong) })
  await change({ coaching_start: start })
  expect((await months()).map(({ starts }) => starts)).toEqual([start, day(-3), addMonths(start, 2)])
})

test('a start on the 31st can be corrected by as many days as any other', async () => {
  await change({ coaching_start: '2026-01-31' })
  await mark(1)
  await change({ coaching_start: '2026-02-12' })
  expect((await months()).slice(0, 3).map(({ paid }) => paid)).toEqual([false, true, false])
})

test('a start that is corrected to the first day of an earlier open month keeps the paid month paid', async () => {
  await change({ coaching_start: day(0), plan_type: 'ליווי חודשי' })
  await mark(2)
  await change({ coaching_start: day(-3) })
  expect((await months()).map(({ starts, paid }) => [starts, paid])).toEqual([
    [start, false],
    [day(-3), true],
  ])
})

test('a new price list counts from the next period; a new price for the trainee counts at once', async () => {
  const setPrice = (price: number) =>
    db.as(
      coach,
      (sql) =>
        sql`update coaches set plan_prices = ${sql.json({ 'ליווי 3 חודשים': price })} where email = ${coach}`,
    )
  const amounts = async () => {
    await openCard()
    return (await months()).map(({ amount }) => amount)
  }
  await db.sql`truncate client_payments` // nobody has opened the card yet
  await setPrice(3000)
  expect(await amounts()).toEqual([666.67, 666.67, 666.67])
  await change({ subscription_price: 500 })
  expect(await amounts()).toEqual([500, 500, 500])
  await change({ subscription_price: null, coaching_start: day(3) })
  expect((await amounts()).at(-1)).toBe(1000)
  await setPrice(3300)
  expect((await amounts()).at(-1)).toBe(1100) // not begun yet
})

test('an upgrade from version 1.0.0 changes nobody’s debt, and gives everybody a schedule', async () => {
  const { sql, close } = await databaseOf100()
  await sql`insert into coaches (email, plan_prices) values (${coach}, '{"ליווי 3 חודשים": 1500}') on conflict do nothing`
  const period = { coaching_start: start, coaching_end: day(60), plan_type: 'ליווי 3 חודשים' }
  for (const email of ['opened@example.test', 'unopened@example.test'])
    await sql`insert into clients ${sql({ email, coach_email: coach, ...period })}`
  const month = { client_email: 'opened@example.test', coach_email: coach, amount: 500, total: 3 }
  await sql`insert into client_payments ${sql({ ...month, seq: 1, period_start: start, period_end: day(-3) })}`
  const account = () =>
    sql`select client_email, coach_email, status, type, sum(amount) from client_debt_transactions
      group by 1, 2, 3, 4 order by 1, 2, 3, 4`
  const before = await account()
  await migrate(sql)
  while ((await sql`select private.fill_on(50) as what`)[0]!.what);
  expect(await account()).toEqual(before)
  const ahead =
    await sql`select client_email from client_payments where period_start > ${day(0)} and client_email like '%opened%'`
  expect(ahead).toHaveLength(2)
  await close()
}, 60_000)
