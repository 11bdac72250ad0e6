/** Gives a test file a migrated database of its own, and lets it run queries as anybody. */
import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import postgres, { type Sql, type TransactionSql } from 'postgres'
import { afterAll, inject } from 'vitest'
import { temporaryDatabase } from '../backend/database/temporary.ts'
import { asCaller } from '../backend/database/transaction.ts'
import { addPeople } from './people.ts'

export interface TestDatabase {
  /** Connects as the tables' owner, to prepare data and to check what is stored. */
  sql: Sql
  url: string
  /**
   * Runs one committed transaction with the rights of an address, of a `guest`, or of the `server` key. `session` is
   * the id of the device's session, for rules that depend on how a person signed in.
   */
  as<T>(who: string, work: (sql: TransactionSql) => Promise<T>, session?: string): Promise<T>
  close(): Promise<void>
}

export async function testDatabase(): Promise<TestDatabase> {
  const { url, drop } = await temporaryDatabase('test', inject('migrated'))
  const sql = postgres(url, { max: 10, connection: { jit: 'off' }, onnotice: () => {} }) // as the server does
  return {
    sql,
    url,
    as: (who, work, session) =>
      asCaller(
        sql,
        who === 'guest' || who === 'server'
          ? { role: who, email: null }
          : { role: 'signed_in', email: who, session },
        work,
      ),
    async close() {
      await sql.end({ timeout: 1 })
      await drop()
    },
  }
}

/** Returns a database with the people of `people.ts` for a whole test file. It is deleted when the file is done. */
export async function smallWorld(): Promise<TestDatabase> {
  const db = await testDatabase()
  afterAll(() => db.close())
  await addPeople(db)
  return db
}

/**
 * Returns a database as version 1.0.0 left it, with a few rows in each table, for tests of upgrades: add the rows that
 * the upgrade is about, call `migrate(sql)`, and look at them again. To read what it contains, use `zcat`.
 */
export async function databaseOf100(): Promise<Pick<TestDatabase, 'sql' | 'url' | 'close'>> {
  const { url, drop } = await temporaryDatabase('version_100', { ...inject('migrated'), name: 'template1' })
  const dump = `${import.meta.dirname}/version-1.0.0.sql.gz`
  const restore = 'zcat "$0" | psql --quiet --set=ON_ERROR_STOP=1 --dbname="$1"'
  await promisify(execFile)('sh', ['-c', restore, dump, url])
  const sql = postgres(url, { max: 2, onnotice: () => {} })
  return {
    sql,
    url,
    async close() {
      await sql.end({ timeout: 1 })
      await drop()
    },
  }
}
