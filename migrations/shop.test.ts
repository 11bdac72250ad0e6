/*
 * Checks the rights and the money rules of the shop, the questionnaires and the people who refer
 * others. A table of rights goes to whoMay, and the tests after it cover what such a table can't
 * say: the admin role, the public catalogue, draft orders, commissions and the two sales reports.
 * They share one database, so a test clears the rows that would change the exact results expected
 * later.
 */
import { expect, test } from 'vitest'
import { whoMay } from '../tests/access.ts'
import { smallWorld } from '../tests/database.ts'
import { coach, otherCoach, owner, trainee } from '../tests/people.ts'

const db = await smallWorld()

const ownerOnly = { read: 'owner', insert: 'owner', update: 'owner', delete: 'owner' }

// Each entry gives a row to insert, a change to make to it and who may do what. Questionnaires
// differ from the other tables: the deputy may read them too, and nobody may insert one directly.
whoMay(db, {
  intake_forms: {
    row: { full_name: 'נועה ברק', email: trainee },
    change: { payment_status: 'verified' },
    read: 'deputy owner',
    insert: 'nobody',
    update: 'owner',
    delete: 'owner',
  },
  presenter_referrals: {
    row: { presenter_email: coach, referred_email: otherCoach },
    change: { referred_name: 'מיכל' },
    ...ownerOnly,
  },
  presenter_payments: {
    row: { presenter_email: coach, referred_email: otherCoach, amount: 400 },
    change: { kind: 'first' },
    ...ownerOnly,
  },
  presenters: { row: { name: 'אבי' }, change: { active: false }, ...ownerOnly },
  shop_products: {
    row: { name: 'חלבון' },
    change: { price: 180 },
    ...ownerOnly,
  },
  shop_orders: { row: { tg_chat_id: 1 }, change: { status: 'paid' }, ...ownerOnly },
  tg_updates: { row: { update_id: 1 }, change: { update_id: 2 }, ...ownerOnly },
})

test('a coach with the role admin can manage questionnaires and sponsors like the owner', async () => {
  await db.sql`insert into intake_forms (full_name) values ('נועה ברק')`
  // An update on rows that row-level security hides raises no error and simply changes none, so
  // the count has to be checked. An insert that breaks a policy does throw.
  const verify = () =>
    db.as(otherCoach, async (sql) => (await sql`update intake_forms set payment_status = 'verified'`).count)
  const bring = () =>
    db.as(
      otherCoach,
      (sql) =>
        sql`insert into presenter_referrals ${sql({ presenter_email: coach, referred_email: 'x@example.test' })}`,
    )
  expect(await verify()).toBe(0)
  await expect(bring()).rejects.toThrow('row-level security')
  await db.sql`update coaches set role = 'admin' where email = ${otherCoach}`
  expect(await verify()).toBe(1)
  await bring()
})

test('everybody can see the visible products, but only the owner sees what they cost the shop', async () => {
  // One product is hidden and one is visible, so the catalogue has to filter rows as well as leave
  // out the cost column.
  await db.sql`insert into shop_products (name, cost, visible) values ('טיוטה', 1, false), ('חלבון', 60, true)`
  for (const who of ['guest', coach]) {
    const shown = await db.as(who, (sql) => sql`select * from shop_catalogue()`)
    expect(shown.map(({ name }) => name)).toEqual(['חלבון'])
    expect(shown[0]).not.toHaveProperty('cost')
  }
})

test('a chat has one draft order; its commission is exact to the agora, and it is submitted once', async () => {
  // Turning the result into JSON gives a whole order as an object and its amounts as numbers,
  // where the driver would return numeric values as strings.
  const bot = (question: string, ...values: (string | number | null)[]) =>
    db.as(
      'server',
      async (sql) => (await sql.unsafe(`select to_json(${question}) as answer`, values))[0]!.answer,
    )
  const [product] =
    await db.sql`insert into shop_products (name, price, cost) values ('קריאטין', 350, 199.9) returning id`
  const [gone] = await db.sql`insert into shop_products (name, in_stock) values ('אזל', false) returning id`
  // The second presenter works for the app and not for the shop. Choosing them below leaves the
  // order without a presenter or commission, whatever their percentage.
  const presenters = await db.sql`insert into presenters ${db.sql([
    { name: 'אבי', pct: 2.5, markets: 'shop' },
    { name: 'גל', pct: 50, markets: 'app' },
  ])} returning id`
  const begin = (id: string) => bot('begin_order(7, $1, $2, $3)', null, 'נועה', id)
  // Two calls at once, as when a button is pressed twice: both get an answer, but the chat keeps a
  // single draft. A product out of stock gives null.
  const orders = await Promise.all([begin(product!.id), begin(product!.id)])
  expect(await begin(gone!.id)).toBeNull()
  const drafts = await db.sql`select id::int from shop_orders where tg_chat_id = 7 and status = 'draft'`
  expect([orders.length, drafts.length]).toEqual([2, 1])
  const id = drafts[0]!.id as number

  const choose = (who: number | null) => bot('choose_presenter($1, $2)', id, who)
  // 2.5 % of 150.10 is 3.7525. Floating-point numbers would round many halves down.
  expect(await choose(presenters[0]!.id)).toMatchObject({
    presenter_name: 'אבי',
    commission_amount: 3.75,
    step: 'details',
  })
  // The commission is a share of the profit: 201.9 − 0.9 = 201, of which 2.5 % is 5.025. The half
  // is rounded up to 5.03.
  await db.sql`update shop_orders set product_price = 201.9, product_cost = 0.9 where id = ${id}`
  expect(await choose(presenters[0]!.id)).toMatchObject({ commission_amount: 5.03 }) // 5.025
  // Nobody chooses a presenter again here, yet the commission follows the new price: 2.5 % of 400
  // is 10.
  await db.as(owner, (sql) => sql`update shop_orders set product_price = 400.9 where id = ${id}`) // given on request
  expect(await db.sql`select commission_amount::float8 as sum from shop_orders where id = ${id}`).toEqual([
    { sum: 10 },
  ])
  expect(await choose(presenters[1]!.id)).toMatchObject({ presenter_id: null, commission_amount: null })
  await db.sql`update shop_orders set status = 'submitted' where id = ${id}`
  expect(await choose(null)).toBeNull()
  // The commission test below expects exactly one line in each report, which leftover orders or
  // presenters would upset.
  await db.sql`delete from shop_orders`
  await db.sql`delete from presenters`
})

test('removing a referred person also removes the payments that came in from them', async () => {
  await db.sql`truncate presenter_referrals, presenter_payments`
  const pair = { presenter_email: coach, referred_email: otherCoach }
  const [person] = await db.sql`insert into presenter_referrals ${db.sql(pair)} returning id`
  // The third payment has the same presenter but another referred person, so it must survive the
  // removal.
  await db.sql`insert into presenter_payments ${db.sql([
    { ...pair, amount: 1 },
    { ...pair, amount: 2 },
    { ...pair, referred_email: 'x@example.test', amount: 3 },
  ])}`
  const remove = (me: string) =>
    db.as(me, async (sql) => (await sql`select remove_presenter_referral(${person!.id}) as paid`)[0]!.paid)
  // The calls run one after the other. The trainee gets null and removes nothing, the owner gets
  // the number of payments removed, and a second attempt finds no referral any more.
  expect([await remove(trainee), await remove(owner), await remove(owner)]).toEqual([null, 2, null])
  expect(await db.sql`select amount::int from presenter_payments`).toEqual([{ amount: 3 }])
})

test('a commission counts once the owner has confirmed the payment', async () => {
  const [presenter] = await db.sql`insert into presenters (name, pct) values ('אבי', 10) returning id`
  const order = {
    tg_chat_id: 1,
    product_id: 5,
    product_name: 'חלבון',
    presenter_id: presenter!.id,
    presenter_name: 'אבי כהן',
  }
  // Two units at 100 that cost 60 each leave a profit of 80, and 10 % of it is the commission of
  // 8.
  const sale = { ...order, product_price: 100, product_cost: 60, qty: 2, commission_amount: 8 }
  // Paid and shipped orders count, a submitted one is pending, and drafts and cancelled ones
  // appear nowhere. The shipped order has no cost, so its full 100 is profit: 200 + 100 is the
  // gross and 80 + 100 the profit.
  await db.sql`insert into shop_orders ${db.sql([
    { ...sale, status: 'paid' },
    { ...sale, status: 'submitted' },
    { ...sale, status: 'cancelled' },
    { ...sale, status: 'draft' },
    { ...sale, status: 'shipped', qty: 1, product_cost: null, commission_amount: null },
  ])}`
  const commissions = (who: string) => db.as(who, (sql) => sql`select * from v_presenter_commissions`)
  expect(await commissions(owner)).toEqual([
    {
      presenter_id: presenter!.id,
      presenter_name: 'אבי',
      markets: 'shop',
      current_pct: '10.00',
      orders: '2',
      gross: '300.00',
      profit: '180.00',
      commission: '8.00',
      pending_orders: '1',
      pending_commission: '8.00',
    },
  ])
  // While the presenter exists, the report shows their current name. Once they are deleted, it
  // falls back on the name stored in the order, and the sales stay.
  await db.sql`delete from presenters`
  expect(await commissions(owner)).toMatchObject([{ presenter_name: 'אבי כהן', current_pct: null }])
  expect(await commissions(coach)).toEqual([])
  await expect(commissions('guest')).rejects.toThrow('permission denied')

  // An unknown cost counts as zero in the sums, so the profit of 180 is too high by that amount;
  // missing_cost tells the reader so.
  expect(await db.as(owner, (sql) => sql`select * from v_product_profit`)).toEqual([
    {
      product_id: '5',
      product_name: 'חלבון',
      orders: '2',
      units: '3',
      revenue: '300.00',
      cost: '120.00',
      profit: '180.00',
      commissions: '8.00',
      missing_cost: true,
    },
  ])
})
