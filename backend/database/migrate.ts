/**
 * Brings a database up to date. Each file of `migrations/` tells how its subject is now, and can be applied
 * again. The first one that is new here, or was changed, is applied with all behind it: they build on it.
 */
import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import type { Sql, TransactionSql } from 'postgres'
import { missingRoles } from './roles.ts'

const folder = new URL('../../migrations/', import.meta.url)

/** Any fixed number: it keeps two servers that start together from migrating at once. */
const MIGRATION_LOCK = 7_301_944

const DEADLOCK = '40P01'
/** Not allowed, and no such role: other errors are the migration's own. */
const LACKS_ROLES = new Set(['42501', '42704'])

/** All of it is applied, or nothing. Tells which files those were. Nobody is served by a user without the roles. */
export async function migrate(sql: Sql): Promise<string[]> {
  const applied = await apply(sql).catch(async (error) => {
    throw (LACKS_ROLES.has(error.code) && (await missingRoles(sql))) || error
  })
  const missing = await missingRoles(sql)
  if (missing) throw missing
  return applied
}

async function apply(sql: Sql): Promise<string[]> {
  for (let tries = 1; ; tries++) {
    try {
      return await sql.begin(applyDue)
    } catch (error) {
      // Other servers may be at work on this database: their requests hold some tables and wait for others.
      if ((error as { code?: string }).code !== DEADLOCK || tries === 5) throw error
    }
  }
}

async function applyDue(sql: TransactionSql): Promise<string[]> {
  await sql`set local client_min_messages = warning`
  await sql`select pg_advisory_xact_lock(${MIGRATION_LOCK})`
  await sql`create schema if not exists private`
  await sql`create table if not exists private.migrations (
    name text primary key, checksum text not null, applied_at timestamptz not null default now())`
  const applied = await sql`select name, checksum from private.migrations`
  const checksums = new Map(applied.map(({ name, checksum }) => [name, checksum]))

  const files = await readFiles()
  const isWhole = await hasItsRules(sql, files)
  const first = isWhole ? files.findIndex(({ name, checksum }) => checksums.get(name) !== checksum) : 0
  const due = first < 0 ? [] : files.slice(first)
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
  await sql`delete from private.migrations where name <> all (${files.map(({ name }) => name)})`
  return due.map(({ name }) => name)
}

/** A dump that was loaded where the roles were missing has lost all that names them: row rules and rights. */
async function hasItsRules(sql: TransactionSql, files: { text: string }[]): Promise<boolean> {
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

async function readFiles() {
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
