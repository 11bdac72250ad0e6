/*
 * Searches the Postgres catalog for public tables whose `entry` column lacks its unique index, and
 * expects to find none.
 */
import { expect, test } from 'vitest'
import { smallWorld } from '../tests/database.ts'

const db = await smallWorld()

test('every table with a column `entry` stores a writer’s key only once', async () => {
  // A partial index does not count, since rows outside its condition could repeat a key. The index
  // must have two columns, except on the two tables named at the end.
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
