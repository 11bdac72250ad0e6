/** Brings a database up to date: applies the files of `migrations/order.txt` that it has not seen yet. */
import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import type { Sql } from 'postgres'

const folder = new URL('../../migrations/', import.meta.url)

/** Any fixed number: it keeps two servers that start together from migrating at once. */
const MIGRATION_LOCK = 7_301_944

export async function migrationFiles(): Promise<string[]> {
  const order = await readFile(new URL('order.txt', folder), 'utf8')
  return order
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line && !line.startsWith('#'))
}

/** Applies what is new, each file in a transaction of its own, and tells which files those were. */
export async function migrate(sql: Sql): Promise<string[]> {
  const applied: string[] = []
  const connection = await sql.reserve()
  try {
    await connection`set client_min_messages = warning`
    await connection`select pg_advisory_lock(${MIGRATION_LOCK})`
    await connection`create schema if not exists private`
    await connection`create table if not exists private.migrations (
      name text primary key, checksum text not null, applied_at timestamptz not null default now())`
    const known = new Map(
      (await connection`select name, checksum from private.migrations`).map((row) => [
        row.name as string,
        row.checksum as string,
      ]),
    )
    for (const name of await migrationFiles()) {
      const text = await readFile(new URL(name, folder), 'utf8')
      const checksum = createHash('sha256').update(text).digest('hex')
      if (known.get(name) === checksum) continue
      if (known.has(name)) {
        throw new Error(`${name} was changed after it was applied. Put the change into a new migration.`)
      }
      try {
        await connection.unsafe(`begin;\n${text}\n;commit`)
      } catch (error) {
        await connection`rollback`
        throw new Error(`${name}: ${(error as Error).message}`, { cause: error })
      }
      await connection`insert into private.migrations (name, checksum) values (${name}, ${checksum})`
      applied.push(name)
    }
  } finally {
    await connection`select pg_advisory_unlock(${MIGRATION_LOCK})`.catch(() => {})
    await connection`reset client_min_messages`.catch(() => {})
    connection.release()
  }
  return applied
}
