import type { TransactionSql } from 'postgres'
import { beforeEach, expect, test } from 'vitest'
import { smallWorld } from '../tests/database.ts'
import { coach, otherCoach, otherTrainee, studioCoach, trainee } from '../tests/people.ts'

const db = await smallWorld()

const full = 'השעה מלאה'
const usedUp = 'כל האימונים בכרטיסייה כבר משובצים'

/** Members of the studio. Each has ten sessions, and so does `trainee`. */
const [first, second, third] = ['first@example.test', 'second@example.test', 'third@example.test'] as const

beforeEach(async () => {
  await db.sql`truncate studio_slots, messages cascade`
  await db.sql`insert into clients (email, coach_email, coaching_start, coaching_end)
    select email, ${otherCoach}, '2026-01-01', '2099-12-31' from unnest(${[first, second, third]}::text[]) email
    on conflict do nothing`
  await db.sql`update clients set studio_owner_email = ${coach}, sessions_remaining = 10, frozen_until = null,
    no_show_count = 0 where email <> ${otherTrainee}`
})

async function newClass(places = 1, start = '2 days', more: object = {}): Promise<number> {
  const [row] =
    await db.sql`insert into studio_slots ${db.sql({ owner_email: coach, slot_start: new Date(), max_trainees: places, ...more })} returning id`
  await db.sql`update studio_slots set slot_start = now() + ${start}::interval where id = ${row!.id}`
  return row!.id
}

type Work = (sql: TransactionSql) => Promise<unknown>

const booking =
  (who: string, slot: number, more: object = {}): Work =>
  (sql) =>
    sql`insert into studio_bookings ${sql({ slot_id: slot, owner_email: coach, client_email: who, ...more })}`
const cancelling =
  (who: string, slot: number): Work =>
  (sql) =>
    sql`update studio_bookings set status = 'cancelled', cancelled_at = now()
      where slot_id = ${slot} and client_email = ${who} and status = 'booked'`

const book = (who: string, slot: number, more?: object) => db.as(who, booking(who, slot, more))
const cancel = (who: string, slot: number) => db.as(who, cancelling(who, slot))

/** Puts people on the waiting list, in this order. */
const wait = async (slot: number, ...people: string[]) => {
  for (const who of people)
    await db.as(
      who,
      (sql) =>
        sql`insert into studio_waitlist ${sql({ slot_id: slot, owner_email: coach, client_email: who })}`,
    )
}

const seats = async (slot: number) => {
  const rows =
    await db.sql`select client_email from studio_bookings where slot_id = ${slot} and status <> 'cancelled' order by id`
  const [{ booked_count } = { booked_count: 0 }] =
    await db.sql`select booked_count from studio_slots where id = ${slot}`
  expect(booked_count).toBe(rows.length)
  return rows.map((row) => row.client_email)
}

const waiting = async (slot: number) =>
  (await db.sql`select client_email from studio_waitlist where slot_id = ${slot} order by id`).map(
    (row) => row.client_email,
  )

test('a trainee can book only for themselves, and sets nothing but the class and its coach', async () => {
  const slot = await newClass()
  const sent = { punched: true, credited: true, attended: false, workout: 'רגליים', status: 'completed' }
  await book(trainee, slot, { owner_email: otherCoach, coach_email: studioCoach, ...sent })
  const [row] = await db.sql`select * from studio_bookings`
  expect(row).toMatchObject({
    owner_email: coach,
    coach_email: studioCoach,
    status: 'booked',
    punched: false,
  })
  expect(row).toMatchObject({ credited: false, attended: null, workout: null })

  // A trainee without a coach can't name somebody outside the studio either, who would learn about the booking.
  const other = await newClass()
  await db.sql`update clients set coach_email = '' where email = ${trainee}`
  await book(trainee, other, { coach_email: otherCoach })
  await db.sql`update clients set coach_email = ${coach} where email = ${trainee}`
  const [booking] = await db.sql`select coach_email from studio_bookings where slot_id = ${other}`
  expect(booking).toEqual({ coach_email: null })
  await expect(book(first, slot, { client_email: second })).rejects.toThrow('row-level security')
  await expect(book(otherTrainee, slot)).rejects.toThrow('row-level security')
  await expect(book(trainee, slot)).rejects.toThrow('duplicate')
})

test('a class that is full, has begun, is cancelled or is hidden can’t be booked', async () => {
  const slot = await newClass()
  await book(first, slot)
  await expect(book(trainee, slot)).rejects.toThrow(full)
  await expect(newClass(1, '-1 minute').then((slot) => book(trainee, slot))).rejects.toThrow(
    'השיעור כבר התחיל',
  )
  for (const state of [{ status: 'cancelled' }, { visible: false }]) {
    await expect(newClass(1, '1 day', state).then((slot) => book(trainee, slot))).rejects.toThrow('לא פתוח')
  }
})

test('booking needs a session on the card for each booking, and isn’t possible while frozen', async () => {
  await db.sql`update clients set sessions_remaining = 1, frozen_until = (now() at time zone 'Asia/Jerusalem')::date`
  await expect(newClass().then((slot) => book(trainee, slot))).rejects.toThrow('המנוי מוקפא')
  await db.sql`update clients set frozen_until = frozen_until - 1`

  // Neither booking uses a session: one was already charged, and the other class passed while the trainee was frozen.
  const before = await newClass(1, '-2 days')
  const punched = await newClass(1, '1 day')
  await db.sql`insert into studio_bookings ${db.sql([
    { slot_id: before, owner_email: coach, client_email: trainee, punched: false },
    { slot_id: punched, owner_email: coach, client_email: trainee, punched: true },
  ])}`
  await book(trainee, await newClass())
  await expect(newClass().then((slot) => book(trainee, slot))).rejects.toThrow(usedUp)
})

test('a trainee can book again after cancelling, and isn’t charged twice for the class', async () => {
  const slot = await newClass()
  await book(trainee, slot)
  await db.sql`update studio_bookings set punched = true`
  await db.sql`update clients set sessions_remaining = 0 where email = ${trainee}`
  await cancel(trainee, slot)
  await db.sql`insert into studio_waitlist ${db.sql({ slot_id: slot, owner_email: coach, client_email: trainee })}`
  await book(trainee, slot)
  expect(await db.sql`select status, punched from studio_bookings order by id`).toEqual([
    { status: 'cancelled', punched: true },
    { status: 'booked', punched: true },
  ])
  expect(await waiting(slot)).toEqual([])
})

test('once a class has begun, only the studio can cancel a booking, or trainees could attend for free', async () => {
  const slot = await newClass(1, '10 minutes')
  await book(trainee, slot)
  await db.sql`update studio_slots set slot_start = now() - interval '1 minute' where id = ${slot}`
  await expect(cancel(trainee, slot)).rejects.toThrow('השיעור כבר התחיל')
  const byStudio = db.as(
    coach,
    (sql) => sql`update studio_bookings set status = 'cancelled' where slot_id = ${slot}`,
  )
  expect((await byStudio).count).toBe(1)
})

test('a trainee can only cancel a booking, and nobody can move it to another trainee', async () => {
  const slot = await newClass()
  await book(trainee, slot, { coach_email: studioCoach })
  const change = (who: string, set: object) =>
    db.as(who, async (sql) => (await sql`update studio_bookings set ${sql(set)}`).count)
  await expect(change(trainee, { attended: true })).rejects.toThrow('רק לבטל')
  await expect(change(trainee, { status: 'cancelled', punched: false, workout: 'x' })).rejects.toThrow(
    'רק לבטל',
  )
  await expect(change(coach, { client_email: otherTrainee })).rejects.toThrow('למתאמן אחר')
  expect(await change(coach, { workout: 'גב' })).toBe(1)
  expect(await change(studioCoach, { attended: false })).toBe(1)
  await db.sql`update studio_coaches set status = 'left'`
  expect(await change(studioCoach, { attended: true })).toBe(0)
  await db.sql`update studio_coaches set status = 'active'`
  expect(await change(trainee, { status: 'cancelled', cancelled_at: new Date() })).toBe(1)
  await expect(change(trainee, { status: 'booked' })).rejects.toThrow('רק לבטל')
})

test('missed classes are counted, and an absence that is taken back isn’t', async () => {
  const slot = await newClass()
  await book(trainee, slot)
  const missed = async (attended: boolean | null) => {
    await db.as(coach, (sql) => sql`update studio_bookings set attended = ${attended}`)
    return (await db.sql`select no_show_count from clients where email = ${trainee}`)[0]!.no_show_count
  }
  expect([await missed(false), await missed(false), await missed(true), await missed(false)]).toEqual([
    1, 1, 0, 1,
  ])
  // One message for each absence, even if two devices mark it, and only from the trainee's own coach.
  const told = () =>
    db.sql`select content from messages where client_email = ${trainee} and content like '%לא הגעת%'`
  expect(await told()).toHaveLength(2)
  await db.sql`update clients set no_show_count = 0`
  expect(await missed(null)).toBe(0)
  await db.sql`update clients set coach_email = ${otherCoach} where email = ${trainee}`
  await missed(false)
  expect(await told()).toHaveLength(2)
  await db.sql`update clients set coach_email = ${coach} where email = ${trainee}`
})

test('a free place goes to whoever has waited longest and can take it; the others keep their position', async () => {
  const slot = await newClass()
  await book(trainee, slot)
  await wait(slot, first, second, third)
  await db.sql`update clients set frozen_until = current_date + 7 where email = ${first}`
  await db.sql`update clients set sessions_remaining = 1 where email = ${second}`
  await book(second, await newClass())
  await cancel(trainee, slot)
  expect(await seats(slot)).toEqual([third])
  expect(await waiting(slot)).toEqual([first, second])
  expect(await db.sql`select coach_email, client_email, sender_email, content from messages`).toEqual([
    {
      coach_email: otherCoach, // the trainee's own coach, whose chat they see
      client_email: third,
      sender_email: otherCoach,
      content: '🎉 התפנה מקום! שובצת אוטומטית לשיעור מרשימת ההמתנה — נתראה שם 💪',
    },
  ])
})

test('a trainee who was moved up is notified once, even by two parallel runs', async () => {
  const slot = await newClass()
  await book(trainee, slot)
  await wait(slot, first)
  await cancel(trainee, slot)
  const claim = () => db.as('server', (sql) => sql`select client_email, class from claim_moved_up()`)
  expect((await Promise.all([claim(), claim()])).flat()).toEqual([{ client_email: first, class: 'שיעור' }])
})

test('people can wait only for a full class that hasn’t begun, and not while frozen', async () => {
  const slot = await newClass()
  await expect(wait(slot, first)).rejects.toThrow('יש מקום בשיעור')
  await book(trainee, slot)
  await db.sql`update clients set frozen_until = current_date + 1 where email = ${first}`
  await expect(wait(slot, first)).rejects.toThrow('המנוי מוקפא')
  for (const [state, refusal] of [
    [{ visible: false }, 'לא פתוח'],
    [{ slot_start: new Date() }, 'כבר התחיל'],
  ] as const) {
    await db.sql`update studio_slots set ${db.sql(state)} where id = ${slot}`
    await expect(wait(slot, second)).rejects.toThrow(refusal)
    await db.sql`update studio_slots set visible = true where id = ${slot}`
  }
  expect(await waiting(slot)).toEqual([])
})

test('a deleted class of the weekly timetable loses its bookings and stays as cancelled', async () => {
  const slot = await newClass(1, '2 days', { recurring_id: 7 })
  await book(trainee, slot)
  await wait(slot, first)
  const remove: Work = (sql) => sql`select delete_class(${slot}) as done`
  expect(await db.as(otherCoach, remove)).toEqual([{ done: false }])
  expect(await atOnce([coach, remove], [second, booking(second, slot)])).toContain('לא פתוח')
  expect([await seats(slot), await waiting(slot)]).toEqual([[], []])
  expect(await db.sql`select status from studio_slots`).toEqual([{ status: 'cancelled' }])
  expect(await db.sql`select from messages`).toHaveLength(0)
  const single = await newClass()
  await db.as(coach, (sql) => sql`select delete_class(${single})`)
  expect(await db.sql`select from studio_slots where id = ${single}`).toHaveLength(0)
})

test('coaches who were paused or removed can’t read a studio’s bookings, not even of their own classes', async () => {
  const slot = await newClass(2)
  await book(first, slot, { coach_email: studioCoach })
  await book(second, slot, { coach_email: coach })
  const read = (who: string) =>
    db.as(who, (sql) => sql`select from studio_bookings`).then((rows) => rows.length)
  expect([await read(studioCoach), await read(coach)]).toEqual([2, 2])
  await db.sql`update studio_coaches set status = 'paused'`
  const [removed] = await db.sql`delete from coaches where email = ${coach} returning email, name, role`
  expect([await read(studioCoach), await read(coach)]).toEqual([0, 0])
  await db.sql`insert into coaches ${db.sql(removed!)}`
  await db.sql`update studio_coaches set status = 'active'`
})

test('a booking costs one session, even if two runs charge it, and none while the trainee is frozen', async () => {
  const [soon, later, begun, over] = [await newClass(), await newClass(), await newClass(), await newClass()]
  for (const slot of [soon, later, begun, over]) await book(trainee, slot)
  for (const [slot, start] of [
    [soon, '23 hours'],
    [later, '25 hours'],
    [begun, '-2 hours'],
    [over, '-4 hours'],
  ] as const)
    await db.sql`update studio_slots set slot_start = now() + ${start}::interval where id = ${slot}`
  const run = () =>
    db
      .as('server', (sql) => sql`select punch_booking(id) as done, id from due_punches() id`)
      .then((rows) => rows.map(({ done }) => done))
  await db.sql`update clients set frozen_until = current_date + 1`
  expect(await run()).toEqual(['frozen', 'frozen'])
  await db.sql`update clients set frozen_until = null, sessions_remaining = 1`
  expect((await Promise.all([run(), run()])).flat().filter((done) => done === 'punched')).toHaveLength(2)
  expect(await run()).toEqual([])
  expect(await db.sql`select sessions_remaining from clients where email = ${trainee}`).toEqual([
    { sessions_remaining: 0 },
  ])
  expect(await db.sql`select delta, reason, by_email from studio_punch_log`).toEqual(
    Array(2).fill({ delta: -1, reason: 'auto_punch_24h', by_email: 'system' }),
  )
})

test('a trainee who leaves a studio loses future places and keeps paid sessions, however they leave', async () => {
  const leave: [string, (who: string) => Promise<unknown>][] = [
    ['the studio removes them', (who) => db.as(coach, (sql) => sql`select remove_from_studio(${who})`)],
    [
      'their coach takes them out of the studio',
      (who) =>
        db.as(otherCoach, (sql) => sql`update clients set studio_owner_email = null where email = ${who}`),
    ],
    [
      'their coach deletes them',
      (who) => db.as(otherCoach, (sql) => sql`delete from clients where email = ${who}`),
    ],
  ]
  for (const [[how, go], who] of leave.map((way, n) => [way, [first, second, third][n]!] as const)) {
    const [taken, waited] = [await newClass(), await newClass()]
    await book(who, taken)
    await book(trainee, waited)
    await wait(waited, who)
    await go(who)
    expect([how, await seats(taken), await waiting(waited)]).toEqual([how, [], []])
    await cancel(trainee, waited)
  }
  expect(await db.sql`select sessions_remaining from clients where email in (${first}, ${second})`).toEqual(
    Array(2).fill({ sessions_remaining: 10 }),
  )
  const kept = await newClass()
  await book(trainee, kept)
  await db.as('server', (sql) => sql`select rename_coach_email(${coach}, 'renamed@example.test')`)
  expect(await seats(kept)).toEqual([trainee])
  await db.as('server', (sql) => sql`select rename_coach_email('renamed@example.test', ${coach})`)
})

test.each([
  ['has started', { slot_start: new Date(Date.now() - 60_000) }],
  ['is cancelled', { status: 'cancelled' }],
])('nobody is moved up into a class that %s', async (_, state) => {
  const slot = await newClass()
  await book(trainee, slot)
  await wait(slot, first)
  await db.sql`update studio_slots set ${db.sql(state)} where id = ${slot}`
  await db.as(coach, cancelling(trainee, slot))
  expect(await seats(slot)).toEqual([])
  expect(await waiting(slot)).toEqual([first])
  expect(await db.sql`select from messages`).toHaveLength(0)
})

test('deleting a class also deletes its bookings and its waiting list', async () => {
  const slot = await newClass()
  await book(trainee, slot)
  await wait(slot, first)
  await db.as(coach, (sql) => sql`delete from studio_slots where id = ${slot}`)
  expect(await db.sql`select from studio_bookings`).toHaveLength(0)
  expect(await waiting(slot)).toEqual([])
  expect(await db.sql`select from messages`).toHaveLength(0)
})

test('a trainee can wait only for classes of their own studio', async () => {
  const slot = await newClass(1, '1 day', { owner_email: otherCoach })
  await expect(wait(slot, trainee)).rejects.toThrow('row-level security')
})

/**
 * Runs the work of two people at the same moment, on two connections: the second begins before the first one's
 * transaction ends. Returns the result of the second, or its error message.
 */
async function atOnce([who, work]: [string, Work], other: [string, Work]): Promise<unknown> {
  let outcome!: Promise<unknown>
  await db.as(who, async (sql) => {
    await work(sql)
    let settled = false
    outcome = db.as(...other).catch((error) => error.message)
    outcome.then(() => (settled = true))
    const held = () =>
      db.sql`select from pg_stat_activity where datname = current_database() and wait_event_type = 'Lock'`
    while (!settled && !(await held()).length) await new Promise((done) => setTimeout(done, 5))
  })
  return outcome
}

test('only a studio’s owner and coaches can add members to it, and only its owner can remove any member', async () => {
  const give = (me: string, who: string, row: object) =>
    db.as(me, (sql) => sql`update clients set ${sql(row)} where email = ${who} returning email`)
  const refused = (field: string) => ({ code: '42501', message: `אין הרשאה לשנות את השדה ${field}` })
  const place = { studio_owner_email: coach, sessions_remaining: 99 }
  await expect(give(otherCoach, otherTrainee, place)).rejects.toMatchObject(refused('studio_owner_email'))
  await expect(give(otherCoach, first, { sessions_remaining: 99 })).rejects.toMatchObject(
    refused('sessions_remaining'),
  )
  await expect(
    db.as(
      otherCoach,
      (sql) =>
        sql`insert into clients ${sql({
          email: 'new@example.test',
          coach_email: otherCoach,
          coaching_start: '2026-01-01',
          coaching_end: '2099-01-01',
          ...place,
        })}`,
    ),
  ).rejects.toMatchObject(refused('studio_owner_email'))

  const [taken, waited] = [await newClass(), await newClass()]
  await book(first, taken)
  await book(second, waited)
  await wait(waited, first)
  const remove = (me: string) =>
    db.as(me, async (sql) => (await sql`select remove_from_studio(${first}) as done`)[0]!.done)
  expect([await remove(otherCoach), await remove(studioCoach), await remove(first)]).toEqual([
    false,
    false,
    false,
  ])
  expect(await remove(coach)).toBe(true)
  await cancel(second, waited)
  expect([await seats(taken), await seats(waited)]).toEqual([[], []])
  expect(await db.as(first, (sql) => sql`select my_studio()`)).toEqual([{ my_studio: null }])

  await db.sql`insert into studio_coaches (studio_owner_email, coach_email) values (${coach}, ${otherCoach})`
  expect(await give(otherCoach, first, place)).toHaveLength(1)
  await db.sql`delete from studio_coaches where coach_email = ${otherCoach}`
  expect(await give(otherCoach, first, { studio_owner_email: null })).toHaveLength(1)
})

test('two people who book the last place at the same moment don’t both get it', async () => {
  const slot = await newClass()
  expect(await atOnce([first, booking(first, slot)], [second, booking(second, slot)])).toContain(full)
  expect(await seats(slot)).toEqual([first])
})

test('two people who book at the same moment are both counted', async () => {
  const slot = await newClass(2)
  await atOnce([first, booking(first, slot)], [second, booking(second, slot)])
  expect(await seats(slot)).toEqual([first, second])
})

test('one session doesn’t pay for two classes that are booked at the same moment', async () => {
  await db.sql`update clients set sessions_remaining = 1 where email = ${first}`
  const slots = [await newClass(), await newClass()] as const
  expect(await atOnce([first, booking(first, slots[0])], [first, booking(first, slots[1])])).toContain(usedUp)
})

test('two people who cancel at the same moment free two places for people on the waiting list', async () => {
  const slot = await newClass(2)
  await book(first, slot)
  await book(second, slot)
  await wait(slot, trainee, third)
  await atOnce([first, cancelling(first, slot)], [second, cancelling(second, slot)])
  expect(await seats(slot)).toEqual([trainee, third])
  expect(await waiting(slot)).toEqual([])
})

test('a trainee who uses their last session elsewhere while being moved up stays on the waiting list', async () => {
  await db.sql`update clients set sessions_remaining = 1 where email = ${first}`
  const [slot, elsewhere] = [await newClass(), await newClass()]
  await book(second, slot)
  await wait(slot, first)
  await atOnce([first, booking(first, elsewhere)], [second, cancelling(second, slot)])
  expect(await seats(slot)).toEqual([])
  expect(await waiting(slot)).toEqual([first])
})
