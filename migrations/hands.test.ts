/** Nobody can enter somebody else's address in a stored row: the row would then appear in that person's account. */
import { expect, test } from 'vitest'
import { smallWorld } from '../tests/database.ts'
import { coach, deputy, otherCoach, otherTrainee, studioCoach, trainee } from '../tests/people.ts'

const db = await smallWorld()

type Row = Record<string, unknown>
/**
 * The table rows spread this and add what else their table needs. The orders and splits name their
 * people in other columns, so they spell out the whole row.
 */
const about = { client_email: trainee, coach_email: coach }

test.each<[table: string, row: Row, writer: string, change: Row]>([
  ['body_measurements', { ...about, date: '2026-03-01' }, coach, { coach_email: otherCoach }],
  ['coach_meetings', { ...about, starts_at: '2099-03-01' }, coach, { coach_email: otherCoach }],
  ['cycles', about, coach, { coach_email: otherCoach }],
  ['cycle_history', { ...about, status: 'trt' }, coach, { coach_email: otherCoach }],
  ['peak_week_plans', about, coach, { coach_email: otherCoach }],
  [
    'studio_package_orders',
    { owner_email: coach, client_email: trainee, status: 'requested' },
    coach,
    { client_email: otherTrainee },
  ],
  [
    'coaching_splits',
    { client_email: trainee, senior_email: coach, deputy_email: deputy },
    coach,
    { deputy_email: otherCoach, active: false },
  ],
])('%s: an update can’t hand the row to somebody else', async (table, row, writer, change) => {
  // Inserted through db.sql and not as the writer, so that only the update below is tested under
  // the writer's rights.
  await db.sql`insert into ${db.sql(table)} ${db.sql(row)}`
  // There is no where clause: the table holds just this row, because each case empties it at the
  // end.
  const move = db.as(writer, (sql) => sql`update ${sql(table)} set ${sql(change)}`)
  // 42501 is PostgreSQL's code for insufficient privilege, which a violated row security policy
  // also raises. An update that quietly matched no row would resolve, and so fail here.
  await expect(move).rejects.toMatchObject({ code: '42501' })
  // Later tests write to some of the same tables and count rows, so nothing may stay behind.
  // Cascade also empties the tables that refer to this one.
  await db.sql`truncate ${db.sql(table)} cascade`
})

test('a studio coach’s class can’t be handed over, but a trainee’s next coach can take over measurements', async () => {
  const [slot] =
    await db.sql`insert into studio_slots (owner_email, slot_start) values (${coach}, '2099-03-01') returning id`
  const request = { slot_id: slot!.id, owner_email: coach, coach_email: studioCoach }
  await db.sql`insert into studio_coach_bookings ${db.sql(request)}`
  // The coach owns the slot and the booking, and still may not put another coach's address into
  // it.
  const give = db.as(coach, (sql) => sql`update studio_coach_bookings set coach_email = ${otherCoach}`)
  await expect(give).rejects.toMatchObject({ code: '42501' })

  await db.sql`insert into body_measurements ${db.sql({ ...about, date: '2026-03-01' })}`
  // The trainee changes coach first. The measurement still carries the former coach's address, and
  // the new coach then replaces it with their own.
  await db.sql`update clients set coach_email = ${otherCoach} where email = ${trainee}`
  const taken = await db.as(
    otherCoach,
    (sql) => sql`update body_measurements set coach_email = ${otherCoach}, waist = 80 returning waist`,
  )
  // The update must really reach the old row: a policy that hid it would give an empty list
  // without any error.
  expect(taken).toHaveLength(1)
  // The next test writes about this trainee as the first coach again.
  await db.sql`update clients set coach_email = ${coach} where email = ${trainee}`
})

test('what a coach writes about a trainee carries the coach’s own address, whatever was sent', async () => {
  // Sends the other coach's address on purpose. The returned coach_email shows what was stored in
  // its place.
  const write = (table: string, row: Row) =>
    db.as(
      coach,
      (sql) =>
        sql`insert into ${sql(table)} ${sql({ ...about, coach_email: otherCoach, ...row })} returning coach_email`,
    )
  // Five inserts return one row each, so a rejected or unreturned row would fail the comparison as
  // well as a wrong address.
  expect([
    ...(await write('body_measurements', { date: '2026-04-01' })),
    ...(await write('cycles', {})),
    ...(await write('cycle_history', { status: 'trt' })),
    ...(await write('peak_week_plans', {})),
    ...(await write('client_ai_reports', { content: 'דוח' })),
  ]).toEqual(Array(5).fill({ coach_email: coach }))
})

test('a trainee sees no messages of other people, even if their coach is unknown', async () => {
  // All three addresses are '-'. A rule that put the same '-' in place of an unknown coach would
  // match this row and show it to a stranger.
  await db.sql`insert into messages (coach_email, client_email, sender_email, content) values ('-', '-', '-', 'x')`
  // Both values come from one query as the same person: the coach is null, and the count of
  // visible messages is 0.
  expect(
    await db.as(otherTrainee, (sql) => sql`select as_coach(), (select count(*)::int from messages) as seen`),
  ).toEqual([{ as_coach: null, seen: 0 }])
})
