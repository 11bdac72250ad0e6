/** Tests who may read, insert, update and delete a table's rows, by trying each operation as every kind of caller. */
import type { Sql, TransactionSql } from 'postgres'
import { expect, test } from 'vitest'
import { setCaller } from '../backend/database/transaction.ts'
import type { TestDatabase } from './database.ts'
import * as people from './people.ts'

const callers = {
  guest: '',
  trainee: people.trainee,
  'other-trainee': people.otherTrainee,
  coach: people.coach,
  'other-coach': people.otherCoach,
  deputy: people.deputy,
  'studio-coach': people.studioCoach,
  owner: people.owner,
}
type Who = keyof typeof callers
type Row = Record<string, unknown>

interface Access {
  /** A row of the test world's trainee and coach. It is inserted unless it is already stored. */
  row: Row
  /** Columns that must name the writer, as in `me => ({ sender_email: me })`. They replace those of `row` in inserts. */
  signed?: (me: string) => Row
  /** The columns that an update sets. */
  change: Row
  /**
   * Who may read the row: names out of `guest trainee other-trainee coach other-coach deputy studio-coach owner`, or
   * `nobody`. The same goes for `insert`, `update` and `delete`.
   */
  read: string
  /** Set if the coach wrote the row, and so can still read it after the owner removed them as a coach. */
  keeps?: true
  insert: string
  update: string
  delete: string
}

export function whoMay(db: TestDatabase, tables: Record<string, Access>) {
  for (const [table, access] of Object.entries(tables)) {
    test(`${table}: who may read, insert, update and delete`, async () => {
      const answer = await askEverybody(db.sql, table, access)
      const { read, insert, update, delete: remove, keeps = false } = access
      expect(answer).toEqual({ ...inOrder({ read, insert, update, delete: remove }), keeps, forged: [] })
    })
  }
}

async function askEverybody(sql: Sql, table: string, { row, signed, change }: Access) {
  const answer = { read: '', insert: '', update: '', delete: '' }
  /** Who could set a value that only the database should choose: an id, or the time when the row was written. */
  const forged: string[] = []
  let keeps = false
  await undone(sql, async (tx) => {
    const place = await placeOf(tx, table, row)
    const target = tx(table)
    const attempts: Record<keyof typeof answer, (sql: TransactionSql, me: string) => Promise<number>> = {
      read: async (sql) => (await sql`select from ${target} where ctid = ${place}::text::tid`).count,
      insert: (sql, me) => write(sql, table, { ...row, ...signed?.(me) }),
      update: async (sql) => {
        const columns = sql(Object.keys(change))
        return (
          await sql`update ${target} set (${columns}) = (select ${columns}
            from json_populate_record(null::${target}, ${JSON.stringify(change)}::text::json))
            where ctid = ${place}::text::tid`
        ).count
      },
      delete: async (sql) => (await sql`delete from ${target} where ctid = ${place}::text::tid`).count,
    }
    const own = await ownValues(tx, table)
    for (const operation of ['read', 'insert', 'update', 'delete'] as const) {
      const allowed: string[] = []
      for (const [who, email] of Object.entries(callers)) {
        const succeeds = (attempt: (sql: TransactionSql, me: string) => Promise<number>) =>
          undone(tx, async (sql) => {
            if (operation === 'insert') await sql`delete from ${target} where ctid = ${place}::text::tid`
            await setCaller(sql, email ? { role: 'signed_in', email } : { role: 'guest', email: null })
            return attempt(sql, email)
          }).catch((error) => {
            if (refusals.includes(error.code)) return 0
            throw new Error(`Testing ${operation} as ${who} failed: ${error.message}`, { cause: error })
          })
        if (!(await succeeds(attempts[operation]))) continue
        allowed.push(who)
        if (operation !== 'insert' && operation !== 'update') continue
        for (const chosen of own) {
          const forge = async (sql: TransactionSql, me: string) =>
            operation === 'insert'
              ? write(sql, table, { ...row, ...signed?.(me), ...chosen })
              : (await sql`update ${target} set ${sql(chosen)} where ctid = ${place}::text::tid`).count
          if (await succeeds(forge)) forged.push(`${who}: ${operation} ${Object.keys(chosen)}`)
        }
      }
      answer[operation] = allowed.join(' ') || 'nobody'
    }
    await tx`delete from coaches where email = ${people.coach}`
    await setCaller(tx, { role: 'signed_in', email: people.coach })
    const isAboutTrainee = [row.email, row.client_email].includes(people.trainee)
    keeps = isAboutTrainee && (await attempts.read(tx, people.coach)) > 0
  })
  return { ...answer, keeps, forged }
}

/** Error codes of a refusal: no permission (also from row rules and triggers), and an id that can't be chosen. */
const refusals = ['42501', '428C9']

/**
 * Returns a made-up value for each column that the database fills itself. Leaves out `updated_at`, which may be sent
 * because a trigger replaces it, and tables outside the public schema, because only server code writes to them.
 */
async function ownValues(sql: TransactionSql, table: string): Promise<Row[]> {
  const columns = await sql`
    select attname as name, atttypid::regtype::text as type
    from pg_attribute join pg_class on pg_class.oid = attrelid and relnamespace = 'public'::regnamespace
    left join pg_attrdef on adrelid = attrelid and adnum = attnum
    where attrelid = ${table}::regclass and attname <> 'updated_at'
      and (attidentity <> '' or pg_get_expr(adbin, adrelid) in ('now()', 'gen_random_uuid()'))`
  const values: Record<string, string> = {
    bigint: '999999',
    uuid: '00000000-0000-4000-8000-000000000000',
    'timestamp with time zone': '2020-01-01',
  }
  return columns.map(({ name, type }) => ({ [name]: values[type] }))
}

/** Returns the row's physical address (ctid), which works whatever the table's key is. Inserts the row if needed. */
async function placeOf(sql: TransactionSql, table: string, row: Row): Promise<string> {
  const [stored] =
    await sql`select ctid::text from ${sql(table)} t where to_jsonb(t) @> ${JSON.stringify(row)}::text::jsonb`
  if (stored) return stored.ctid
  await write(sql, table, row)
  const [written] =
    await sql`select max(ctid)::text as ctid from ${sql(table)} where xmin = pg_current_xact_id()::xid`
  return written!.ctid
}

async function write(sql: TransactionSql, table: string, row: Row): Promise<number> {
  const columns = sql(Object.keys(row))
  return (
    await sql`insert into ${sql(table)} (${columns}) select ${columns}
      from json_populate_record(null::${sql(table)}, ${JSON.stringify(row)}::text::json)`
  ).count
}

/** Runs `work` and rolls back whatever it wrote. */
async function undone<T>(sql: Sql | TransactionSql, work: (sql: TransactionSql) => Promise<T>): Promise<T> {
  const takeBack = new Error('taken back')
  let result: T
  const all = async (tx: TransactionSql) => {
    result = await work(tx)
    throw takeBack
  }
  await ('savepoint' in sql ? sql.savepoint(all) : sql.begin(all)).catch((error) => {
    if (error !== takeBack) throw error
  })
  return result!
}

function inOrder<T extends Record<string, string>>(lines: T): T {
  const sorted = Object.entries(lines).map(([operation, text]) => {
    const names = text.split(' ').filter((name) => name && name !== 'nobody')
    const unknown = names.filter((name) => !(name in callers))
    if (unknown.length) throw new Error(`Unknown callers: ${unknown.join(', ')}`)
    return [
      operation,
      (Object.keys(callers) as Who[]).filter((who) => names.includes(who)).join(' ') || 'nobody',
    ]
  })
  return Object.fromEntries(sorted)
}
