/** Tests which charge asks for a month, which payment has paid it, and what the trainee owes in the end. */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { addDays } from '../domain/calendar.ts'
import { purposeOf } from '../domain/schedule.ts'
import { clockOf } from '../tests/clock.ts'
import { smallWorld } from '../tests/database.ts'
import { coach, deputy, otherCoach, otherTrainee, owner, trainee } from '../tests/people.ts'

const db = await smallWorld()
const goTo = await clockOf(db.sql)

type Row = Record<string, unknown>

/** Returns the debt, and the months that are open beside it. The coach's card and list and the trainee's app must agree on them. */
async function sums() {
  // The same two sums are read in three ways, twice as the coach and once as the trainee. A query
  // that returns no row counts as 0 and 0, so an account without debts may be absent from one of
  // them and still agree.
  const list = db.as(coach, (sql) => sql`select balance, open_months from client_debts(${[trainee]})`)
  const card = db.as(coach, (sql) => sql`select balance, open_months from client_money(${trainee})`)
  const app = db.as(
    trainee,
    (sql) => sql`select balance, open_months from own_debts() where coach_email = ${coach}`,
  )
  const [shown, ...others] = (await Promise.all([list, card, app])).map(([row]) => ({
    debt: Number(row?.balance ?? 0),
    open: Number(row?.open_months ?? 0),
  }))
  for (const other of others) expect(other).toEqual(shown)
  return shown!
}
/**
 * Cancelled receipts don't count, so cancelling one lowers the income. The cast to float8 makes
 * the driver return a number that toBe can compare.
 */
const receipts = async () =>
  (await db.sql`select coalesce(sum(amount), 0)::float8 as sum from receipts where cancelled_at is null`)[0]!
    .sum

/**
 * The question becomes part of the SQL text, and the values alone are bound as $1, $2 and so on.
 * It runs as the coach unless another person is named, so that the permissions of that person
 * apply.
 */
const ask = (question: string, values: unknown[] = [], me = coach) =>
  db.as(me, async (sql) => (await sql.unsafe(`select ${question} as answer`, values as string[]))[0]!.answer)

/** Sells coaching from a day on. The trainee has had none before. */
async function sell(coaching_start: string, more: Row = {}) {
  // The clock moves first, so the period is sold on its own first day. The end lies in 2099 and
  // automatic renewal is off, so a night doesn't renew this plan unless a test changes that.
  // Fields in `more` come last and win over the defaults.
  await goTo(coaching_start)
  const plan = {
    plan_type: 'ליווי חודשי',
    subscription_price: 850,
    coaching_end: '2099-12-31',
    auto_renew: false,
  }
  await begin({ ...plan, client_type: 'coaching', last_auto_renew_at: null, coaching_start, ...more })
}
/** Begins a period, as the coach's buttons do. */
const begin = (row: Row) =>
  db.sql`update clients set periods = periods + 1, ${db.sql(row)} where email = ${trainee}`
/** Takes the last renewal back. */
const goBack = (row: Row) =>
  db.sql`update clients set periods = periods - 1, ${db.sql(row)} where email = ${trainee}`
const change = (row: Row) => db.sql`update clients set ${db.sql(row)} where email = ${trainee}`
/**
 * A failed renewal is reported in the result and not thrown, so it has to be compared here, or a
 * test would go on with a night that did nothing.
 */
const night = async () =>
  expect(await db.sql`select failed from run_auto_renewals()`).toEqual([{ failed: null }])
/** Lives through the nights until a day, which may be the last one of the period. */
async function liveUntil(...days: string[]) {
  // The days run in the order given, one night on each. The days between them are skipped, so a
  // test must name each day on which a night matters.
  for (const day of days) {
    await goTo(day)
    await night()
  }
}
/** The trainee renews automatically on this day, because a night was missed. */
async function renew(day: string, more: Row = {}) {
  // The end is set two days back: for 2027-01-05 it becomes 2027-01-03. Plan and price in `more`
  // are written before the night runs, so the renewal uses the new ones.
  await goTo(day)
  await change({ auto_renew: true, coaching_end: addDays(day, -2), ...more })
  await night()
}

/** Returns the id of the month that begins in this one (`2027-01`). */
const month = async (name: string): Promise<number> =>
  (
    await db.sql`select id::int from client_payments
    where client_email = ${trainee} and to_char(period_start, 'YYYY-MM') = ${name} and hidden_by is null`
  )[0]!.id
const months = (...names: string[]) => Promise.all(names.map(month))
/**
 * Reads the paid months of everybody, which works because the table is emptied before each test
 * and the tests that use it pay months of one trainee.
 */
const paid = async () =>
  (
    await db.sql`select to_char(period_start, 'YYYY-MM') as name from client_payments where paid order by period_start`
  ).map(({ name }) => name)

/**
 * What a charge is for depends on `for_months`: null is for something else, such as equipment; an
 * empty list waits for the next period; ids name months that exist. The coach inserts the row, so
 * the database's own rules decide what becomes of it.
 */
const charge = async (amount: number, for_months: number[] | null, more: Row = {}): Promise<number> => {
  const row = {
    client_email: trainee,
    coach_email: coach,
    type: 'charge',
    category: 'מנוי',
    amount,
    for_months,
    ...more,
  }
  return db.as(
    coach,
    async (sql) => (await sql`insert into client_debt_transactions ${sql(row)} returning id::int`)[0]!.id,
  )
}
/**
 * Returns the id of the payment, which `remove` takes. `forMonths` has the same three meanings as
 * for a charge, and `chargeAs` says that the money is for something 'new' or for a debt that was
 * 'written_off', which keeps it away from what is due.
 */
const pay = (amount: number, forMonths: number[] | null = null, chargeAs: string | null = null) =>
  ask("(add_payment($1, $2, 'ביט', null, null, $3, $4)).id::int", [trainee, amount, forMonths, chargeAs])
/**
 * Takes the same choices as `pay`, but returns the id of the receipt. The payment that belongs to
 * it has another id, found through `receipt_id`.
 */
const receive = (amount: number, forMonths: number[] | null = null, chargeAs: string | null = null) =>
  ask("(issue_receipt($1, $2, 'ליווי', '2027-01-01', p_for_months => $3, p_charge_as => $4)).id::int", [
    trainee,
    amount,
    forMonths,
    chargeAs,
  ])
/**
 * Without `now`, the receipt is for what the month still lacks. A number says how much comes in at
 * this moment, and 0 marks the month without a receipt.
 */
const mark = async (name: string, now: number | null = null) =>
  ask('mark_payment_paid($1, null, $2)', [await month(name), now])
const unmark = async (name: string) => ask('unmark_payment_paid($1)', [await month(name)])
const remove = (id: number) =>
  db.as(coach, (sql) => sql`delete from client_debt_transactions where id = ${id}`)
/**
 * The trainee's row is pending until the coach approves it, so this takes both people, in this
 * order.
 */
async function report(amount: number) {
  const row = { client_email: trainee, coach_email: coach, type: 'payment', status: 'pending', amount }
  const [told] = await db.as(
    trainee,
    (sql) => sql`insert into client_debt_transactions ${sql(row)} returning id::int`,
  )
  return ask("(decide_claim($1, 'approved')).status", [told!.id])
}

// The update clears the plan and brings the trainee back to the first coach, since some tests give
// them away. It comes before the truncation, so that whatever it writes to these tables is emptied
// too. Ids keep counting up from test to test.
beforeEach(async () => {
  await change({ plan_type: null, coach_email: coach })
  await db.sql`truncate client_payments, client_debt_transactions, receipts`
})

describe('what somebody owes is right after', () => {
  // Each row is a name, the events, the debt for what was charged, the sum of months that have
  // begun uncharged, and, where it matters, the income on receipts.
  test.each<[string, () => Promise<unknown>, debt: number, open: number, income?: number]>([
    [
      'four months that were reported and never marked, equipment and a renewal',
      async () => {
        await sell('2026-09-05', { plan_type: 'ליווי 4 חודשים' })
        // Each report comes after a month has begun and is worth exactly one month, so the four of
        // them, 3400 in all, pay the four months without a mark.
        for (const day of ['2026-09-07', '2026-10-06', '2026-11-05', '2026-12-20']) {
          await liveUntil(day)
          await report(850)
        }
        // What remains is 300 for the equipment and 850 for the renewal: 1150.
        await charge(300, null, { category: 'ציוד' })
        await renew('2027-01-05', { plan_type: 'ליווי חודשי' })
      },
      1150,
      0,
    ],
    [
      'a month that was charged a week before its renewal, and marked, while the one before it stays open',
      async () => {
        await sell('2026-12-05')
        await goTo('2026-12-29')
        // An empty list keeps this charge for the period to come, so December isn't touched and
        // stays open at 850. The renewal takes the charge over instead of writing a second one,
        // and the mark then pays it.
        await charge(850, [])
        await renew('2027-01-05')
        await mark('2027-01')
      },
      0,
      850,
      850,
    ],
    [
      'the same, paid before the renewal',
      async () => {
        await sell('2026-12-05')
        await goTo('2026-12-29')
        await charge(850, [])
        // This payment is for the next period too. It finds no month yet, and pays January as soon
        // as the renewal creates it, although December is older and unpaid.
        await pay(850, [])
        await renew('2027-01-05')
        expect(await paid()).toEqual(['2027-01'])
      },
      0,
      850,
    ],
    [
      'two months that were charged at once, and marked',
      async () => {
        await sell('2026-12-05')
        await sell('2027-01-05')
        // The sum is spread over both months, 850 each, so every mark brings a receipt for 850 and
        // the two together don't exceed the charge.
        await charge(1700, await months('2026-12', '2027-01'))
        await mark('2026-12')
        await mark('2027-01')
      },
      0,
      0,
      1700,
    ],
    [
      'two months to come that were charged at once, and marked',
      async () => {
        await sell('2026-12-05')
        await mark('2026-12')
        // The plan has one month per period, so this charge serves two renewals in turn. With
        // December's 850 the income is 850 + 1700 = 2550.
        await charge(1700, [])
        await renew('2027-01-05')
        await mark('2027-01')
        await renew('2027-02-05')
        await mark('2027-02')
      },
      0,
      0,
      2550,
    ],
    [
      'a month that was charged during the next, and marked',
      async () => {
        await sell('2026-12-05')
        await sell('2027-01-05')
        await charge(850, await months('2026-12'))
        await mark('2026-12')
      },
      0,
      850,
      850,
    ],
    [
      'half a year that was paid at once, with two months marked',
      async () => {
        await sell('2026-12-05', { plan_type: 'ליווי חצי שנה', subscription_price: 650 })
        // Six months at 650 are 3900, so this one receipt pays the months to come as well. The
        // later marks find their months paid and must not write another receipt.
        await receive(3900)
        await goTo('2027-03-10')
        expect([await mark('2027-02'), await mark('2027-03')]).toEqual(['already-paid', 'already-paid'])
      },
      0,
      0,
      3900,
    ],
    [
      'two of three months that were charged at another price, and marked',
      async () => {
        await sell('2026-12-05', { plan_type: 'ליווי 3 חודשים', subscription_price: 666.67 })
        await goTo('2027-01-06')
        // Two list prices would be 1333.34. The charge sets what both months cost, so the marks
        // bring in 1300 and no 33.34 is left over. The third month begins in February and isn't
        // due yet.
        await charge(1300, await months('2026-12', '2027-01'))
        await mark('2026-12')
        await mark('2027-01')
      },
      0,
      0,
      1300,
    ],
    [
      'three months that were paid ahead',
      async () => {
        await sell('2026-12-05')
        // One month exists so far and takes 850. The other 1700 stay as a credit, from which each
        // renewal pays its month.
        await receive(2550)
        await renew('2027-01-05')
        await renew('2027-02-05')
        expect(await paid()).toEqual(['2026-12', '2027-01', '2027-02'])
      },
      0,
      0,
      2550,
    ],
    [
      'shoes at the price of a month, of which only the month is paid',
      async () => {
        await sell('2026-12-05', { subscription_price: 400 })
        // The charge names no month, so the mark below must not mistake it for December's, even at
        // the same price. The shoes remain owed.
        await charge(400, null)
        await mark('2026-12')
      },
      400,
      0,
      400,
    ],

    [
      'two months that were paid at once on the first day',
      async () => {
        await sell('2026-12-05', { plan_type: 'ליווי 3 חודשים' })
        // This covers December and leaves 850. January hasn't begun, and months to come are paid
        // early just if the money covers all of them, which would take 2550. So the night on its
        // first day pays it.
        await receive(1700)
        expect(await paid()).toEqual(['2026-12'])
        await liveUntil('2027-01-05')
        expect(await paid()).toEqual(['2026-12', '2027-01'])
        await liveUntil('2027-02-05')
      },
      0,
      850,
      1700,
    ],
    [
      '900, 700 and 800 for three months of 800',
      async () => {
        await sell('2026-12-05', { plan_type: 'ליווי 3 חודשים', subscription_price: 800 })
        // 900 pays December and leaves 100, which with the next 700 makes January's 800. The last
        // 800 pays February, and nothing remains of 2400.
        await receive(900)
        await liveUntil('2027-01-05')
        await receive(700)
        await liveUntil('2027-02-05')
        await receive(800)
        expect(await paid()).toHaveLength(3)
      },
      0,
      0,
      2400,
    ],
    [
      'a month and a charged shirt that were paid together',
      async () => {
        await sell('2026-12-05')
        await charge(150, null, { category: 'ציוד' })
        await receive(1000)
        expect(await paid()).toHaveLength(1)
      },
      0,
      0,
      1000,
    ],
    [
      'a charge that was written twice, if the one for the month is deleted',
      async () => {
        await sell('2026-12-05')
        // The two charges ask for 1700 and 850 is paid. Whichever is deleted, the money has to end
        // up on December; otherwise a credit or an open month would appear.
        const [first] = [await charge(850, await months('2026-12')), await charge(850, [])]
        await receive(850)
        await remove(first!)
      },
      0,
      0,
      850,
    ],
    [
      'a charge that was written twice, if the one that waits is deleted',
      async () => {
        await sell('2026-12-05')
        const [, second] = [await charge(850, await months('2026-12')), await charge(850, [])]
        await receive(850)
        await remove(second!)
      },
      0,
      0,
      850,
    ],
    [
      'a renewal’s charge that was replaced by a discount',
      async () => {
        await sell('2026-12-05', { subscription_price: 800 })
        await mark('2026-12')
        await renew('2027-01-05', { plan_type: 'ליווי 3 חודשים' })
        expect(await sums()).toEqual({ debt: 2400, open: 0 })
        // The renewal asks for 3 × 800 = 2400. This takes February's 800 out of it and asks for
        // 700 instead, which makes 2300.
        await charge(700, await months('2027-02'))
      },
      2300,
      0,
    ],
    [
      'a debt that was written off, and then paid',
      async () => {
        await sell('2026-12-05')
        await charge(850, await months('2026-12'))
        await ask('reset_debt($1, 850)', [trainee])
        expect(await sums()).toEqual({ debt: 0, open: 0 })
        await sell('2027-01-05')
        // The money is declared as something new, so January stays open although the sum is
        // exactly its price. The next 850 carries no such word and pays it.
        await receive(850, null, 'new')
        expect(await sums()).toEqual({ debt: 0, open: 850 })
        await receive(850)
        expect(await paid()).toEqual(['2027-01'])
      },
      0,
      0,
      1700,
    ],
  ])('%s', async (_, live, debt, open, income) => {
    await live()
    expect(await sums()).toEqual({ debt, open })
    if (income !== undefined) expect(await receipts()).toBe(income)
  })
})

describe('a charge', () => {
  // Ordered by id, which is the order of writing. A charge that fell to 0 and was removed is
  // missing from the list.
  const amounts = async () =>
    (await db.sql`select amount::float8 from client_debt_transactions where type = 'charge' order by id`).map(
      ({ amount }) => amount,
    )
  /** Three months of 700 that a renewal has charged on 5 January. */
  const renewed = async () => {
    // The mark writes a charge for December as well, so the amounts start out as 700 and 2100.
    await sell('2026-12-05', { subscription_price: 700 })
    await mark('2026-12')
    await renew('2027-01-05', { plan_type: 'ליווי 3 חודשים' })
  }

  test('asks for its months instead of earlier ones, which fall by their price and go at 0', async () => {
    await renewed()
    // January and February leave the renewal's charge at their price of 700 each: 2100 - 1400 =
    // 700. March's charge takes the last 700, and the renewal's row disappears.
    await charge(1000, await months('2027-01', '2027-02'))
    expect(await amounts()).toEqual([700, 700, 1000])
    await charge(500, await months('2027-03'))
    expect(await amounts()).toEqual([700, 1000, 500])
    await mark('2027-01')
    // The new 400 replaces January's 500, of which all was paid. February and March owe 500 each,
    // so the debt is 1000 + 400 - 500 = 900.
    await charge(400, await months('2027-01')) // it was paid for 500
    expect(await sums()).toEqual({ debt: 900, open: 0 })
  })

  test('for the next period gives it as many months as its sum comes to, and the renewal charges the rest', async () => {
    await sell('2026-12-05', { subscription_price: 700 })
    await mark('2026-12')
    // At 700 a month, 1300 is nearest to two months. Of the three that the renewal brings, it
    // therefore charges one more, at 700. The 1000 below comes to one month, which is all that the
    // next period has.
    await charge(1300, [])
    await renew('2027-01-05', { plan_type: 'ליווי 3 חודשים' })
    expect(await amounts()).toEqual([700, 1300, 700])
    await charge(1000, [])
    await begin({ coaching_start: '2027-04-05', plan_type: 'ליווי חודשי' })
    expect(await amounts()).toEqual([700, 1300, 700, 1000])
    await change({ subscription_price: 900 })
    expect(await amounts()).toEqual([700, 1300, 700, 1000]) // a price set by hand stays
  })

  test('for the next period may give a discount on all of it', async () => {
    await sell('2026-12-05', { subscription_price: 700 })
    await mark('2026-12')
    // Six months would cost 4200. 3780 is 5.4 months by price, but it is taken as a discount on
    // the whole period, so no sixth month is charged beside it.
    await charge(3780, [])
    await renew('2027-01-05', { plan_type: 'ליווי 6 חודשים' })
    expect(await amounts()).toEqual([700, 3780])
  })

  test('of a renewal changes with the plan and the price by what its months change', async () => {
    await renewed()
    await mark('2027-01')
    // January is paid and keeps its 700. February and March rise to 800 each, so the charge is 700
    // + 1600 = 2300.
    await change({ subscription_price: 800 })
    expect(await amounts()).toEqual([700, 2300])
    // February leaves with its 800, which makes 1500. The new price adds 100 for March alone:
    // 1600. The shorter plan then drops March and its 900, and January's 700 remains.
    await charge(600, await months('2027-02'))
    await change({ subscription_price: 900 })
    expect(await amounts()).toEqual([700, 1600, 600])
    await change({ plan_type: 'ליווי חודשי' })
    expect(await amounts()).toEqual([700, 700, 600]) // a month that was charged by hand stays
    expect(await sums()).toEqual({ debt: 600, open: 0 })
  })

  test('that is deleted leaves its months open at the list price, or drops them if a renewal wrote it', async () => {
    await renewed()
    const [renewal] = await db.sql`select id::int from client_debt_transactions where origin = 'renewal'`
    const discount = await charge(500, await months('2027-01'))
    // January had left the renewal's charge when the discount was written. It doesn't go back
    // there: the charge still asks for 1400, and January is open at the list price of 700.
    await remove(discount)
    expect(await sums()).toEqual({ debt: 1400, open: 700 })
    await mark('2027-02')
    // Of the renewal's months February is paid, so its 700 stay charged. March is dropped, and
    // January is open on its own since the discount was deleted.
    await remove(renewal!.id)
    expect([await sums(), await amounts()]).toEqual([{ debt: 0, open: 700 }, [700, 700]])
  })

  test('isn’t deleted if all its months are paid', async () => {
    await sell('2026-12-05')
    const written = await charge(850, await months('2026-12'))
    await mark('2026-12')
    // The refusal tells the coach to take back the mark first. After that the same deletion goes
    // through and leaves the month open, at its price.
    await expect(remove(written)).rejects.toThrow('בטל קודם את הסימון בלוח התשלומים')
    await unmark('2026-12')
    await remove(written)
    expect(await sums()).toEqual({ debt: 0, open: 850 })
  })

  test('that was written off leaves no credit when it is deleted', async () => {
    await sell('2026-12-05')
    const [coaching, shirt] = [await charge(850, await months('2026-12')), await charge(150, null)]
    await pay(100)
    // 850 + 150 are charged and 100 is paid, so 900 is written off. When the charges go, the
    // write-off must shrink with them. At the end the 100 that really came in is the whole credit.
    await ask('reset_debt($1, 900)', [trainee])
    await remove(coaching!)
    expect(await sums()).toEqual({ debt: 0, open: 0 })
    await remove(shirt!)
    expect(await sums()).toEqual({ debt: -100, open: 0 })
  })

  test('asks for its months again after the write-off was deleted', async () => {
    await sell('2026-12-05', { subscription_price: 700 })
    await charge(700, await months('2026-12'))
    await charge(700, [])
    await ask('reset_debt($1, 1400)', [trainee])
    // The write-off is the newest transaction here, so the highest id finds it. Both charges count
    // again, December's and the one that waits, and both can still find their months.
    await remove((await db.sql`select max(id)::int as id from client_debt_transactions`)[0]!.id)
    await mark('2026-12')
    expect(await sums()).toEqual({ debt: 700, open: 0 })
    await renew('2027-01-05')
    await mark('2027-01')
    expect([await sums(), await receipts()]).toEqual([{ debt: 0, open: 0 }, 1400])
  })

  test('names only months of its own trainee and coach', async () => {
    await sell('2026-12-05')
    // A null price plus 1 would stay null, so it counts as 0 first. Either way the price changes,
    // and the other trainee has a month whose id can be tried.
    await db.sql`update clients set subscription_price = coalesce(subscription_price, 0) + 1 where email = ${otherTrainee}`
    const [other] = await db.sql`select id::int from client_payments where client_email = ${otherTrainee}`
    await expect(charge(850, [other!.id])).rejects.toThrow('החודש השתנה')
    await expect(pay(850, [other!.id])).rejects.toThrow('החודש השתנה')
  })

  test('that one coach writes never touches another coach’s months', async () => {
    await sell('2026-12-05')
    const dropped = await months('2026-12')
    await ask('drop_months($1)', [dropped])
    const row = { client_email: otherTrainee, coach_email: otherCoach, type: 'charge', amount: 100 }
    const write = (more: Row, me = otherCoach) =>
      db.as(me, (sql) => sql`insert into client_debt_transactions ${sql({ ...row, ...more })}`)
    // Every one of the four inserts has to fail, so the results are collected and not awaited one
    // by one, where the first refusal would end the test. A pending or rejected charge is no way
    // around the check, not even for the owner.
    const refused = await Promise.allSettled([
      write({ status: 'pending', for_months: dropped }),
      write({ status: 'rejected', for_months: dropped }),
      write({ status: 'pending', for_months: dropped }, owner),
      write({ status: 'pending' }),
    ])
    // A plain charge is allowed. Its write-off, and the deletion of that, recalculate this coach's
    // account and must leave the dropped month of the first coach as it was.
    await write({})
    await ask('reset_debt($1, 100)', [otherTrainee], otherCoach)
    await db.as(otherCoach, (sql) => sql`delete from client_debt_transactions where type = 'payment'`)
    expect(await db.sql`select charge_id, is_dropped from client_payments where id = ${dropped[0]!}`).toEqual(
      [{ charge_id: null, is_dropped: true }],
    )
    expect(refused.map(({ status }) => status)).toEqual(Array(4).fill('rejected'))
  })
})

describe('a payment', () => {
  test.each<[string, sum: number, paid: string[], debt: number, open: number]>([
    ['pays a month, and leaves other debts', 800, ['2026-12'], 300, 800],
    ['pays several months, the oldest first', 1600, ['2026-12', '2027-01'], 300, 0],
    ['pays none in part', 500, [], 0, 1400],
    ['may lack a shekel, which nobody asks for', 799, ['2026-12'], 300, 800],
    ['pays months to come only if it covers all that are left', 2000, ['2026-12', '2027-01'], -100, 0],
    ['pays months to come if it covers them all', 2700, ['2026-12', '2027-01', '2027-02'], 0, 0],
  ])('%s', async (_, sum, paidMonths, debt, open) => {
    // December and January have begun and cost 1600, February is still to come, and 300 is owed
    // for equipment. Everything due is 1900, or 2700 with February. So 2000 leaves a credit of
    // 100, while 500 pays the 300 and lowers the open 1600 to 1400.
    await sell('2026-12-05', { plan_type: 'ליווי 3 חודשים', subscription_price: 800 })
    await goTo('2027-01-10')
    await charge(300, null, { category: 'ציוד' })
    await pay(sum)
    expect([await paid(), await sums()]).toEqual([paidMonths, { debt, open }])
  })

  test('of exactly what is owed for other things is for these, also if a month costs the same', async () => {
    await sell('2026-12-05', { subscription_price: 300 })
    await charge(300, null, { category: 'ציוד' })
    // The sum fits both the month and the equipment. The charged thing wins, so the month stays
    // unpaid and open.
    await pay(300)
    expect([await paid(), await sums()]).toEqual([[], { debt: 0, open: 300 }])
  })

  test('of exactly what a month costs pays this one', async () => {
    await sell('2026-12-05', { plan_type: 'ליווי 3 חודשים', subscription_price: 800 })
    await goTo('2027-01-10')
    await charge(900, await months('2027-01'))
    await charge(800, await months('2026-12'))
    // December is older and would come first, but the sum is exactly January's 900. December's 800
    // is what is still owed.
    await pay(900)
    expect([await paid(), await sums()]).toEqual([['2027-01'], { debt: 800, open: 0 }])
  })

  test('is for what is open if the page says so: then nothing remains of it. Deleted, it changes nothing', async () => {
    interface Read {
      leftOver: number
      months: Parameters<typeof purposeOf>[1]
    }
    const read = async () => {
      const [row] = await db.as(
        coach,
        (sql) =>
          sql`select left_over::float8 as "leftOver", to_json(payments) as months from client_money(${trainee})`,
      )
      return row as unknown as Read
    }
    // The page's calculation runs in JavaScript and the other one in the database, so both clocks
    // have to stand on the same day. This changes Date alone, which is why it is set back at the
    // end.
    vi.setSystemTime('2027-01-10T09:00:00Z')
    const answers = new Set<string>()
    for (let story = 0; story < 12; story++) {
      // Reads the story number like digits: place 1 changes with each story, 3 with every third
      // and 6 with every sixth. Three choices of month, two of shoes and two of an earlier payment
      // give 3 × 2 × 2 = 12 different stories.
      const one = <T>(all: readonly T[], place: number): T => all[Math.floor(story / place) % all.length]!
      await change({ plan_type: null })
      await db.sql`truncate client_payments, client_debt_transactions`
      await sell('2026-12-05', { plan_type: 'ליווי 3 חודשים', subscription_price: 800 })
      await goTo('2027-01-10')
      await charge(900, one([[], await months('2026-12'), await months('2027-02')], 1))
      const shoes = one([0, 800], 3)
      if (shoes) await charge(shoes, null)
      if (one([false, true], 6)) await pay(50, [])
      const before = await read()
      for (const amount of [300, 750, 800, 900, 1700, 2500]) {
        const { purpose } = purposeOf(amount, before.months, before.leftOver)
        const payment = await pay(amount)
        const { leftOver } = await read()
        // A payment is used if less than a shekel is left over, or if the leftover is what it was
        // before. The page must name a purpose in exactly these cases, and say that it doesn't
        // know in the others.
        const isUsed = Math.abs(leftOver) < 1 || Math.abs(leftOver - before.leftOver) < 1
        expect(purpose !== null, `${amount}, story ${story}`).toBe(isUsed)
        // Each amount starts from the same state. The payment is removed and the whole reading
        // compared, or one amount would distort the next.
        await remove(payment)
        expect(await read()).toEqual(before)
        answers.add(purpose === null ? 'unknown' : typeof purpose)
      }
    }
    vi.useRealTimers()
    // Each kind of answer has to occur at least once, or the stories would no longer test that
    // kind.
    expect(answers).toEqual(new Set(['unknown', 'string', 'object']))
  })

  test('that lacks a shekel makes the month cost what came. Without it the full price returns, also after a renewal', async () => {
    await sell('2026-12-05', { plan_type: 'ליווי 3 חודשים', subscription_price: 666.67 })
    const payments: number[] = []
    for (const day of ['2026-12-05', '2027-01-05', '2027-02-05']) {
      await goTo(day)
      // 666 lacks 0.67, which is less than a shekel, so each month counts as paid and costs 666
      // from then on. Otherwise three debts of 0.67 would pile up.
      payments.push(await pay(666))
    }
    await renew('2027-03-05', { plan_type: 'ליווי חודשי' })
    expect([await paid(), await sums()]).toEqual([
      ['2026-12', '2027-01', '2027-02'],
      { debt: 666.67, open: 0 },
    ])
    await mark('2027-03', 666)
    expect(await sums()).toEqual({ debt: 0, open: 0 })
    await unmark('2027-03')
    expect(await sums()).toEqual({ debt: 666.67, open: 0 })
    // The two payments that are left cover December and January, and February returns at its full
    // price, shown as 667. The renewal's debt of 666.67 isn't touched.
    await remove(payments[0]!)
    expect([await paid(), await sums()]).toEqual([['2026-12', '2027-01'], { debt: 666.67, open: 667 }])
    await mark('2027-03', 666)
    // The month is charged anew while it is marked. When the mark goes, the debt must be this 600
    // and not the old list price.
    await charge(600, await months('2027-03'))
    await unmark('2027-03')
    expect((await sums()).debt).toBe(600)
  })

  test('pays charged months first', async () => {
    await sell('2026-12-05', { plan_type: 'ליווי 3 חודשים' })
    await goTo('2027-01-10')
    await charge(850, await months('2027-01'))
    // December is older but nobody has charged it, so the money goes to January.
    await pay(850)
    expect(await paid()).toEqual(['2027-01'])
  })

  test('pays the months that it names, if it covers them', async () => {
    await sell('2026-12-05', { plan_type: 'ליווי 3 חודשים', subscription_price: 800 })
    await goTo('2027-01-10')
    await pay(800, await months('2027-01'))
    // 500 doesn't cover the 800 that it names, so December stays unpaid, but the money counts: 300
    // is open, and the next 300 completes the month.
    await pay(500, await months('2026-12'))
    expect([await paid(), await sums()]).toEqual([['2027-01'], { debt: 0, open: 300 }])
    await pay(300)
    expect([await paid(), await sums()]).toEqual([['2026-12', '2027-01'], { debt: 0, open: 0 }])
    const named = {
      client_email: trainee,
      coach_email: coach,
      type: 'payment',
      status: 'pending',
      amount: 800,
    }
    const report = (sql: typeof db.sql) =>
      sql`insert into client_debt_transactions ${sql({ ...named, for_months: [1] })}`
    // Naming months is the coach's right. The trainee's report is refused with 42501, PostgreSQL's
    // code for a missing privilege.
    await expect(db.as(trainee, report as never)).rejects.toMatchObject({ code: '42501' })
  })

  test('for something that nobody has charged leaves what is due', async () => {
    await sell('2026-12-05')
    await receive(150, null, 'new')
    await pay(90, null, 'new')
    expect([await paid(), await sums()]).toEqual([[], { debt: 0, open: 850 }])
  })

  test('that is deleted leaves its months unpaid, and the charges that were written for them disappear', async () => {
    await sell('2026-12-05')
    // The payment writes a charge for December along with itself. Removing the payment takes that
    // charge away, which leaves the table empty.
    const payment = await pay(850)
    expect(await paid()).toHaveLength(1)
    await remove(payment)
    expect([await paid(), await sums()]).toEqual([[], { debt: 0, open: 850 }])
    expect(await db.sql`select from client_debt_transactions`).toHaveLength(0)
  })

  test('is no credit before all months that have begun are paid', async () => {
    await sell('2026-12-05')
    await pay(300)
    expect(await sums()).toEqual({ debt: 0, open: 550 })
    // The first 300 went against the open month. Together with these 600 it makes 900 for a month
    // of 850, so a credit of 50 appears only now.
    await pay(600)
    expect(await sums()).toEqual({ debt: -50, open: 0 })
  })
})

describe('what a coach takes back is as if it had never been:', () => {
  // Returns the id of the newest write-off, so that a test can delete this one and no other.
  const writeOff = async (debt: number): Promise<number> => {
    await ask('reset_debt($1, $2)', [trainee, debt])
    return (
      await db.sql`select max(id)::int as id from client_debt_transactions where origin = 'write_off'`
    )[0]!.id
  }
  const cancel = (receipt: number) => ask('cancel_receipt($1)', [receipt])

  test.each(['new', 'written_off'])('a payment for something %s, and its receipt', async (as) => {
    await sell('2026-12-05', { subscription_price: 800 })
    await charge(800, await months('2026-12'))
    if (as === 'written_off') await writeOff(800)
    const before = await sums()
    // 1500 is more than the 800 that was charged or written off, so any part that reached the
    // month would show in the sums. The same is tried by cancelling the receipt, by removing a
    // payment, and by removing a receipt's payment first and cancelling the receipt after it.
    expect(await cancel(await receive(1500, null, as))).toBe('no-debt')
    expect(await sums()).toEqual(before)
    await remove(await pay(1500, null, as))
    expect(await sums()).toEqual(before)
    const receipt = await receive(150, null, as)
    const [payment] = await db.sql`select id::int from client_debt_transactions where receipt_id = ${receipt}`
    await remove(payment!.id)
    expect([await sums(), await cancel(receipt), await sums()]).toEqual([before, 'no-debt', before])
  })

  test('a receipt for a punch card, which stays sold', async () => {
    const [{ id }] = (await db.sql`insert into studio_packages (owner_email, name, kind, sessions, price)
      values (${coach}, 'כרטיסייה', 'sessions', 10, 500) returning id::int`) as never as [{ id: number }]
    await ask('(select sessions_remaining from give_package($1, $2, true))', [trainee, id])
    const [receipt] = await db.sql`select id::int from receipts`
    // Cancelling takes the money back but not the card, so its price of 500 is now owed. That is
    // why the answer is 'ok' here and 'no-debt' where no debt arises.
    expect([await cancel(receipt!.id), await sums()]).toEqual(['ok', { debt: 500, open: 0 }])
  })

  test('the mark, the payment or the charge of a month that nobody asks for', async () => {
    await sell('2026-12-05', { subscription_price: 800 })
    const dropped = await months('2026-12')
    await ask('drop_months($1)', [dropped])
    const isDropped = async () => (await db.sql`select is_dropped from client_payments`)[0]!.is_dropped
    // While it is marked, the month counts as asked for. Taking the mark back has to bring back
    // the decision to drop it, and not an open month of 800.
    const marked = async () => {
      await mark('2026-12')
      expect(await isDropped()).toBe(false)
      await unmark('2026-12')
    }
    const acts = [
      marked,
      async () => remove(await charge(700, dropped)),
      async () => remove(await pay(800, dropped)),
    ]
    for (const act of acts) {
      await act()
      expect([await isDropped(), await sums()]).toEqual([true, { debt: 0, open: 0 }])
    }
    await mark('2026-12')
    // Here the receipt goes first and the mark later. The month must not turn into a debt in
    // between, and is dropped again once the mark is gone.
    const [receipt] = await db.sql`select id::int from receipts where cancelled_at is null`
    expect([await cancel(receipt!.id), await sums()]).toEqual(['no-debt', { debt: 0, open: 0 }])
    await unmark('2026-12')
    expect([await isDropped(), await sums()]).toEqual([true, { debt: 0, open: 0 }])
    await charge(800, dropped)
    await writeOff(800)
    await marked()
    expect([await isDropped(), await sums()]).toEqual([true, { debt: 0, open: 0 }])
  })

  test('the write-off of the last shekels, which leaves the month paid', async () => {
    await sell('2026-12-05', { subscription_price: 880 })
    await charge(880, await months('2026-12'))
    await pay(800)
    const written = await writeOff(80)
    // The write-off lowers the month from 880 to the 800 that was paid, which makes it a paid
    // month.
    const [row] = await db.sql`select paid, amount::int from client_payments`
    expect([row, await sums()]).toEqual([
      { paid: true, amount: 800 },
      { debt: 0, open: 0 },
    ])
    await unmark('2026-12')
    expect(await sums()).toEqual({ debt: 0, open: 0 })
    // Marked again with no new money, the month is paid as before. Deleting the write-off then
    // brings back the missing 80, so it is unpaid until these come.
    await mark('2026-12', 0)
    await remove(written)
    expect([await paid(), await sums()]).toEqual([[], { debt: 80, open: 0 }])
    await pay(80)
    expect([await paid(), await sums()]).toEqual([['2026-12'], { debt: 0, open: 0 }])
  })

  test('a write-off after a new price, a payment or another charge', async () => {
    await sell('2026-12-05', { plan_type: 'ליווי 3 חודשים', subscription_price: 700 })
    await charge(2100, await months('2026-12', '2027-01', '2027-02'))
    const written = await writeOff(2100)
    await change({ subscription_price: 900 })
    await mark('2027-01') // the trainee has paid this one after all, for 900
    await charge(600, await months('2027-02')) // and this one was charged again
    expect(await sums()).toEqual({ debt: 600, open: 0 })
    // December returns at the 700 it was charged for, not at the new 900, so the debt is 600 + 700
    // = 1300. January was paid and February charged again, so the deletion must not ask for
    // either. A new 650 for December then makes 1250.
    await remove(written)
    expect(await sums()).toEqual({ debt: 1300, open: 0 })
    await charge(650, await months('2026-12'))
    expect(await sums()).toEqual({ debt: 1250, open: 0 })
    await ask('drop_months($1)', [await months('2026-12')])
    expect(await sums()).toEqual({ debt: 600, open: 0 })
  })

  test('a write-off of a debt that was paid after all', async () => {
    await sell('2026-12-05', { subscription_price: 700 })
    await charge(700, await months('2026-12'))
    const written = await writeOff(700)
    await receive(700, null, 'written_off')
    // The 700 was paid for exactly this debt. With the write-off gone, debt and payment meet, and
    // December is paid.
    await remove(written)
    expect([await paid(), await sums()]).toEqual([['2026-12'], { debt: 0, open: 0 }])
  })

  test('an older write-off, whose charge waits for the next period again', async () => {
    await sell('2026-12-05', { subscription_price: 700 })
    await mark('2026-12')
    await charge(700, [])
    const written = await writeOff(700)
    await charge(150, null)
    await writeOff(150)
    // The older of two write-offs goes and the 150 stays written off. The 700 waits for the next
    // period again, and the renewal takes it over, or the debt would be 1400.
    await remove(written)
    expect(await sums()).toEqual({ debt: 700, open: 0 })
    await renew('2027-01-05')
    expect(await sums()).toEqual({ debt: 700, open: 0 })
  })

  test.each<[string, (id: number) => Promise<unknown>, (sum: number) => Promise<number>]>([
    ['payment', remove, pay],
    ['receipt', cancel, receive],
  ])('a %s, whose month other money pays then, but none whose mark was taken back', async (_, undo, add) => {
    await sell('2026-12-05', { plan_type: 'ליווי 4 חודשים', subscription_price: 800 })
    const first = await add(800)
    await liveUntil('2027-01-06')
    await add(800)
    await add(800)
    // One of the later payments had paid January. With the mark taken back the month stays unpaid,
    // though its money still counts against what is open.
    await unmark('2027-01')
    // Two payments of 800 are left. One pays December in place of the first, the other offsets
    // January without paying it, so nothing is open and the paid list names one month.
    await undo(first)
    expect([await paid(), await sums()]).toEqual([['2026-12'], { debt: 0, open: 0 }])
  })

  test('a charge, whose money then pays a month that is open, but none whose mark was taken back', async () => {
    await sell('2026-12-05', { plan_type: 'ליווי 4 חודשים', subscription_price: 800 })
    await goTo('2027-01-06')
    const wrong = await charge(800, null)
    await pay(800, [])
    // Without the wrong charge the 800 is free, and pays December as the oldest open month.
    // January's 800 stays open.
    await remove(wrong)
    expect([await paid(), await sums()]).toEqual([['2026-12'], { debt: 0, open: 800 }])
    await unmark('2026-12')
    await remove(await charge(150, null))
    // Two months at 790 are 1580, and 800 has come in, so 780 is open. Neither the deleted charge
    // nor the new price may pay December, whose mark was taken back.
    await change({ subscription_price: 790 })
    expect([await paid(), await sums()]).toEqual([[], { debt: 0, open: 780 }])
    await pay(780)
    // January was paid at 790 and is now charged at 600, so 190 is a credit.
    await charge(600, await months('2027-01'))
    expect([await paid(), await sums()]).toEqual([['2026-12', '2027-01'], { debt: -190, open: 0 }])
  })

  test('a receipt, also if the coach says later that its month is recorded already', async () => {
    await sell('2026-12-05', { subscription_price: 800 })
    await cancel(await receive(800))
    await mark('2026-12', 0) // a mistake, which leaves a debt
    expect(await sums()).toEqual({ debt: 800, open: 0 })
    // The mark stands although no money is behind it, and the debt of 800 stays visible. Deleting
    // the payments that are left must change neither.
    await db.as(coach, (sql) => sql`delete from client_debt_transactions where type = 'payment'`)
    expect([await paid(), await sums()]).toEqual([['2026-12'], { debt: 800, open: 0 }])
  })
})

describe('what a coach corrects is as if it had been entered rightly:', () => {
  const threeMonths = { plan_type: 'ליווי 3 חודשים', subscription_price: 500 }
  // Shows a month as its first day, with a tick if it is paid. Hidden months are left out, so the
  // list is the one that is in force.
  const schedule = async () =>
    (
      await db.sql`select period_start::text as begins, paid from client_payments where hidden_by is null order by 1`
    ).map(({ begins, paid }) => `${begins}${paid ? ' ✓' : ''}`)

  test('a start that is put off keeps its payments', async () => {
    await sell('2027-01-10', threeMonths)
    await pay(1500)
    // A new start without a higher `periods` is a correction: the three paid months move along
    // with it instead of new ones being added.
    await change({ coaching_start: '2027-02-02' })
    expect([await schedule(), await sums()]).toEqual([
      ['2027-02-02 ✓', '2027-03-02 ✓', '2027-04-02 ✓'],
      { debt: 0, open: 0 },
    ])
    await liveUntil('2027-02-02', '2027-04-10')
    expect(await sums()).toEqual({ debt: 0, open: 0 })
  })

  test('a month that was paid today moves with its start, and a renewal with a wrong day swallows nothing that was paid ahead', async () => {
    await sell('2027-01-10')
    await pay(850)
    await change({ coaching_start: '2027-01-30' })
    expect(await schedule()).toEqual(['2027-01-30 ✓'])

    await sell('2027-02-28', threeMonths)
    await pay(1500)
    // The months from 28 February are paid until 28 May. The wrong start falls among them, so
    // nothing is due before that day. Then one month of 500 is open, both with the wrong start and
    // after the correction.
    await sell('2027-03-20', threeMonths) // meant was 28 May
    expect(await sums()).toEqual({ debt: 0, open: 0 })
    await goTo('2027-05-28')
    expect(await sums()).toEqual({ debt: 0, open: 500 })
    await change({ coaching_start: '2027-05-28' })
    expect(await sums()).toEqual({ debt: 0, open: 500 })
    expect((await schedule()).slice(-4)).toEqual(['2027-04-28 ✓', '2027-05-28', '2027-06-28', '2027-07-28'])
  })

  test.each<[string, () => Promise<unknown>, debt: number]>([
    ['nothing else happened', async () => {}, 0],
    ['the next month was paid ahead', () => pay(850), -850],
    ['and charged for another price', () => charge(700, []), 700],
  ])('a renewal that is taken back asks for nothing if %s', async (_, act, debt) => {
    await sell('2026-12-20')
    await pay(850)
    await act()
    await sell('2027-01-08')
    // Both the start and the count of periods go back, which marks this as a renewal that is
    // undone and not as a moved start.
    await goBack({ coaching_start: '2026-12-20' })
    expect([await schedule(), await sums()]).toEqual([['2026-12-20 ✓'], { debt, open: 0 }])
    await renew('2027-01-20')
    // The second renewal shows what survived: a credit of 850 pays it, a waiting charge of 700 is
    // taken over, and without either the list price of 850 is owed.
    expect(await sums()).toEqual({ debt: debt < 0 ? 0 : debt || 850, open: 0 })
  })

  test('what nobody asks for stays so if a renewal is taken back and entered again', async () => {
    await sell('2026-12-20')
    await pay(850)
    await renew('2027-01-20')
    await ask('reset_debt($1, 850)', [trainee])
    // The write-off belongs to a month that disappears here. It must neither turn into a credit
    // now nor be forgotten when the same period is entered again. Deleting it afterwards brings
    // the 850 back.
    await goBack({ coaching_start: '2026-12-20' })
    expect(await sums()).toEqual({ debt: 0, open: 0 })
    await begin({ coaching_start: '2027-01-20' })
    expect(await sums()).toEqual({ debt: 0, open: 0 })
    await db.as(coach, (sql) => sql`delete from client_debt_transactions where origin = 'write_off'`)
    expect(await sums()).toEqual({ debt: 850, open: 0 })
  })

  test('a shorter plan keeps the months that have begun', async () => {
    await sell('2027-01-10', threeMonths)
    await pay(500)
    await goTo('2027-04-05')
    // By 5 April all three months have begun, so none of them is cut, although the new plan has
    // just one. Two unpaid months at 500 make 1000.
    await change({ plan_type: 'ליווי חודשי' })
    expect([await schedule(), await sums()]).toEqual([
      ['2027-01-10 ✓', '2027-02-10', '2027-03-10'],
      { debt: 0, open: 1000 },
    ])
  })

  test('a wrong price pays no month, and the night does', async () => {
    await sell('2027-01-10')
    await pay(400)
    // 400 would cover a month of 95, but a new price alone pays nothing. So the typing error
    // leaves no trace, and at 950 the month still lacks 550. The night pays it once the price is
    // 400.
    await change({ subscription_price: 95 })
    await change({ subscription_price: 950 })
    expect([await paid(), await sums()]).toEqual([[], { debt: 0, open: 550 }])
    await change({ subscription_price: 400 })
    await night()
    expect([await paid(), await sums()]).toEqual([['2027-01'], { debt: 0, open: 0 }])
  })

  test('months that were paid at a wrong price can be paid again at the right one', async () => {
    await sell('2027-01-10', { subscription_price: 85 })
    await pay(850)
    // The month was paid for 85, and the other 765 became a credit. A new price doesn't alter paid
    // months by itself, which is why there is a separate call for it.
    expect([await paid(), await sums()]).toEqual([['2027-01'], { debt: -765, open: 0 }])
    await change({ subscription_price: 850 })
    // Without an argument `me` is undefined, so the default of `ask` applies and the coach asks.
    // The answer is the number of months that changed: 1, and then 0, because none is left at 85.
    const reprice = (me?: string) => ask('reprice_paid_months($1, 85)', [trainee], me)
    await expect(reprice(deputy)).rejects.toThrow('אין הרשאה')
    expect([await reprice(), await reprice()]).toEqual([1, 0])
    expect([await paid(), await sums()]).toEqual([['2027-01'], { debt: 0, open: 0 }])
  })

  test('months that a wrong renewal hides return with all that was decided about them', async () => {
    await sell('2026-10-05', { plan_type: 'ליווי 3 חודשים' })
    await goTo('2027-01-05')
    await unmark('2026-11')
    await begin({ coaching_start: '2026-11-05' })
    expect(await schedule()).toEqual(['2026-10-05', '2026-11-05', '2026-12-05', '2027-01-05'])
    // The three old months come back beside the new one of January, all unpaid: 4 × 850 = 3400.
    // November must still carry the mark that was taken back, or a night could pay it again.
    await change({ coaching_start: '2027-01-05' })
    expect(await sums()).toEqual({ debt: 0, open: 3400 })
    expect(
      await db.sql`select period_start::text as begins from client_payments where is_unmarked and hidden_by is null`,
    ).toEqual([{ begins: '2026-11-05' }])
  })

  test('nobody is asked twice after a write-off, a deleted payment and a corrected start', async () => {
    await sell('2026-12-20')
    await charge(850, await months('2026-12'))
    const payment = await pay(850)
    await charge(150, null)
    await ask('reset_debt($1, 150)', [trainee])
    await remove(payment)
    // Each start is tried in turn, ending with the original one. The debt has to stay at 850 and
    // charged, and must not also appear as an open month.
    for (const coaching_start of ['2026-12-05', '2027-01-02', '2026-12-20']) {
      await change({ coaching_start })
      await goTo('2027-01-05')
      expect(await sums()).toEqual({ debt: 850, open: 0 })
    }
  })

  test.each([
    ['the first of two equal payments', 0, remove, pay],
    ['the second', 1, remove, pay],
    ['the receipt of the first', 0, (id: number) => ask('cancel_receipt($1)', [id]), receive],
  ])('%s can be taken back: what is left pays the first month', async (_, which, undo, add) => {
    await sell('2027-01-10', { plan_type: 'ליווי 3 חודשים', subscription_price: 800 })
    const ids = [await add(800)]
    await liveUntil('2027-02-10')
    ids.push(await add(800))
    expect(await paid()).toEqual(['2027-01', '2027-02'])
    // Whichever payment goes, the other 800 belongs to January as the older month, so the result
    // is the same in each case.
    await undo(ids[which]!)
    expect([await paid(), await sums()]).toEqual([['2027-01'], { debt: 0, open: 800 }])
  })

  test.each([false, true])(
    'a receipt and its payment are taken back in either order: %s',
    async (isFirst) => {
      await sell('2027-01-10', { plan_type: 'ליווי 3 חודשים', subscription_price: 800 })
      const first = await receive(800)
      await liveUntil('2027-02-10')
      await receive(800)
      const [payment] = await db.sql`select id::int from client_debt_transactions where receipt_id = ${first}`
      const acts = [() => ask('cancel_receipt($1)', [first]), () => remove(payment!.id)]
      // Both acts concern the same 800. The second must find it gone already and not take the
      // other receipt's money as well.
      for (const act of isFirst ? acts : acts.reverse()) await act()
      expect([await paid(), await sums()]).toEqual([['2027-01'], { debt: 0, open: 800 }])
    },
  )

  test.each([
    ['monthly', 'ליווי חודשי', '2026-12-10', '2027-01-10'],
    ['three months, a year too early', 'ליווי 3 חודשים', '2026-01-10', '2026-04-10'],
  ])(
    'a start that was mistyped into the past, although the night has renewed since: %s',
    async (_, plan_type, wrong, end) => {
      await sell('2027-01-10', {
        plan_type,
        subscription_price: 500,
        auto_renew: true,
        coaching_end: '2027-02-10',
      })
      await pay(500)
      await goTo('2027-01-20')
      await change({ coaching_start: wrong, coaching_end: end })
      await liveUntil('2027-01-21')
      // Shows that the night did renew from the wrong dates. Without that the correction below
      // would have nothing to undo.
      expect((await sums()).debt).toBeGreaterThan(0)
      const [row] = await db.sql`select periods from clients where email = ${trainee}`
      // The night has raised `periods` by one, so start, end and count are corrected in a single
      // update. A separate update could be read as a moved start of the wrong period.
      await change({ coaching_start: '2027-01-10', coaching_end: '2027-02-10', periods: row!.periods - 1 })
      expect([(await schedule())[0], await sums()]).toEqual(['2027-01-10 ✓', { debt: 0, open: 0 }])
    },
  )

  test('money that a night has spent on a month, because the start was wrong, is a credit again', async () => {
    await sell('2027-01-10', { plan_type: 'ליווי 3 חודשים' })
    await pay(1700)
    await change({ coaching_start: '2026-12-10' })
    // With the wrong start two months have begun by now, so the night spends the second 850 as
    // well. The correction leaves one month that has begun: the 850 returns, and 150 for the
    // charge leaves a credit of 700.
    await liveUntil('2027-01-11')
    expect(await paid()).toHaveLength(2)
    await change({ coaching_start: '2027-01-10' })
    await charge(150, null)
    expect([await paid(), await sums()]).toEqual([['2027-01'], { debt: -700, open: 0 }])
  })

  test('a wrong start that was corrected is forgotten, also if the next period begins on that day', async () => {
    await sell('2027-01-10')
    await pay(850)
    await change({ coaching_start: '2027-02-10' })
    await change({ coaching_start: '2027-01-10' })
    // This period begins on the very day of the mistake above. Its month has to be open at 850 and
    // must not inherit the paid state that January's month had there for a while.
    await sell('2027-02-10')
    await change({ coaching_start: '2027-02-28' })
    await change({ coaching_start: '2027-02-10' })
    expect([await schedule(), await sums()]).toEqual([['2027-01-10 ✓', '2027-02-10'], { debt: 0, open: 850 }])
  })

  test('two paid months never stand on one day', async () => {
    const give = (coach_email: string) =>
      db.as(owner, (sql) => sql`update clients set ${sql({ coach_email })} where email = ${trainee}`)
    await sell('2027-01-10', threeMonths)
    await pay(1000)
    await goTo('2027-01-25')
    await give(otherCoach)
    await change({ coaching_start: '2027-01-25' })
    await goTo('2027-01-28')
    await give(coach)
    await change({ coaching_start: '2027-01-28' })
    // The start moves back and forth while the trainee changes coaches, which brings paid months
    // close to each other. A night that fails ends the test here. At the end two months of 500
    // have begun, and the 1000 covers them exactly.
    await night()
    await change({ coaching_start: '2027-01-10' })
    await liveUntil('2027-01-29', '2027-02-11')
    expect(await sums()).toEqual({ debt: 0, open: 0 })
  })

  test('a plan that was shortened by mistake has as many months as the night has found paid', async () => {
    await sell('2027-01-10', { ...threeMonths, auto_renew: true, coaching_end: '2027-04-10' })
    await pay(1500)
    await goTo('2027-02-20')
    await change({ plan_type: 'ליווי חודשי', coaching_end: '2027-03-10' })
    // The plan now ends on 10 March, but three months are paid. The night extends the period to 10
    // April and to three months, instead of renewing it and asking for money again.
    await liveUntil('2027-03-11')
    const [row] =
      await db.sql`select coaching_end::text as end, period_months from clients where email = ${trainee}`
    expect(row).toEqual({ end: '2027-04-10', period_months: 3 })
  })

  test('a shorter plan doesn’t bring back months that the present period has instead of an earlier one', async () => {
    await sell('2027-01-10', threeMonths)
    await begin({ coaching_start: '2027-01-10' })
    await goTo('2027-02-12')
    // The months of the first period were replaced by those of the second, which began on the same
    // day. Cutting the plan to the two that have begun must not uncover the old ones, so 2 × 500
    // is open.
    await change({ plan_type: 'ליווי חודשי' })
    expect([await schedule(), await sums()]).toEqual([['2027-01-10', '2027-02-10'], { debt: 0, open: 1000 }])
  })

  test.each([
    ['written off', () => ask('reset_debt($1, 450)', [trainee])],
    ['dropped', async () => ask('drop_months($1)', [await months('2027-02')])],
  ])('a corrected price doesn’t ask again for a part that was %s', async (_, act) => {
    await sell('2027-01-10')
    await pay(850)
    await renew('2027-02-10')
    // 400 of the renewal's 850 leaves 450, which is then written off or dropped. That makes
    // February paid for what came in, so the move to 900 must not bring back the 450, nor the 50
    // on top.
    await pay(400)
    await act()
    await change({ subscription_price: 900 })
    await ask('reprice_paid_months($1, 850)', [trainee])
    expect([await paid(), await sums()]).toEqual([['2027-01', '2027-02'], { debt: 0, open: 0 }])
  })

  test('a trainee who goes to another coach and back is asked for each month once', async () => {
    const give = (coach_email: string) =>
      db.as(owner, (sql) => sql`update clients set ${sql({ coach_email })} where email = ${trainee}`)
    const asked = async () =>
      (
        await db.sql`select coach_email, open_months::int as open from private.accounts(${[trainee]}) order by 1`
      ).map((row) => [row.coach_email, row.open])
    await sell('2027-01-10', threeMonths)
    await pay(500)
    await goTo('2027-02-12')
    // February is due by now and stays with the first coach, and March falls to the other one: 500
    // each. A month keeps the coach under whom it began.
    await give(otherCoach)
    await goTo('2027-03-12')
    expect(await asked()).toEqual([
      [coach, 500],
      [otherCoach, 500],
    ])
    await change({ coaching_start: '2027-03-12' }) // the other coach's first dates begin a period
    expect(await asked()).toEqual([
      [coach, 500],
      [otherCoach, 1000],
    ])
    await give(coach)
    await change({ coaching_start: '2027-04-12', plan_type: 'ליווי חודשי' })
    // The first coach has February and April open, the other one still has 1000. Coming back moves
    // no month from one account to the other.
    await goTo('2027-04-12')
    expect(await asked()).toEqual([
      [coach, 1000],
      [otherCoach, 1000],
    ])
  })
})

describe('a month', () => {
  test('is marked with a receipt for the money that comes now', async () => {
    await sell('2026-12-05', { plan_type: 'ליווי 3 חודשים', subscription_price: 800 })
    await pay(50)
    // 50 was there already, so 750 completes the 800, and the receipt is for the 750 alone.
    expect(await mark('2026-12', 750)).toMatch(/^R-/)
    expect([await sums(), await receipts()]).toEqual([{ debt: 0, open: 0 }, 750])
    expect(await mark('2027-01', 0)).toBe('recorded') // a wrong answer leaves a debt that everybody sees
    expect(await sums()).toEqual({ debt: 800, open: 0 })
    await unmark('2027-01')
    await unmark('2026-12')
    // Taking the marks back cancels their receipts, so the income is 0. Just December has begun,
    // and the 50 still counts: 750 is open.
    expect([await sums(), await receipts()]).toEqual([{ debt: 0, open: 750 }, 0])
    // More than the price, less than nothing and NaN are refused. PostgreSQL's numeric type
    // accepts 'NaN' as a value, so the range check has to catch it too.
    for (const money of [801, -1, 'NaN']) {
      const question = 'mark_payment_paid($1, p_paid_now => $2)'
      await expect(ask(question, [await month('2026-12'), money], deputy)).rejects.toThrow('סכום תקין')
    }
  })

  test('stays unpaid after its mark was taken back, until somebody pays', async () => {
    await sell('2026-12-05')
    await pay(850)
    await unmark('2026-12')
    // The 850 is still there and the night would have enough to pay December, but the mark that
    // was taken back holds it off. The money offsets the month, so nothing is open.
    await liveUntil('2026-12-06')
    expect([await paid(), await sums()]).toEqual([[], { debt: 0, open: 0 }])
    expect(await mark('2026-12', 0)).toBe('recorded')
  })

  test('is dropped for what was paid of it', async () => {
    await sell('2026-12-05', { subscription_price: 800 })
    await pay(300)
    await sell('2027-01-05', { subscription_price: 800 })
    const dropped = await months('2026-12')
    // Neither the deputy nor another coach can drop the month: the answer is the number dropped,
    // 0. For its own coach it is 1, and December then counts as paid for the 300 that came in.
    expect([
      await ask('drop_months($1)', [dropped], deputy),
      await ask('drop_months($1)', [dropped], otherCoach),
    ]).toEqual([0, 0])
    expect(await ask('drop_months($1)', [dropped])).toBe(1)
    expect([await paid(), await sums()]).toEqual([['2026-12'], { debt: 0, open: 800 }])
    await ask('drop_months($1)', [await months('2027-01')])
    expect(await sums()).toEqual({ debt: 0, open: 0 })
  })

  test('is dropped without the money that charged or older months need', async () => {
    await sell('2026-12-05', { subscription_price: 800 })
    await sell('2027-01-05')
    await charge(800, await months('2027-01'))
    await pay(500)
    expect(await sums()).toEqual({ debt: 300, open: 800 })
    // The 500 belongs to January, which was charged. If December took any of it along, the debt of
    // 300 would grow.
    await ask('drop_months($1)', [await months('2026-12')])
    expect(await sums()).toEqual({ debt: 300, open: 0 })
    await sell('2027-02-05')
    await sell('2027-03-05')
    // 300 goes to the charged month and 400 to February, so 1700 - 400 = 1300 is open. Dropping
    // March takes its own 850 away and leaves February's 450, with the 400 still on February.
    await pay(700)
    expect(await sums()).toEqual({ debt: 0, open: 1300 })
    await ask('drop_months($1)', [await months('2027-03')])
    expect(await sums()).toEqual({ debt: 0, open: 450 })
  })

  test('is paid once, and money counts once, if two devices act at the same moment', async () => {
    await sell('2026-12-05', { plan_type: 'ליווי 3 חודשים' })
    await goTo('2027-01-05')
    // The same month is marked twice at once. One of the two gets 'already-paid' and writes no
    // receipt, so the income is 2 × 850 = 1700.
    const answers = await Promise.all([mark('2026-12'), mark('2026-12'), mark('2027-01')])
    expect(answers.filter((answer) => answer === 'already-paid')).toHaveLength(1)
    expect([await sums(), await receipts()]).toEqual([{ debt: 0, open: 0 }, 1700])
    await goTo('2027-02-05')
    // Neither half covers February alone. Whichever comes second has to see the first, or the
    // month would stay unpaid with 850 lying there.
    await Promise.all([pay(425), pay(425)])
    expect([await paid(), await sums()]).toEqual([['2026-12', '2027-01', '2027-02'], { debt: 0, open: 0 }])
  })
})

test('a debt counts from the oldest charge that isn’t paid', async () => {
  const since = () => ask('(select owed_since::text from client_money($1))', [trainee])
  await sell('2026-12-05')
  await mark('2026-12')
  // This is dated before the renewal, so the debt counts from 20 December. Paid, it gives way to 5
  // January, and then to each month's own first day.
  await charge(300, null, { txn_date: '2026-12-20' })
  await renew('2027-01-05', { plan_type: 'ליווי 3 חודשים' })
  expect(await since()).toBe('2026-12-20')
  await pay(300)
  expect(await since()).toBe('2027-01-05')
  await mark('2027-01')
  expect(await since()).toBe('2027-02-05') // charged with the renewal, but only due then
  await mark('2027-02')
  await mark('2027-03')
  expect(await since()).toBeNull()
})

test('a trainee who is deleted takes their charges along, also those whose months are paid', async () => {
  const email = 'gone@example.test'
  await db.sql`insert into clients ${db.sql({ email, coach_email: coach, coaching_start: '2026-12-05', coaching_end: '2099-12-31', plan_type: 'ליווי חודשי', subscription_price: 100 })}`
  const [{ id }] =
    (await db.sql`select id::int from client_payments where client_email = ${email}`) as never as [
      { id: number },
    ]
  await charge(100, [id], { client_email: email })
  await ask('mark_payment_paid($1)', [id])
  // A charge whose months are paid can't be deleted by hand, but this must not stop the deletion
  // of its trainee. The paid month itself stays in its table.
  await db.as(coach, (sql) => sql`delete from clients where email = ${email}`)
  expect(await db.sql`select from client_debt_transactions where client_email = ${email}`).toHaveLength(0)
  expect(await db.sql`select paid from client_payments where client_email = ${email}`).toEqual([
    { paid: true },
  ])
})

test('a studio’s package asks for its price, and leaves the months as they are', async () => {
  await sell('2026-12-05', { subscription_price: 800 })
  const [{ id }] = (await db.sql`insert into studio_packages (owner_email, name, kind, sessions, price)
    values (${coach}, 'כרטיסייה', 'sessions', 10, 500) returning id::int`) as never as [{ id: number }]
  const give = (isPaid: boolean) =>
    ask('(select sessions_remaining from give_package($1, $2, $3))', [trainee, id, isPaid])
  // Given as paid, the card brings its own charge and a receipt for 500, and the open month of 800
  // isn't offered this money. Given unpaid, it adds a debt of 500. At price 0 no receipt is added.
  await give(true)
  expect([await sums(), await receipts()]).toEqual([{ debt: 0, open: 800 }, 500])
  await give(false)
  expect([await sums(), await receipts()]).toEqual([{ debt: 500, open: 800 }, 500])
  await db.sql`update studio_packages set price = 0`
  await give(true)
  expect(await receipts()).toBe(500)
})

test('a card that is opened during the nightly renewal doesn’t take back the new period', async () => {
  await sell('2026-12-01')
  await goTo('2027-01-01')
  await change({ auto_renew: true, coaching_end: '2026-12-30' })
  // Starts as a resolved promise, so that the variable has a value before the callback assigns the
  // real one.
  let opened: Promise<unknown> = Promise.resolve()
  await db.sql.begin(async (sql) => {
    await sql`lock table client_payments` // the other transaction gets this far before this one ends
    await sql`select run_auto_renewals()`
    // This isn't awaited inside the transaction: it waits for the lock, which is released when the
    // callback ends, so the two would wait for each other. The pause gives it time to reach the
    // lock with what it has read before the renewal.
    opened = ask('build_payment_schedule($1)', [trainee])
    await new Promise((later) => setTimeout(later, 300))
  })
  await opened
  // December is open and the renewed January is charged, 850 each. If the waiting call went by its
  // older view of the trainee, January would be missing.
  expect(await sums()).toEqual({ debt: 850, open: 850 })
})
