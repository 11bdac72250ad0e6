/** Tests how the payment schedule follows a trainee's plan. */
import { beforeEach, expect, test } from 'vitest'
import { addDays } from '../domain/calendar.ts'
import { clockOf } from '../tests/clock.ts'
import { smallWorld } from '../tests/database.ts'
import { coach, deputy, otherCoach, owner, trainee } from '../tests/people.ts'

const db = await smallWorld()
const goTo = await clockOf(db.sql)

type Row = Record<string, unknown>

const today = '2027-01-08'
/** Two months of three have begun. */
const start = '2026-12-05'

beforeEach(async () => {
  await goTo(today)
  await change({ coach_email: coach, client_type: 'coaching', plan_type: null, subscription_price: null })
  await db.sql`truncate client_payments, client_debt_transactions, client_packages`
  await setPrices({ 'ליווי 3 חודשים': 2000, 'ליווי חודשי': 700 })
  await change({ coaching_start: start, plan_type: 'ליווי 3 חודשים' })
})

const change = (row: Row) => db.sql`update clients set ${db.sql(row)} where email = ${trainee}`
/** Begins a period, as the coach's buttons do. */
const begin = (row: Row) =>
  db.sql`update clients set periods = periods + 1, ${db.sql(row)} where email = ${trainee}`
const setPrices = (plan_prices: Record<string, number>) =>
  db.sql`update coaches set plan_prices = ${db.sql.json(plan_prices)} where email = ${coach}`
const ask = (question: string, values: unknown[] = [], me = coach) =>
  db.as(me, async (sql) => (await sql.unsafe(`select ${question} as answer`, values as string[]))[0]!.answer)

const months = () => db.sql<{ id: number; amount: number; paid: boolean; starts: string }[]>`
  select id::int, amount::float8, paid, period_start::text as starts from client_payments
  where hidden_by is null order by period_start`
const starts = async () => (await months()).map((month) => month.starts)
const amounts = async () => (await months()).map(({ amount }) => amount)
const mark = async (place: number) => ask('mark_payment_paid($1)', [(await months())[place]!.id])
const add = (type: 'charge' | 'payment', amount: number, for_months: number[] | null = null) =>
  db.sql`insert into client_debt_transactions ${db.sql({ client_email: trainee, coach_email: coach, type, amount, for_months })}`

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
    for (const row of [listed, own]) expect(row ?? { balance: 0, open_months: 0 }).toEqual(expected)
    expect(await read(coach, `client_money('${trainee}')`)).toEqual(expected)
    expect(await read(owner, `client_debts('{${trainee}}', '${coach}')`)).toEqual(listed)
    expect(await read(otherCoach, `client_debts('{${trainee}}')`)).toBeUndefined()
    expect(await read(otherCoach, `client_debts('{${trainee}}', '${coach}')`)).toBeUndefined()
    const [bought] = await db.sql`select status from client_packages`
    expect(bought!.status).toBe(open ? 'pending' : 'active')
  },
)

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
  await change({ client_type: 'studio' })
  expect(await starts()).toEqual([start, '2027-01-05'])
})

test('a corrected start keeps paid months paid, and what the coach has charged', async () => {
  await mark(0)
  await add('charge', 600, [(await months())[1]!.id])
  for (const corrected of ['2026-12-06', '2026-11-24', start]) {
    await change({ coaching_start: corrected })
    expect((await months()).map(({ paid }) => paid)).toEqual([true, false, false])
    expect([(await starts())[0], await amounts()]).toEqual([corrected, [666.67, 600, 666.67]])
  }
  await begin({ coaching_start: addDays(start, 20) })
  expect((await amounts()).slice(1)).toEqual([600, 666.67, 666.67])
})

test.each([
  ['earlier', 20],
  ['a year later', -365],
])('a wrong start leaves no months behind once the right one, %s, is entered', async (_, wrong) => {
  await change({ coaching_start: addDays(start, wrong) })
  await change({ coaching_start: start })
  expect(await starts()).toEqual([start, '2027-01-05', '2027-02-05'])
})

test('months that were paid ahead stay paid, although a start was mistyped and corrected', async () => {
  await add('payment', 2000)
  const paid = async () => (await months()).map((month) => month.paid)
  expect(await paid()).toEqual([true, true, true])
  for (const typed of ['2026-10-05', start]) await change({ coaching_start: typed })
  expect(await paid()).toEqual([true, true, true])
})

test('a start on the 31st can be corrected by as many days as any other', async () => {
  await change({ coaching_start: '2026-08-31' })
  await mark(1)
  await change({ coaching_start: '2026-09-12' })
  expect((await months()).slice(0, 3).map(({ paid }) => paid)).toEqual([false, true, false])
})

test('a start that is corrected to the first day of an earlier open month keeps the paid month paid', async () => {
  await begin({ coaching_start: today, plan_type: 'ליווי חודשי' })
  await mark(2)
  await change({ coaching_start: '2027-01-05' })
  expect((await months()).map((month) => [month.starts, month.paid])).toEqual([
    [start, false],
    ['2027-01-05', true],
  ])
})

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
    for (const night of ['2027-01-11', '2027-01-12', '2027-01-13']) {
      await goTo(night)
      await db.sql`select run_auto_renewals()`
    }
    const read = async () =>
      (
        await db.sql`
        select periods, coached_since::text as since, coalesce(greatest(balance, 0) + open_months, 0)::int as asked
        from clients left join private.accounts(array[${email}]) on client_email = email where email = ${email}`
      )[0]
    const before = await read()
    await db.as(
      coach,
      (sql) =>
        sql`update clients set coaching_start = '2027-01-10', periods = periods - 1 where email = ${email}`,
    )
    expect(before).toMatchObject({ periods: 2, since: typed })
    expect(await read()).toEqual({ periods: 1, since: '2027-01-10', asked })
    await db.sql`delete from clients where email = ${email}`
  },
)

test('the coach says whether a start that the first period once had is its own, or that of its renewal', async () => {
  await goTo('2027-01-10')
  const right = '2027-01-08'
  const person = (email: string) => ({
    email,
    coach_email: coach,
    plan_type: 'ליווי חודשי',
    auto_renew: true,
    subscription_price: 500,
    coaching_start: right,
    coaching_end: '2027-02-08',
  })
  const [first, second] = ['whole@example.test', 'same@example.test']
  await db.sql`insert into clients ${db.sql([person(first), person(second)])}`
  await db.sql`update clients set coaching_start = '2026-12-11', coaching_end = '2027-01-11' where email in (${first}, ${second})`
  await goTo('2027-01-12')
  await db.sql`select run_auto_renewals()`
  await db.sql`update clients set coaching_start = ${right}, periods = periods - 1 where email = ${first}`
  await db.sql`update clients set coaching_start = ${right} where email = ${second}`
  const left = await db.sql`
    select client_email as email, array_agg(period_start::text order by seq, period) as months from client_payments
    where client_email in (${first}, ${second}) and hidden_by is null group by 1 order by 1`
  expect(left).toEqual([
    { email: second, months: ['2026-12-11', right] },
    { email: first, months: [right] },
  ])
  await db.sql`delete from clients where email in (${first}, ${second})`
})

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

test('the form reads beforehand what a change will ask for, and nothing is stored by that', async () => {
  const owed = async (changes: Row[], me = coach) =>
    (
      await db.as(
        me,
        (sql) => sql`select owed_after(${trainee}, ${sql.json(changes as never)})::float8[] as sums`,
      )
    )[0]!.sums
  await change({ subscription_price: 500 })
  const [row] = await db.sql`select periods from clients where email = ${trainee}`
  const before = await db.sql`select * from clients where email = ${trainee}`
  const renewal = { coaching_start: '2027-03-05', coaching_end: '2027-04-05', plan_type: 'ליווי חודשי' }
  const changes = [
    {},
    { coaching_start: '2026-12-08' },
    { ...renewal, periods: row!.periods + 1 },
    { subscription_price: 400 },
  ]
  expect(await owed(changes)).toEqual([1500, 1500, 2000, 1200])
  await add('payment', 1700)
  expect(await owed(changes)).toEqual([-200, -200, 300, -200])
  expect(await db.sql`select * from clients where email = ${trainee}`).toEqual(before)
  for (const stranger of [otherCoach, trainee, deputy])
    await expect(owed([{}, {}], stranger)).resolves.toEqual([null, null])
})
