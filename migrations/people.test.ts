/*
 * Checks who may read, insert, update and delete rows of clients, coaches and studio_coaches, and
 * which columns a person may change in a row open to them. The table passed to whoMay covers whole
 * rows, and the tests after it cover single columns. Statements sent through db.as run as the
 * named person, while db.sql prepares rows, reads them and puts them back. The tests share one
 * database, so a change that is accepted has to be undone before the next case, which is the work
 * of change.
 */
import { describe, expect, test } from 'vitest'
import { whoMay } from '../tests/access.ts'
import { smallWorld } from '../tests/database.ts'
import { coach, deputy, otherCoach, owner, studioCoach, trainee } from '../tests/people.ts'

const db = await smallWorld()

const period = { coaching_start: '2026-01-01', coaching_end: '2099-12-31' }

// An entry holds a sample row, a change to try and the people allowed to do each operation.
// Reading and writing differ on purpose: the deputy reads the trainee's row but can't update it,
// and the trainee updates it but can't delete it. In studio_coaches the row has coach as the
// studio's owner, who may delete the link, though nobody may insert or update one.
whoMay(db, {
  clients: {
    row: { email: trainee, coach_email: coach, studio_owner_email: coach, ...period },
    signed: (me) => ({ coach_email: me, studio_owner_email: null }), // nobody gets trainees by calling themselves a coach
    change: { phone: '050-1234567' },
    read: 'trainee coach deputy owner',
    insert: 'coach other-coach owner',
    update: 'trainee coach owner',
    delete: 'coach owner',
  },
  coaches: {
    row: { email: coach, role: 'studio_owner' },
    change: { phone: '050-1234567' },
    read: 'trainee coach deputy studio-coach owner',
    insert: 'owner',
    update: 'coach owner',
    delete: 'owner',
  },
  studio_coaches: {
    row: { studio_owner_email: coach, coach_email: studioCoach },
    change: { status: 'left' },
    read: 'coach studio-coach owner',
    insert: 'nobody',
    update: 'nobody',
    delete: 'coach owner',
  },
})

type Row = Record<string, unknown>
/**
 * 42501 is PostgreSQL's code for insufficient privilege. The message names the refused column, so
 * a case fails if the right update is refused because of the wrong field.
 */
const refused = (field: string) => ({ code: '42501', message: `אין הרשאה לשנות את השדה ${field}` })

/** Changes the row as this person, and then restores it. */
async function change(table: 'clients' | 'coaches', email: string, me: string, row: Row) {
  // The row is read outside the person's permissions, so before is complete even where they can't
  // see it. The id is split off and isn't written back.
  const [{ id, ...before }] = (await db.sql`select * from ${db.sql(table)} where email = ${email}`) as [Row]
  const changed = await db.as(
    me,
    (sql) => sql`update ${sql(table)} set ${sql(row)} where email = ${email} returning *`,
  )
  // A refused update throws above and never gets here, which is fine because a failed statement
  // has changed nothing. The row is found by its old address, so a row whose email was
  // successfully changed would not be restored.
  await db.sql`update ${db.sql(table)} set ${db.sql(before)} where email = ${email}`
  // If the policies hide the row from this person, the update matches nothing and throws no error.
  // The result is then undefined, which is why callers check for a truthy value.
  return changed[0]
}

describe('a trainee can change in their own row', () => {
  // The second value is either 'saved' or the column that the error must name. One forbidden
  // column refuses the whole update: name together with subscription_price saves neither.
  test.each<[Row, string]>([
    [
      { name: 'דנה', current_weight: '71.5', injuries: [{ note: 'ברך', by: 'client' }], period_active: true },
      'saved',
    ],
    [{ referral_code: 'DANA1' }, 'saved'],
    [{ coach_email: otherCoach }, 'coach_email'],
    [{ coach_email: trainee, subscription_price: 0 }, 'coach_email'], // they aren't their own coach: the old row decides
    [{ client_type: 'freelancer' }, 'client_type'],
    [{ tokens_balance: 500 }, 'tokens_balance'],
    [{ name: 'דנה', subscription_price: 0 }, 'subscription_price'],
    [{ sessions_remaining: 99 }, 'sessions_remaining'],
    [{ frozen_until: '2099-01-01' }, 'frozen_until'],
    [{ email: 'new@example.test' }, 'email'],
  ])('%j: %s', async (row, answer) => {
    // The promise is kept without awaiting it, so that one branch can read its result and the
    // other can expect it to reject.
    const attempt = change('clients', trainee, trainee, row)
    if (answer === 'saved') expect(await attempt).toMatchObject(row)
    else await expect(attempt).rejects.toMatchObject(refused(answer))
  })

  // The first code is stored directly, so the row already has one when the trainee tries to write
  // 'SECOND'. With no code stored, the same kind of change is accepted, as the 'DANA1' case shows.
  test('their referral code, but only once', async () => {
    await db.sql`update clients set referral_code = 'FIRST' where email = ${trainee}`
    await expect(change('clients', trainee, trainee, { referral_code: 'SECOND' })).rejects.toMatchObject(
      refused('referral_code'),
    )
  })

  test('the end of their freeze, and a period that may get shorter but never longer', async () => {
    await db.sql`update clients set frozen_until = current_date + 10 where email = ${trainee}`
    // Ending a freeze is allowed although setting frozen_until to a later date is refused. The
    // same update may move coaching_end to 2099-12-01, but not to 2100-01-01.
    const unfreeze = { frozen_until: null, freeze_blocked_until: '2099-07-30' }
    const later = change('clients', trainee, trainee, { ...unfreeze, coaching_end: '2100-01-01' })
    await expect(later).rejects.toMatchObject(refused('coaching_end'))
    expect(
      await change('clients', trainee, trainee, { ...unfreeze, coaching_end: '2099-12-01' }),
    ).toMatchObject({ frozen_until: null })
    // change has put the freeze back along with the rest of the row, so it must be cleared here or
    // the trainee stays frozen in the tests that follow.
    await db.sql`update clients set frozen_until = null where email = ${trainee}`
  })
})

test('a coach can’t change a trainee’s credits, self-serve state or address, but the owner can', async () => {
  const asCoach = (row: Row) => change('clients', trainee, coach, row)
  expect(
    await asCoach({ subscription_price: '350.00', sessions_remaining: 10, frozen_until: null }),
  ).toBeTruthy()
  const protectedRows: Row[] = [
    { tokens_balance: 500 },
    { freelancer_status: 'active' },
    { client_type: 'freelancer' },
    { email: 'new@example.test' },
  ]
  for (const row of protectedRows) {
    // These rows have one key each, so the first key is the column that the error must name.
    await expect(asCoach(row)).rejects.toMatchObject(refused(Object.keys(row)[0]!))
  }
  // Only the code is compared here, so this case doesn't fix which message a coach gets when
  // handing a trainee to somebody else.
  await expect(asCoach({ coach_email: otherCoach })).rejects.toMatchObject({ code: '42501' })
  expect(
    await change('clients', trainee, owner, { tokens_balance: 500, client_type: 'freelancer' }),
  ).toBeTruthy()

  // The same columns are protected on insert, otherwise a coach could add a trainee who already
  // has 500 tokens. Both attempts must fail, so the address is free for the second one.
  const add = (row: Row) =>
    db.as(
      coach,
      (sql) =>
        sql`insert into clients ${sql({ email: 'new@example.test', coach_email: coach, ...period, ...row })}`,
    )
  await expect(add({ tokens_balance: 500 })).rejects.toMatchObject(refused('tokens_balance'))
  await expect(add({ client_type: 'freelancer' })).rejects.toMatchObject(refused('client_type'))
})

test('a coach who is their own trainee changes that row as a coach', async () => {
  // This person matches both the trainee's and the coach's rules. The price change, refused to an
  // ordinary trainee, shows that the coach's rules win, while tokens_balance stays closed to both.
  await db.sql`insert into clients ${db.sql({ email: coach, coach_email: coach, ...period })}`
  expect(await change('clients', coach, coach, { subscription_price: 0 })).toBeTruthy()
  await expect(change('clients', coach, coach, { tokens_balance: 500 })).rejects.toMatchObject(
    refused('tokens_balance'),
  )
  // In another coach's team, they could read its chat and its league.
  await expect(change('clients', coach, coach, { coach_email: otherCoach })).rejects.toMatchObject(
    refused('coach_email'),
  )
})

describe('a coach can change in their own row', () => {
  // Autopilot is one-way for a coach: they may switch it off, but can neither switch it on nor set
  // its end date.
  test.each<[Row, string]>([
    [{ name: 'רון', plans: { monthly: 400 }, vat_rate: '17.00', referral_enabled: true }, 'saved'],
    [{ referral_code: 'RON1' }, 'saved'],
    [{ autopilot_active: false }, 'saved'],
    [{ autopilot_active: true }, 'autopilot_active'],
    [{ autopilot_until: '2099-01-01' }, 'autopilot_until'],
    [{ role: 'admin' }, 'role'],
    [{ presenter_first_pct: 90 }, 'presenter_first_pct'],
    [{ referral_rewarded: true }, 'referral_rewarded'],
    [{ referred_by_code: 'COFRIEND' }, 'referred_by_code'],
  ])('%j: %s', async (row, answer) => {
    const attempt = change('coaches', coach, coach, row)
    if (answer === 'saved') expect(await attempt).toMatchObject(row)
    else await expect(attempt).rejects.toMatchObject(refused(answer))
  })
})

describe('whoever signs up as a coach waits for the owner, and can’t give themselves anything', () => {
  // A null role is a case of its own, because comparing null in SQL gives neither true nor false
  // and can slip past a simple condition.
  test.each<[Row, boolean]>([
    [{ role: 'pending', name: 'חדש', referral_code: 'NEW1', acq_source: 'ads', vat_rate: 18 }, true],
    [{ role: 'senior' }, false],
    [{ role: null }, false],
    [{ role: 'pending', autopilot_until: '2099-01-01' }, false],
    [{ role: 'pending', recommended_rank: 1 }, false],
    [{ role: 'pending', is_presenter: true, presenter_first_pct: 50 }, false],
    [{ role: 'pending', email: 'somebody-else@example.test' }, false],
  ])('%j, accepted: %s', async (row, accepted) => {
    const me = 'newcomer@example.test'
    // The case's row is spread last, so its email replaces the signed-in address and tries a
    // sign-up in somebody else's name.
    const signUp = db.as(me, (sql) => sql`insert into coaches ${sql({ email: me, ...row })}`)
    if (accepted) expect((await signUp).count).toBe(1)
    else await expect(signUp).rejects.toMatchObject({ code: '42501' })
  })
})

test('update_own_last_seen records a trainee’s visit, and does nothing for anybody else', async () => {
  // Counts visits in the whole table, so the final 1 also shows that no other client's row was
  // touched.
  const seen = async () => (await db.sql`select last_seen from clients where last_seen is not null`).length
  await db.as(deputy, (sql) => sql`select update_own_last_seen()`)
  expect(await seen()).toBe(0)
  await db.as(trainee, (sql) => sql`select update_own_last_seen()`)
  expect(await seen()).toBe(1)
})
