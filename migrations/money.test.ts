import { expect, test } from 'vitest'
import { smallWorld } from '../tests/database.ts'
import { coach, deputy, otherCoach, trainee } from '../tests/people.ts'
import { whoMay } from './access.ts'

const db = await smallWorld()

const friend = 'friend@example.test'
await db.sql`insert into clients (email, coach_email, coaching_start, coaching_end)
  values (${friend}, ${coach}, '2026-01-01', '2099-12-31')`

/** Whoever writes names himself as the coach, which makes him none. */
const asCoach = (me: string) => ({ coach_email: me })

whoMay(db, {
  client_packages: {
    row: { client_email: trainee, coach_email: coach, end_date: '2099-01-01' },
    signed: asCoach,
    change: { amount_paid: 100 },
    read: 'trainee coach owner',
    insert: 'coach owner',
    update: 'coach owner',
    delete: 'coach owner',
  },
  client_debt_transactions: {
    row: { client_email: trainee, coach_email: coach, type: 'payment', status: 'pending', amount: 100 },
    signed: (me) => (me === trainee ? {} : asCoach(me)),
    change: { status: 'approved' },
    read: 'trainee coach owner',
    insert: 'trainee coach owner',
    update: 'coach owner',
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
      period_start: '2026-01-01',
      period_end: '2026-02-01',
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
    signed: (me) => ({ senior_email: me }),
    change: { deputy_pct: 90 },
    read: 'coach deputy owner',
    insert: 'coach owner',
    update: 'coach owner',
    delete: 'coach owner',
  },
  split_settlements: {
    row: { senior_email: coach, deputy_email: deputy, amount: 100, direction: 'to_deputy' },
    signed: (me) => ({ senior_email: me }),
    change: { amount: 1 },
    read: 'coach deputy owner',
    insert: 'coach owner',
    update: 'coach owner',
    delete: 'coach owner',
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
    change: { status: 'paid' },
    read: 'trainee coach owner',
    insert: 'trainee coach owner',
    update: 'coach owner',
    delete: 'nobody',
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

test('a trainee reports a payment to his own coach, and nothing else', async () => {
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
  expect((await report({})).count).toBe(1)
  const refused = [
    { type: 'charge' },
    { status: 'approved' },
    { coach_email: otherCoach },
    { client_email: friend },
  ]
  for (const row of refused) await expect(report(row)).rejects.toMatchObject({ code: '42501' })
})

test('a former coach reads and deletes what he wrote, and writes nothing new', async () => {
  const debt = { client_email: friend, coach_email: coach, type: 'charge', amount: 100 }
  await db.as(coach, (sql) => sql`insert into client_debt_transactions ${sql(debt)}`)
  await db.sql`update clients set coach_email = ${otherCoach} where email = ${friend}`
  await expect(
    db.as(coach, (sql) => sql`insert into client_debt_transactions ${sql(debt)}`),
  ).rejects.toMatchObject({ code: '42501' })
  const deleted = await db.as(
    coach,
    (sql) => sql`delete from client_debt_transactions where client_email = ${friend}`,
  )
  expect(deleted.count).toBe(1)
})

test.each([
  [-1, 1000, 1000, 'expired'],
  [-1, 1000, 0, 'expired'],
  [0, 1000, 1, 'expiring'],
  [6, 0, 0, 'expiring'],
  [6, 1000, 0, 'pending'],
  [7, 1000, 500, 'active'],
  [90, 0, 0, 'active'], // free: there is nothing to wait for
])(
  'a package that ends in %i days, %i shekels of which %i are paid: %s',
  async (days, total, paid, status) => {
    const [row] = await db.sql`
    insert into client_packages (client_email, coach_email, end_date, amount_total, amount_paid, status)
    values (${trainee}, ${coach}, (now() at time zone 'Asia/Jerusalem')::date + ${days}::int, ${total}, ${paid}, 'whatever')
    returning status`
    expect(row!.status).toBe(status)
  },
)
