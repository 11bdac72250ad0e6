/** Tests the shares of receipts that a senior coach and a deputy owe each other, and the payments between them. */
import { beforeEach, describe, expect, test } from 'vitest'
import { smallWorld } from '../tests/database.ts'
import { coach, deputy, deviceOf, otherCoach, owner, trainee } from '../tests/people.ts'

const db = await smallWorld()

beforeEach(async () => {
  // Other tables aren't emptied here: rows in coach_deputies, client_deputies or
  // client_debt_transactions outlive the test that wrote them. A test that changes an appointment
  // which others need has to put it back itself.
  await db.sql`truncate receipts, private.deleted_receipts, coaching_splits, split_settlements`
  // Postgres doesn't restart a sequence on a plain truncate. Tests name receipts by number, such
  // as cancel_receipt(2), so counting has to begin at 1 each time.
  await db.sql`alter sequence receipts_id_seq restart`
  // One test moves the trainee to the other coach. Without this reset the receipts and shares of
  // the following tests would belong to the wrong senior.
  await db.sql`update clients set coach_email = ${coach} where email = ${trainee}`
})

/**
 * The question goes into the statement as raw SQL, so it may be any expression that gives one
 * value; the values are bound to its $1, $2 and so on. The query runs in the role of the given
 * person, not with the rights of db.sql.
 */
const ask = (me: string, question: string, ...values: (string | number | null)[]) =>
  db.as(me, async (sql) => (await sql.unsafe(`select ${question} as answer`, values))[0]!.answer)

/** The coach issues a receipt to the trainee. */
const issue = (amount = 118) =>
  db.as(coach, async (sql) => {
    // The result is the stored receipt with its split columns. Tests read split_deputy_email,
    // split_pct and split_collector from it to see which share was fixed at the moment of issue.
    const [row] =
      await sql`select * from issue_receipt(${trainee}, ${amount}, 'ייעוץ', '2026-05-01', null, null)`
    return row!
  })

describe('senior and deputy', () => {
  // The casts turn numeric and bigint values, which the driver hands over as strings, into
  // JavaScript numbers that toEqual can compare. The result is a list, because somebody without a
  // balance gets no row at all.
  const balance = (me: string) =>
    db.as(
      me,
      (sql) => sql`select gross::float8, receipts_count::int, cancelled_count::int, owed_to_deputy::float8,
        owed_to_senior::float8, paid_to_deputy::float8, paid_to_senior::float8, net::float8,
        unconfirmed_debt::float8 from v_split_balance`,
    )
  // This writes directly, not in the role of the coach, and a collector of 'deputy' then counts
  // without an agreement. On conflict it replaces only the percentage and the collector; a row
  // that was switched off stays off until active is set separately.
  const split = (deputy_pct: number, collector: string) =>
    db.sql`insert into coaching_splits ${db.sql({ client_email: trainee, senior_email: coach, deputy_email: deputy, deputy_pct, collector })}
      on conflict (client_email, deputy_email) do update set deputy_pct = excluded.deputy_pct, collector = excluded.collector`

  test('see the same balance, made of valid receipts and settlements', async () => {
    await split(30, 'senior')
    await issue(1000)
    await issue(99)
    await ask(coach, 'cancel_receipt(2)')
    // The first receipt keeps the 30% it was issued with. Only receipts issued from here on use
    // 33.33% and the deputy as collector.
    await split(33.33, 'deputy')
    await issue(100)
    await db.sql`insert into split_settlements (senior_email, deputy_email, amount, direction)
      values (${coach}, ${deputy}, 50, 'to_deputy'), (${coach}, ${deputy}, 6.67, 'to_senior')`
    // The cancelled 99 is counted but adds nothing to gross. The senior collected 1000 and owes
    // 30% of it, 300; the deputy collected 100 and owes the other 66.67%. Net is seen from the
    // deputy: 300 - 66.67 - 50 + 6.67 = 190.
    const expected = {
      gross: 1100,
      receipts_count: 2,
      cancelled_count: 1,
      owed_to_deputy: 300,
      owed_to_senior: 66.67,
      paid_to_deputy: 50,
      paid_to_senior: 6.67,
      net: 190,
      unconfirmed_debt: 0,
    }
    // Both sides and the owner get identical figures with the same sign. Signed-in people outside
    // the split get an empty list, while a guest may not query the view at all.
    for (const me of [coach, deputy, owner]) expect(await balance(me)).toEqual([expected])
    for (const me of [otherCoach, trainee]) expect(await balance(me)).toEqual([])
    await expect(balance('guest')).rejects.toThrow('permission denied')
  })

  test('agree again when the trainee has moved from one senior of this deputy to another', async () => {
    await split(30, 'senior')
    // The update branch sets only the percentage and doesn't mention senior_email. The row must
    // nevertheless end up with the new senior, which the last expectation of this test checks.
    const agree = (senior_email: string) =>
      db.as(
        senior_email,
        (sql) => sql`insert into coaching_splits
          ${sql({ client_email: trainee, senior_email, deputy_email: deputy, deputy_pct: 40 })}
          on conflict (client_email, deputy_email) do update set deputy_pct = excluded.deputy_pct`,
      )
    // 42501 is the Postgres code for insufficient privilege. Here the trainee still belongs to the
    // first coach.
    await expect(agree(otherCoach)).rejects.toMatchObject({ code: '42501' })
    await db.sql`update clients set coach_email = ${otherCoach} where email = ${trainee}`
    await expect(agree(otherCoach)).rejects.toMatchObject({ code: '42501' }) // not this coach's deputy yet
    await db.sql`insert into coach_deputies (senior_email, deputy_email) values (${otherCoach}, ${deputy})`
    await agree(otherCoach)
    // There is still one row for this trainee and deputy: the old 30% of the first senior was
    // replaced, not kept beside the new 40%.
    expect(await db.sql`select senior_email, deputy_pct from coaching_splits`).toEqual([
      { senior_email: otherCoach, deputy_pct: '40.00' },
    ])
  })

  test('have a balance even if there are only settlements', async () => {
    await db.sql`insert into split_settlements (senior_email, deputy_email, amount, direction)
      values (${coach}, ${deputy}, 50, 'to_deputy')`
    // Without receipts the sums must come out as 0 and not as null, otherwise net would be null
    // too instead of 0 - 50 = -50.
    expect(await balance(deputy)).toMatchObject([{ gross: 0, receipts_count: 0, net: -50 }])
  })

  test('settle the balance that both see only once, and keep it when a trainee is deleted', async () => {
    // Here shown is the balance that the caller saw, and part is an amount to pay instead of all
    // of it. The error about a changed balance is shortened to 'changed'; other messages come back
    // in full, so that each expectation tells which rule refused the call.
    const settle = (shown: number | null, part: number | null = null, me = coach) =>
      ask(me, 'settle_with_deputy($1, $2, $3)', deputy, shown, part).then(
        () => 'ok',
        ({ message }) => (message.startsWith('היתרה השתנתה') ? 'changed' : message),
      )
    const net = async () => (await balance(deputy))[0]!.net
    const unconfirmed = async () => (await balance(deputy))[0]!.unconfirmed_debt
    await split(30, 'senior')
    await issue(1000)
    // The balance is 30% of 1000, so 300. A caller who saw 299 looked at an outdated figure and
    // must not pay on its basis.
    expect(await settle(299)).toBe('changed')
    // A null for the shown balance must be refused like a wrong number. In SQL a plain comparison
    // with null is neither true nor false, so such a check could be passed by accident, also by
    // people who have no balance with this deputy.
    for (const me of [otherCoach, trainee]) expect(await settle(null, 5000, me)).toBe('changed')
    expect(await settle(null, 5000)).toBe('changed')
    expect(await settle(300, null, otherCoach)).toBe('changed')
    expect(await settle(300, 0)).toBe('סכום לא תקין')
    // Both calls saw 300, but the first payment changes the balance, so the second must fail
    // instead of paying 500 twice. Sorting makes the result independent of which call wins. A part
    // may exceed the balance.
    expect((await Promise.all([settle(300, 500), settle(300, 500)])).sort()).toEqual(['changed', 'ok'])
    // 300 - 500 would be -200. As long as the deputy hasn't confirmed the payment, the excess
    // appears as unconfirmed debt and net stops at 0, so a senior can't create a debt of the
    // deputy by a claim alone.
    expect([await net(), await unconfirmed()]).toEqual([0, 200]) // only the senior says that the deputy was paid
    const confirm = async (device: string) =>
      db.as(
        deputy,
        async (sql) => (await sql`select agree_to_payment(id) as answer from split_settlements`)[0]!.answer,
        device,
      )
    // The kind of device decides whether the confirmation counts. From a 'platform' device the
    // answer is 'unproved' and the balance stays as it was; from the default kind the 200 become a
    // real debt.
    expect([await confirm(await deviceOf(db, deputy, 'platform')), await net()]).toEqual(['unproved', 0])
    expect([await confirm(await deviceOf(db, deputy)), await net()]).toEqual(['agreed', -200])
    expect(await unconfirmed()).toBe(0)
    // A negative balance is settled in the other direction: the stored amount is 200 and the
    // direction 'to_senior'. The two calls compete again, and only one is stored.
    expect((await Promise.all([settle(-200), settle(-200)])).sort()).toEqual(['changed', 'ok'])
    // At a balance of 0 there is nothing to pay, so even the correct figure is refused and no
    // empty settlement is written.
    expect(await settle(0)).toBe('changed')
    // Two rows prove that the refused calls left nothing behind. Only the payment with an explicit
    // part carries the note.
    expect(await db.sql`select direction, amount::int, note from split_settlements order by id`).toEqual([
      { direction: 'to_deputy', amount: 500, note: 'תשלום חלקי' },
      { direction: 'to_senior', amount: 200, note: null },
    ])

    // The whole row is compared, so gross and the number of receipts must survive as well,
    // although the receipts table is empty after the delete. The balance therefore can't rest on
    // that table alone.
    const before = await balance(coach)
    await db.as('server', (sql) => sql`select delete_client_data('friend@example.test')`)
    await db.sql`delete from receipts`
    expect(await balance(coach)).toEqual(before)
    expect(await balance(deputy)).toEqual(before)
  })

  test('owe nothing when a receipt is cancelled after a payment that the deputy never confirmed', async () => {
    await split(30, 'senior')
    await issue(1_000_000)
    await ask(coach, 'settle_with_deputy($1, 300000)', deputy)
    expect(await ask(coach, 'cancel_receipt(1)')).toBe('ok')
    // After the cancellation net would be 0 - 300,000. The payment still shows in paid_to_deputy,
    // but without the deputy's confirmation it creates no debt to the senior.
    expect(await balance(deputy)).toMatchObject([{ owed_to_deputy: 0, paid_to_deputy: 300_000, net: 0 }])
  })

  test('share nothing before the deputy has agreed, or if the deputy was removed before that', async () => {
    const share = async () => (await issue()).split_deputy_email
    const asked = 'asked@example.test'
    await db.sql`insert into identity.accounts (email) values (${asked})`
    const appointment = { senior_email: coach, deputy_email: asked }
    await db.as(coach, (sql) => sql`insert into coach_deputies ${sql(appointment)}`)
    // Fields in more replace those of the appointment, because they are spread last. That is how
    // the same helper tries a deputy whom the coach never appointed.
    const give = (more = {}) => {
      const row = { client_email: trainee, ...appointment, deputy_pct: 50, ...more }
      return db.as(coach, (sql) => sql`insert into coaching_splits ${sql(row)}`)
    }
    await give()
    // The coach may store a share for a deputy who hasn't agreed yet, but the receipt is issued
    // without a deputy. Removing the deputy afterwards must not bring the share to life.
    expect(await share()).toBeNull()
    await expect(give({ deputy_email: 'stranger@example.test' })).rejects.toMatchObject({ code: '42501' })
    await db.as(coach, (sql) => sql`delete from coach_deputies where deputy_email = ${asked}`)
    expect(await share()).toBeNull()
  })

  test('keep the share of the day of a payment on a receipt that is issued later', async () => {
    // The id is cast to text because it is a bigint; the list of ids is cast back to bigint[] when
    // the receipt is issued.
    const pay = async (amount: number) =>
      (await ask(coach, '(add_payment($1, $2)).id::text', trainee, amount)) as string
    await split(30, 'senior')
    const payments = [await pay(100)]
    await split(50, 'senior')
    payments.push(await pay(300))
    const receipt = async (amount: number, ...ids: string[]) => {
      const [row] = await db.as(
        coach,
        (sql) => sql`select split_deputy_email as deputy, split_pct::float8 as pct
          from issue_receipt(${trainee}, ${amount}, 'ליווי', '2026-05-01', p_payments => ${ids}::bigint[])`,
      )
      return { ...row }
    }
    const today = await pay(500)
    // Only the first two payments are moved into the past. The third one stays on the day on which
    // the share changes to 10%.
    await db.sql`update client_debt_transactions set created_at = now() - interval '2 days' where id <> ${today}`
    await split(10, 'senior')
    // The shares are weighted by amount: 100 at 30% and 300 at 50% give (30 + 150) / 400 = 45%.
    // The later change to 10% doesn't touch these older payments.
    expect(await receipt(400, ...payments)).toEqual({ deputy, pct: 45 })
    // This payment was made while 50% applied, but on the same day as the change, so the receipt
    // takes the 10% that apply now.
    expect(await receipt(500, today)).toEqual({ deputy, pct: 10 })
  })

  test.each([false, true])(
    'end the shares of a removed deputy, unless the senior keeps them: %s',
    async (isKept) => {
      // The flag is written into the SQL text because ask accepts no booleans as values.
      const remove = (me: string) => ask(me, `remove_deputy($1, ${isKept})`, deputy)
      await split(30, 'senior')
      expect([await remove(trainee), await remove(deputy)]).toEqual([false, false])
      // The awaits run in order. The second removal finds no appointment any more and answers
      // false instead of failing.
      expect([await remove(coach), await remove(coach)]).toEqual([true, false])
      expect((await issue()).split_deputy_email).toBe(isKept ? deputy : null)
      // The appointment isn't restored by beforeEach, and the second run of this test as well as
      // later tests need it.
      await db.sql`insert into coach_deputies ${db.sql({ senior_email: coach, deputy_email: deputy })}`
    },
  )

  test('both see what is open after a deputy was removed who never signed in', async () => {
    const unused = 'unused@example.test'
    const appointment = { senior_email: coach, deputy_email: unused }
    await db.as(coach, (sql) => sql`insert into coach_deputies ${sql(appointment)}`)
    await db.as(coach, (sql) => sql`select activate_deputy_coach(${unused})`)
    await db.sql`insert into identity.accounts (email, password_hash, lender) values (${unused}, 'x', ${coach})`
    await db.as(
      coach,
      (sql) => sql`insert into coaching_splits
      ${sql({ client_email: trainee, ...appointment, deputy_pct: 30 })}`,
    )
    await issue(1000)
    await db.as(coach, (sql) => sql`delete from coach_deputies where deputy_email = ${unused}`)
    // The share of 30% of 1000 stays owed, and the removed deputy must still be able to read it.
    expect(await balance(unused)).toMatchObject([{ net: 300 }])
    const opens = async (lender: string) =>
      (
        await db.sql`select identity.opens(${lender}, email) as is_open from identity.accounts join coaches using (email)
        where email = ${unused}`
      )[0]?.is_open
    // The account was lent by the first coach, who can still open it after the removal; another
    // coach can't. The join with coaches also requires that the deputy's coach row still exists,
    // otherwise the answer would be undefined.
    expect([await opens(coach), await opens(otherCoach)]).toEqual([true, false])
  })

  test('owe nothing of a payment in which the deputy has no share', async () => {
    await split(0, 'deputy')
    // A share of 0% leaves the receipt without a deputy. Otherwise the deputy as collector would
    // owe the senior the full 1000.
    expect(await issue(1000)).toMatchObject({ split_deputy_email: null })
    expect(await balance(deputy)).toEqual([])
  })

  test('owe nothing from what the deputy collects until the deputy has agreed to a share', async () => {
    // Unlike split, this writes in the role of the coach, so the agreement of the deputy matters.
    // Only the columns given in share are updated; the others keep their values.
    const store = (share: object) =>
      db.as(coach, (sql) => {
        const row = { client_email: trainee, senior_email: coach, deputy_email: deputy, ...share }
        return sql`insert into coaching_splits ${sql(row)}
          on conflict (client_email, deputy_email) do update set ${sql(share)}`
      })
    const agree = (pct: number, session?: string) =>
      db.as(
        deputy,
        async (sql) =>
          (await sql`select agree_to_collect(id, ${pct}) as answer from coaching_splits`)[0]!.answer,
        session,
      )
    // Each call issues another receipt of 1000 and returns the total so far, so the expected
    // numbers below grow with each receipt that counts. No row means that nothing is owed.
    const owed = async () => {
      await issue(1000)
      return (await balance(deputy))[0]?.owed_to_senior ?? 0
    }
    await store({ deputy_pct: 0.01, collector: 'deputy' })
    expect(await owed()).toBe(0)
    expect(await agree(0.01, await deviceOf(db, deputy, 'platform'))).toBe('unproved')
    const device = await deviceOf(db, deputy)
    await store({ deputy_pct: 30 })
    // The deputy has to name the percentage they saw. It was 0.01 and is now 30, so the agreement
    // is refused. The next line agrees to 30, and one receipt adds 700; the earlier ones stay
    // without a share.
    expect([await agree(0.01, device), await owed()]).toEqual(['changed', 0])
    expect([await agree(30, device), await owed()]).toEqual(['agreed', 700])
    // Setting active to the value it already has must not end the agreement: 700 + 700.
    await store({ active: true })
    expect(await owed()).toBe(1400)

    // What the deputy agreed to counts until they agree to something else, and both read that.
    await db.sql`insert into client_deputies ${db.sql({ client_email: trainee, deputy_email: deputy, senior_email: coach })}
      on conflict do nothing`
    for (const change of [{ deputy_pct: 0.01 }, { deputy_pct: 40 }]) await store(change)
    // The new proposals of 0.01% and 40% change nothing yet. The receipt still uses 30% and adds
    // 700.
    expect(await owed()).toBe(2100)
    for (const me of [coach, deputy])
      expect(
        await db.as(me, (sql) => sql`select deputy_pct::int, collector, is_agreed from expected_shares()`),
      ).toEqual([{ deputy_pct: 30, collector: 'deputy', is_agreed: true }])
    // From here on 40% counts: the deputy keeps 400 and owes 600 more.
    expect([await agree(40, device), await owed()]).toEqual(['agreed', 2700])

    // While the senior collects, nobody has to agree. That goes on until the deputy agrees to collect again.
    await store({ deputy_pct: 50, collector: 'senior' })
    // The proposal of 20% doesn't replace the 50% that the senior collects for. This receipt
    // creates a debt to the deputy, so it isn't part of the total that owed returns.
    await store({ deputy_pct: 20, collector: 'deputy' })
    expect(await issue(1000)).toMatchObject({ split_pct: '50.00', split_collector: 'senior' })

    // A share that was switched off is no agreement any more.
    expect([await agree(20, device), await owed()]).toEqual(['agreed', 3500])
    for (const change of [{ active: false }, { active: true }]) await store(change)
    expect(await owed()).toBe(3500)
    // Changing the percentage while the share is off must not revive the agreement either, so this
    // receipt adds nothing as well.
    for (const change of [{ active: false }, { deputy_pct: 10 }, { active: true }]) await store(change)
    expect(await owed()).toBe(3500)
  })

  test('end their split when another deputy takes over, and agree again if the first one returns', async () => {
    const next = 'next-deputy@example.test'
    await db.sql`insert into coach_deputies ${db.sql({ senior_email: coach, deputy_email: next })}`
    await split(30, 'senior')
    // Returns the deputies that the trainee has after the call; null as the choice leaves none.
    const choose = (who: string | null, me = coach) =>
      db.as(me, async (sql) =>
        (await sql`select deputy_email from set_treating_deputy(${trainee}, ${who})`).map(
          (row) => row.deputy_email,
        ),
      )
    const earns = async () => (await issue()).split_deputy_email

    expect([await choose(next), await earns()]).toEqual([[next], null])
    expect(await db.as(deputy, (sql) => sql`select from clients where email = ${trainee}`)).toHaveLength(0)
    // Choosing the first deputy again doesn't restore the old 30%. The row stays at 0% and
    // inactive until a share is agreed anew.
    expect([await choose(deputy), await earns()]).toEqual([[deputy], null])
    expect(await db.sql`select deputy_pct, active from coaching_splits`).toEqual([
      { deputy_pct: '0.00', active: false },
    ])
    await split(30, 'senior')
    await db.sql`update coaching_splits set active = true`
    expect(await earns()).toBe(deputy)
    expect([await choose(null, owner), await earns()]).toEqual([[], null])
    // Any of the three calls may finish last, so only the number of rows is checked: two deputies
    // at once would be wrong, whoever wins.
    await Promise.all([choose(next), choose(deputy), choose(next)])
    expect(await db.sql`select count(*)::int from client_deputies where client_email = ${trainee}`).toEqual([
      { count: 1 },
    ])
    await expect(choose('stranger@example.test')).rejects.toThrow('הסגן אינו ברשימת הסגנים')
    await expect(choose(next, otherCoach)).rejects.toThrow('אין הרשאה למתאמן הזה')
  })

  test('expect the same share of the trainee’s own coach’s price, and only one deputy has it', async () => {
    const second = 'second-deputy@example.test'
    await db.sql`insert into coach_deputies ${db.sql({ senior_email: coach, deputy_email: second })}`
    await db.sql`insert into client_deputies (client_email, senior_email, deputy_email)
      values (${trainee}, ${coach}, ${deputy}), (${trainee}, ${coach}, ${second}) on conflict do nothing`
    // The two coaches get different prices, 650 and 200, so that taking the deputy's price by
    // mistake would show.
    await db.sql`update coaches set plan_prices = jsonb_build_object('ליווי חודשי', case email when ${coach} then 650 else 200 end)
      where email in (${coach}, ${deputy})`
    const expected = (me: string) =>
      db.as(me, (sql) => sql`select client_name, price::int, deputy_pct::int from expected_shares()`)
    await split(50, 'senior')
    await db.sql`insert into coaching_splits
      ${db.sql({ client_email: trainee, senior_email: coach, deputy_email: second, deputy_pct: 20 })}`
    const share = [{ client_name: 'דנה מזרחי', price: 650, deputy_pct: 50 }]
    expect([await expected(coach), await expected(deputy)]).toEqual([share, share])
    for (const me of [second, otherCoach, trainee]) expect(await expected(me)).toEqual([])
    // Once the first share is off, the second deputy's 20% takes its place, still from the price
    // of 650.
    await db.sql`update coaching_splits set active = false where deputy_email = ${deputy}`
    expect(await expected(second)).toMatchObject([{ price: 650, deputy_pct: 20 }])
    await db.sql`delete from coach_deputies where deputy_email = ${second}`
  })

  test('can’t change a receipt through the ledger', async () => {
    await split(30, 'senior')
    await issue()
    // Postgres can pass writes on a simple view through to its table. The coach may read the
    // ledger but has no right to write to it.
    for (const change of ['update v_split_ledger set amount = 1', 'delete from v_split_ledger'])
      await expect(db.as(coach, (sql) => sql.unsafe(change))).rejects.toThrow('permission denied')
  })
})
