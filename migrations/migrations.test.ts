import { afterAll, expect, test } from 'vitest'
import { testDatabase } from '../tests/database.ts'

const db = await testDatabase()
afterAll(() => db.close())

test('the owner is known by the one setting, in any case of letters, and nobody is while it is empty', async () => {
  const isAdmin = () => db.as('Boss@example.test', async (sql) => (await sql`select is_admin()`)[0]!.is_admin)
  expect(await isAdmin()).toBe(false)
  await db.sql`update private.settings set admin_email = 'boss@example.test'`
  expect(await isAdmin()).toBe(true)
  await expect(db.as('guest', (sql) => sql`select is_admin()`)).rejects.toThrow('permission denied')
})
