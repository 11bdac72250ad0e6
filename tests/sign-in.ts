/** Signs anybody in without a password, for tests over HTTP. Returns their token. */
import type { Backend } from '../backend/backend.ts'
import { openSession } from '../backend/identity/sessions.ts'
import { issueToken } from '../backend/identity/tokens.ts'

export async function signInAs(backend: Backend, email: string): Promise<string> {
  const { sql, settings } = backend
  const [open] = await sql`
    select s.id from identity.sessions s join identity.accounts a on a.id = account_id where email = ${email}`
  // Reuses an open session, so repeated calls don't pile up sessions.
  if (open) return issueToken(settings.tokenSecret, email, open.id)
  await sql`insert into identity.accounts (email) values (${email}) on conflict do nothing`
  // A separate query is needed, because an insert that meets an existing account does nothing and
  // would return no row.
  const [account] = await sql`select id from identity.accounts where email = ${email}`
  return (await openSession(backend, sql, account!.id, email, null)).access_token
}
