/**
 * A copy for trying things out may be started for real use: with its folder, or with its database. Its passwords were
 * printed, so they open nothing any more, and nobody of the example stays signed in.
 */
import type { Sql } from 'postgres'
import { isPassword } from '../backend/identity/passwords.ts'
import type { Settings } from '../backend/settings.ts'
import { exampleAccountsIn } from './example.ts'

/** No real address ends like this. */
const EXAMPLE = '@example.test'

/** Tells the operator when the example's people are still there. */
export async function closeExample(sql: Sql, settings: Settings): Promise<string[]> {
  await sql`select identity.end_keys(email, 'all') from identity.accounts where email like ${`%${EXAMPLE}`}`
  // The owner of a trial copy may have been given his real address.
  for (const { email, password } of exampleAccountsIn(settings).filter(
    ({ email }) => !email.endsWith(EXAMPLE),
  )) {
    const [account] = await sql`select password_hash from identity.accounts where email = ${email}`
    const isPrinted = account?.password_hash && (await isPassword(password, account.password_hash))
    if (isPrinted) await sql`select identity.end_keys(${email}, 'all')`
  }
  const [row] =
    await sql`select exists (select from coaches where email like ${`%${EXAMPLE}`}) as "isExample"`
  return row!.isExample
    ? ["The example's people are in this database: real use begins with an empty one"]
    : []
}
