/**
 * Migrates the database. Each file in `migrations/` describes the current state of its subject and can be applied
 * repeatedly. The first new or changed file is applied together with all files after it, because they build on it.
 *
 * Other servers may be using the database, and their requests wait during the migration. So indexes are built before
 * it, and tables are filled after it (`filling.ts`). The rest takes half a second.
 */

import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { setTimeout as wait } from 'node:timers/promises'
import type { ISql, Sql, TransactionSql } from 'postgres'
import { replacingPolicies } from '../../migrations/policies.ts'
import { StartupError } from '../startup-error.ts'
import { missingRoles } from './roles.ts'

const ownFolder = new URL('../../migrations/', import.meta.url)

/** An arbitrary lock id. The lock keeps two servers that start together from migrating at the same time. */
const MIGRATION_LOCK = 7_301_944

/** Error codes worth a retry: a deadlock, and a timeout while waiting for a table. */
const RETRIED_CODES = new Set(['40P01', '57014'])
/** Adds up to some twenty minutes, because a backup can lock the tables for long. */
const MOST_TRIES = 100

interface File {
  name: string
  text: string
  checksum: string
}

/**
 * Applies all due files or none, and returns their names. Throws if the database user lacks the roles for requests.
 * `forward: true` also throws if a newer version has migrated the database: going back would damage it. Tests of upgrades
 * give a `folder` with the files of a later version.
 */
export async function migrate(sql: Sql, { forward = false, folder = ownFolder } = {}): Promise<string[]> {
  await refuseOlder(sql)
  const files = await readFiles(folder)
  if (forward) await refuseNewer(sql, files)
  await buildIndexes(sql, files)
  const applied = await apply(sql, files).catch(async (error) => {
    // Only if creating them failed. After any other mistake they may be missing too, because it was all rolled back.
    throw (/create role/.test(error.where) && (await missingRoles(sql))) || error
  })
  const missing = await missingRoles(sql)
  if (missing) throw missing
  return applied
}

/** Throws if the database is older than version 1.0.0. Only earlier builds had this table. */
async function refuseOlder(sql: Sql) {
  const [older] = await sql`select where to_regclass('private.migrations') is not null`
  if (!older) return
  throw new StartupError(`This database is older than version 1.0.0, and can't be upgraded. Start with an empty one: \
set DATABASE_URL to it, or DATA_DIR to a new folder.`)
}

async function apply(sql: Sql, files: File[]): Promise<string[]> {
  for (let tries = 1; ; tries++) {
    const patience = Math.min(500 * tries, 3000)
    try {
      return await sql.begin((sql) => applyDue(sql, files, patience))
    } catch (error) {
      if (!RETRIED_CODES.has((error as { code: string }).code) || tries === MOST_TRIES) throw error
      await wait(3 * patience)
    }
  }
}

/**
 * Builds new indexes on existing tables without blocking writes, and first adds the plain columns they may need. Leaves
 * whatever fails here to the migration.
 */
async function buildIndexes(sql: Sql, files: File[]) {
  const [known] = await sql`select to_regclass('private.applied_files') as applied`
  if (!known!.applied) return
  const text = (await dueOf(sql, files)).map((file) => file.text).join('\n')
  const columns = text.match(/^alter table \w+ add column if not exists \w+ \w+;/gm) ?? []
  const indexes = [
    ...text.matchAll(/^create (?:unique )?index if not exists (\w+)\s+on ([\w.]+)[^;]+/gm),
  ].map(([statement, name, table]) => ({ statement, name, table }))
  if (!indexes.length) return
  const connection = await sql.reserve()
  try {
    // Polls for the lock. A query that waited for it would deadlock with another server's concurrent index build,
    // which waits for all running queries.
    while (!(await connection`select pg_try_advisory_lock(${MIGRATION_LOCK}) as got`)[0]!.got) await wait(200)
    await connection`set lock_timeout = 1000`
    for (const column of columns) {
      await connection.unsafe(column.replace('table', 'table if exists')).catch(() => {})
    }
    await connection`set lock_timeout = 0`
    const missing = await connection<{ statement: string; name: string }[]>`
      select statement, t.relnamespace::regnamespace || '.' || name as name
      from json_to_recordset(${JSON.stringify(indexes)}::text::json) as listed (statement text, name text, "table" text)
      join pg_class t on t.oid = to_regclass("table")
      left join pg_class i on i.relname = name and i.relnamespace = t.relnamespace
      left join pg_index on indexrelid = i.oid
      where indisvalid is not true`
    for (const { statement, name } of missing) {
      await connection.unsafe(`drop index if exists ${name}`) // invalid, from an interrupted build
      await connection
        .unsafe(statement.replace('index if', 'index concurrently if'))
        .catch(() => connection.unsafe(`drop index if exists ${name}`))
    }
    await connection`select pg_advisory_unlock(${MIGRATION_LOCK})`
  } finally {
    connection.release()
  }
}

async function applyDue(sql: TransactionSql, files: File[], patience: number): Promise<string[]> {
  await sql`set local client_min_messages = warning`
  await sql`select pg_advisory_xact_lock(${MIGRATION_LOCK})`
  await sql`create schema if not exists private`
  await sql`create table if not exists private.applied_files (
    name text primary key, checksum text not null, applied_at timestamptz not null default now())`
  const due = await dueOf(sql, files)
  if (due.length) await lockTables(sql, patience)
  for (const { name, text, checksum } of due) {
    try {
      await sql.unsafe(replacingPolicies(text))
      await checkColumns(sql, text)
    } catch (error) {
      ;(error as Error).message = `${name}: ${(error as Error).message}`
      throw error
    }
    await sql`insert into private.applied_files ${sql({ name, checksum })}
      on conflict (name) do update set checksum = excluded.checksum, applied_at = now()`
  }
  // These process all tables, so they run after the last file.
  if (due.length) {
    await sql.unsafe(`call private.enable_rules(); call private.limit_columns(); call private.limit_rows();
      call private.watch_moves(); call storage.watch_links(); call private.close_earlier_coaches()`)
  }
  await sql`delete from private.applied_files where name <> all (${files.map(({ name }) => name)})`
  await sql`create table if not exists private.versions (digest text primary key, applied_at timestamptz not null)`
  await sql`insert into private.versions as own values (${digestOf(files)}, now())
    on conflict (digest) do update set applied_at = now()
    where exists (select from private.versions other where other.applied_at > own.applied_at)`
  return due.map(({ name }) => name)
}

/** Identifies a version of the system by its migrations. */
const digestOf = (files: File[]): string => hashOf(files.map(({ checksum }) => checksum).join())

/** Throws if this version has migrated the database before, and another version after it. */
async function refuseNewer(sql: Sql, files: File[]) {
  const [known] = await sql`select to_regclass('private.versions') as versions`
  if (!known!.versions) return
  const [newer] = await sql`select from private.versions own join private.versions other
    on other.applied_at > own.applied_at where own.digest = ${digestOf(files)}`
  if (newer) {
    throw new StartupError(`The server did not start: this database belongs to a newer version.
Start that version, or restore the backup from before the upgrade (docs/operating.md, "Restore").`)
  }
}

/** Returns the first new or changed file and all after it, or all files if the database has lost its row rules. */
async function dueOf(sql: ISql, files: File[]): Promise<File[]> {
  const applied = await sql`select name, checksum from private.applied_files`
  const checksums = new Map(applied.map(({ name, checksum }) => [name, checksum]))
  const isWhole = await hasRowRules(sql, files)
  const first = isWhole ? files.findIndex(({ name, checksum }) => checksums.get(name) !== checksum) : 0
  return first < 0 ? [] : files.slice(first)
}

/**
 * Locks all tables at once before changing any. New requests wait for these locks, so if a table doesn't become free
 * within `patience` ms, this fails, which releases all locks, and `apply` retries a moment later.
 */
async function lockTables(sql: TransactionSql, patience: number) {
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
 * Checks that row rules and permissions exist. A dump that was restored without privileges, or on a server without the
 * roles, has lost them, and then anybody may call every procedure.
 */
async function hasRowRules(sql: ISql, files: File[]): Promise<boolean> {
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

/** Throws if a column is missing: `create table if not exists` doesn't add new columns to an existing table. */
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

async function readFiles(folder: URL): Promise<File[]> {
  const names = await migrationFiles(folder)
  return Promise.all(
    names.map(async (name) => {
      const text = await readFile(new URL(name, folder), 'utf8')
      return { name, text, checksum: hashOf(text) }
    }),
  )
}

const hashOf = (text: string): string => createHash('sha256').update(text).digest('hex')

export async function migrationFiles(folder = ownFolder): Promise<string[]> {
  const order = await readFile(new URL('order.txt', folder), 'utf8')
  return order
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line && !line.startsWith('#'))
}
