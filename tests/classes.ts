/** The classes of the example's studio. Each end-to-end test starts without any, and adds those that it needs. */
import type { Sql } from 'postgres'

/** The studio's owner. */
export const galit = 'galit@example.test'

/** Adds a class, and books it for members whose punch cards have paid already. Returns its id. */
export async function addClass(
  sql: Sql,
  slot_start: Date,
  {
    people = [],
    ...more
  }: { people?: string[]; title?: string; max_trainees?: number; coach_email?: string } = {},
): Promise<number> {
  const slot = { owner_email: galit, slot_start, title: 'יוגה', max_trainees: 4, ...more }
  const [{ id } = { id: 0 }] = await sql`insert into studio_slots ${sql(slot)} returning id::int`
  for (const client_email of people) {
    const booking = { slot_id: id, owner_email: galit, client_email, punched: true }
    await sql`insert into studio_bookings ${sql(booking)}`
  }
  return id
}

/** Adds a class to the weekly template. The calendar creates it in each week that is opened. */
export const addWeeklyClass = (sql: Sql, weekday: number, start_time: string) =>
  sql`insert into studio_recurring_classes (owner_email, class_type_id, weekday, start_time, max_trainees)
    select owner_email, id, ${weekday}, ${start_time}, 7 from studio_class_types order by id limit 1`
