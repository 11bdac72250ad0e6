/** A migrated database of its own for a test file, and the means to ask it as anybody. */
import postgres, { type Sql, type TransactionSql } from 'postgres'
import { inject } from 'vitest'
import { withDatabase } from '../backend/database/cluster.ts'

/** Who asks: an address, a guest, or the server key. */
export type Caller = { email: string } | 'guest' | 'server'

export interface TestDatabase {
  /** The tables' owner: for setting up and for looking at what really is stored. */
  sql: Sql
  url: string
  /** Runs the statements in one transaction with the rights of the caller, and keeps what they wrote. */
  as<T>(caller: Caller | string, work: (sql: TransactionSql) => Promise<T>): Promise<T>
  close(): Promise<void>
}

let count = 0

export async function testDatabase(): Promise<TestDatabase> {
  const server = inject('postgres')
  const name = `${server.template}_${process.pid}_${++count}_${Date.now().toString(36)}`
  const admin = postgres(server.url, { max: 1, onnotice: () => {} })
  await admin`create database ${admin(name)} template ${admin(server.template)}`
  const url = withDatabase(server.url, name)
  const sql = postgres(url, { max: 10, onnotice: () => {} })
  return {
    sql,
    url,
    as: (caller, work) => sql.begin((tx) => takeOn(tx, caller).then(() => work(tx))) as never,
    async close() {
      await sql.end({ timeout: 1 })
      await admin`drop database if exists ${admin(name)} with (force)`
      await admin.end()
    },
  }
}

async function takeOn(tx: TransactionSql, caller: Caller | string) {
  const email = typeof caller === 'object' ? caller.email : caller.includes('@') ? caller : ''
  const role = email ? 'signed_in' : (caller as string)
  await tx`select set_config('role', ${role}, true), set_config('request.email', ${email}, true)`
}
