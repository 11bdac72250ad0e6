/** Some amounts are defined both in SQL and in TypeScript. They must agree: pages promise what the database does. */
import { expect, test } from 'vitest'
import { AUTOPILOT_MOST_HOURS, autopilotCost, COACH_REFERRAL_REWARD } from '../domain/credits.ts'
import { PLAN_MONTHS } from '../domain/prices.ts'
import { CREDIT_PACK, SELF_SERVE_PLANS } from '../domain/self-serve.ts'
import { smallWorld } from '../tests/database.ts'
import { coach, deputy, otherCoach, otherTrainee, owner } from '../tests/people.ts'

/**
 * The database is created once and not reset between the tests, so rows pile up. The referral
 * check reads the balance of coach and the purchase check the charges of otherCoach, which keeps
 * their token rows apart.
 */
const db = await smallWorld()

/** Returns all quoted texts in a procedure's source, so that a value added only there is tested too. */
const wordsOf = async (procedure: string) => {
  // A misspelled procedure name gives no row, and reading its body then throws instead of quietly
  // testing an empty list.
  const [row] = await db.sql`select prosrc as body from pg_proc where proname = ${procedure}`
  return [...row!.body.matchAll(/'([^']+)'/g)].map(([, word]) => word as string)
}

test('the months of each plan type', async () => {
  // The plans come from the procedure and are compared with the whole of PLAN_MONTHS, so a plan
  // that only one side knows fails as surely as a different number of months.
  const rows =
    await db.sql`select plan, plan_months(plan) as months from unnest(${await wordsOf('plan_months')}::text[]) plan`
  expect(Object.fromEntries(rows.map(({ plan, months }) => [plan, months]))).toEqual(PLAN_MONTHS)
})

test('the credits and months of each self-serve track', async () => {
  // Drops quoted texts that aren't plain ASCII words, such as labels with spaces or Hebrew
  // letters, so that only possible keys are looked up.
  const keys = (await wordsOf('freelancer_plan_spec')).filter((word) => /^\w+$/.test(word))
  const rows =
    await db.sql`select distinct key, tokens, label from unnest(${keys}::text[]) key, freelancer_plan_spec(key) order by key`
  expect(rows.map((row) => ({ ...row }))).toEqual(SELF_SERVE_PLANS)

  for (const { key } of SELF_SERVE_PLANS) {
    const email = `${key}@example.test`
    await db.as('guest', (sql) => sql`select request_freelancer('x', ${email}, null, null, 'v1', ${key})`)
    await db.as(owner, (sql) => sql`select approve_freelancer(${email})`)
    // The first character of the key is cut off and the rest is read as months: a key like 'x3'
    // would have to end '3 months' after its start.
    const [row] =
      await db.sql`select coaching_end = coaching_start + ${`${key.slice(1)} months`}::interval as fits from clients where email = ${email}`
    expect([key, row!.fits]).toEqual([key, true])
  }
})

test('the price of a credit pack, and the reward for referring a coach', async () => {
  await db.sql`update clients set client_type = 'freelancer' where email = ${otherTrainee}`
  const asked = await db.as(otherTrainee, (sql) => sql`select request_client_tokens(1) as pack`)
  expect(asked[0]!.pack).toMatchObject({ tokens: CREDIT_PACK.tokens, price: CREDIT_PACK.price })
  const tooMany = db.as(otherTrainee, (sql) => sql`select request_client_tokens(${CREDIT_PACK.most + 1})`)
  await expect(tooMany).rejects.toThrow('כמות לא תקינה')

  await db.sql`update coaches set referral_code = 'RON' where email = ${coach}`
  await db.sql`update coaches set role = 'pending', referred_by_code = 'RON' where email = ${deputy}`
  await db.as(owner, (sql) => sql`select set_coach_role(${deputy}, 'regular', 'pending')`)
  expect(await db.sql`select balance from coach_tokens where coach_email = ${coach}`).toEqual([
    { balance: COACH_REFERRAL_REWARD },
  ])
})

test('the price of automatic replies, and the most hours of one purchase', async () => {
  // The balance is far above the cost, so that the refusal at the end comes from the limit on
  // hours and not from a lack of tokens.
  const funded = { coach_email: otherCoach, balance: 99_999 }
  await db.sql`insert into coach_tokens ${db.sql(funded)}`
  const buy = (hours: number) => db.as(otherCoach, (sql) => sql`select buy_autopilot_hours(${hours})`)
  const purchases = [1, AUTOPILOT_MOST_HOURS]
  // Bought one after another, because the charges are read by id and compared in this order.
  for (const hours of purchases) await buy(hours)
  const charged = await db.sql`select amount from token_usage where coach_email = ${otherCoach} order by id`
  expect(charged.map(({ amount }) => amount)).toEqual(purchases.map(autopilotCost))
  await expect(buy(AUTOPILOT_MOST_HOURS + 1)).rejects.toThrow('מקסימום')
})
