import { mkdtempSync, readFileSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { readSettings } from '../backend/settings.ts'
import { type TestDatabase, testDatabase } from '../tests/database.ts'
import { roni } from './coaches.ts'
import { type ExampleAccount, fillExample, isEmpty } from './example.ts'

const dataDir = mkdtempSync(join(tmpdir(), 'example-'))
let db: TestDatabase
let accounts: ExampleAccount[]

beforeAll(async () => {
  db = await testDatabase()
  expect(await isEmpty(db.sql)).toBe(true)
  accounts = await fillExample(db.sql, readSettings({ DATA_DIR: dataDir, DATABASE_URL: db.url }))
})

afterAll(async () => {
  await db.close()
  rmSync(dataDir, { recursive: true })
})

test('only its owner reads the file with the accounts, and each of them exists', async () => {
  const file = join(dataDir, 'accounts.json')
  expect(statSync(file).mode & 0o777).toBe(0o600)
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual(accounts)
  const stored = await db.sql`select email from identity.accounts`
  expect(stored.map(({ email }) => email).sort()).toEqual(accounts.map(({ email }) => email).sort())
  expect(await isEmpty(db.sql)).toBe(false)
})

test('the senior coach finds somebody in every state that his lobby tells apart', async () => {
  const statuses = await db.as(
    roni,
    (sql) => sql`select distinct status from (
      select distinct on (client_email) status from client_packages order by client_email, created_at desc) newest`,
  )
  expect(statuses.map(({ status }) => status).sort()).toEqual(['active', 'expired', 'expiring', 'pending'])
})

test('nothing has happened in the future, and every chat is with the coach whom the trainee has', async () => {
  const happened = await db.sql<{ place: string }[]>`
    select table_name as place from information_schema.columns
    where table_schema = 'public' and column_name = 'created_at'
      and table_name in (select table_name from information_schema.tables where table_type = 'BASE TABLE')`
  for (const { place } of happened) {
    const [row] = await db.sql`select count(*)::int as early from ${db.sql(place)} where created_at > now()`
    expect(row, place).toEqual({ early: 0 })
  }
  expect(
    await db.sql`select client_email from messages m join clients c on c.email = client_email
      where m.coach_email <> c.coach_email`,
  ).toEqual([])
})
