import { execFile } from 'node:child_process'
import { readdir } from 'node:fs/promises'
import { promisify } from 'node:util'
import { afterAll, expect, test } from 'vitest'
import { migrate, migrationFiles } from '../backend/database/migrate.ts'
import { testDatabase } from '../tests/database.ts'
import { addPeople } from '../tests/people.ts'

const db = await testDatabase()
afterAll(() => db.close())

test('the owner is known by the one setting, in any case of letters, and nobody is while it is empty', async () => {
  const isAdmin = () => db.as('Boss@example.test', async (sql) => (await sql`select is_admin()`)[0]!.is_admin)
  expect(await isAdmin()).toBe(false)
  await db.sql`update private.settings set admin_email = 'boss@example.test'`
  expect(await isAdmin()).toBe(true)
  await expect(db.as('guest', (sql) => sql`select is_admin()`)).rejects.toThrow('permission denied')
})

test('every file of the folder is applied', async () => {
  const files = (await readdir(import.meta.dirname)).filter((name) => name.endsWith('.sql'))
  expect((await migrationFiles()).sort()).toEqual(files.sort())
})

test('every table asks its row rules', async () => {
  const open = await db.sql`
    select relname from pg_class where relnamespace = 'public'::regnamespace and relkind in ('r', 'p') and not relrowsecurity`
  expect(open.map((table) => table.relname)).toEqual([])
})

test('a database with people in it is the same after every file has run again', async () => {
  const everything = async () => {
    const args = ['--exclude-table-data=private.migrations', db.url]
    const { stdout } = await promisify(execFile)('pg_dump', args, { maxBuffer: 2 ** 28 })
    return stdout.replace(/^\\(un)?restrict .*$/gm, '') // a new random word in every dump
  }
  await addPeople(db)
  const before = await everything()
  await db.sql`delete from private.migrations`
  expect(await migrate(db.sql)).toEqual(await migrationFiles())
  expect(await everything()).toBe(before)
  expect(await migrate(db.sql)).toEqual([])
})

test('a file that was edited after it was applied is refused by its name', async () => {
  await db.sql`update private.migrations set checksum = 'of another text' where name = 'people.sql'`
  await expect(migrate(db.sql)).rejects.toThrow('people.sql')
})
