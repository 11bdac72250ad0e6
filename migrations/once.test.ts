import { randomUUID } from 'node:crypto'
import { beforeAll, expect, test } from 'vitest'
import { smallWorld } from '../tests/database.ts'
import { coach, otherCoach } from '../tests/people.ts'

const db = await smallWorld()

beforeAll(() =>
  db.sql
    .unsafe(`
    create table counted (done int);
    create function press_button(p_entry uuid, p_fails boolean default false) returns jsonb
    language plpgsql security definer set search_path = public, pg_temp as $$
    declare
      before jsonb := private.first_answer('press_button', p_entry);
    begin
      if before is not null then return before; end if;
      insert into counted values (1);
      perform pg_sleep(0.1);
      if p_fails then raise exception 'refused'; end if;
      return private.keep_answer('press_button', p_entry, jsonb_build_object('sum', (select count(*) from counted)));
    end $$;
    grant execute on function press_button(uuid, boolean) to signed_in;`)
    .simple(),
)

const press = (who: string, entry: string | null, fails = false) =>
  db.as(who, async (sql) => (await sql`select press_button(${entry}, ${fails}) as answer`)[0]!.answer)

test('a repeated request does nothing and gets the first answer, at once or later', async () => {
  const entry = randomUUID()
  const answers = await Promise.all([press(coach, entry), press(coach, entry), press(coach, entry)])
  expect(answers).toEqual([{ sum: 1 }, { sum: 1 }, { sum: 1 }])
  expect(await press(coach, randomUUID())).toEqual({ sum: 2 })
  expect(await press(otherCoach, entry)).toEqual({ sum: 3 })
  expect(await press(coach, null)).toEqual({ sum: 4 })
  expect(await press(coach, null)).toEqual({ sum: 5 })
})

test('a failed request can be retried with the same key', async () => {
  const entry = randomUUID()
  await expect(press(coach, entry, true)).rejects.toThrow('refused')
  expect(await press(coach, entry)).toEqual({ sum: 6 })
})

test('answers are kept for a month', async () => {
  await db.sql`update private.answers set at = now() - interval '32 days'`
  await press(coach, randomUUID())
  expect(await db.sql`select count(*)::int from private.answers`).toEqual([{ count: 1 }])
})

test('every table with a column `entry` stores a writer’s key only once', async () => {
  const loose = await db.sql`
    select relname as name from pg_class
    join pg_attribute on attrelid = pg_class.oid and attname = 'entry' and not attisdropped
    where relnamespace = 'public'::regnamespace and relkind = 'r' and not exists (
      select from pg_index join pg_class i on i.oid = indexrelid
      where indrelid = pg_class.oid and i.relname = format('idx_%s_once', pg_class.relname)
        and indisunique and indpred is null and attnum = any (indkey)
        -- only the owner writes to the shop's tables
        and (indnatts = 2 or pg_class.relname in ('shop_products', 'presenters')))`
  expect(loose).toEqual([])
})
