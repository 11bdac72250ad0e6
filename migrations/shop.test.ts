import { expect, test } from 'vitest'
import { smallWorld } from '../tests/database.ts'
import { coach, otherCoach, owner, trainee } from '../tests/people.ts'
import { whoMay } from './access.ts'

const db = await smallWorld()

const ownerOnly = { read: 'owner', insert: 'owner', update: 'owner', delete: 'owner' }

whoMay(db, {
  intake_forms: {
    row: { full_name: 'נועה ברק', email: trainee },
    change: { payment_status: 'verified' },
    read: 'deputy owner',
    insert: 'nobody',
    update: 'owner',
    delete: 'nobody',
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
    read: 'guest trainee other-trainee coach other-coach deputy studio-coach owner',
  },
  shop_orders: { row: { tg_chat_id: 1 }, change: { status: 'paid' }, ...ownerOnly },
  tg_updates: { row: { update_id: 1 }, change: { update_id: 2 }, ...ownerOnly },
})

test('a coach with the role admin sees questionnaires and sponsors as the owner does', async () => {
  await db.sql`insert into intake_forms (full_name) values ('נועה ברק')`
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

test('drafts of the catalogue are the owner’s alone', async () => {
  await db.sql`insert into shop_products (name, visible) values ('טיוטה', false)`
  const drafts = (who: string) => db.as(who, async (sql) => (await sql`select from shop_products`).count)
  expect([await drafts('guest'), await drafts(coach), await drafts(owner)]).toEqual([0, 0, 1])
})

test('a commission is owed once the owner has confirmed the payment', async () => {
  const [presenter] = await db.sql`insert into presenters (name, pct) values ('אבי', 10) returning id`
  const order = {
    tg_chat_id: 1,
    product_id: 5,
    product_name: 'חלבון',
    presenter_id: presenter!.id,
    presenter_name: 'אבי כהן',
  }
  const sale = { ...order, product_price: 100, product_cost: 60, qty: 2, commission_amount: 8 }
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
  await db.sql`delete from presenters`
  expect(await commissions(owner)).toMatchObject([{ presenter_name: 'אבי כהן', current_pct: null }])
  expect(await commissions(coach)).toEqual([])
  await expect(commissions('guest')).rejects.toThrow('permission denied')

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
