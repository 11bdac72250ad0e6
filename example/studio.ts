/** Adds Galit's studio: its weekly classes, the bookings, who missed a class, and what is left on the punch cards. */
import type { ISql as Sql } from 'postgres'
import { amit, galit, roni } from './coaches.ts'
import { at, calendarDay, hoursAgo } from './days.ts'
import { addRows } from './rows.ts'
import { address, type Trainee } from './trainees.ts'

// biome-ignore format: a table reads best with a row on each line
const types = [
  { name: 'פילאטיס מכשירים', color: '#8b5cf6', default_coach_email: galit, default_capacity: 4, duration_min: 55 },
  { name: 'פונקציונלי', color: '#f59e0b', default_coach_email: amit, default_capacity: 10, duration_min: 50 },
  { name: 'כוח לנשים', color: '#ec4899', default_coach_email: galit, default_capacity: 8, duration_min: 60 },
]

/** Weekday (0 is Sunday), time, and the index of the class type above. */
const timetable: [weekday: number, time: string, type: number][] = [
  [0, '08:30', 0],
  [0, '18:30', 1],
  [1, '19:00', 2],
  [2, '08:30', 0],
  [2, '18:30', 1],
  [3, '19:00', 2],
  [4, '08:30', 0],
  [4, '18:30', 1],
  [5, '09:00', 1],
]

/** Workouts bought on the punch card, the classes a trainee attends, and how many of the latest ones they missed. */
const members: Partial<Record<Trainee, { card: number; comes: string[]; missed?: number }>> = {
  ronit: { card: 20, comes: ['0 08:30', '2 08:30', '1 19:00'] },
  efrat: { card: 20, comes: ['0 08:30', '2 08:30', '4 08:30'] },
  meital: { card: 20, comes: ['0 08:30', '4 08:30', '3 19:00'] },
  lihi: { card: 10, comes: ['0 08:30', '2 08:30', '4 08:30'] },
  yosef: { card: 10, comes: ['5 09:00'] },
  tal: { card: 10, comes: ['1 19:00'] },
  noam: { card: 20, comes: ['2 18:30', '5 09:00'], missed: 1 },
  tomer: { card: 10, comes: ['0 18:30'], missed: 3 },
  yuval: { card: 10, comes: ['4 18:30'], missed: 2 },
}

export async function studio(sql: Sql) {
  const mine = { owner_email: galit }
  await sql`insert into studios ${sql({ ...mine, name: 'הסטודיו של גלית' })}`
  await addRows(
    sql,
    'studio_coaches',
    [amit, roni].map((coach_email) => ({ studio_owner_email: galit, coach_email })),
  )
  await addRows(sql, 'studio_packages', [
    { ...mine, name: 'כרטיסיית 10', kind: 'sessions', sessions: 10, months: 0, price: 650 },
    { ...mine, name: 'כרטיסיית 20', kind: 'sessions', sessions: 20, months: 0, price: 1200 },
    { ...mine, name: 'ליווי וסטודיו, חודש', kind: 'period', sessions: 0, months: 1, price: 950 },
  ])
  await addClasses(sql)
  await addBookings(sql)
  await addClassAtTheDoor(sql)
  await fillCards(sql)

  await sql`insert into studio_package_orders (owner_email, client_email, package_id, name, kind, sessions, price, created_at)
    select owner_email, ${address('lihi')}, id, name, kind, sessions, price, ${hoursAgo(7)}
    from studio_packages where sessions = 10`
}

/** Adds the weekly template and its classes for five weeks: three past ones, and two to book. */
async function addClasses(sql: Sql) {
  const typeIds = await sql<{ id: number }[]>`insert into studio_class_types
    ${sql(types.map((type) => ({ owner_email: galit, ...type })))} returning id`
  await addRows(
    sql,
    'studio_recurring_classes',
    timetable.map(([weekday, start_time, type]) => ({
      owner_email: galit,
      class_type_id: typeIds[type]!.id,
      weekday,
      start_time,
      duration_min: types[type]!.duration_min,
      max_trainees: types[type]!.default_capacity,
    })),
  )
  await sql`insert into studio_slots
      (owner_email, slot_start, slot_end, max_trainees, class_type_id, coach_email, recurring_id, status)
    select class.owner_email, start, start + class.duration_min * interval '1 minute', max_trainees,
      class_type_id, default_coach_email, class.id, case when start < now() then 'done' else 'scheduled' end
    from studio_recurring_classes class
    join studio_class_types type on type.id = class_type_id
    join generate_series(${calendarDay(-21)}::timestamp, ${calendarDay(13)}, '1 day') day
      on extract(dow from day) = weekday
    cross join lateral (select (day + start_time::time) at time zone 'Asia/Jerusalem' as start) as at
    order by start`
}

async function addBookings(sql: Sql) {
  const slots = await sql<{ id: number; key: string; began: boolean; coach_email: string }[]>`
    select id, to_char(slot_start at time zone 'Asia/Jerusalem', 'YYYY-MM-DD HH24:MI') as key,
      slot_start < now() as began, coach_email
    from studio_slots where slot_start < now() + interval '6 days' order by slot_start desc`
  const bookings = Object.entries(members).flatMap(([trainee, { comes, missed = 0 }]) =>
    slots
      .filter(({ key }) => comes.includes(`${new Date(key.slice(0, 10)).getUTCDay()} ${key.slice(11)}`))
      .filter(({ began }) => began || !missed)
      .map(({ id, began, coach_email }, index) => ({
        slot_id: id,
        owner_email: galit,
        client_email: address(trainee),
        coach_email,
        punched: began,
        attended: began && index < missed ? false : null,
        created_at: at(-22, '12:00'),
      })),
  )
  await addRows(sql, 'studio_bookings', bookings)
}

/** Adds a full class that starts within an hour after the example is filled. */
async function addClassAtTheDoor(sql: Sql) {
  const [slot] = await sql<{ id: number }[]>`insert into studio_slots
      (owner_email, slot_start, slot_end, max_trainees, class_type_id, coach_email, title)
    select owner_email, start, start + interval '55 minutes', 4, id, default_coach_email, name
    from studio_class_types
    cross join lateral (select date_bin('5 minutes', now(), '2026-01-01') + interval '45 minutes' as start) as at
    where name = ${types[0]!.name} returning id`
  const people: Trainee[] = ['ronit', 'yosef', 'meital', 'noam']
  await addRows(
    sql,
    'studio_bookings',
    people.map((trainee) => ({
      slot_id: slot!.id,
      owner_email: galit,
      client_email: address(trainee),
      coach_email: galit,
      punched: true,
      created_at: at(-3, '12:00'),
    })),
  )
}

/** Takes the punched classes off the cards. */
async function fillCards(sql: Sql) {
  await sql`insert into studio_punch_log (owner_email, client_email, booking_id, delta, reason, by_email, created_at)
    select b.owner_email, client_email, b.id, -1, 'auto_punch_24h', 'system', slot_start - interval '1 day'
    from studio_bookings b join studio_slots s on s.id = slot_id where punched`

  const cards = Object.entries(members).map(([trainee, { card }]) => ({ email: address(trainee), card }))
  await sql`update clients set studio_owner_email = ${galit}, client_type = 'both',
      sessions_remaining = member.card - (select count(*) from studio_bookings where client_email = clients.email and punched)
    from json_to_recordset(${JSON.stringify(cards)}::text::json) as member (email text, card int)
    where clients.email = member.email`
  // The next pilates classes are full, and Tal is on the waiting list.
  await sql`insert into studio_waitlist (owner_email, slot_id, client_email)
    select owner_email, id, ${address('tal')} from studio_slots
    where slot_start > now() and booked_count = max_trainees order by slot_start limit 2`
  // One class has no coach, and Amit asks to teach it.
  await sql`with class as (
      update studio_slots set coach_email = null
      where id = (select id from studio_slots where coach_email = ${amit} and slot_start > now() + interval '1 day'
                  order by slot_start limit 1)
      returning id)
    insert into studio_coach_bookings (slot_id, owner_email, coach_email) select id, ${galit}, ${amit} from class`
}
