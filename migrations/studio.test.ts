/*
 * Checks the rules that the database itself keeps for studios: who may read and write each table,
 * how requests to teach a class affect each other, how orders and packages change a trainee's
 * sessions and period, and how classes are numbered in a week. Calls run in the role of a person
 * through db.as, while db.sql prepares rows and reads results around those roles. The tests share
 * one database and the rows with the ids 900 and 901 made at the top. Nothing resets these between
 * tests, so a test cleans up what would disturb later ones, and the order of the tests matters.
 */
import { beforeAll, beforeEach, describe, expect, test } from 'vitest'
import { whoMay } from '../tests/access.ts'
import { smallWorld } from '../tests/database.ts'
import { coach, otherCoach, otherTrainee, studioCoach, trainee } from '../tests/people.ts'

const db = await smallWorld()
await db.sql`update clients set sessions_remaining = 10`
// The id column is generated, so Postgres takes a fixed id only with "overriding system value".
// Known ids let the tables below refer to these rows without looking them up.
await db.sql`insert into studio_class_types (id, owner_email, name) overriding system value values (900, ${coach}, 'פילאטיס')`
// The start lies in the future, because requests for a class that has begun no longer count as
// waiting.
await db.sql`insert into studio_slots (id, owner_email, slot_start) overriding system value values (900, ${coach}, now() + interval '2 days')`
// A class without free places.
await db.sql`insert into studio_slots (id, owner_email, slot_start) overriding system value values (901, ${coach}, now() + interval '3 days')`
// This one booking is enough to fill the class. The rows for the waiting list below refer to it.
await db.sql`insert into studio_bookings (slot_id, owner_email, client_email) values (901, ${coach}, 'somebody@example.test')`
await db.sql`insert into studio_packages (id, owner_email, name, kind, sessions, price)
  overriding system value values (900, ${coach}, 'כרטיסייה', 'sessions', 10, 450)`

/**
 * Shared by the five tables that the studio's owner maintains: members and studio coaches see
 * them, but only the coach who owns the studio and the app's owner change them.
 */
const timetable = {
  read: 'trainee coach studio-coach owner',
  insert: 'coach owner',
  update: 'coach owner',
  delete: 'coach owner',
}

// Each entry pairs a sample row and a sample change with the roles that may do each operation.
// Bookings can't be deleted by anybody, and the punch log can only grow: its rows are neither
// updated nor deleted.
whoMay(db, {
  studios: { row: { owner_email: coach }, change: { name: 'הסטודיו' }, ...timetable },
  studio_class_types: {
    row: { owner_email: coach, name: 'יוגה' },
    change: { color: '#10b981' },
    ...timetable,
  },
  studio_recurring_classes: {
    row: { owner_email: coach, class_type_id: 900, weekday: 2, start_time: '18:30' },
    change: { active: false },
    ...timetable,
  },
  studio_slots: {
    row: { owner_email: coach, slot_start: '2030-01-01T10:00:00+00:00' },
    change: { visible: false },
    ...timetable,
  },
  studio_packages: {
    row: { owner_email: coach, name: 'שלושה חודשים', kind: 'period' },
    change: { active: false },
    ...timetable,
  },
  studio_coach_bookings: {
    row: { slot_id: 900, owner_email: coach, coach_email: studioCoach },
    // The row names studioCoach, but a coach asks in their own name, so the address has to follow
    // the person who is passed in.
    signed: (me) => ({ coach_email: me }),
    change: { status: 'approved' },
    read: 'coach studio-coach owner',
    insert: 'studio-coach',
    update: 'coach owner',
    delete: 'coach studio-coach owner',
  },
  studio_bookings: {
    row: { slot_id: 900, owner_email: coach, client_email: trainee, coach_email: studioCoach },
    change: { attended: false },
    read: 'trainee coach studio-coach owner',
    insert: 'trainee',
    update: 'coach studio-coach owner',
    delete: 'nobody',
  },
  studio_waitlist: {
    row: { slot_id: 901, owner_email: coach, client_email: trainee },
    change: { client_email: otherTrainee },
    read: 'trainee coach studio-coach owner',
    insert: 'trainee coach owner',
    update: 'nobody',
    delete: 'trainee coach owner',
  },
  studio_punch_log: {
    row: { owner_email: coach, client_email: trainee, delta: 1 },
    change: { delta: 5 },
    read: 'trainee coach owner',
    insert: 'coach owner',
    update: 'nobody',
    delete: 'nobody',
  },
  studio_package_orders: {
    row: { owner_email: coach, client_email: trainee, package_id: 900, status: 'requested' },
    change: { status: 'rejected' },
    read: 'trainee coach owner',
    insert: 'trainee coach owner',
    update: 'coach owner',
    delete: 'coach owner',
  },
})

test('approving one coach for a class rejects the other requests, even if two are approved at once', async () => {
  const other = 'second-coach@example.test'
  const asked = [studioCoach, other].map((coach_email) => ({ slot_id: 900, owner_email: coach, coach_email }))
  await db.sql`insert into studio_coach_bookings ${db.sql(asked)}`
  const approve = (who: string) =>
    db.as(
      coach,
      (sql) => sql`update studio_coach_bookings set status = 'approved' where coach_email = ${who}`,
    )
  // Both updates start before either has finished. If each looked only at the state before the
  // other, the class would end up with two approved coaches.
  await Promise.all([approve(studioCoach), approve(other)])
  // Sorted by status, because either of the two may win.
  const states = async () =>
    (await db.sql`select status from studio_coach_bookings order by status`).map(({ status }) => status)
  expect(await states()).toEqual(['approved', 'rejected'])
  // Slot 900 is used again by the next tests, which count on a class without requests.
  await db.sql`delete from studio_coach_bookings`
})

test('when an approved coach withdraws, the studio’s owner is told and the others’ requests wait again', async () => {
  const [other, declined] = ['second-coach@example.test', 'declined@example.test']
  const ask = (...people: string[]) =>
    db.sql`insert into studio_coach_bookings ${db.sql(people.map((coach_email) => ({ slot_id: 900, owner_email: coach, coach_email })))}`
  const decide = (who: string, status: string) =>
    db.as(coach, (sql) => sql`update studio_coach_bookings set status = ${status} where coach_email = ${who}`)
  // values() gives each row as a pair of address and status, which fromEntries turns into an
  // object, so the order of the rows doesn't matter.
  const states = async () =>
    Object.fromEntries(await db.sql`select coach_email, status from studio_coach_bookings`.values())
  const withdraw = () =>
    db.as(studioCoach, (sql) => sql`delete from studio_coach_bookings where coach_email = ${studioCoach}`)
  const notices = () => db.as(coach, (sql) => sql`select client_email, data from bell_notices()`)

  await ask(studioCoach, other, declined)
  // This rejection is a decision of the owner. The approval in the next line rejects the other
  // request only as a side effect, and the two kinds must be told apart later.
  await decide(declined, 'rejected')
  await decide(studioCoach, 'approved')
  await withdraw()
  // The withdrawal brings back the request that had lost to the approved coach. The one that the
  // owner declined stays rejected.
  expect(await states()).toEqual({ [other]: 'pending', [declined]: 'rejected' })
  const notice = { kind: 'teacher_withdrew', slot_id: 900, class: 'שיעור', is_waiting: true }
  expect(await notices()).toEqual([{ client_email: studioCoach, data: expect.objectContaining(notice) }])
  await decide(other, 'approved')
  // The same notice now says that nobody is waiting, so this value follows the present state of
  // the class and isn't fixed when the notice is written.
  expect((await notices())[0]!.data.is_waiting).toBe(false)

  // Another coach takes over, and the owner takes that back. Nobody needs to be told.
  await ask(studioCoach)
  await decide(studioCoach, 'approved')
  expect(await states()).toMatchObject({ [studioCoach]: 'approved', [other]: 'rejected' })
  // Taking the approval back has the same effect on the others as a withdrawal: the coach who was
  // pushed out waits again.
  await decide(studioCoach, 'rejected')
  expect(await states()).toEqual({ [studioCoach]: 'rejected', [other]: 'pending', [declined]: 'rejected' })
  await decide(studioCoach, 'approved')
  await decide(other, 'approved')
  await decide(other, 'rejected')
  // Here the roles are reversed. Approving the other coach pushed studioCoach out, and rejecting
  // that coach by hand makes studioCoach wait again, while the new rejection stays.
  expect(await states()).toEqual({ [studioCoach]: 'pending', [other]: 'rejected', [declined]: 'rejected' })
  // At this point the request is only pending. Withdrawing it leaves the class as it was, so the
  // number of notices stays at one.
  await withdraw()
  expect(await notices()).toHaveLength(1)
  await db.sql`truncate studio_coach_bookings, coach_notifications`
})

test('a studio’s owner sees how many requests wait: for packages, and for classes that haven’t begun', async () => {
  // One class lies in the past and one is cancelled. Together with slot 900 that makes three
  // pending requests, of which one may be counted.
  const begun = await db.sql`insert into studio_slots ${db.sql([
    { owner_email: coach, slot_start: '2026-01-01', status: 'scheduled' },
    { owner_email: coach, slot_start: '2099-01-01', status: 'cancelled' },
  ])} returning id`
  const asked = [{ id: 900 }, ...begun].map(({ id }) => ({
    slot_id: id,
    owner_email: coach,
    coach_email: studioCoach,
  }))
  await db.sql`insert into studio_coach_bookings ${db.sql(asked)}`
  const order = { owner_email: coach, client_email: trainee, package_id: 900 }
  // The active order is already dealt with, so one of the two counts.
  await db.sql`insert into studio_package_orders ${db.sql([
    { ...order, status: 'requested' },
    { ...order, status: 'active' },
  ])}`
  const waiting = async (me: string) => (await db.as(me, (sql) => sql`select * from studio_waiting()`))[0]
  expect(await waiting(coach)).toEqual({ orders: 1, teachers: 1 })
  // People without a studio get a row of zeros, not an empty result. That includes the coach and
  // the trainee who made the requests.
  for (const me of [studioCoach, trainee, otherCoach])
    expect(await waiting(me)).toEqual({ orders: 0, teachers: 0 })
  await db.sql`truncate studio_coach_bookings, studio_package_orders`
  // The slots can go only by their ids, since slots 900 and 901 are still needed.
  await db.sql`delete from studio_slots where id in ${db.sql(begun.map(({ id }) => id))}`
})

test('trainees see who was approved to teach a class, and coaches can’t approve themselves', async () => {
  await db.as(
    studioCoach,
    (sql) => sql`insert into studio_coach_bookings ${sql({ slot_id: 900, coach_email: studioCoach })}`,
  )
  // The same query gives the trainee nothing while the request is pending and one row after the
  // approval.
  const seen = () => db.as(trainee, (sql) => sql`select coach_email from studio_coach_bookings`)
  expect(await seen()).toHaveLength(0)
  await db.as(coach, (sql) => sql`update studio_coach_bookings set status = 'approved'`)
  expect(await seen()).toHaveLength(1)
  const approved = { slot_id: 900, coach_email: studioCoach, status: 'approved' }
  // The earlier request is removed first, so that the refusal below can't come from a duplicate
  // but has to come from the row policy.
  await db.sql`delete from studio_coach_bookings`
  await expect(
    db.as(studioCoach, (sql) => sql`insert into studio_coach_bookings ${sql(approved)}`),
  ).rejects.toThrow('row-level security')
})

test('a weekly class exists once on each day in Israel, and other studios can’t get in its way', async () => {
  const add = (start: string, owner = coach) =>
    db.as(
      owner,
      (sql) =>
        sql`insert into studio_slots ${sql({ owner_email: owner, recurring_id: 7, slot_start: start })}`,
    )
  // The other studio uses the same recurring_id on the same day. The classes of the first studio
  // must still be accepted.
  await add('2030-01-06T20:00:00Z', otherCoach)
  await add('2030-01-06T21:30:00Z') // Sunday, half an hour before midnight
  // Israel is two hours ahead of UTC in winter, so this is 00:30 on Monday. In UTC it falls on the
  // same date as the class before, and a rule based on UTC days would refuse it.
  await add('2030-01-06T22:30:00Z') // Monday
  // 12:00 on Monday in Israel: a second class of this template on the day that already has the one
  // at 00:30.
  await expect(add('2030-01-07T10:00:00Z')).rejects.toThrow('uq_slot_of_template')
})

test('a package order takes its content and price from the catalogue, whatever the trainee sent', async () => {
  const order = (row: object) =>
    db.as(
      trainee,
      (sql) =>
        sql`insert into studio_package_orders ${sql({ client_email: trainee, status: 'requested', ...row })}`,
    )
  // The trainee claims a price of 1, a thousand sessions and an order that is already applied. The
  // stored order has 450, 10 and false, which are the values of the catalogue and of a new order.
  await order({ package_id: 900, owner_email: coach, price: 1, sessions: 1000, applied: true })
  expect(
    await db.sql`select owner_email, name, kind, sessions, months, price, applied from studio_package_orders`,
  ).toEqual([
    {
      owner_email: coach,
      name: 'כרטיסייה',
      kind: 'sessions',
      sessions: 10,
      months: 0,
      price: 450,
      applied: false,
    },
  ])
  await expect(order({ package_id: 900 })).rejects.toThrow('כבר ממתינה לאישור') // on a second device
  // This switches off each package that exists now. The packages used further down are created
  // later, in beforeAll, and so aren't affected.
  await db.sql`update studio_packages set active = false`
  await expect(order({ package_id: 900, owner_email: coach })).rejects.toThrow('row-level security')
})

// The part up to the first dash or colon is cut off, so a later colon stays in the label. A blank
// day gives way to the name. Muscles count only as a list, with blank entries dropped and the rest
// trimmed. The hyphen inside a word doesn't separate anything, and a day with nothing after its
// dash stays whole. Without usable text, or for something that isn't an object, the label is null.
test.each([
  [{ day: 'יום א׳ — PUSH' }, 'PUSH'],
  [{ day: 'אימון 1 – רגליים: כבד' }, 'רגליים: כבד'],
  [{ day: ' ', name: 'אימון A: פלג גוף עליון ' }, 'פלג גוף עליון'],
  [{ day: 'פול-באדי', muscles: ['גב', ' ', 'יד קדמית '] }, 'גב, יד קדמית'],
  [{ day: 'אימון 2 —', muscles: [] }, 'אימון 2 —'],
  [{ day: 'פול-באדי', muscles: 'גב' }, 'פול-באדי'],
  [{ muscles: null }, null],
  [['PUSH'], null],
])('the label of the plan day %j is %s', async (day, label) => {
  // The JSON is sent as text and parsed in the database. Cast straight to jsonb, the driver could
  // encode the string a second time, and the function would get a JSON string instead of an
  // object.
  const [row] = await db.sql`select zv_split_label(${JSON.stringify(day)}::text::jsonb) as label`
  expect(row!.label).toBe(label)
})

test('a trainee’s classes are numbered through the week and get the days of the plan in turn', async () => {
  const days = [{ day: 'יום א׳ — PUSH' }, { day: 'יום ב׳ — PULL' }]
  await db.sql`insert into training_plans (client_email, plan) values (${trainee}, ${db.sql.json({ active: days, archive: [] })})`
  // Each booking gets a class of its own and the function returns the booking's id, by which the
  // results are matched and ordered below.
  const book = async (who: string, start: string, status = 'booked') => {
    const [slot] =
      await db.sql`insert into studio_slots (owner_email, slot_start) values (${coach}, ${start}) returning id`
    const row = { slot_id: slot!.id, owner_email: coach, client_email: who, status }
    const [booking] = await db.sql`insert into studio_bookings ${db.sql(row)} returning id`
    return booking!.id
  }
  await book(trainee, '2030-01-05T21:59:00Z') // Saturday night: the week before
  await book(trainee, '2030-01-05T22:00:00Z') // Sunday 00:00
  await book(trainee, '2030-01-08T10:00:00Z')
  // A cancelled booking takes no number, so Thursday is the third class of the week and not the
  // fourth.
  await book(trainee, '2030-01-09T10:00:00Z', 'cancelled')
  const thursday = await book(trainee, '2030-01-10T10:00:00Z')
  const friday = await book(trainee, '2030-01-11T10:00:00Z')
  const withoutPlan = await book(otherTrainee, '2030-01-10T11:00:00Z')

  // The range covers only Thursday and Friday, but the numbers count from the start of the week on
  // Sunday. The earlier classes matter although they aren't returned.
  const workouts = (who: string) =>
    db.as(
      who,
      (sql) =>
        sql`select * from studio_week_workouts('2030-01-10T00:00Z', '2030-01-12T00:00Z') order by booking_id`,
    )
  // With two days in the plan the third class starts again at day 1 and the fourth gets day 2. A
  // trainee without a plan still gets a number, with null for the rest.
  expect(await workouts(coach)).toEqual([
    { booking_id: thursday, seq: 3, split_day: 1, split_total: 2, label: 'PUSH' },
    { booking_id: friday, seq: 4, split_day: 2, split_total: 2, label: 'PULL' },
    { booking_id: withoutPlan, seq: 1, split_day: null, split_total: null, label: null },
  ])
  expect(await workouts(studioCoach)).toEqual([])
  await expect(db.as('guest', (sql) => sql`select studio_week_workouts(now(), now())`)).rejects.toThrow(
    'permission denied',
  )
})

describe('a package', () => {
  const member = 'member@example.test' // trains with another coach
  const change = (who: string, row: object) => db.sql`update clients set ${db.sql(row)} where email = ${who}`
  // The date is read as text, because the driver would otherwise turn it into a Date, which is
  // harder to compare and depends on time zones.
  const now = async (who: string) =>
    (
      await db.sql`select sessions_remaining as sessions, coaching_end::text as ends, client_type as type,
      studio_owner_email as studio from clients where email = ${who}`
    )[0]
  const packageOf = async (kind: string, row: object) => {
    const [added] =
      await db.sql`insert into studio_packages ${db.sql({ owner_email: coach, name: kind, kind, ...row })} returning id::int`
    return added!.id as number
  }
  // A direct gift by the studio, without a request. It returns the sessions and the end of the
  // period after the package was added.
  const give = (who: string, id: number, me = coach) =>
    db.as(
      me,
      (sql) =>
        sql`select sessions_remaining as sessions, coaching_end::text as ends from give_package(${who}, ${id})`,
    )
  const request = async (who: string, id: number) => {
    const row = { client_email: who, package_id: id, status: 'requested' }
    const [order] = await db.as(
      who,
      (sql) => sql`insert into studio_package_orders ${sql(row)} returning id::int`,
    )
    return order!.id as number
  }
  // Returns a row only if this call applied the order; otherwise the list is empty and there is no
  // error.
  const approve = (id: number, me = coach) =>
    db.as(me, (sql) => sql`select sessions_remaining as sessions from approve_package_order(${id})`)

  let ten: number
  let month: number
  // This runs after the tests above, so the new packages are active although the older ones were
  // switched off.
  beforeAll(async () => {
    ten = await packageOf('sessions', { sessions: 10 })
    month = await packageOf('period', { months: 1 })
    await db.sql`insert into clients ${db.sql({ email: member, coach_email: otherCoach, coaching_start: '2026-01-01', coaching_end: '2099-01-31' })}`
  })
  // Each test starts with three sessions and a period ending on 2099-01-31. The trainee belongs to
  // the coach but to no studio; the member is in the coach's studio but has another coach. Other
  // columns, such as is_asked, aren't reset.
  beforeEach(async () => {
    const row = { sessions_remaining: 3, coaching_end: '2099-01-31' }
    await change(trainee, { ...row, studio_owner_email: null, client_type: 'coaching' })
    await change(member, { ...row, studio_owner_email: coach, client_type: 'studio' })
  })

  test('adds to what the trainee has, and makes the studio owner’s own trainee a member', async () => {
    expect(await give(trainee, ten)).toEqual([{ sessions: 13, ends: '2099-01-31' }])
    // February 2099 has 28 days, so one month after 31 January would be 31 February, and the three
    // extra days run into March. Adding an interval in Postgres would stop at 28 February.
    expect(await give(trainee, month)).toEqual([{ sessions: 13, ends: '2099-03-03' }])
    expect(await now(trainee)).toMatchObject({ type: 'both', studio: coach })
    // A period that has run out is renewed from the present. Counted from the old end, the month
    // would be over in February 2020. Dates in ISO form can be compared as strings.
    await change(trainee, { coaching_end: '2020-01-01' })
    const [renewed] = await give(trainee, month)
    expect(renewed!.ends > new Date().toISOString().slice(0, 10)).toBe(true)
  })

  test.each([
    ['2099-01-31', 'both'],
    ['2020-01-01', 'studio'],
  ])('with workouts leaves somebody without a type the period that is running (%s)', async (ends, type) => {
    // Without a stored type the period decides: one that still runs makes the trainee 'both', one
    // that has ended leaves 'studio'.
    await change(trainee, { client_type: null, coaching_end: ends })
    await give(trainee, ten)
    expect(await now(trainee)).toMatchObject({ type })
  })

  test.each(['coaching', 'studio'])(
    'loses no day if a freeze of a %s trainee ends early',
    async (client_type) => {
      await change(trainee, { client_type, coaching_end: '2020-01-01', frozen_until: null })
      // The freeze is planned for 20 days, the month is bought during it, and then the freeze ends
      // on the same day. Taking the unused days back must not shorten the month that was just
      // bought.
      await db.sql`select set_freeze(${trainee}, current_date, current_date + 20)`
      await give(trainee, month)
      await db.sql`select set_freeze(${trainee}, current_date, null)`
      const [row] =
        await db.sql`select coaching_end - current_date as days from clients where email = ${trainee}`
      // The shortest month has 28 days, so this holds whatever the current date is.
      expect(row!.days).toBeGreaterThanOrEqual(28)
    },
  )

  // The actions are wrapped in functions because the table is built before beforeAll runs. At that
  // moment month has no value yet.
  test.each([
    ['they buy a period', 'both', () => give(trainee, month)],
    [
      'they leave the studio',
      'coaching',
      () => db.as(coach, (sql) => sql`select remove_from_studio(${trainee})`),
    ],
  ])(
    'the plan that a trainee had before they only held a punch card asks for nothing after %s',
    async (_, type, act) => {
      const plan = { plan_type: 'ליווי חודשי', subscription_price: 700, coaching_start: '2026-01-01' }
      // The old plan has a price and a start date, but as a 'studio' member the trainee isn't
      // charged for it. Both actions bring a type that includes coaching again.
      await change(trainee, { ...plan, auto_renew: true, studio_owner_email: coach, client_type: 'studio' })
      const owed = () =>
        db.as(coach, (sql) => sql`select balance, open_months from client_debts(${[trainee]})`)
      const before = await owed()
      await act()
      expect(await now(trainee)).toMatchObject({ type })
      // Neither the balance nor the number of open months may grow for the time in between.
      // Automatic renewal must be off too, or the old plan would go on by itself.
      expect(await owed()).toEqual(before)
      expect(await db.sql`select from clients where email = ${trainee} and auto_renew`).toHaveLength(0)
    },
  )

  test('is applied once, even if it is approved from two panels', async () => {
    const order = await request(member, ten)
    const answers = await Promise.all([approve(order), approve(order)])
    // One call gets the new total of 3 + 10, the other an empty list, which disappears in flat().
    // Applied twice, it would be 23 already.
    expect(answers.flat()).toEqual([{ sessions: 13 }])
    expect(await give(member, ten)).toEqual([{ sessions: 23, ends: '2099-01-31' }])
    // There are two orders although the member asked for one: the package that was given directly
    // is recorded as an active, applied order too.
    expect(
      await db.sql`select status, applied from studio_package_orders where client_email = ${member}`,
    ).toEqual(Array(2).fill({ status: 'active', applied: true }))
  })

  test('can be given only to own trainees and current members, and months only to own trainees', async () => {
    // The member trains with another coach, whose period the studio must not extend. Sessions are
    // allowed for the same person.
    await expect(give(member, month)).rejects.toThrow('חבילת ליווי מוחלת רק על מתאמנים שלך')
    await expect(give(otherTrainee, ten)).rejects.toThrow('המתאמן כבר לא רשום בסטודיו')
    await expect(give('nobody@example.test', ten)).rejects.toThrow('לקוח לא נמצא')
    await expect(give(member, ten, otherCoach)).rejects.toThrow('החבילה לא נמצאה')
    const order = await request(member, ten)
    expect(await approve(order, otherCoach)).toEqual([])
    // The member leaves between the request and the approval, so membership has to be checked
    // again when the order is approved.
    await change(member, { studio_owner_email: null })
    await expect(approve(order)).rejects.toThrow('המתאמן כבר לא רשום בסטודיו')
    await change(trainee, { is_asked: true })
    await expect(give(trainee, ten)).rejects.toThrow('עוד לא אישר') // or anybody could be given debts
    await change(trainee, { is_asked: false, studio_owner_email: otherCoach })
    await expect(give(trainee, ten)).rejects.toThrow('המתאמן רשום בסטודיו אחר')
    // The same rule holds for a direct update of the row, so a studio can't take over a trainee
    // without using a package.
    const take = db.as(
      coach,
      (sql) => sql`update clients set studio_owner_email = ${coach} where email = ${trainee}`,
    )
    await expect(take).rejects.toThrow('המתאמן רשום בסטודיו אחר')
    // The refused approval left the order open; it wasn't marked as active before the check
    // failed.
    expect((await db.sql`select status from studio_package_orders where id = ${order}`)[0]!.status).toBe(
      'requested',
    )
  })

  test('can be corrected by hand, unless they have changed since the caller saw them', async () => {
    // The caller passes the number they saw along with the new one, and the change is refused if
    // neither matches what is stored.
    const correct = (from: number, to: number, me = coach, who = member) =>
      db.as(me, (sql) => sql`select correct_sessions(${who}, ${from}, ${to})`)
    const { sessions } = (await now(member))!
    await correct(sessions, 15)
    // The stored number is already 15, so the repeated call succeeds without doing anything, even
    // though 3 is no longer current.
    await correct(sessions, 15) // its answer got lost, or another device stores the same
    await expect(correct(sessions, 14)).rejects.toThrow('הכרטיסייה השתנתה')
    await correct(15, 14)
    expect((await now(member))!.sessions).toBe(14)
    // The log holds 15 - 3 = 12 and 14 - 15 = -1, together 11, which is 14 - 3. An entry for the
    // repeated call would spoil the sum.
    expect(await db.sql`select sum(delta)::int as sum from studio_punch_log where reason = 'manual'`).toEqual(
      [{ sum: 14 - sessions }],
    )
    // The numbers match the member's, so only the relation decides: being the member's own coach
    // isn't enough, the trainee must be in the caller's studio, and members can't correct
    // themselves.
    for (const [me, who] of [
      [otherCoach, member],
      [coach, otherTrainee],
      [member, member],
    ] as const)
      await expect(correct(14, 15, me, who)).rejects.toThrow('המתאמן לא רשום בסטודיו שלך')
  })
})

test('a new studio coach is added completely, and never under an address that is in use', async () => {
  const add = (email: string) =>
    db.as(
      'server',
      async (sql) => (await sql`select add_studio_coach(${coach}, ${email}, ' נועם ') as added`)[0]!.added,
    )
  // The address is trimmed and put in lower case, so both calls mean the same coach. Repeating the
  // call is allowed while the account has no password yet.
  expect([await add(' Noam@Example.test'), await add('noam@example.test')]).toEqual([true, true])
  // The joins return a row only if the coach, the link to the studio and the account all exist.
  expect(
    await db.sql`select name, role, studio_owner_email from coaches c
      join studio_coaches on coach_email = c.email join identity.accounts a on a.email = c.email where c.email = 'noam@example.test'`,
  ).toEqual([{ name: 'נועם', role: 'regular', studio_owner_email: coach }])
  // With a password the new coach's account counts as in use, and adding it once more must now be
  // refused.
  await db.sql`update identity.accounts set password_hash = 'x'`
  // This account has no password, but it wasn't made by add_studio_coach. An existing account of
  // somebody else must not be turned into a studio coach.
  await db.sql`insert into identity.accounts (email) values ('visitor@example.test')`
  for (const email of ['noam@example.test', 'visitor@example.test', trainee, otherCoach, coach])
    expect([email, await add(email)]).toEqual([email, false])
})
