/*
 * Checks what follows from giving a coach a role, changing it, or removing the coach. Roles go
 * through set_coach_role, called as the owner, and the tests then read the credits, referrals,
 * studio slots, meetings and payments that the database changed along with it. Most steps are
 * repeated, raced or undone on purpose, to show that rewards come once and that a closed studio
 * stays closed. The tests share one database and run in order, so the last one removes the coach
 * whom the others need.
 */
import type { ISql as Sql } from 'postgres'
import { expect, test } from 'vitest'
import { smallWorld } from '../tests/database.ts'
import { coach, deputy, otherCoach, otherTrainee, owner, studioCoach, trainee } from '../tests/people.ts'

const db = await smallWorld()

test('a new role brings a studio, credits and the reward for whoever referred the coach, only once', async () => {
  // The shown role is the one that the owner saw when deciding. If the stored role is no longer
  // that one, the call changes nothing and answers with done false.
  const give = (role: string, shown: string | null, me = owner) =>
    db.as(
      me,
      async (sql) =>
        (await sql`select to_json(set_coach_role(${deputy}, ${role}, ${shown})) as answer`)[0]!.answer,
    )
  await db.sql`update coaches set referral_code = 'COFRIEND' where email = ${coach}`
  await db.sql`update coaches set role = 'pending', referred_by_code = 'COFRIEND' where email = ${deputy}`
  // Both calls claim to have seen 'pending', like a double click. Whichever comes second finds the
  // role changed, and since either can win, the answers are checked without their order.
  const answers = await Promise.all([give('studio_owner', 'pending'), give('studio_owner', 'pending')])
  expect(answers).toContainEqual({ done: true, role: 'studio_owner', credited: 2500, rewarded: 'רון לוי' })
  expect(answers).toContainEqual({ done: false, role: 'studio_owner', credited: null, rewarded: null })
  // A second payment would show here as 1000 or 5000.
  expect(await db.sql`select coach_email, balance from coach_tokens order by balance`).toEqual([
    { coach_email: coach, balance: 500 },
    { coach_email: deputy, balance: 2500 },
  ])
  expect(await db.sql`select name from studios where owner_email = ${deputy}`).toEqual([{ name: 'יעל כהן' }])
  // Credits and the reward belong to the first role after 'pending', so a later change brings
  // neither.
  expect(await give('regular', 'studio_owner')).toEqual({
    done: true,
    role: 'regular',
    credited: null,
    rewarded: null,
  })
  // A coach can't be sent back to waiting, and the refusal names the role as unknown. The next
  // line shows that a coach can't raise their own role.
  await expect(give('pending', 'regular')).rejects.toThrow('דרגה לא מוכרת')
  await expect(give('senior', 'regular', deputy)).rejects.toThrow('רק בעל הפלטפורמה')
})

test('a referral code counts as people type it, an unknown one is named, and a coach who returns brings no second reward', async () => {
  // Both codes hold characters that are easily confused: 1 with I, and 0 with O. The tests below
  // type them the wrong way round.
  await db.sql`update coaches set referral_code = 'CO1OX' where email = ${coach}`
  await db.sql`update clients set referral_code = 'DANA01' where email = ${trainee}`
  const back = 'back@example.test'
  const signUp = (referred_by_code: string) =>
    db.as(back, (sql) => sql`insert into coaches ${sql({ email: back, role: 'pending', referred_by_code })}`)
  // The refusal quotes the code, so that people can find their typing mistake.
  const unknown = 'קוד ההפניה "CO2" לא מוכר. בדוק אותו, או השאר את השדה ריק.'
  await expect(signUp('CO2')).rejects.toThrow(unknown)
  const sum = async () =>
    (await db.sql`select balance from coach_tokens where coach_email = ${coach}`)[0]!.balance
  const before = await sum()
  // The first round pays 500. The second deletes nothing of that memory: the same coach signs up
  // and is approved again, and the balance must still be 500 above the start.
  for (let time = 0; time < 2; time++) {
    // Lower case, a space, i for 1 and 0 for O still lead to CO1OX.
    await signUp('coi 0x')
    await db.as(owner, (sql) => sql`select set_coach_role(${back}, 'senior', 'pending')`)
    expect(await sum()).toBe(before + 500)
    await db.as(owner, (sql) => sql`delete from coaches where email = ${back}`)
  }

  await db.sql`update coaches set referral_code = 'CO3OTHER' where email = ${otherCoach}`
  // Coming back with another coach's code earns that coach nothing either.
  await signUp('CO3OTHER')
  const approve = (sql: Sql) => sql`select rewarded from set_coach_role(${back}, 'senior', 'pending')`
  expect(await db.as(owner, approve)).toEqual([{ rewarded: null }])
  // The list still names the coach who came back, but without a reward.
  const brought = (sql: Sql) => sql`select name, is_active, referral_rewarded from brought_coaches()`
  expect(await db.as(otherCoach, brought)).toEqual([
    { name: 'back', is_active: true, referral_rewarded: null }, // there will be none
  ])
  await db.sql`delete from coaches where email = ${back}`

  const add = (referred_by_code: string, me = coach) => {
    const period = { coaching_start: '2026-01-01', coaching_end: '2099-01-01' }
    const row = { email: 'friend@example.test', coach_email: me, referred_by_code, ...period }
    return db.as(me, (sql) => sql`insert into clients ${sql(row)} returning referred_by_code as code`)
  }
  // DANAO1 does match DANA01, but a trainee's code works only with that trainee's own coach. To
  // the other coach it is as unknown as a made-up one.
  await expect(add('DANAO1', otherCoach)).rejects.toThrow('לא מוכר') // another coach's trainee
  // The row keeps the code as it was issued, not as it was typed.
  expect(await add('danaoi')).toEqual([{ code: 'DANA01' }])
  expect(await db.sql`select referrer_email from referrals`).toEqual([{ referrer_email: trainee }])
  await db.sql`delete from clients where email = 'friend@example.test'`
})

test("a studio closes with its owner's role", async () => {
  await db.sql`update clients set sessions_remaining = 5 where email = ${trainee}`
  // The class is only an hour away, and due_punches is read right after the role changes. It has
  // to come back empty although the trainee has a booking.
  const [slot] = await db.sql`
    insert into studio_slots (owner_email, slot_start) values (${coach}, now() + interval '1 hour') returning id`
  const book = () =>
    db.as(
      trainee,
      (sql) =>
        sql`insert into studio_bookings ${sql({ slot_id: slot!.id, owner_email: coach, client_email: trainee })}`,
    )
  await book()
  await db.as(owner, (sql) => sql`select set_coach_role(${coach}, 'senior', 'studio_owner')`)
  expect(await db.sql`select * from due_punches()`).toHaveLength(0)
  // Puts the slots back to scheduled by hand, so that the refusal below can come only from the
  // owner's role and not from a cancelled class.
  await db.sql`update studio_slots set status = 'scheduled'`
  await expect(book()).rejects.toThrow('row-level security')
  const members = (me: string) => db.as(me, (sql) => sql`select email from studio_people()`)
  expect(await members(coach)).toEqual([])

  // Getting the role back opens the studio with its former members. Nobody has to be added again,
  // and the trainee can book the same slot once more.
  await db.as(owner, (sql) => sql`select set_coach_role(${coach}, 'studio_owner', 'senior')`)
  expect(await members(coach)).toEqual([{ email: trainee }])
  await book()
})

test('removing a coach cancels their meetings and classes, closes their studio, and rejects payments that wait for them', async () => {
  const row = { client_email: trainee, coach_email: coach }
  // One coming meeting with the coach, one past, and one of another coach. Only the first may be
  // cancelled.
  await db.sql`insert into coach_meetings ${db.sql([
    { ...row, starts_at: '2099-03-01' },
    { ...row, starts_at: '2026-03-01' },
    { client_email: otherTrainee, coach_email: otherCoach, starts_at: '2099-03-01' },
  ])}`
  const paid = (coach_email: string, status: string) => ({
    client_email: trainee,
    coach_email,
    status,
    type: 'payment',
    amount: 200,
  })
  // Approved, pending, and pending with another coach, in this order. The checks below sort by id
  // and rely on it.
  await db.sql`insert into client_debt_transactions
    ${db.sql([paid(coach, 'approved'), paid(coach, 'pending'), paid(otherCoach, 'pending')])}`
  await db.sql`update clients set sessions_remaining = 5 where email = ${trainee}`
  const [slot] = await db.sql`
    insert into studio_slots (owner_email, slot_start, max_trainees) values (${coach}, now() + interval '1 hour', 1) returning id`
  const place = { slot_id: slot!.id, owner_email: coach, client_email: trainee }
  await db.sql`insert into studio_bookings ${db.sql(place)}`
  await db.sql`insert into referrals ${db.sql({ coach_email: coach, referrer_email: otherTrainee, referee_email: trainee })}`
  await db.as(owner, (sql) => sql`delete from coaches where email = ${coach}`)

  // The removed coach is still signed in. Row-level security hides the referral from them, so both
  // statements succeed with 0 rows and raise no error.
  const reward = await db.as(coach, (sql) => sql`update referrals set status = 'rewarded'`)
  const removal = await db.as(coach, (sql) => sql`delete from referrals`)
  expect([reward.count, removal.count]).toEqual([0, 0])
  expect(await db.sql`select status from coach_meetings order by id`).toEqual([
    { status: 'cancelled' },
    { status: 'scheduled' },
    { status: 'scheduled' },
  ])
  expect(await db.sql`select status from client_debt_transactions order by id`).toEqual([
    { status: 'approved' },
    { status: 'rejected' },
    { status: 'pending' },
  ])
  // A trainee can't report a new payment to a coach who is gone. 42501 is the Postgres code for
  // insufficient privilege, which covers row-level security.
  const report = { ...paid(coach, 'pending'), amount: 100 }
  const late = db.as(trainee, (sql) => sql`insert into client_debt_transactions ${sql(report)}`)
  await expect(late).rejects.toMatchObject({ code: '42501' })
  // The debt itself outlives the coach, and is marked so that the trainee can tell.
  const left = (me: string) =>
    db.as(me, (sql) => sql`select coach_email as email from own_debts() where has_left`)
  expect([await left(trainee), await left(otherTrainee)]).toEqual([[{ email: coach }], []])
  const wasCoach = async (me: string) => (await db.as(me, (sql) => sql`select was_coach() as was`))[0]!.was
  expect([await wasCoach(coach), await wasCoach(otherCoach), await wasCoach(trainee)]).toEqual([
    true,
    false,
    false,
  ])
  // Somebody who was refused while still waiting for a role counts as a former coach too.
  await db.sql`insert into coaches (email, role) values ('refused@example.test', 'pending')`
  await db.sql`delete from coaches where email = 'refused@example.test'`
  expect(await wasCoach('refused@example.test')).toBe(true)
  expect(await db.sql`select * from due_punches()`).toHaveLength(0)
  // As in the studio test, the slots are reopened by hand, so that the missing coach alone must
  // stop the booking.
  await db.sql`update studio_slots set status = 'scheduled'`
  await expect(db.as(trainee, (sql) => sql`insert into studio_bookings ${sql(place)}`)).rejects.toThrow(
    'row-level security',
  )
  // A select without columns still returns one empty row for each match, so an empty answer means
  // that neither slots nor studio trainees can be reached.
  const reach = (sql: Sql) => sql`select from studio_slots union all select from studio_trainees()`
  expect([await db.as(trainee, reach), await db.as(studioCoach, reach)]).toEqual([[], []])
})
