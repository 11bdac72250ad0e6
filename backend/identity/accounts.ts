/** Creates and changes accounts. An account is an email address that can sign in, stored in lower case. */
import type { ISql } from 'postgres'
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
export async function setPassword(sql: ISql, email: string, password: string, setBy: string) {
  const hash = await hashOf(password)
  const { count } = await sql`
    with account as (
      update identity.accounts set password_hash = ${hash}, lender = identity.lender_of(${setBy}, email),
        has_moved = has_moved and email = ${setBy}
      where email = ${checkedAddress(email)} returning id, email),
    ended as (delete from identity.sessions using account where account_id = account.id),
    spent as (delete from identity.links l using account where l.email = account.email)
    select from account`
  if (!count) throw noAccount()
}

/**
 * Sets the caller's own password. Ends their other sessions and mailed links. The current session continues, but needs
 * a new token. On a device with a borrowed key, the new password is borrowed too, because the lender may hold the device.
 * Refused on a device that is about to be signed out because the account's address was corrected.
 */
export async function setOwnPassword(sql: ISql, session: string, password: unknown) {
  const hash = await hashOf(password)
  const { count } = await sql`
    with own as (
      update identity.sessions set id = gen_random_uuid() where id = ${session} and ends_at is null
      returning secret_hash, account_id, lender),
    account as (
      update identity.accounts a
      set password_hash = ${hash}, lender = own.lender
      from own where a.id = own.account_id returning a.email),
    spent as (delete from identity.links l using account where l.email = account.email),
    ended as (
      delete from identity.sessions s using own
      where s.account_id = own.account_id and s.secret_hash <> own.secret_hash)
    select from own`
  if (!count)
    throw new Refusal(403, 'corrected_address', 'הכתובת שלך תוקנה. כדי לקבוע סיסמה, היכנס בקישור למייל')
}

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
