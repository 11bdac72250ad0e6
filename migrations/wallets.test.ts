/*
 * Calls the database's wallet functions as different people and checks the answers, the balances
 * and the ledger rows that result. Statements through `db.sql` set up data and read it back, while
 * `ask` runs one SQL expression as a given person, and `spend` and `refund` build on it. The tests
 * share one database, so the wallet tables are emptied and refilled before each of them. A coach's
 * balance is in `coach_tokens` and a self-serve trainee's is in `clients`, and many tests cover
 * both.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { whoMay } from '../tests/access.ts'
import { smallWorld } from '../tests/database.ts'
import { coach, deputy, otherCoach, otherTrainee, owner, trainee } from '../tests/people.ts'

const db = await smallWorld()

/**
 * Spread into the tables that no one writes to directly; the tests below change them through
 * database functions.
 */
const closed = { insert: 'nobody', update: 'nobody', delete: 'nobody' }

whoMay(db, {
  coach_tokens: {
    row: { coach_email: coach, balance: 1000 },
    change: { balance: 999 },
    read: 'coach owner',
    ...closed,
  },
  token_usage: {
    row: { coach_email: coach, amount: 100, kind: 'plan' },
    change: { amount: 0 },
    read: 'coach owner',
    ...closed,
  },
  client_token_spends: {
    row: { client_email: trainee, amount: 100 },
    change: { refunded_at: '2026-01-01' },
    read: 'trainee owner',
    ...closed,
  },
  token_requests: {
    row: { coach_email: coach, tokens: 500, price: 50 },
    // Takes the email from the person passed in, so that the row can name its sender instead of
    // the fixed coach.
    signed: (me) => ({ coach_email: me }),
    change: { status: 'approved' },
    read: 'coach owner',
    insert: 'coach other-coach deputy studio-coach', // trainees ask with request_client_tokens
    update: 'nobody', // the owner decides with decide_token_request
    delete: 'nobody',
  },
})

beforeEach(async () => {
  // Restarting the ids matters as much as emptying the tables: tests pass literal ids, such as
  // `refund(coach, 1)`. `coaches` and `clients` are not emptied, so a test that adds a coach has
  // to delete it again.
  await db.sql`truncate coach_tokens, private.charges, token_usage, client_token_spends, token_requests restart identity`
  await db.sql`insert into coach_tokens (coach_email, balance) values (${coach}, 1000)`
  // This balance is a column of a row that stays, so it is set back to 250 by an update.
  await db.sql`update clients set client_type = 'freelancer', tokens_balance = 250 where email = ${otherTrainee}`
})

/**
 * `question` becomes part of the SQL text, while `values` are bound to `$1`, `$2` and so on. The
 * result is the single value in the first row, so a function that returns a whole row has to be
 * wrapped, as `decide` does with `to_json`.
 */
const ask = (me: string, question: string, ...values: (string | number | null)[]) =>
  db.as(me, async (sql) => (await sql.unsafe(`select ${question} as answer`, values))[0]!.answer)
const spend = (me: string, amount: number | null, kind = 'plan') =>
  ask(me, 'spend_tokens($1, $2, $3)', amount, 'תוכנית אימון', kind)
const refund = (me: string, id: number) => ask(me, 'refund_own_tokens($1)', id)
/**
 * Reads only `token_usage`, so charges to a trainee's own credits don't appear here. The order by
 * id lets tests compare the whole list.
 */
const ledger = () => db.sql`select amount, kind, label, balance_after from token_usage order by id`

describe('AI work', () => {
  test('is paid down to the last credit, and no further', async () => {
    expect(await spend(coach, 1000)).toEqual({ ok: true, balance: 0, actor: 'coach', spend_id: 1 })
    expect(await spend(coach, 1)).toEqual({ ok: false, reason: 'insufficient', balance: 0 })
    // This coach has no row in `coach_tokens`, which counts as a balance of 0 and is not an error.
    expect(await spend(otherCoach, 1)).toEqual({ ok: false, reason: 'insufficient', balance: 0 })
    // One row for three attempts: a refused charge leaves no trace in the ledger.
    expect(await ledger()).toEqual([{ amount: 1000, kind: 'plan', label: 'תוכנית אימון', balance_after: 0 }])

    // The id is 2 because coaches and trainees share one numbering of charges, and the refusals
    // above used up no number.
    expect(await spend(otherTrainee, 100)).toEqual({
      ok: true,
      balance: 150,
      actor: 'freelancer',
      spend_id: 2,
    })
    expect(await spend(otherTrainee, 151)).toEqual({ ok: false, reason: 'insufficient', balance: 150 })
  })

  test('is paid from a trainee’s own credits while they wait to become a coach', async () => {
    // A pending coach has a row in `coaches` but still pays from `clients`: 250 − 100 = 150, with
    // the actor still 'freelancer'.
    await db.sql`insert into coaches ${db.sql({ email: otherTrainee, role: 'pending' })}`
    expect(await spend(otherTrainee, 100)).toMatchObject({ ok: true, balance: 150, actor: 'freelancer' })
    await db.sql`delete from coaches where email = ${otherTrainee}`
  })

  // Null needs its own case, because in SQL a comparison with null is not true, so a check like
  // `amount <= 0` alone would let it through.
  test.each([
    [trainee, 100, 'אין ארנק לחשבון הזה'],
    [coach, 0, 'סכום לא תקין'],
    [coach, -5, 'סכום לא תקין'],
    [coach, null, 'סכום לא תקין'],
  ])('asked for by %s at %s credits is refused: %s', async (me, amount, message) => {
    await expect(spend(me, amount)).rejects.toThrow(message)
  })

  test('charged in ten tabs at once never takes a wallet below zero', async () => {
    // Ten charges of 300 compete for 1000 credits. Three fit, for 900 in total, and a fourth would
    // need 1200, so 100 credits remain whichever calls win.
    const answers = await Promise.all(Array.from({ length: 10 }, () => spend(coach, 300)))
    expect(answers.filter((answer) => answer.ok)).toHaveLength(3)
    expect(await db.sql`select balance from coach_tokens`).toEqual([{ balance: 100 }])
    expect(await ledger()).toHaveLength(3)
  })
})

describe('a refund', () => {
  test('returns a charge once, even if it is asked for twice at once', async () => {
    await spend(coach, 100)
    // Both calls start before either is awaited. Either may win, so the answers are checked
    // without regard to order.
    const answers = await Promise.all([refund(coach, 1), refund(coach, 1)])
    expect(answers).toContainEqual({ ok: true, balance: 1000, refunded: 100 })
    expect(answers).toContainEqual({ ok: false, reason: 'not_refundable' })

    const { spend_id } = await spend(otherTrainee, 100)
    expect(await refund(otherTrainee, spend_id)).toEqual({ ok: true, balance: 250, refunded: 100 })
    expect(await refund(otherTrainee, spend_id)).toMatchObject({ ok: false })
    // The refunded spend keeps its row and is marked by `refunded_at`. A select without columns is
    // enough to count rows.
    expect(await db.sql`select from client_token_spends where refunded_at is not null`).toHaveLength(1)
  })

  test('to a trainee who has become a coach since goes to their wallet as a coach', async () => {
    const { spend_id } = await spend(otherTrainee, 100)
    await db.sql`insert into coaches ${db.sql({ email: otherTrainee, role: 'regular' })}`
    // The wallet as a coach starts empty, so the refund makes it 100. The 150 left in the
    // trainee's own balance is not carried over.
    expect(await refund(otherTrainee, spend_id)).toEqual({ ok: true, balance: 100, refunded: 100 })
    await db.sql`delete from coaches where email = ${otherTrainee}`
  })

  test('is not given to others, after 15 minutes, or for what was delivered', async () => {
    await spend(coach, 10)
    expect(await refund(otherCoach, 1)).toMatchObject({ ok: false })
    // Moves the charge past the 15-minute limit without waiting.
    await db.sql`update private.charges set created_at = now() - interval '16 minutes'`
    expect(await refund(coach, 1)).toMatchObject({ ok: false })
    await spend(coach, 500, 'photo_plan')
    await ask(coach, 'buy_autopilot_hours(1)')
    // Setting the balance to 5 makes the last check independent of what the autopilot hours cost:
    // if any of the refunds below went through, the balance would differ.
    await ask(owner, 'set_coach_tokens($1, 5)', coach)
    for (const id of [2, 3, 4])
      expect(await refund(coach, id)).toEqual({ ok: false, reason: 'not_refundable' })
    expect(await db.sql`select balance from coach_tokens`).toEqual([{ balance: 5 }])
  })
})

// Runs the same tests on both kinds of wallet. `full` is the balance that `beforeEach` sets, and
// `ledger` is here a table name that hides the function of the same name above.
describe.each([
  ['a coach', coach, 1000, 'token_usage'],
  ['a self-serve trainee', otherTrainee, 250, 'client_token_spends'],
])('a build of %s', (_who, me, full, ledger) => {
  // Without a kind, `undefined` is passed on and `spend` falls back to 'plan'.
  const press = (kind?: string) => spend(me, 100, kind)
  const close = (id: number) => ask(me, 'close_charge($1)', id)
  /** What a page does when it starts. */
  const start = () => ask(me, 'refund_open_charges()')
  // Looks for a coach's wallet first and falls back to the trainee's own balance, so one helper
  // serves both rows of the table above.
  const balance = async () =>
    (
      await db.sql`
        select coalesce((select balance from coach_tokens where coach_email = ${me}),
          (select tokens_balance from clients where email = ${me})) as now`
    )[0]!.now
  // Shifts every charge relative to its present time, so repeated calls add up: after two calls
  // the first charge is 62 minutes old.
  const later = () => db.sql`update private.charges set created_at = created_at - interval '31 minutes'`

  test('is refunded at the next start if it had no result, but not while it may still be running', async () => {
    await press()
    // The charge is too recent to be given up. When nothing is refunded, the balance in the answer
    // is null, not the current one.
    expect(await start()).toEqual({ refunded: 0, balance: null })
    await later()
    // Two pages start at once, and only one of them gets the refund; otherwise the balance would
    // exceed `full`.
    const answers = await Promise.all([start(), start()])
    expect(answers).toContainEqual({ refunded: 100, balance: full })
    expect(answers).toContainEqual({ refunded: 0, balance: null })
  })

  test('stays paid once its result is stored, even if that took long', async () => {
    await close((await press()).spend_id)
    await later()
    expect(await start()).toMatchObject({ refunded: 0 })
    const { spend_id } = await press()
    await later()
    expect(await start()).toMatchObject({ refunded: 100 })
    // The result arrives after the refund, so closing the charge takes the credits again, but only
    // once. For the coach: 1000, 900, 800, back to 900, then 800 after both calls.
    await Promise.all([close(spend_id), close(spend_id)])
    expect(await balance()).toBe(full - 200)
  })

  test('stays paid if its result was stored, even without an answer; otherwise it is refunded', async () => {
    const isOwn = ledger === 'client_token_spends'
    // Stores a plan together with the charges that paid for it, the way each kind of user does: a
    // trainee through `save_own_plan`, a coach by writing to `training_plans`. `seen` is the
    // update time the writer last saw. If the stored row has another one, the coach's statement
    // changes nothing and raises no error.
    const save = (plan: string, seen: string, charge: number) =>
      isOwn
        ? ask(me, `save_own_plan('training', $1::text::jsonb, $2, array[$3::bigint])`, plan, seen, charge)
        : db.as(
            me,
            (sql) => sql`insert into training_plans (client_email, plan, charges)
              values (${trainee}, ${plan}::text::jsonb, ${[charge]})
              on conflict (client_email) do update set plan = excluded.plan, charges = excluded.charges
              where training_plans.updated_at = ${seen}`,
          )
    const { spend_id } = await press()
    await save('["A"]', '-infinity', spend_id)
    // `close_charge` was never called: finding the charge on the stored plan is enough to refuse
    // the refund.
    expect(await refund(me, spend_id)).toEqual({ ok: false, reason: 'stored' })
    await later()
    expect(await start()).toMatchObject({ refunded: 0 })

    const late = (await press()).spend_id
    // '-infinity' doesn't match the time of the stored plan, so "B" is not saved and its charge
    // can still be refunded.
    await save('["B"]', '-infinity', late) // another plan is stored by now
    expect(await refund(me, late)).toMatchObject({ ok: true, refunded: 100 })
    expect(await balance()).toBe(full - 100)
  })

  test('that was delivered before it was charged is never open', async () => {
    // This kind is charged after delivery, so no later `close_charge` is needed to keep it paid.
    await press('photo_plan')
    await later()
    expect(await start()).toMatchObject({ refunded: 0 })
  })
})

describe('the owner', () => {
  test('adds to a coach’s wallet or sets its balance, and the ledger shows the difference', async () => {
    expect(await ask(owner, 'grant_coach_tokens($1, 500)', coach)).toBe(1500)
    expect(await ask(owner, "grant_coach_tokens($1, 500, 'referral', 'הפניית מאמן — רון')", deputy)).toBe(500)
    expect(await ask(owner, 'set_coach_tokens($1, 700)', coach)).toBe(700)
    expect(await ask(owner, 'set_coach_tokens($1, 0)', otherCoach)).toBe(0)
    // Amounts are counted as charges, so added credits are negative. Going from 1500 to 700 is
    // logged as 800, and setting an empty wallet to 0 still leaves a row with amount 0.
    expect(await ledger()).toEqual([
      { amount: -500, kind: 'purchase', label: 'רכישת טוקנים', balance_after: 1500 },
      { amount: -500, kind: 'referral', label: 'הפניית מאמן — רון', balance_after: 500 },
      { amount: 800, kind: 'admin_set', label: 'קביעת יתרה ידנית', balance_after: 700 },
      { amount: 0, kind: 'admin_set', label: 'קביעת יתרה ידנית', balance_after: 0 },
    ])
    // `beforeEach` doesn't reset this trainee's balance, so the 50 holds only as long as no
    // earlier test grants them credits.
    expect(await ask(owner, 'grant_client_tokens($1, 50)', trainee)).toBe(50)
    expect(await ask(owner, 'grant_client_tokens($1, 50)', trainee)).toBe(100)
  })

  // `$1` is the coach's email in every case, which is why a valid grant to a client ends in
  // "trainee not found".
  test.each([
    [owner, 'grant_coach_tokens($1, 0)', 'כמות לא תקינה'],
    [owner, 'set_coach_tokens($1, -1)', 'כמות לא תקינה'],
    [owner, 'grant_client_tokens($1, null)', 'כמות לא תקינה'],
    [owner, 'grant_client_tokens($1, 5)', 'המתאמן לא נמצא'],
    [coach, 'grant_coach_tokens($1, 5)', 'רק בעל הפלטפורמה טוען טוקנים'],
    [coach, 'set_coach_tokens($1, 5)', 'רק בעל הפלטפורמה טוען טוקנים'],
    [coach, 'grant_client_tokens($1, 5)', 'רק בעל הפלטפורמה טוען טוקנים'],
  ])('is the only one who can, and only with valid values: %s, %s: %s', async (me, question, message) => {
    await expect(ask(me, question, coach)).rejects.toThrow(message)
  })
})

test('a request for credits carries its sender’s own name, whatever was sent', async () => {
  const row = { coach_email: coach, coach_name: 'מיכל אברהם', tokens: 500, price: 50 }
  // `returning` shows the name as stored, which differs from the one sent, so the database
  // replaces it on insert.
  const asked = await db.as(coach, (sql) => sql`insert into token_requests ${sql(row)} returning coach_name`)
  expect(asked).toEqual([{ coach_name: 'רון לוי' }])
})

describe('the owner decides', () => {
  // `to_json` packs the returned row into one object, because `ask` reads a single value.
  const decide = async (id: number, status: string, me = owner) =>
    ask(me, 'to_json(decide_token_request($1, $2))', id, status)
  const balances = async () =>
    (
      await db.sql`select (select balance from coach_tokens where coach_email = ${coach}) as coach,
      (select tokens_balance from clients where email = ${otherTrainee}) as trainee`
    )[0]

  test('a request for credits once, even from two panels, and can take back only a rejection', async () => {
    await db.sql`insert into token_requests ${db.sql([
      { coach_email: coach, tokens: 1100, requester_kind: null },
      { coach_email: otherTrainee, tokens: 250, requester_kind: 'freelancer' },
    ])}`
    // Approval adds the credits once: 1000 + 1100 = 2100. The losing call reports the status it
    // found and a null balance.
    const answers = await Promise.all([decide(1, 'approved'), decide(1, 'approved')])
    expect(answers).toContainEqual({ done: true, status: 'approved', balance: 2100 })
    expect(answers).toContainEqual({ done: false, status: 'approved', balance: null })
    expect(await decide(1, 'pending')).toMatchObject({ done: false, status: 'approved' })
    expect(await decide(2, 'rejected')).toEqual({ done: true, status: 'rejected', balance: null })
    expect(await decide(2, 'approved')).toMatchObject({ done: false, status: 'rejected' })
    // A rejection moved no credits, so it can be reopened. The approval that follows adds 250 to
    // the trainee's 250.
    expect(await decide(2, 'pending')).toMatchObject({ done: true })
    expect(await decide(2, 'approved')).toMatchObject({ done: true, balance: 500 })
    expect(await balances()).toEqual({ coach: 2100, trainee: 500 })
    await expect(decide(1, 'approved', coach)).rejects.toThrow('רק בעל הפלטפורמה')
    // An unknown id raises no error; its status is null.
    expect(await decide(99, 'approved')).toMatchObject({ done: false, status: null })
  })

  test('nothing in favour of a coach who is gone, but can reject the request', async () => {
    await db.sql`insert into token_requests ${db.sql({ coach_email: 'gone@example.test', tokens: 500 })}`
    // The error undoes the whole decision, so the request is still open and can be rejected next.
    await expect(decide(1, 'approved')).rejects.toThrow('המאמן כבר לא במערכת')
    expect(await decide(1, 'rejected')).toMatchObject({ done: true })
    expect(await db.sql`select from coach_tokens where coach_email = 'gone@example.test'`).toHaveLength(0)
  })

  test('about the balance that was shown: a changed balance isn’t overwritten', async () => {
    expect(await ask(owner, 'grant_coach_tokens($1, 500)', coach)).toBe(1500)
    // The third argument is the balance the owner was looking at. It is 1500 by now, so a decision
    // based on 1000 is refused, while the next call names 1500 and succeeds.
    await expect(ask(owner, 'set_coach_tokens($1, 0, 1000)', coach)).rejects.toThrow('היתרה השתנתה')
    expect(await ask(owner, 'set_coach_tokens($1, 0, 1500)', coach)).toBe(0)
  })
})
