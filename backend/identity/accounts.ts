/** Creates and changes accounts. An account is an email address that can sign in, stored in lower case. */
import type { ISql, Sql } from 'postgres'
import { storedAddress } from '../../domain/address.ts'
import { isTooShort, SHORTEST_PASSWORD } from '../../domain/password.ts'
import { Refusal } from '../refusal.ts'
import { hashPassword } from './passwords.ts'

interface Account {
  email: string
  /** Whether anybody has ever signed in to it. */
  is_used: boolean
}

export async function findAccount(sql: ISql, email: string): Promise<Account | null> {
  const [account] = await sql<Account[]>`
    select email, last_sign_in_at is not null as is_used from identity.accounts where email = ${checkedAddress(email)}`
  return account ?? null
}

/** Creates an account with a password that somebody else (`setBy`) lends to its owner. */
export async function createAccount(sql: ISql, email: string, password: string, setBy: string) {
  const hash = await hashOf(password)
  await sql`
    insert into identity.accounts (email, password_hash, lender)
    values (${checkedAddress(email)}, ${hash}, identity.lender_of(${setBy}, ${checkedAddress(email)}))`.catch(
    refuseTaken,
  )
}

/**
 * Sets a password for an account, in the name of `setBy`. Ends all its sessions and the sign-in links mailed to it. If the
 * account was moved to its address, nobody who had it before can get in any more, unless they set this password themselves.
 */
export async function setPassword(sql: Sql, email: string, password: string, setBy: string) {
  const hash = await hashOf(password)
  const address = checkedAddress(email)
  await sql.begin(async (sql) => {
    await sql`delete from identity.links where email = ${address}`
    const [account] = await sql<Changed[]>`
      update identity.accounts set password_hash = ${hash}, lender = identity.lender_of(${setBy}, email),
        has_moved = has_moved and email = ${setBy}
      where email = ${address} returning id`
    if (!account) throw noAccount()
    await endSessions(sql, account)
  })
}

/**
 * Sets the caller's own password. Ends their other sessions and mailed links. The current session continues, but needs
 * a new token. On a device with a borrowed key, the new password is borrowed too, because the lender may hold the device.
 * Refused on a device that is about to be signed out because the account's address was corrected.
 */
export async function setOwnPassword(sql: Sql, session: string, password: unknown) {
  const hash = await hashOf(password)
  await sql.begin(async (sql) => {
    await sql`
      delete from identity.links l using identity.accounts a, identity.sessions own
      where own.id = ${session} and own.ends_at is null and a.id = account_id and l.email = a.email`
    const [account] = await sql<Changed[]>`
      update identity.accounts a set password_hash = ${hash}, lender = own.lender
      from identity.sessions own where own.id = ${session} and ends_at is null and a.id = account_id
      returning a.id, secret_hash`
    if (!account)
      throw new Refusal(403, 'corrected_address', 'הכתובת שלך תוקנה. כדי לקבוע סיסמה, היכנס בקישור למייל')
    await endSessions(sql, account)
    await sql`update identity.sessions set id = gen_random_uuid() where id = ${session}`
  })
}

interface Changed {
  id: string
  /** The session that continues. */
  secret_hash?: Buffer
}

/**
 * Ends an account's other sessions. Must run after the statement that changes the password: that one waits for anybody who is
 * just signing in with the old password, and only a later statement sees their session. Mailed links are deleted first, as
 * when somebody signs in by one, or the two could block each other.
 */
const endSessions = (sql: ISql, { id, secret_hash = Buffer.alloc(0) }: Changed) =>
  sql`delete from identity.sessions where account_id = ${id} and secret_hash <> ${secret_hash}`

/** Returns an email address as it is stored. Throws if it is not valid. */
export function checkedAddress(email: unknown): string {
  const text = typeof email === 'string' ? storedAddress(email) : ''
  if (text.length > 254 || !/^[^\s@<>",;]+@[^\s@<>",;]+$/.test(text)) {
    throw new Refusal(400, 'bad_email', 'כתובת האימייל אינה תקינה')
  }
  return text
}

function hashOf(password: unknown): Promise<string> {
  if (typeof password !== 'string' || isTooShort(password)) {
    throw new Refusal(400, 'short_password', `סיסמה קצרה מדי — לפחות ${SHORTEST_PASSWORD} תווים`)
  }
  return hashPassword(password)
}

const noAccount = () => new Refusal(404, 'no_account', 'אין חשבון עם הכתובת הזו')

function refuseTaken(error: unknown): never {
  if ((error as { code?: string }).code !== '23505') throw error
  throw new Refusal(409, '23505', 'כבר קיים חשבון עם הכתובת הזו')
}
