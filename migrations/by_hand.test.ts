/** The owner can run some migration files by hand. Run alone, a file must not undo what later files redefined. */
import { afterAll, expect, test } from 'vitest'
import { DB_MIGRATIONS } from '../public/admin/database/updates.ts'
import { testDatabase } from '../tests/database.ts'

/**
 * All cases share this one database and run one after another, so a file is run again on top of
 * whatever the earlier cases left. The comparison still holds, since each case reads its own
 * starting state.
 */
const db = await testDatabase()
afterAll(() => db.close())

test.each(DB_MIGRATIONS)('running it again by hand changes nothing: $name', async ({ sql: text }) => {
  // SCHEMA is declared further down, which works because test bodies run only after the whole
  // module has been evaluated.
  const before = await db.sql.unsafe(SCHEMA)
  // Without parameters, unsafe sends the text as a simple query, so one file may hold many
  // statements. A statement that fails on the second run fails the case too.
  await db.sql.unsafe(text)
  // The rows are compared in order, so the query has to sort them.
  expect(await db.sql.unsafe(SCHEMA)).toEqual(before)
})

/** Reads everything that a later file may have redefined. */
const SCHEMA = `
  select 'procedure' as kind, oid::regprocedure::text as name, md5(pg_get_functiondef(oid)) || coalesce(proacl::text, '') as is
  from pg_proc where pronamespace in ('public'::regnamespace, 'private'::regnamespace) and prokind <> 'a'
  union all
  select 'rule', tablename || '.' || policyname, concat_ws(' ', cmd, roles, qual, with_check) from pg_policies
  union all
  select 'column', attrelid::regclass || '.' || attname,
         concat_ws(' ', atttypid::regtype, attnotnull, (select pg_get_expr(adbin, adrelid) from pg_attrdef where (adrelid, adnum) = (attrelid, attnum)),
                   has_column_privilege('signed_in', attrelid, attnum, 'insert'), has_column_privilege('signed_in', attrelid, attnum, 'update'),
                   has_column_privilege('signed_in', attrelid, attnum, 'select'), has_column_privilege('guest', attrelid, attnum, 'select'))
  from pg_attribute join pg_class c on c.oid = attrelid
  where relnamespace = 'public'::regnamespace and relkind = 'r' and attnum > 0 and not attisdropped
  union all
  select 'constraint', conrelid::regclass || '.' || conname, pg_get_constraintdef(oid)
  from pg_constraint where connamespace = 'public'::regnamespace
  union all
  select 'trigger', tgrelid::regclass || '.' || tgname, pg_get_triggerdef(oid) || tgenabled::text from pg_trigger where not tgisinternal
  order by 1, 2`
