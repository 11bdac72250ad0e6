/** Lets a test database live through days to come: its procedures read the date from a table, and not from the machine. */
import type { Sql } from 'postgres'

/** Returns a function that sets the database's date. */
export async function clockOf(sql: Sql): Promise<(today: string) => Promise<unknown>> {
  await sql.unsafe(`
    create table private.clock (today date);
    insert into private.clock values (current_date);
    create function clock_day() returns date language sql stable security definer as 'select today from private.clock';
    create function clock_time() returns timestamptz language sql stable as
      $$ select (clock_day() + time '12:00') at time zone 'Asia/Jerusalem' $$;
    grant execute on function clock_day, clock_time to public;
    alter table client_debt_transactions alter txn_date set default clock_day();
    alter table client_payments alter created_at set default clock_time()`)
  const procedures = await sql<{ text: string }[]>`
    select pg_get_functiondef(oid) as text from pg_proc
    where pronamespace in ('public'::regnamespace, 'private'::regnamespace) and prosrc ~ 'current_date|now[(]'
      and proname not in ('clock_day', 'clock_time')`
  for (const { text } of procedures)
    await sql.unsafe(text.replace(/\bcurrent_date\b/g, 'clock_day()').replace(/\bnow\(\)/g, 'clock_time()'))
  return (today) => sql`update private.clock set today = ${today}`
}
