/**
 * Locks the example's accounts when a trial copy is started for real use, with its data folder or its database. Their
 * passwords were printed, so those no longer work, and nobody stays signed in.
 */
import type { Sql } from 'postgres'
import { isPassword } from '../backend/identity/passwords.ts'
import type { Settings } from '../backend/settings.ts'
import { exampleAccountsIn } from './example.ts'

/** No real address ends like this. */
const EXAMPLE = '@example.test'

/** Returns a warning for the operator if the example's people are still in the database. */
export async function closeExample(sql: Sql, settings: Settings): Promise<string[]> {
  await sql`select identity.end_keys(email) from identity.accounts where email like ${`%${EXAMPLE}`}`
  // The owner may have changed their example account to a real address.
  for (const { email, password } of exampleAccountsIn(settings).filter(
    ({ email }) => !email.endsWith(EXAMPLE),
  )) {
    const [account] = await sql`select password_hash from identity.accounts where email = ${email}`
    const isPrinted = account?.password_hash && (await isPassword(password, account.password_hash))
    if (isPrinted) await sql`select identity.end_keys(${email})`
  }
  const [row] =
    await sql`select exists (select from coaches where email like ${`%${EXAMPLE}`}) as "isExample"`
  return row!.isExample
    ? ["The example's people are still in this database. For real use, start with an empty one"]
    : []
}
