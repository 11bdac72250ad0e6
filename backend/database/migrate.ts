/**
 * Brings a database up to date. Each file of `migrations/` tells how its subject is now, and can be applied
 * again. The first one that is new here, or was changed, is applied with all behind it: they build on it.
 *
 * Other servers may be at work on this database, and their people wait while it changes. So indexes are made before,
 * and what fills tables is done afterwards (`filling.ts`): in between, all that is left takes half a second.
 */
import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { setTimeout as wait } from 'node:timers/promises'
import type { ISql, Sql, TransactionSql } from 'postgres'
import { missingRoles } from './roles.ts'

const folder = new URL('../../migrations/', import.meta.url)

/** Any fixed number: it keeps two servers that start together from migrating at once. */
const MIGRATION_LOCK = 7_301_944

/** Two transactions waited for each other; a table was not free in time. */
const IN_THE_WAY = new Set(['40P01', '57014'])
/** Some twenty minutes: a backup keeps the tables for long. */
const MOST_TRIES = 100
/** Not allowed, and no such role: other errors are the migration's own. */
const LACKS_ROLES = new Set(['42501', '42704'])

interface File {
  name: string
  text: string
  checksum: string
}

/** All of it is applied, or nothing. Tells which files those were. Nobody is served by a user without the roles. */
export async function migrate(sql: Sql): Promise<string[]> {
  const files = await readFiles()
  await buildIndexes(sql, files)
  const applied = await apply(sql, files).catch(async (error) => {
    throw (LACKS_ROLES.has(error.code) && (await missingRoles(sql))) || error
  })
  const missing = await missingRoles(sql)
  if (missing) throw missing
  return applied
}

async function apply(sql: Sql, files: File[]): Promise<string[]> {
  for (let tries = 1; ; tries++) {
    const patience = Math.min(500 * tries, 3000)
    try {
      return await sql.begin((sql) => applyDue(sql, files, patience))
    } catch (error) {
      if (!IN_THE_WAY.has((error as { code: string }).code) || tries === MOST_TRIES) throw error
      await wait(3 * patience)
    }
  }
}

/**
 * New indexes of tables that are there, made while people write, and the plain columns that they may need. What can't be
 * made like this is left to the migration.
 */
async function buildIndexes(sql: Sql, files: File[]) {
  const [known] = await sql`select to_regclass('private.migrations') as migrations`
  if (!known!.migrations) return
  const text = (await dueOf(sql, files)).map((file) => file.text).join('\n')
  const columns = text.match(/^alter table \w+ add column if not exists \w+ \w+;/gm) ?? []
  const indexes = [
    ...text.matchAll(/^create (?:unique )?index if not exists (\w+)\s+on ([\w.]+)[^;]+/gm),
  ].map(([statement, name, table]) => ({ statement, name, table }))
  if (!indexes.length) return
  const alone = await sql.reserve()
  try {
    // Not by waiting for it in the database: an index waits for whoever waits there.
    while (!(await alone`select pg_try_advisory_lock(${MIGRATION_LOCK}) as got`)[0]!.got) await wait(200)
    await alone`set lock_timeout = 1000`
    for (const column of columns) {
      await alone.unsafe(column.replace('table', 'table if exists')).catch(() => {})
    }
    await alone`set lock_timeout = 0`
    const missing = await alone<{ statement: string; name: string }[]>`
      select statement, t.relnamespace::regnamespace || '.' || name as name
      from json_to_recordset(${JSON.stringify(indexes)}::text::json) as listed (statement text, name text, "table" text)
      join pg_class t on t.oid = to_regclass("table")
      left join pg_class i on i.relname = name and i.relnamespace = t.relnamespace
      left join pg_index on indexrelid = i.oid
      where indisvalid is not true`
    for (const { statement, name } of missing) {
      await alone.unsafe(`drop index if exists ${name}`) // of a start that was broken off
      await alone
        .unsafe(statement.replace('index if', 'index concurrently if'))
        .catch(() => alone.unsafe(`drop index if exists ${name}`))
    }
    await alone`select pg_advisory_unlock(${MIGRATION_LOCK})`
  } finally {
    alone.release()
  }
}

async function applyDue(sql: TransactionSql, files: File[], patience: number): Promise<string[]> {
  await sql`set local client_min_messages = warning`
  await sql`select pg_advisory_xact_lock(${MIGRATION_LOCK})`
  await sql`create schema if not exists private`
  await sql`create table if not exists private.migrations (
    name text primary key, checksum text not null, applied_at timestamptz not null default now())`
  const due = await dueOf(sql, files)
  if (due.length) await takeTables(sql, patience)
  for (const { name, text, checksum } of due) {
    try {
      await sql.unsafe(text)
      await checkColumns(sql, text)
    } catch (error) {
      ;(error as Error).message = `${name}: ${(error as Error).message}`
      throw error
    }
    await sql`insert into private.migrations ${sql({ name, checksum })}
      on conflict (name) do update set checksum = excluded.checksum, applied_at = now()`
  }
  // These two go through all tables, so they come after the last file.
  if (due.length) await sql.unsafe('call private.limit_columns(); call storage.watch_links()')
  await sql`delete from private.migrations where name <> all (${files.map(({ name }) => name)})`
  return due.map(({ name }) => name)
}

/** The first file that is new or was changed, and all behind it. Of a database that lost its rules, all. */
async function dueOf(sql: ISql, files: File[]): Promise<File[]> {
  const applied = await sql`select name, checksum from private.migrations`
  const checksums = new Map(applied.map(({ name, checksum }) => [name, checksum]))
  const isWhole = await hasItsRules(sql, files)
  const first = isWhole ? files.findIndex(({ name, checksum }) => checksums.get(name) !== checksum) : 0
  return first < 0 ? [] : files.slice(first)
}

/**
 * All tables at once, before any of them changes. Whoever comes meanwhile waits; so if somebody has one for long, all
 * are given back, and the next try comes a moment later.
 */
async function takeTables(sql: TransactionSql, patience: number) {
  const [tables] = await sql`
    select string_agg(pg_class.oid::regclass::text, ', ') as names
    from pg_class join pg_namespace on pg_namespace.oid = relnamespace
    where nspname in ('public', 'private', 'identity', 'storage', 'scheduler') and relkind = 'r'
      and pg_has_role(relowner, 'usage')`
  if (!tables!.names) return
  await sql.unsafe(`set local statement_timeout = ${patience}`)
  await sql.unsafe(`lock table ${tables!.names} in access exclusive mode`)
  await sql`set local statement_timeout = 0`
}

/**
 * A dump that was loaded without rights, or where the roles were missing, has lost what names them: row rules, and who may
 * do what. Anybody may then call every procedure.
 */
async function hasItsRules(sql: ISql, files: File[]): Promise<boolean> {
  const rules = files.flatMap(({ text }) =>
    [...text.matchAll(/^create policy "?(.+?)"? on (?:public\.)?(\w+) /gm)].map(
      ([, name, table]) => `${table}: ${name}`,
    ),
  )
  const [lost] = await sql`
    select from unnest(${rules}::text[]) rule
    where rule not in (select tablename || ': ' || policyname from pg_policies)
    union all
    select from unnest('{guest,signed_in,server}'::text[]) role left join pg_roles on rolname = role
    where not exists (select from pg_class where relnamespace = 'public'::regnamespace and relkind = 'r'
                      and has_table_privilege(pg_roles.oid, pg_class.oid, 'select'))
    union all
    select from pg_proc p where pronamespace = 'public'::regnamespace and has_function_privilege('public', p.oid, 'execute')
      and pg_has_role(proowner, 'usage') and not exists (select from pg_depend where objid = p.oid and deptype = 'e')
    limit 1`
  return !lost
}

/** `create table if not exists` changes no table that is there: a column that was written into it later is missing. */
async function checkColumns(sql: TransactionSql, text: string) {
  const columns = [...text.matchAll(/^create table if not exists (\S+) \(\n(.*?)^\);/gms)].flatMap(
    ([, table, body]) =>
      [...body!.matchAll(/^ {2}(?!constraint|unique|primary|check|foreign)(\w+) /gm)].map(([, name]) => ({
        table,
        name,
      })),
  )
  const [missing] = await sql`
    select "table", name from json_to_recordset(${JSON.stringify(columns)}::text::json) as listed ("table" text, name text)
    where not exists (select from pg_attribute where attrelid = "table"::regclass and attname = name)`
  if (!missing) return
  throw new Error(`This database has a table ${missing.table} without the column ${missing.name}. \
Write a later column below its table: alter table ${missing.table} add column if not exists ${missing.name} …`)
}

async function readFiles(): Promise<File[]> {
  const names = await migrationFiles()
  return Promise.all(
    names.map(async (name) => {
      const text = await readFile(new URL(name, folder), 'utf8')
      return { name, text, checksum: createHash('sha256').update(text).digest('hex') }
    }),
  )
}

export async function migrationFiles(): Promise<string[]> {
  const order = await readFile(new URL('order.txt', folder), 'utf8')
  return order
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line && !line.startsWith('#'))
}
