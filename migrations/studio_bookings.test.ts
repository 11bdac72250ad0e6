/*
 * Checks what the database does when people book, cancel or wait for a studio class, and when a
 * place is filled from the waiting list or charged. The helpers from studioOf(db) act as a given
 * trainee, while db.as runs a query as one person and db.sql prepares and inspects rows. Refusals
 * are recognised by a fragment of their message, and row policies also show up as zero affected
 * rows. The tests share one database, so some of them put back the client, coach or studio rows
 * they changed. Later tests run two pieces of work through atOnce to check that simultaneous
 * changes still give one consistent result.
 */
import { expect, test } from 'vitest'
import { smallWorld } from '../tests/database.ts'
import { coach, otherCoach, otherTrainee, studioCoach, trainee } from '../tests/people.ts'
import { first, second, studioOf, third, type Work } from '../tests/studio.ts'

const db = await smallWorld()
const { newClass, booking, cancelling, book, cancel, wait, seats, waiting, atOnce } = studioOf(db)

const full = 'השעה מלאה'
const usedUp = 'כל האימונים בכרטיסייה כבר משובצים'

test('a trainee can book only for themselves, and sets nothing but the class and its coach', async () => {
  const slot = await newClass()
  // These values are sent along with a valid booking. The insert succeeds, but the stored row must
  // carry the defaults instead, so a trainee can't mark a class as paid or attended.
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
  // Gives the trainee their coach back, because the tests below use the same database.
  await db.sql`update clients set coach_email = ${coach} where email = ${trainee}`
  const [booking] = await db.sql`select coach_email from studio_bookings where slot_id = ${other}`
  expect(booking).toEqual({ coach_email: null })
  await expect(book(first, slot, { client_email: second })).rejects.toThrow('row-level security')
  await expect(book(otherTrainee, slot)).rejects.toThrow('row-level security')
  // The trainee still holds an active booking for this class from the start of the test, so a
  // second one is a duplicate.
  await expect(book(trainee, slot)).rejects.toThrow('duplicate')
})

test('a class that is full, has begun, is cancelled or is hidden can’t be booked', async () => {
  // Without arguments a class has one place, so a single booking fills it.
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
  // frozen_until is inclusive: with today's date the membership is still frozen, and one day less
  // ends it. The date is taken in Israel's time zone, because around midnight the server's own
  // date may differ.
  await db.sql`update clients set sessions_remaining = 1, frozen_until = (now() at time zone 'Asia/Jerusalem')::date`
  await expect(newClass().then((slot) => book(trainee, slot))).rejects.toThrow('המנוי מוקפא')
  await db.sql`update clients set frozen_until = frozen_until - 1`

  // Neither booking uses a session: one was already charged, and the other class passed while the trainee was frozen.
  const before = await newClass(1, '-2 days')
  const punched = await newClass(1, '1 day')
  // Inserted directly, since a trainee can't book a class that has begun, and a trainee's own
  // booking is stored with punched false.
  await db.sql`insert into studio_bookings ${db.sql([
    { slot_id: before, owner_email: coach, client_email: trainee, punched: false },
    { slot_id: punched, owner_email: coach, client_email: trainee, punched: true },
  ])}`
  // The card holds 1 session and no upcoming booking still has to be paid, so this one fits. It
  // then claims that session, and the next attempt finds 1 - 1 = 0 left.
  await book(trainee, await newClass())
  await expect(newClass().then((slot) => book(trainee, slot))).rejects.toThrow(usedUp)
})

test('a trainee can book again after cancelling, and isn’t charged twice for the class', async () => {
  const slot = await newClass()
  await book(trainee, slot)
  await db.sql`update studio_bookings set punched = true`
  // With an empty card, the new booking can only succeed if it needs no further session.
  await db.sql`update clients set sessions_remaining = 0 where email = ${trainee}`
  await cancel(trainee, slot)
  // The cancelled class has a free place again, and joining the list the usual way is refused
  // then, so the row is inserted directly.
  await db.sql`insert into studio_waitlist ${db.sql({ slot_id: slot, owner_email: coach, client_email: trainee })}`
  await book(trainee, slot)
  // Booking again adds a second row and keeps the cancelled one as history. The new row takes over
  // punched, which is what prevents another charge.
  expect(await db.sql`select status, punched from studio_bookings order by id`).toEqual([
    { status: 'cancelled', punched: true },
    { status: 'booked', punched: true },
  ])
  expect(await waiting(slot)).toEqual([])
})

test('once a class has begun, only the studio can cancel a booking, or trainees could attend for free', async () => {
  const slot = await newClass(1, '10 minutes')
  await book(trainee, slot)
  // The class has to lie ahead while it is booked, so its start is moved into the past only
  // afterwards.
  await db.sql`update studio_slots set slot_start = now() - interval '1 minute' where id = ${slot}`
  await expect(cancel(trainee, slot)).rejects.toThrow('השיעור כבר התחיל')
  const byStudio = db.as(
    coach,
    (sql) => sql`update studio_bookings set status = 'cancelled' where slot_id = ${slot}`,
  )
  // An update that row-level security filters out raises no error and just affects 0 rows, so the
  // count is what proves that the coach's cancellation went through.
  expect((await byStudio).count).toBe(1)
})

test('a trainee can only cancel a booking, and nobody can move it to another trainee', async () => {
  const slot = await newClass()
  await book(trainee, slot, { coach_email: studioCoach })
  // There is no where clause: the update reaches whichever bookings this person may change. A
  // count of 0 means that no row was within reach, whereas a forbidden change to a reachable row
  // throws.
  const change = (who: string, set: object) =>
    db.as(who, async (sql) => (await sql`update studio_bookings set ${sql(set)}`).count)
  await expect(change(trainee, { attended: true })).rejects.toThrow('רק לבטל')
  // A permitted cancellation doesn't carry other changes with it: the whole update is refused.
  await expect(change(trainee, { status: 'cancelled', punched: false, workout: 'x' })).rejects.toThrow(
    'רק לבטל',
  )
  await expect(change(coach, { client_email: otherTrainee })).rejects.toThrow('למתאמן אחר')
  expect(await change(coach, { workout: 'גב' })).toBe(1)
  expect(await change(studioCoach, { attended: false })).toBe(1)
  await db.sql`update studio_coaches set status = 'left'`
  // The booking still names this coach, but once their place in the studio has the status left,
  // they no longer reach the row.
  expect(await change(studioCoach, { attended: true })).toBe(0)
  await db.sql`update studio_coaches set status = 'active'`
  expect(await change(trainee, { status: 'cancelled', cancelled_at: new Date() })).toBe(1)
  // Cancelling is final for the trainee's row. Whoever wants the place back has to make a new
  // booking, which goes through the checks for booking.
  await expect(change(trainee, { status: 'booked' })).rejects.toThrow('רק לבטל')
})

test('missed classes are counted, and an absence that is taken back isn’t', async () => {
  const slot = await newClass()
  await book(trainee, slot)
  const missed = async (attended: boolean | null) => {
    await db.as(coach, (sql) => sql`update studio_bookings set attended = ${attended}`)
    return (await db.sql`select no_show_count from clients where email = ${trainee}`)[0]!.no_show_count
  }
  // Marking the same absence twice counts once, so the second false stays at 1. Taking it back
  // gives 0, and the last false counts again.
  expect([await missed(false), await missed(false), await missed(true), await missed(false)]).toEqual([
    1, 1, 0, 1,
  ])
  // One message for each absence, even if two devices mark it, and only from the trainee's own coach.
  const told = () =>
    db.sql`select content from messages where client_email = ${trainee} and content like '%לא הגעת%'`
  // The four marks contain two changes to absent, the first and the last, hence two messages. The
  // repeated mark in between sends none.
  expect(await told()).toHaveLength(2)
  await db.sql`update studio_slots set slot_start = slot_start - interval '4 months'`
  await db.sql`select private.clear_old()`
  const [now] = await db.sql`select no_show_count from clients where email = ${trainee}`
  // Once the class is four months old and the clean-up has run, the count is 0. Taking the absence
  // back after that must not push it down to -1.
  expect([now!.no_show_count, await missed(null)]).toEqual([0, 0])
  // The studio's owner is no longer this trainee's own coach, so marking an absence adds no third
  // message.
  await db.sql`update clients set coach_email = ${otherCoach} where email = ${trainee}`
  await missed(false)
  expect(await told()).toHaveLength(2)
  await db.sql`update clients set coach_email = ${coach} where email = ${trainee}`
})

test('a free place goes to whoever has waited longest and can take it; the others keep their position', async () => {
  const slot = await newClass()
  await book(trainee, slot)
  await wait(slot, first, second, third)
  // The first in line is frozen, and the second has one session that a booking for another class
  // already claims. The place therefore falls to the third.
  await db.sql`update clients set frozen_until = current_date + 7 where email = ${first}`
  await db.sql`update clients set sessions_remaining = 1 where email = ${second}`
  await book(second, await newClass())
  await cancel(trainee, slot)
  expect(await seats(slot)).toEqual([third])
  // Being passed over costs nothing: both stay on the list in their old order, ready for the next
  // free place.
  expect(await waiting(slot)).toEqual([first, second])
  expect(await db.sql`select coach_email, client_email, sender_email, content from messages`).toEqual([
    {
      coach_email: otherCoach, // the trainee's own coach, whose chat they see
      client_email: third,
      sender_email: otherCoach,
      content: expect.stringMatching(
        /^🎉 התפנה מקום! שובצת אוטומטית לשיעור מרשימת ההמתנה — נתראה שם 💪\nשיעור · יום \S+, \d+\.\d+, \d\d:\d\d\n/,
      ),
    },
  ])
})

test('the message about a free place names the class and its time in Israel', async () => {
  const [type] =
    await db.sql`insert into studio_class_types ${db.sql({ owner_email: coach, name: 'יוגה' })} returning id`
  // The class has both a type and a title of its own. The message must use the type's name, so the
  // old title may not appear in it.
  const slot = await newClass(1, '2 days', { class_type_id: type!.id, title: 'שם ישן' })
  await book(trainee, slot)
  await wait(slot, first)
  // 22:30 UTC on 2 January is 00:30 on 3 January in Israel, where winter time is two hours ahead.
  // A message built from UTC would name the wrong day as well as the wrong hour.
  await db.sql`update studio_slots set slot_start = '2099-01-02T22:30Z' where id = ${slot}`
  await cancel(trainee, slot)
  const [message] = await db.sql`select content from messages`
  expect(message!.content.split('\n').slice(1)).toEqual([
    'יוגה · יום שבת, 3.1, 00:30',
    'לא מגיע? אפשר לבטל באפליקציה עד 24 שעות לפני השיעור, והאימון יישאר בכרטיסייה.',
  ])
})

// In 2027, 13 January is a Wednesday.
test.each([
  ['a Wednesday’s class, the evening before it is charged at 08:30', '13 08:30', '11 20:31', true],
  ['a Wednesday’s class, earlier that evening', '13 08:30', '11 20:29', false],
  ['a Sunday’s class, on Friday before the Sabbath', '17 08:30', '15 16:00', true],
  ['a Sunday’s class, on Thursday noon', '17 08:30', '14 12:00', false],
  ['a class at midnight, still Saturday in UTC', '17 00:30', '14 13:00', true],
  ['a Monday’s class, on Saturday evening', '18 08:30', '16 20:00', false],
])('moving up into %s (starts %s, at %s): short notice is %s', async (_, start, at, isShort) => {
  // For the Wednesday class at 08:30 on the 13th, the limit lies 36 hours earlier, at 20:30 on the
  // 11th: 20:31 is short notice and 20:29 isn't. Sunday classes have an earlier limit, since
  // Friday 16:00 counts as short although it is 40.5 hours ahead.
  const moment = (text: string) => `2027-01-${text} Asia/Jerusalem`
  // Casting to text first lets Postgres itself read the time with its zone name.
  const [row] =
    await db.sql`select private.is_short_notice(${moment(start)}::text::timestamptz, ${moment(at)}::text::timestamptz) as short`
  expect(row).toEqual({ short: isShort })
})

test('whoever is moved up shortly before a class is charged pays when it begins, and until then cancels for free', async () => {
  // Stands in for one run of the charging job: it charges whichever bookings are due at that
  // moment.
  const punch = () => db.as('server', (sql) => sql`select punch_booking(id) from due_punches() id`)
  const left = async (who: string) =>
    (await db.sql`select sessions_remaining as left from clients where email = ${who}`)[0]!.left
  // Leaves first in a class with one place that they got from the waiting list, not by booking it
  // themselves. How far ahead the class starts decides whether this was short notice.
  const movedUp = async (start: string) => {
    const slot = await newClass(1, start)
    await book(trainee, slot)
    await wait(slot, first)
    await cancel(trainee, slot)
    expect(await seats(slot)).toEqual([first])
    return slot
  }
  const late = await movedUp('12 minutes')
  const [told] = await db.sql`select content from messages`
  expect(told!.content).toMatch(/לבטל באפליקציה עד תחילת השיעור/)
  expect(await db.as('server', (sql) => sql`select pays_at_start from claim_moved_up()`)).toEqual([
    { pays_at_start: true },
  ])
  // An ordinary booking 12 minutes before the start would be due by now. This one pays only at the
  // start, so the run takes nothing and cancelling leaves all 10 sessions.
  await punch()
  await cancel(first, late)
  expect(await left(first)).toBe(10)
  await book(first, late) // by themselves: as everybody
  await punch()
  expect(await left(first)).toBe(9)
  // This cancellation comes after the charge. When first is moved up into the same class again,
  // the session already paid covers it, so the card stays at 9 even after the class begins.
  await cancel(first, late)
  await book(trainee, late)
  await wait(late, first)
  await cancel(trainee, late)
  expect(await seats(late)).toEqual([first]) // a class that was paid once isn't paid again
  await db.sql`update studio_slots set slot_start = now() - interval '1 minute' where id = ${late}`
  await punch()
  expect(await left(first)).toBe(9)

  const attended = await movedUp('25 hours')
  // 25 - 2 = 23 hours remain, which is past the point where ordinary bookings are charged. The
  // card stays at 9 because first was moved up at short notice, and drops to 8 only at the start.
  await db.sql`update studio_slots set slot_start = slot_start - interval '2 hours' where id = ${attended}` // a night passes
  await punch()
  expect(await left(first)).toBe(9)
  await db.sql`update studio_slots set slot_start = now() - interval '1 minute' where id = ${attended}`
  await punch()
  expect(await left(first)).toBe(8)

  const early = await movedUp('61 hours')
  // 61 hours was early enough to count as normal notice. With 61 - 38 = 23 hours left, the booking
  // is charged like any other, before the class begins.
  await db.sql`update studio_slots set slot_start = slot_start - interval '38 hours' where id = ${early}`
  await punch()
  expect(await left(first)).toBe(7)
})

test('a trainee who was moved up is notified once, even by two parallel runs', async () => {
  const slot = await newClass()
  await book(trainee, slot)
  await wait(slot, first)
  await cancel(trainee, slot)
  const claim = () => db.as('server', (sql) => sql`select client_email, class from claim_moved_up()`)
  // Which of the two runs gets the row doesn't matter, so the results are joined: together they
  // must hold it exactly once.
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
    // Makes the class visible again, or the next round would be refused for being hidden instead
    // of for having begun.
    await db.sql`update studio_slots set visible = true where id = ${slot}`
  }
  expect(await waiting(slot)).toEqual([])
})

test('a deleted class of the weekly timetable loses its bookings and stays as cancelled', async () => {
  // recurring_id ties the class to the weekly timetable. Such a class keeps its row with the
  // status cancelled, while the single class further down is removed altogether.
  const slot = await newClass(1, '2 days', { recurring_id: 7 })
  await book(trainee, slot)
  await wait(slot, first)
  const remove: Work = (sql) => sql`select delete_class(${slot}) as done`
  expect(await db.as(otherCoach, remove)).toEqual([{ done: false }])
  // The deletion runs against a simultaneous booking, which must not slip into the class. Emptying
  // the seat must not move first up either, so no seats, waiting people or messages remain.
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
  // A select without columns still returns one empty row for each visible booking, so the length
  // counts what this person may read.
  const read = (who: string) =>
    db.as(who, (sql) => sql`select from studio_bookings`).then((rows) => rows.length)
  expect([await read(studioCoach), await read(coach)]).toEqual([2, 2])
  await db.sql`update studio_coaches set status = 'paused'`
  // The deleted row is kept so that the owner can be inserted again below.
  const [removed] = await db.sql`delete from coaches where email = ${coach} returning email, name, role`
  expect([await read(studioCoach), await read(coach)]).toEqual([0, 0])
  await db.sql`insert into coaches ${db.sql(removed!)}`
  await db.sql`update studio_coaches set status = 'active'`
})

test.each([
  ['has started', { slot_start: new Date(Date.now() - 60_000) }],
  ['is cancelled', { status: 'cancelled' }],
])('nobody is moved up into a class that %s', async (_, state) => {
  const slot = await newClass()
  await book(trainee, slot)
  await wait(slot, first)
  await db.sql`update studio_slots set ${db.sql(state)} where id = ${slot}`
  // The coach cancels here, because a trainee can't do so once the class has begun. The seat
  // becomes free, yet the waiting person stays where they are and gets no message.
  await db.as(coach, cancelling(trainee, slot))
  expect(await seats(slot)).toEqual([])
  expect(await waiting(slot)).toEqual([first])
  expect(await db.sql`select from messages`).toHaveLength(0)
})

test('deleting a class also deletes its bookings and its waiting list', async () => {
  const slot = await newClass()
  await book(trainee, slot)
  await wait(slot, first)
  // Deletes the row itself instead of calling delete_class. Bookings that vanish with their class
  // must not count as freed places, or first would be moved up and told about it.
  await db.as(coach, (sql) => sql`delete from studio_slots where id = ${slot}`)
  expect(await db.sql`select from studio_bookings`).toHaveLength(0)
  expect(await waiting(slot)).toEqual([])
  expect(await db.sql`select from messages`).toHaveLength(0)
})

test('a trainee can wait only for classes of their own studio', async () => {
  const slot = await newClass(1, '1 day', { owner_email: otherCoach })
  // This class has a free place, too, but the refusal must come from row-level security, as the
  // trainee isn't in that studio.
  await expect(wait(slot, trainee)).rejects.toThrow('row-level security')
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
  // The bookings are for different classes, so guarding the places of each class isn't enough: the
  // sessions of one trainee have to be checked one booking at a time.
  const slots = [await newClass(), await newClass()] as const
  expect(await atOnce([first, booking(first, slots[0])], [first, booking(first, slots[1])])).toContain(usedUp)
})

test('two people who cancel at the same moment free two places for people on the waiting list', async () => {
  const slot = await newClass(2)
  await book(first, slot)
  await book(second, slot)
  await wait(slot, trainee, third)
  await atOnce([first, cancelling(first, slot)], [second, cancelling(second, slot)])
  // Each cancellation must pick a different person. If both chose trainee, one place would stay
  // empty while third kept waiting.
  expect(await seats(slot)).toEqual([trainee, third])
  expect(await waiting(slot)).toEqual([])
})

test('a trainee who uses their last session elsewhere while being moved up stays on the waiting list', async () => {
  await db.sql`update clients set sessions_remaining = 1 where email = ${first}`
  const [slot, elsewhere] = [await newClass(), await newClass()]
  await book(second, slot)
  await wait(slot, first)
  // The booking elsewhere claims the only session while the cancellation looks for a successor.
  // The move must take that booking into account, so the seat stays empty rather than being given
  // without a session to pay for it.
  await atOnce([first, booking(first, elsewhere)], [second, cancelling(second, slot)])
  expect(await seats(slot)).toEqual([])
  expect(await waiting(slot)).toEqual([first])
})
