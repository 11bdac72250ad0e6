/** The studio of the small database: its members, classes, bookings and waiting lists. */
import type { TransactionSql } from 'postgres'
import { beforeEach, expect } from 'vitest'
import type { TestDatabase } from './database.ts'
import { coach, otherCoach, otherTrainee } from './people.ts'

/** Members of the studio. Each has ten sessions, and so does `trainee`. */
export const [first, second, third] = [
  'first@example.test',
  'second@example.test',
  'third@example.test',
] as const

export type Work = (sql: TransactionSql) => Promise<unknown>

/** Empties the studio before each test, and returns functions that act as its people. */
export function studioOf(db: Pick<TestDatabase, 'sql' | 'as'>) {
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

  return { newClass, booking, cancelling, book, cancel, wait, seats, waiting, atOnce }
}
