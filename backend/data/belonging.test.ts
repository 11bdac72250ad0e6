/*
 * Runs `belonging` on a test database with two sessions of one account, one of them ended, to
 * check that answers are kept per session.
 */
import { randomBytes } from 'node:crypto'
import { expect, test } from 'vitest'
import { smallWorld } from '../../tests/database.ts'
import { trainee } from '../../tests/people.ts'
import { belonging } from './belonging.ts'

const db = await smallWorld()

test('a signed-out device is refused, and gets nobody else refused', async () => {
  // With `do nothing`, an existing account would return no id.
  const [account] = await db.sql`
    insert into identity.accounts (email) values (${trainee})
    on conflict (email) do update set email = excluded.email returning id`
  const signIn = async () =>
    (
      await db.sql`
      insert into identity.sessions (secret_hash, account_id) values (${randomBytes(32)}, ${account!.id}) returning id`
    )[0]!.id
  const [phone, old] = [await signIn(), await signIn()]
  await db.sql`update identity.sessions set ends_at = now() where id = ${old}`
  const belongs = belonging(db.sql)
  const ask = (session: string) => belongs({ role: 'signed_in', email: trainee, session }, true)
  // All three ask before any answer arrives. If answers were kept by email, the phone would share
  // the first refusal.
  const answers = await Promise.allSettled([ask(old), ask(phone), ask(old)])
  expect(answers.map(({ status }) => status)).toEqual(['rejected', 'fulfilled', 'rejected'])
})
