/*
 * Calls the database's receipt functions as different people and checks both their answers and the
 * rows they leave. Receipts issued by hand and months marked paid end up in the same two tables:
 * receipts, numbered separately for each coach, and client_debt_transactions, the trainee's
 * account. A balance there is charges minus payments, so many tests follow one sum through
 * issuing, cancelling and deleting. Apart from the test of older numbers, they share one database.
 * The reset before each test covers just part of it, so changes to coaches or deputies must be
 * undone where later tests depend on them.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { migrate } from '../backend/database/migrate.ts'
import { databaseOf100, smallWorld } from '../tests/database.ts'
import { coach, deputy, otherCoach, otherTrainee, owner, studioCoach, trainee } from '../tests/people.ts'

const db = await smallWorld()

/**
 * Marking a month numbers its receipt with the current year in Israel. The time zone matters
 * around New Year: at 22:30 UTC on 31 December it is already the next year there.
 */
const year = new Date().toLocaleDateString('en', { timeZone: 'Asia/Jerusalem', year: 'numeric' })

beforeEach(async () => {
  await db.sql`truncate receipts, private.deleted_receipts, client_payments, client_debt_transactions`
  // Truncating leaves the sequence where it was. Tests below call cancel_receipt(1) and
  // cancel_receipt(2) with fixed ids, so counting has to begin at 1 again.
  await db.sql`alter sequence receipts_id_seq restart`
  // One test hands the trainee to another coach, and this takes them back. The trainee's own price
  // is per month, so the three months cost 300 each, not 100.
  await db.sql`update clients set coach_email = ${coach}, plan_type = 'ליווי 3 חודשים', subscription_price = 300,
    coaching_start = '2026-03-01' where email = ${trainee}`
})

/** Issues a receipt by hand. */
const issue = (me: string, receipt: object = {}) =>
  db.as(me, async (sql) => {
    // The spread comes last, so a field given as null replaces its default. That is how the
    // refusal tests send a null amount or date instead of 118 and 1 May.
    const { client, amount, description, date, method } = {
      ...{
        client: trainee,
        amount: 118,
        description: 'ייעוץ',
        date: '2026-05-01',
        method: null as string | null,
      },
      ...receipt,
    }
    // The last argument is a note of blanks, which has to be stored as null; the first test checks
    // that.
    const [row] =
      await sql`select * from issue_receipt(${client}, ${amount}, ${description}, ${date}, ${method}, '  ')`
    return row!
  })

/**
 * The question is pasted into the query as SQL, while the values travel as parameters $1, $2 and
 * so on. It runs with the rights of the given person, so one helper serves for permitted and
 * refused calls.
 */
const ask = (me: string, question: string, ...values: (string | number | null)[]) =>
  db.as(me, async (sql) => (await sql.unsafe(`select ${question} as answer`, values))[0]!.answer)
/**
 * Answers with the new receipt's number, or with a word such as 'already-paid', 'not-found' or
 * 'forbidden'. A refusal here is an answer and not an exception, unlike in issue_receipt.
 */
const mark = (me: string, id: number, method: string | null = null) =>
  ask(me, 'mark_payment_paid($1, $2)', id, method)
const unmark = (me: string, id: number) => ask(me, 'unmark_payment_paid($1)', id)

/** Builds the trainee's schedule, and returns the ids of its months. */
async function months() {
  expect(await ask(coach, 'build_payment_schedule($1)', trainee)).toBe(3)
  // The cast makes the ids JavaScript numbers. Without it they arrive as strings, as the
  // comparison with String(second) further down shows.
  const rows = await db.sql`select id::int from client_payments order by seq`
  return rows.map((row) => row.id as number)
}

/**
 * Ordered by id, so the rows come in the order they were written and tests can pick them by
 * position. The casts give plain numbers and dates as text, which compare exactly.
 */
const account = () => db.sql`
  select type, status, category, amount::float8, note, txn_date::text, created_by
  from client_debt_transactions order by id`

describe('a receipt issued by hand', () => {
  test('keeps the business details and the split of its day, and reduces the debt', async () => {
    await db.sql`update coaches set biz_type = 'licensed', biz_number = '514', vat_rate = 17.5, logo_url = 'logo'
      where email = ${coach}`
    await db.sql`insert into coaching_splits (client_email, senior_email, deputy_email, deputy_pct, collector)
      values (${trainee}, ${coach}, ${deputy}, 30, 'deputy')`
    const receipt = await issue(coach, { method: 'ביט' })
    // Changes the coach and the split after the receipt was issued. The stored row must still
    // equal the one returned at issue, which proves that the receipt keeps copies and doesn't look
    // these values up later.
    await db.sql`update coaches set biz_type = 'exempt', name = 'שם אחר' where email = ${coach}`
    await db.sql`update coaching_splits set deputy_pct = 50`

    const [stored] = await db.sql`select * from receipts`
    expect(stored).toEqual(receipt)
    expect(stored).toMatchObject({
      receipt_number: 'R-2026-0001',
      client_name: 'דנה מזרחי',
      amount: '118.00',
      notes: null,
      coach_name: 'רון לוי',
      business_name: 'רון לוי',
      coach_logo_url: 'logo',
      biz_type: 'licensed',
      biz_number: '514',
      vat_rate: '17.50',
      split_deputy_email: deputy,
      split_pct: '30.00',
      split_collector: 'deputy',
    })
    expect(await account()).toEqual([
      {
        type: 'payment',
        status: 'approved',
        category: 'ביט',
        amount: 118,
        note: 'תשלום ע״פ קבלה R-2026-0001',
        txn_date: '2026-05-01',
        created_by: 'רון לוי',
      },
    ])
    // The reset before each test doesn't touch coaches, and later tests expect this name on
    // receipts and in the account.
    await db.sql`update coaches set name = 'רון לוי' where email = ${coach}`
  })

  test('of an exempt coach without a name shows their address and no VAT', async () => {
    await db.sql`update coaches set name = null, biz_type = '' where email = ${otherCoach}`
    expect(await issue(otherCoach, { client: otherTrainee })).toMatchObject({
      coach_name: otherCoach,
      biz_type: 'exempt',
      vat_rate: null,
      split_deputy_email: null,
    })
    // Without a payment method the account entry gets a general category, and without a name the
    // coach's address stands in for its author.
    expect((await account())[0]).toMatchObject({ category: 'קבלה', created_by: otherCoach })
  })

  // Each row changes the caller or one field of an otherwise valid receipt. An unknown trainee
  // gets the same message as somebody else's, so the answer doesn't reveal which addresses exist.
  test.each([
    [otherCoach, {}, 'אין הרשאה למתאמן הזה'],
    [deputy, {}, 'אין הרשאה למתאמן הזה'],
    [trainee, {}, 'אין הרשאה למתאמן הזה'],
    [coach, { client: 'nobody@example.test' }, 'אין הרשאה למתאמן הזה'],
    [coach, { amount: 0 }, 'יש להזין סכום תקין'],
    [coach, { amount: null }, 'יש להזין סכום תקין'],
    [coach, { description: ' ' }, 'יש להזין תיאור שירות'],
    [coach, { date: null }, 'יש לבחור תאריך'],
  ])('by %s %j is refused: %s', async (me, receipt, message) => {
    await expect(issue(me, receipt)).rejects.toThrow(message)
    expect(await account()).toEqual([])
  })
})

describe('receipt numbers', () => {
  test('count each coach’s own receipts over all years, have the receipt’s year, and are never cut', async () => {
    const number = async (more = {}) => (await issue(coach, more)).receipt_number
    expect(await number()).toBe('R-2026-0001')
    for (const place of ['0001', '0002'])
      expect((await issue(otherCoach, { client: otherTrainee })).receipt_number).toBe(`R-2026-${place}`)
    // The year comes from the receipt's date, but the count runs on across years: the coach's
    // second receipt is R-2025-0002 and the third R-2026-0003. The other coach's two receipts in
    // between don't count.
    expect([await number({ date: '2025-12-31' }), await number()]).toEqual(['R-2025-0002', 'R-2026-0003'])
    // The highest number now belongs to an earlier year, and the next receipt must still go above
    // it. Four digits are a minimum: 9999 is followed by 10000, which padding with lpad to four
    // would cut to 1000.
    await db.sql`update receipts set receipt_number = 'R-2024-9999' where receipt_number = 'R-2025-0002'`
    expect(await number()).toBe('R-2026-10000')
  })

  test('differ even if months are marked and receipts issued at the same moment', async () => {
    const ids = await months()
    const small = { amount: 18 } // together they don't pay a month
    await Promise.all([
      ...ids.map((id) => mark(coach, id)),
      ...[coach, coach, owner].map((me) => issue(me, small)),
    ])
    const numbers = await db.sql`select receipt_number from receipts`
    // Six calls at once must give six different numbers without a gap. The prefix 'R-2026-' has
    // seven characters, so slice(7) leaves the count. The owner's receipt is in the coach's series
    // too. Sorting without a comparison function goes by text, which is fine for single digits.
    expect(numbers.map((row) => Number(row.receipt_number.slice(7))).toSorted()).toEqual([1, 2, 3, 4, 5, 6])
  })

  test('are not reused after a receipt was deleted with an account', async () => {
    await issue(coach)
    await issue(coach)
    // Deletes the highest number first and later all of them. Taking the highest number still in
    // the table plus one would give 0002 here again, and 0001 after the second deletion.
    await db.sql`delete from receipts where receipt_number = 'R-2026-0002'`
    expect((await issue(coach)).receipt_number).toBe('R-2026-0003')
    await db.sql`delete from receipts`
    expect((await issue(coach)).receipt_number).toBe('R-2026-0004')
  })

  test('go on above those of version 1.0.0, also if the last of them was deleted', async () => {
    const { sql, close } = await databaseOf100()
    // Reads the digits at the end of the number of the coach's newest receipt. The backslash is
    // doubled because the template string would otherwise swallow it before Postgres sees the
    // pattern.
    const last = async (coach: string) => {
      const [row] = await sql`select id, substring(receipt_number from '\\d+$')::int as number from receipts
        where coach_email = ${coach} order by id desc limit 1`
      return row!
    }
    const [whole, short] = ['sagi@example.test', 'roni@example.test']
    // Read before the deletion and the migration, so for the second coach this still holds the
    // number of the receipt that is about to go.
    const before = [await last(whole), await last(short)] as const
    await sql`insert into coaches (email, role) values (${short}, 'senior')`
    await sql`delete from receipts where id = ${before[1].id}`
    await migrate(sql, { forward: true })
    for (const [i, me] of [whole, short].entries()) {
      await sql.begin(async (sql) => {
        // Sets who is asking. The third argument limits the setting to this transaction, so the
        // next coach in the loop doesn't inherit it.
        await sql`select set_config('request.email', ${me}, true)`
        // my_trainees can return several rows, and each would issue a receipt. The limit stops
        // after one, so the number must grow by exactly 1.
        await sql`select issue_receipt(my_trainees(), 5, 'ייעוץ', '2026-12-31') limit 1`
      })
      expect([me, (await last(me)).number]).toEqual([me, before[i]!.number + 1])
    }
    await close()
  })
})

describe('a month marked paid', () => {
  test('issues its receipt and reduces the debt; a deputy may mark it, in the senior’s name', async () => {
    // Takes the second month to test the texts: coaching starts on 1 March, so this month is
    // April, month 4 of the year and payment 2 of 3.
    const [, second] = await months()
    const number = `R-${year}-0001`
    expect(await mark(deputy, second!)).toBe(number)
    const [receipt] = await db.sql`select *, receipt_date::text from receipts`
    expect(receipt).toMatchObject({
      coach_email: coach,
      coach_name: 'רון לוי',
      amount: '300.00',
      description: 'ליווי עבור דנה מזרחי · חודש 4 אפריל · תשלום 2 מתוך 3',
      payment_method: 'תשלום חודשי',
      coach_logo_url: null,
    })
    // Marking writes two entries of the same amount, the payment and the month's charge. Together
    // they change the balance by 0, because an open month isn't in the account before.
    expect(await account()).toMatchObject([
      {
        type: 'payment',
        status: 'approved',
        category: 'תשלום חודשי',
        amount: 300,
        note: `תשלום ע״פ קבלה ${number}`,
        txn_date: receipt!.receipt_date,
        created_by: deputy,
      },
      { type: 'charge', category: 'מנוי', amount: 300, created_by: deputy },
    ])
    const [payment] = await db.sql`select *, paid_at::text from client_payments where paid`
    expect(payment).toMatchObject({
      id: String(second),
      paid_by: deputy,
      receipt_id: receipt!.id,
      paid_at: receipt!.receipt_date,
    })
  })

  test('by several people at once issues one receipt', async () => {
    const [first] = await months()
    // One caller gets the number and the other two 'already-paid', whichever comes first. A second
    // pair of entries in the account would mean that two calls had both found the month unpaid.
    const answers = await Promise.all([mark(coach, first!), mark(deputy, first!), mark(owner, first!)])
    expect(answers.filter((answer) => answer === 'already-paid')).toHaveLength(2)
    expect((await account()).map(({ type }) => type)).toEqual(['payment', 'charge'])
  })

  test('is refused to others, and to a deputy once the trainee has another coach', async () => {
    const [first] = await months()
    expect(await mark(coach, 999)).toBe('not-found')
    for (const me of [otherCoach, trainee, studioCoach]) expect(await mark(me, first!)).toBe('forbidden')

    // Moves the trainee to another coach together with the deputy. The deputy still looks after
    // this trainee, as is_deputy_client confirms, but now for the new coach, while the month
    // belongs to the earlier one.
    await db.sql`update clients set coach_email = ${otherCoach} where email = ${trainee}`
    await db.sql`insert into coach_deputies (senior_email, deputy_email) values (${otherCoach}, ${deputy})`
    await db.sql`update client_deputies set senior_email = ${otherCoach}`
    expect(await ask(deputy, 'is_deputy_client($1)', trainee)).toBe(true)
    expect(await mark(deputy, first!)).toBe('forbidden')
    // The reset before each test doesn't cover the deputy tables, so both go back here. The
    // trainee stays with the other coach for the last check.
    await db.sql`delete from coach_deputies where senior_email = ${otherCoach}`
    await db.sql`update client_deputies set senior_email = ${coach}`
    expect(await mark(coach, first!)).toBe(`R-${year}-0001`) // the month is still owed to this coach
  })

  test('and unmarked again leaves the debt as it was, however often', async () => {
    const [first] = await months()
    const balance = async () => {
      const [row] = await db.sql`
        select coalesce(sum(case type when 'charge' then amount else -amount end), 0)::float8 as sum from client_debt_transactions`
      return row!.sum
    }
    await mark(coach, first!)
    expect(await unmark(deputy, first!)).toBe('forbidden')
    expect(await unmark(otherCoach, first!)).toBe('forbidden')
    expect(await unmark(coach, first!)).toBe('ok')
    expect(await balance()).toBe(0)
    // Before unmarking, the second entry was the month's charge. Now it is the cancellation, which
    // offsets the payment: -300 + 300 = 0. The month's own charge is gone, as the month is open
    // again.
    expect((await account())[1]).toMatchObject({
      type: 'charge',
      category: 'ביטול קבלה',
      note: `ביטול קבלה R-${year}-0001`,
      created_by: 'רון לוי',
    })
    // Marking again issues a second receipt with a new number; the cancelled one isn't revived.
    expect(await mark(coach, first!)).toBe(`R-${year}-0002`)
    expect(await balance()).toBe(0)

    // After the receipt was cancelled in the list of receipts, unmarking the month finds nothing to cancel.
    expect(await ask(coach, 'cancel_receipt(2)')).toBe('ok')
    expect(await ask(coach, 'cancel_receipt(2)')).toBe('already-cancelled')
    // The first round adds up to 0. In the second, the payment gives -300, the month's charge 300
    // and the cancellation 300, so 300 is owed until unmarking removes the month's charge.
    expect(await balance()).toBe(300)
    expect(await unmark(coach, first!)).toBe('ok')
    expect(await unmark(coach, first!)).toBe('ok')
    expect(await balance()).toBe(0)
    expect(await db.sql`select cancelled_reason from receipts order by id`).toEqual([
      { cancelled_reason: 'בוטל סימון התשלום' },
      { cancelled_reason: null },
    ])
    expect(await db.sql`select from client_payments where paid or receipt_id is not null`).toHaveLength(0)
  })
})

describe('a payment knows its receipt', () => {
  // Unlike the balance in the test above, this counts approved entries only, so a payment that is
  // merely reported doesn't lower the debt.
  const owes = async () => {
    const [row] = await db.sql`
      select coalesce(sum(case type when 'charge' then amount else -amount end), 0)::float8 as sum
      from client_debt_transactions where status = 'approved'`
    return row!.sum
  }
  const add = async (type: string, amount: number, more: object = {}) => {
    const row = { client_email: trainee, coach_email: coach, type, amount, ...more }
    const [added] = await db.sql`insert into client_debt_transactions ${db.sql(row)} returning id::int`
    return added!.id as number
  }
  // Passes the ids of existing payments along with the receipt. A single id is wrapped into an
  // array, and flat leaves a list as it is.
  const issueFor = (payments: number | number[], amount = 300) =>
    ask(
      coach,
      "(issue_receipt($1, $2, 'ליווי', '2026-05-01', p_payments => $3)).id::int",
      trainee,
      amount,
      [payments].flat() as never,
    )

  test('so a receipt for an existing payment doesn’t change the debt, and neither does cancelling it', async () => {
    await add('charge', 600)
    const payment = await add('payment', 300)
    const receipt = await issueFor(payment)
    // 600 charged minus 300 paid. A receipt that added a payment of its own would bring this down
    // to 0.
    expect(await owes()).toBe(300)
    await expect(issueFor(payment)).rejects.toThrow('שכבר יש לו קבלה')
    // 'no-debt' instead of 'ok' says that cancelling added no charge: the money was still paid,
    // just without a receipt. The payment is free again, so another receipt for it succeeds.
    expect(await ask(coach, 'cancel_receipt($1)', receipt)).toBe('no-debt')
    expect(await owes()).toBe(300)
    await issueFor(payment)
    expect(await owes()).toBe(300)
  })

  test('so one receipt may be for several of them, and cancelling it frees them all', async () => {
    await add('charge', 2100)
    const [first, second] = [await add('payment', 1000), await add('payment', 1100)]
    // The first list adds up to 1000, not 2100. The other two would come to exactly 2100 if a
    // repeated or unknown id were simply ignored, so comparing the sum of the rows found isn't
    // enough.
    for (const wrong of [[first], [first, second, second], [first, second, 999]])
      await expect(issueFor(wrong, 2100)).rejects.toThrow('התשלום השתנה')
    const receipt = await issueFor([first, second], 2100)
    await expect(issueFor(first, 1000)).rejects.toThrow('שכבר יש לו קבלה')
    expect(await ask(coach, 'cancel_receipt($1)', receipt)).toBe('no-debt')
    await issueFor(second, 1100)
    // One of the two has to fail, so allSettled waits for both, where Promise.all would reject at
    // the first failure.
    const both = await Promise.allSettled([issueFor(first, 1000), issueFor(first, 1000)])
    expect(both.filter(({ status }) => status === 'fulfilled')).toHaveLength(1)
    expect(await owes()).toBe(0)
  })

  // Each case spoils one condition for a payment of 300, and all of them end in the same message.
  test.each([
    ['of another amount', {}, 299],
    ['a write-off', { origin: 'write_off' }, 300],
    ['reported but not approved', { status: 'pending' }, 300],
    ['a charge', { type: 'charge' }, 300],
    ['another trainee’s', { client_email: otherTrainee }, 300],
    ['to another coach', { coach_email: otherCoach }, 300],
  ])('and no receipt is issued for one that is %s', async (_what, more, amount) => {
    const payment = await add('payment', 300, more)
    await expect(issueFor(payment, amount)).rejects.toThrow('התשלום השתנה')
    expect(await db.sql`select from receipts`).toHaveLength(0)
  })

  test('so unmarking a month adds no debt if its payment was deleted', async () => {
    const [first] = await months()
    await add('charge', 900)
    await mark(coach, first!)
    await db.as(coach, (sql) => sql`delete from client_debt_transactions where type = 'payment'`)
    // Marking gave -300 and 300. With the payment deleted, 1200 is owed, and unmarking takes off
    // the month's charge: 900. A cancellation for the deleted payment would leave 1200.
    expect(await unmark(coach, first!)).toBe('ok')
    expect(await owes()).toBe(900)

    await mark(coach, first!)
    await unmark(coach, first!)
    await db.as(coach, (sql) => sql`delete from client_debt_transactions where type = 'payment'`)
    expect(await owes()).toBe(900) // the charge that offset it was deleted too
  })
})

test('only the coach and the owner can cancel a receipt', async () => {
  await issue(coach)
  // A deputy may mark a month paid, which issues a receipt, but can't cancel one.
  for (const me of [trainee, deputy, otherCoach]) expect(await ask(me, 'cancel_receipt(1)')).toBe('forbidden')
  expect(await ask(coach, 'cancel_receipt(7)')).toBe('not-found')
  expect(await ask(owner, "cancel_receipt(1, ' טעות ')")).toBe('ok')
  expect(await db.sql`select cancelled_reason from receipts where cancelled_at is not null`).toEqual([
    { cancelled_reason: 'טעות' },
  ])
})

test('a refused request locks nobody’s rows, or one transaction could keep everybody waiting', async () => {
  const [month] = await months()
  await issue(coach)
  for (const question of [
    `mark_payment_paid(${month})`,
    `unmark_payment_paid(${month})`,
    'cancel_receipt(1)',
  ]) {
    await db.as(otherTrainee, async (sql) => {
      expect(await sql.unsafe(`select ${question} as answer`)).toEqual([{ answer: 'forbidden' }])
      // Runs on another connection while the refused caller's transaction is still open, so it
      // must stay inside this callback: once that transaction ends, its locks are gone and the
      // test would prove nothing. With nowait, a locked row fails at once instead of hanging.
      await db.sql`select from clients where email = ${trainee} for update nowait`
      await db.sql`select from receipts for update nowait`
    })
  }
})
