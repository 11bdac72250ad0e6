/*
 * Applies the migrations to real PostgreSQL databases and checks the result in the system
 * catalogues and in dumps. The first tests read which tables, triggers, procedures and rights
 * exist, so that a new table or procedure that skips a rule fails here. The later ones damage,
 * lock, restore or upgrade a database, run migrate again and compare dumps from before and after.
 * They share one database and run in order, so each repairs what would disturb the next. Tests
 * that need an empty or an old database create their own and drop it at the end.
 */
import { execFile } from 'node:child_process'
import { cp, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import { promisify } from 'node:util'
import postgres, { type Sql } from 'postgres'
import { afterAll, expect, inject, test } from 'vitest'
import { migrate, migrationFiles } from '../backend/database/migrate.ts'
import { temporaryDatabase } from '../backend/database/temporary.ts'
import { databaseOf100, testDatabase } from '../tests/database.ts'

const db = await testDatabase()
afterAll(() => db.close())

test('the owner is the address in the settings, in upper or lower case; without one, nobody is', async () => {
  // Signs in with a capital letter, while the setting below has a small one. The comparison must
  // ignore case, or the owner would be locked out by the way an address was typed.
  const isAdmin = () => db.as('Boss@example.test', async (sql) => (await sql`select is_admin()`)[0]!.is_admin)
  expect(await isAdmin()).toBe(false)
  // This setting stays for the rest of the file, so the check without an owner has to come first.
  await db.sql`update private.settings set admin_email = 'boss@example.test'`
  expect(await isAdmin()).toBe(true)
  await expect(db.as('guest', (sql) => sql`select is_admin()`)).rejects.toThrow('permission denied')
})

test('every file in the folder is applied, and changes.sql last, because it gives the rights to all steps', async () => {
  const files = (await readdir(import.meta.dirname)).filter((name) => name.endsWith('.sql'))
  const applied = await migrationFiles()
  // Must come before the next line, because sort() changes the list itself and the order of
  // application is lost.
  expect(applied.at(-1)).toBe('changes.sql')
  // Finds a file that lies in the folder but isn't applied, and the other way round.
  expect(applied.sort()).toEqual(files.sort())
})

test('every table has row rules', async () => {
  const open = await db.sql`
    select relname from pg_class where relnamespace = 'public'::regnamespace and relkind in ('r', 'p') and not relrowsecurity`
  expect(open.map((table) => table.relname)).toEqual([])
})

test('every table is in a list of who may read, insert, update and delete', async () => {
  const tests = (await readdir(import.meta.dirname)).filter((name) => name.endsWith('.test.ts'))
  const lists = await Promise.all(tests.map((name) => readFile(`${import.meta.dirname}/${name}`, 'utf8')))
  const tables = await db.sql`select tablename as name from pg_tables where schemaname = 'public'`
  // Searches the source of the tests for a line that starts with two spaces, the name of the table
  // and an opening brace. A list with another indentation isn't found, so its tables would be
  // reported as missing.
  const missing = tables.filter(({ name }) => !lists.some((list) => list.includes(`\n  ${name}: {`)))
  expect(missing).toEqual([])
})

test('every table limits its values and rows, and watches the files that it links to', async () => {
  // Reports a table for any of three reasons: no constraint named limits_…, no trigger that
  // refuses writes of a full account, or a column ending in _url without the trigger trg_let_go.
  // The last two conditions belong together, since "and" binds more strongly than "or". The
  // backslash makes the underscore a plain character for like.
  const open = await db.sql`
    select relname as name from pg_class t where relnamespace = 'public'::regnamespace and relkind = 'r' and (
      not exists (select from pg_constraint where conrelid = t.oid and conname like 'limits_%')
      or not exists (select from pg_trigger where tgrelid = t.oid and tgname = 'trg_refuse_full')
      or exists (select from pg_attribute where attrelid = t.oid and attname like '%\\_url')
        and not exists (select from pg_trigger where tgrelid = t.oid and tgname = 'trg_let_go'))`
  expect(open).toEqual([])
})

// A table counts as central if it has trg_before. Besides that trigger and trg_after, it may have
// those whose names also occur on a table that isn't central. The triggers that PostgreSQL creates
// for foreign keys are left out.
test('what happens to a row of a table in changes.sql is written only there', async () => {
  // Other triggers would run in the order of their names. Those that tables outside of changes.sql have too guard single columns.
  const others = await db.sql`
    with named as (select tgrelid::regclass::text as place, tgname as name from pg_trigger where not tgisinternal),
      central as (select place from named where name = 'trg_before')
    select place, name from named where place in (select place from central) and name not in ('trg_before', 'trg_after')
      and name not in (select name from named where place not in (select place from central))`
  expect(others).toEqual([])
})

test('every table that people can write to names the columns: `call private.people_write(…)`', async () => {
  // Looks for tables with a policy for all commands ('*'), insert ('a') or update ('w') on which
  // signed-in people have no column to insert into. A policy alone gives no right: without the
  // grant, PostgreSQL refuses the write before it looks at the rows.
  const silent = await db.sql`
    select distinct relname from pg_policy join pg_class on pg_class.oid = polrelid
    where relnamespace = 'public'::regnamespace and polcmd in ('*', 'a', 'w')
      and not has_any_column_privilege('signed_in', polrelid, 'insert')`
  expect(silent).toEqual([])
})

test('guests can read the shared libraries and call what a sign-up page needs, and nothing else', async () => {
  const readable = await db.sql`
    select relname as name from pg_class
    where relnamespace = 'public'::regnamespace and relkind in ('r', 'v', 'm', 'p')
      and has_table_privilege('guest', oid, 'select') order by relname`
  expect(readable.map((table) => table.name)).toEqual([
    'custom_exercises',
    'exercises',
    'food_items',
    'food_reference',
    'recipes',
  ])
  // With several privileges in one text, has_table_privilege is true if the role has at least one
  // of them. Views are included because simple ones can be written through; materialized views
  // can't be.
  const writable = await db.sql`
    select relname from pg_class where relnamespace = 'public'::regnamespace and relkind in ('r', 'v', 'p')
      and has_table_privilege('guest', oid, 'insert, update, delete, truncate')`
  expect(writable).toEqual([])
  // PostgreSQL lets everybody execute a new function until that right is revoked. The list is
  // complete on purpose: a procedure whose rights were forgotten appears here as an extra name.
  expect(await proceduresOf('guest')).toEqual([
    '_in_community',
    'caller_email',
    'request_freelancer',
    'search_food',
    'shop_catalogue',
  ])
})

test('people can’t call jobs and removals, and the server can call only what is meant for it', async () => {
  const open = await proceduresOf('signed_in')
  const closed = [
    'run_auto_renewals',
    'send_weekly_weigh_ins',
    'delete_client_data',
    'guard_client_self_update',
    'guard_coach_self_update',
  ]
  // Without this line, an empty list from proceduresOf would pass the next check unnoticed.
  expect(open).toContain('spend_tokens')
  expect(open.filter((name) => closed.includes(name))).toEqual([])
  // Compared as a whole and in the order of the names, so a new procedure for the server has to be
  // added here at its place in the alphabet.
  expect(await proceduresOf('server')).toEqual([
    'account_right',
    'add_churn_alert',
    'add_studio_coach',
    'add_web_lead',
    'begin_order',
    'begin_sending',
    'caller_email',
    'choose_presenter',
    'claim_moved_up',
    'claim_replies',
    'client_debts',
    'coach_of',
    'coached_among',
    'count_ai_request',
    'delete_client_data',
    'devices_of',
    'due_punches',
    'end_sending',
    'is_admin',
    'is_known_address',
    'is_member',
    'lapsed_requests',
    'league_sums',
    'leave_reply',
    'manages_accounts',
    'punch_booking',
    'raise_activity_alert',
    'release_reply',
    'rename_client_email',
    'rename_coach_email',
    'search_food',
    'signs_of_life',
    'store_reply',
    'swap_food_reference',
    'team_of',
    'trainees_of',
    'unsearched_questions',
    'update_own_last_seen',
  ])
})

// Calls each procedure with null for every argument, for example name(null, null) for one with
// two. With such input, one that looks at its arguments first answers something else than one that
// checks the caller first.
test('every procedure first checks who is calling', async () => {
  // Leaves out the sets that row rules use, such as my_trainees(). For an unknown caller they are empty.
  const procedures = await db.sql`
    select proname as name, format('%I(%s)', proname, array_to_string(array_fill('null'::text, array[pronargs]), ', ')) as call
    from pg_proc join pg_language on pg_language.oid = prolang
    where pronamespace = 'public'::regnamespace and prosecdef and lanname = 'plpgsql'
      and (provolatile = 'v' or pronargs > 0) and has_function_privilege('signed_in', pg_proc.oid, 'execute')
    order by proname`
  const answers: Record<string, string> = {}
  for (const { name, call } of procedures) {
    // Each call has a transaction of its own. The role set with "set local" ends with it, and an
    // error in one call doesn't spoil the following ones.
    answers[name] = await db.sql
      .begin(async (sql) => {
        await sql`set local role signed_in` // a token without an address
        return String((await sql.unsafe(`select ${call} as answer`))[0]?.answer)
      })
      .catch((error) => error.message)
  }
  // Keeps each answer that isn't exactly one of the two refusals. A procedure that returns null is
  // kept too, as the text 'null'. The exceptions below are listed with their answers, so a change
  // in what they do shows as well.
  const answered = Object.entries(answers).filter(([, answer]) => !/^(לא מזוהה|forbidden)$/.test(answer))
  expect(Object.keys(answers)).toContain('spend_tokens')
  expect(Object.fromEntries(answered)).toEqual({
    rename_client_email: '', // nothing to do
    request_freelancer: 'כתובת מייל לא תקינה', // open to visitors
  })
})

test('every procedure with its owner’s rights has a fixed search path', async () => {
  // These procedures run with the rights of their owner. With a path chosen by the caller, a name
  // in them could lead to the caller's own table. PostgreSQL searches pg_temp first unless the
  // path names it, so it stands last. A procedure without settings has a null proconfig; coalesce
  // turns that into false, so it is reported too.
  const loose = await db.sql`
    select proname from pg_proc where prosecdef and pronamespace in ('public'::regnamespace, 'private'::regnamespace)
      and not coalesce(proconfig::text like '%search_path=public, pg_temp%', false)`
  expect(loose.map((procedure) => procedure.proname)).toEqual([])
})

/** Returns our own procedures that a role may call. */
async function proceduresOf(role: string): Promise<string[]> {
  // A dependency of type 'e' marks what belongs to an extension. Procedures that share a name but
  // differ in their arguments appear once.
  const rows = await db.sql`
    select distinct proname from pg_proc p
    where pronamespace = 'public'::regnamespace and has_function_privilege(${role}, p.oid, 'execute')
      and not exists (select from pg_depend where objid = p.oid and deptype = 'e')
    order by proname`
  return rows.map((row) => row.proname)
}

test('an earlier version refuses the database of a newer one; a trial copy may go back', async () => {
  await migrate(db.sql, { forward: true })
  // The date lies one second ahead, so this version is the latest even right after the migration
  // above.
  await db.sql`insert into private.versions values ('newer', now() + interval '1 second')`
  await expect(migrate(db.sql, { forward: true })).rejects.toThrow('this database belongs to a newer version')
  // After this second the migration below is later than 'newer'. Without forward it is accepted,
  // and the last call shows that the database then belongs to this version again.
  await wait(1000)
  await migrate(db.sql)
  await migrate(db.sql, { forward: true })
})

test('the next version keeps all rows of version 1.0.0, and has the structure, rules and rights of a new database', async () => {
  const { sql, url, close } = await databaseOf100()
  // The columns are read before the upgrade and used for both readings of the rows. Columns that
  // the next version adds are thus left out, and an old row must come back unchanged.
  const columns = await columnsOf(sql)
  const payments = columns.find(({ name }) => name === 'client_payments')!
  payments.columns = payments.columns.filter((column) => column !== 'was_start') // dropped since
  const before = await rowsOf(sql, columns)
  const folder = await nextVersion()
  await migrate(sql, { forward: true, folder })
  // Fills the large tables in portions of 100 until nothing is left. Without this loop, effort
  // would still be empty when it is counted below.
  while ((await sql`select private.fill_on(100) as what`)[0]!.what);
  expect(missingIn(await rowsOf(sql, columns), before)).toEqual([])
  // count(effort) skips nulls, so it equals the number of old workouts if each of them was filled.
  // There must be one goal for each client.
  const [added] = await sql`
    select count(effort)::int as workouts, (select count(*)::int from goals) as goals from workout_logs`
  // Each text from rowsOf begins with the name of its table and a space. The space keeps apart
  // tables whose names begin alike.
  const number = (table: string) => before.filter((row) => row.startsWith(`${table} `)).length
  expect(added).toEqual({ workouts: number('workout_logs'), goals: number('clients') })

  // Starts from PostgreSQL's own template1 instead of the migrated template, so that all files run
  // on a database without our tables.
  const fresh = await temporaryDatabase('fresh', { ...inject('migrated'), name: 'template1' })
  const other = postgres(fresh.url, { max: 1, onnotice: () => {} })
  await migrate(other, { folder })
  const [upgraded, expected] = await Promise.all([url, fresh.url].map((url) => dumped(url, '--schema-only')))
  // Both directions are needed: "gone" lists what the upgraded database lacks, "left" what it has
  // beyond a new one.
  expect({ gone: missingIn(upgraded!, expected!), left: missingIn(expected!, upgraded!) }).toEqual({
    gone: [],
    left: [],
  })
  await other.end()
  await Promise.all([fresh.drop(), close(), rm(folder, { recursive: true })])
})

/** Returns a folder with the migrations of a next version, which has more columns and one more table, and fills them. */
async function nextVersion(): Promise<URL> {
  // The goals are filled at once, inside first_time, so that applying the file again doesn't
  // insert them twice. The effort is filled later in portions and is the first number in the
  // notes: '3 sets of 8' gives 3.
  const folder = await withFile(
    'goals.sql',
    `create table if not exists goals (client_email text primary key, workouts int not null);
    call private.people_write('goals');
    create policy goals_own on goals for all to signed_in using (client_email = (select caller_email()));
    do $$ begin
      if private.first_time('trainees have a goal') then insert into goals select email, 3 from clients; end if;
    end $$;
    call private.fill_later('workouts know their effort', each => 'workout_logs', portion =>
      'update workout_logs set effort = substring(notes from ''[0-9]+'')::int where id = any ($1::bigint[])');`,
  )
  const training = await readFile(new URL('training.sql', folder), 'utf8')
  // The new columns go above this call, because it gives rights for single columns and can name
  // those that exist when it runs. Two of them end in _url, so the table also has to watch the
  // files in these.
  const rights = "call private.people_write('workout_logs');"
  const columns = `alter table workout_logs add column if not exists mood text not null default 'calm';
alter table workout_logs add column if not exists partner text;
alter table workout_logs add column if not exists effort int;
alter table workout_logs add column if not exists photo_url text not null default '';
alter table workout_logs add column if not exists cover_url text;
create index if not exists idx_workout_logs_effort on workout_logs (effort);\n`
  await writeFile(new URL('training.sql', folder), training.replace(rights, columns + rights))
  return folder
}

/** Returns a copy of the migrations with one more file, where a developer adds it. */
async function withFile(name: string, text: string): Promise<URL> {
  // Works on a copy in a temporary folder, which the caller has to remove.
  const folder = await mkdtemp(join(tmpdir(), 'next-version-'))
  await cp(import.meta.dirname, folder, { recursive: true })
  const order = await readFile(join(folder, 'order.txt'), 'utf8')
  // Puts the new name on the line above changes.sql, which must stay last. In the replacement, $&
  // stands for the matched line itself.
  await writeFile(join(folder, 'order.txt'), order.replace(/^changes\.sql$/m, `${name}\n$&`))
  await writeFile(join(folder, name), text)
  // The slash at the end matters: without it, new URL('training.sql', folder) would point next to
  // the folder instead of into it.
  return pathToFileURL(`${folder}/`)
}

/** Returns the columns of each table, but for the list of applied files. */
async function columnsOf(sql: Sql): Promise<{ name: string; columns: string[] }[]> {
  // Casting to regclass adds the schema where the search path needs it, so rowsOf can put the name
  // into a query as it is. Numbers up to 0 belong to system columns, and dropped columns keep an
  // entry that has to be skipped.
  return sql`
    select attrelid::regclass::text as name, array_agg(attname::text) as columns
    from pg_class join pg_attribute on attrelid = pg_class.oid
    where relnamespace::regnamespace::text in ('public', 'private', 'identity', 'storage', 'scheduler')
      and relkind = 'r' and relname <> 'applied_files' and attnum > 0 and not attisdropped
    group by attrelid`
}

/** Returns all rows with the name of their table. Leaves out columns that are not listed: a later version may add some. */
async function rowsOf(sql: Sql, tables: { name: string; columns: string[] }[]): Promise<string[]> {
  // Takes each row apart into keys and values, keeps the listed keys and puts them together again
  // under the number of the row. The type jsonb has its own fixed order of keys, so equal rows
  // give equal texts even if the order of the columns differs.
  const rows = await Promise.all(
    tables.map(({ name, columns }) =>
      sql.unsafe(
        `select $1 || ' ' || jsonb_object_agg(key, value)::text as row
        from (select row_number() over () as place, to_jsonb(t) as stored from ${name} t) r, jsonb_each(stored)
        where key = any ($2) group by place`,
        [name, columns],
      ),
    ),
  )
  return rows.flat().map(({ row }) => row)
}

test('a database from before version 1.0.0 is refused', async () => {
  // An empty table of this name is enough to be taken for an old database. It has to be dropped
  // again, or the migrations in all tests below would be refused.
  await db.sql`create table private.migrations ()`
  await expect(migrate(db.sql)).rejects.toThrow('This database is older than version 1.0.0')
  await db.sql`drop table private.migrations`
})

test('a changed file is applied again with all files below it, or none of them is', async () => {
  const before = await everything()
  // A different checksum has the same effect as a changed file.
  await db.sql`update private.applied_files set checksum = 'of an earlier version' where name = 'payments.sql'`
  await db.sql`drop function build_payment_schedule(text)`
  await db.sql`drop function freelancer_plan_spec(text)`
  // "create or replace" can't change what a function returns, so a file further down fails after
  // earlier ones have already run.
  await db.sql`create function freelancer_plan_spec(text) returns int language sql as 'select 1'`
  const damaged = await everything()
  await expect(migrate(db.sql)).rejects.toThrow('self_serve.sql: cannot change return type')
  // Compared with the damaged state, not with the one before it: what the files above the mistake
  // had done must be undone as well.
  expect(await changesSince(damaged)).toEqual({ gone: [], added: [] })

  await db.sql`drop function freelancer_plan_spec(text)`
  const files = await migrationFiles()
  expect(await migrate(db.sql)).toEqual(files.slice(files.indexOf('payments.sql')))
  expect(await changesSince(before)).toEqual({ gone: [], added: [] })
})

test('a database that lost its row rules, like a dump restored without the roles, gets them back', async () => {
  const before = await everything()
  // Takes away the privileges of these roles and the policies that were meant for them alone. The
  // tables, their rows and the checksums stay.
  await db.sql`drop owned by guest, signed_in, server`
  expect((await changesSince(before)).gone.length).toBeGreaterThan(100)
  // All files run although no checksum differs, so migrate has to notice the missing rights in
  // another way. The last call, with nothing left to do, returns an empty list.
  expect(await migrate(db.sql)).toEqual(await migrationFiles())
  expect(await changesSince(before)).toEqual({ gone: [], added: [] })
  expect(await migrate(db.sql)).toEqual([])
})

test('a backup restored without privileges gives every role the same rights as a fresh database', async () => {
  const sources = ['fresh', 'loaded'].map((name) =>
    temporaryDatabase(name, { ...inject('migrated'), name: 'template1' }),
  )
  const [fresh, loaded] = await Promise.all(sources)
  const at = (url: string) => postgres(url, { max: 1, onnotice: () => {} })
  const [sql, restored] = [at(fresh!.url), at(loaded!.url)]
  await migrate(sql)
  // The addresses are arguments of the shell and arrive as $0 and $1, so characters in them need
  // no quoting in the script.
  await promisify(execFile)('sh', [
    '-c',
    'pg_dump --no-acl --no-owner "$0" | psql --quiet "$1"',
    fresh!.url,
    loaded!.url,
  ])
  // A function restored without its privileges has PostgreSQL's default, which lets everybody
  // execute it.
  const mayDelete = async () =>
    (
      await restored`select has_function_privilege('guest', 'delete_client_data(text, text)', 'execute') as may`
    )[0]!.may
  expect(await mayDelete()).toBe(true) // the backup had lost this restriction
  await migrate(restored)
  expect(await mayDelete()).toBe(false)
  const [before, after] = [await everything(fresh!.url), await everything(loaded!.url)]
  expect({ gone: missingIn(after, before), added: missingIn(before, after) }).toEqual({ gone: [], added: [] })
  await Promise.all([sql.end(), restored.end()])
  await Promise.all([fresh!.drop(), loaded!.drop()])
})

test('a database user who can’t take on the roles reads what to run, but reads of a mistake in a file first', async () => {
  // Roles belong to the whole server and not to one database. The number of the process keeps test
  // runs at the same time from using the same name.
  const name = `second_${process.pid}`
  await db.sql.unsafe(`create role ${name} login password 'x'`)
  await db.sql.unsafe(`create database ${name} owner ${name}`)
  const address = new URL(db.url)
  // The setters of URL replace the user, the password and the database, while the host and port
  // stay.
  Object.assign(address, { username: name, password: 'x', pathname: name })
  const sql = postgres(address.href, { max: 1, onnotice: () => {} })
  const folder = await withFile('mistaken.sql', 'create table mistaken (id no_such_type)')
  try {
    // Both problems exist at this point. The mistake in the file has to be named first, before
    // anybody grants rights for files that can't run.
    await expect(migrate(sql, { folder })).rejects.toThrow('mistaken.sql: type "no_such_type" does not exist')
    await expect(migrate(sql)).rejects.toThrow(`grant guest, signed_in, server to ${name};`)
    // Runs the very statement that the message gave, which proves that it is enough.
    await db.sql.unsafe(`grant guest, signed_in, server to ${name}`)
    await migrate(sql)
  } finally {
    // The order is fixed: a database with open connections can't be dropped, and neither can a
    // role that still owns a database.
    await sql.end()
    await db.sql.unsafe(`drop database ${name}`)
    await db.sql.unsafe(`drop role ${name}`)
    await rm(folder, { recursive: true })
  }
})

// "create table if not exists" does nothing for an existing table, so a column written there would
// never reach it. Dropping the column has the same effect as adding it to the file.
test('a column added to the first statement of an existing table gives an error that says what to write', async () => {
  await db.sql`update private.applied_files set checksum = 'of an earlier version' where name = 'nutrition.sql'`
  await db.sql`alter table recipes drop column prep_time`
  await expect(migrate(db.sql)).rejects.toThrow('alter table recipes add column if not exists prep_time')
  await db.sql`alter table recipes add column prep_time int`
  await migrate(db.sql)
})

test('while somebody locks a table, others can still read and write, and the migration waits', async () => {
  await db.sql`update private.applied_files set checksum = 'of an earlier version'`
  // A transaction needs one connection for all its statements, so this one is taken out of the
  // pool until release().
  const reader = await db.sql.reserve()
  await reader`begin`
  // Even a plain select holds a lock on the table until the transaction ends, and "alter table"
  // has to wait for it.
  await reader`select from clients`
  // Not awaited, because it can't finish before the reader commits further down.
  const migrating = migrate(db.sql)
  // In PostgreSQL, new readers queue behind a waiting "alter table". If the migration kept waiting
  // in that queue, these statements would hang; the timeout turns that into an error after five
  // seconds.
  const patient = postgres(db.url, { max: 1, connection: { statement_timeout: 5000 } })
  // Twenty rounds with a pause of 100 ms keep the lock for at least two seconds while the
  // migration is trying.
  for (let asked = 0; asked < 20; asked++) {
    await patient`insert into recipes (name) values ('סלט')`
    await patient`select from clients`
    await wait(100)
  }
  await reader`commit`
  reader.release()
  expect(await migrating).toEqual(await migrationFiles())
  await patient.end()
})

test('indexes are built before the migration, also one whose earlier build was interrupted', async () => {
  await db.sql`update private.applied_files set checksum = 'of an earlier version' where name = 'payments.sql'`
  // An interrupted "create index concurrently" leaves an index in this state. It still has its
  // name, so "create index if not exists" would skip it, and queries wouldn't use it.
  await db.sql`update pg_index set indisvalid = false where indexrelid = 'idx_payments_client'::regclass`
  await migrate(db.sql)
  const [index] =
    await db.sql`select indisvalid from pg_index where indexrelid = 'idx_payments_client'::regclass`
  expect(index).toEqual({ indisvalid: true })
})

test('large tables are filled after the migration: in batches, continuing where it stopped, and only once', async () => {
  const seen = async () => (await db.sql`select array_agg(name order by id) as names from seen`)[0]!.names
  const isFilled = async () => (await db.sql`select private.is_filled('all were seen') as filled`)[0]!.filled
  // Called three times, as a file that is applied again would do: at first, halfway and after the
  // end. The later calls must neither start again nor fill twice.
  const later = () =>
    db.sql`call private.fill_later('all were seen', each => 'listed',
      portion => 'insert into seen (name) select name from listed where id = any ($1::int[])')`
  await db.sql`create table listed (id int primary key, name text)`
  await db.sql`create table seen (id serial, name text)`
  // The numbers 9 to 12 show that portions follow the order of numbers. As texts, 10, 11 and 12
  // would come before 9, and the first portion of three would be another one.
  await db.sql`insert into listed select n, 'no ' || n from generate_series(9, 12) n`
  await later()
  // Fills one portion and returns the name of the filling it worked on, or null when nothing is
  // left. That null ends the loop below.
  const fillOn = async () => (await db.sql`select private.fill_on(3) as what`)[0]!.what
  expect(await fillOn()).toBe('all were seen')
  await later() // the file is applied again
  expect([await seen(), await isFilled()]).toEqual([['no 9', 'no 10', 'no 11'], false])
  while (await fillOn());
  await later()
  expect([await seen(), await isFilled()]).toEqual([['no 9', 'no 10', 'no 11', 'no 12'], true])
  expect(await fillOn()).toBeNull()
  await db.sql`drop table listed, seen`
})

test('first_time is true only once', async () => {
  const ask = async () => (await db.sql`select private.first_time('a table was filled') as first`)[0]!.first
  expect([await ask(), await ask()]).toEqual([true, false])
})

/** Returns the structure, rights and rows of the whole database, line by line. */
const everything = (url = db.url) => dumped(url, '--exclude-table-data=private.applied_files')

/** Returns the lines of a dump, without what depends on the order of columns: an upgrade may add them in another one. */
async function dumped(url: string, ...options: string[]): Promise<string[]> {
  // Allows 268,435,456 bytes of output. The default of Node.js is 1 MiB, and a longer dump would
  // end in an error.
  const { stdout } = await promisify(execFile)('pg_dump', [...options, url], { maxBuffer: 2 ** 28 })
  const lines = stdout.split('\n').filter((line) => !/^\\(un)?restrict /.test(line)) // different in every dump
  // Removes the comma after a column. The last column of a table has none, so the same column at
  // another place would otherwise look like a different line.
  return lines.map((line) => line.replace(/^( {4}.*),$/, '$1'))
}

/**
 * Compares with the state at the moment of the call: "gone" are earlier lines that no longer
 * exist, "added" are new ones.
 */
async function changesSince(before: string[]) {
  const after = await everything()
  return { gone: missingIn(after, before), added: missingIn(before, after) }
}

/**
 * Returns the lines of the second list that the first one lacks, so swapping the arguments
 * reverses the question. Order and repetition don't count.
 */
function missingIn(lines: string[], others: string[]): string[] {
  const present = new Set(lines)
  return others.filter((line) => !present.has(line))
}
