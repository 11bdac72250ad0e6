/** Accounts: addresses that can sign in. Always in lower case, as everywhere in the database. */
import type { ISql } from 'postgres'
import { Refusal } from '../data/refusal.ts'
import { hashPassword } from './passwords.ts'

export const SHORTEST_PASSWORD = 6

export async function findAccount(sql: ISql, email: string): Promise<{ email: string } | null> {
  const [account] = await sql<
    { email: string }[]
  >`select email from identity.accounts where email = ${plain(email)}`
  return account ?? null
}

export async function createAccount(sql: ISql, email: string, password: string) {
  const hash = await hashOf(password)
  await sql`insert into identity.accounts (email, password_hash) values (${plain(email)}, ${hash})`.catch(
    taken,
  )
}

export async function setPassword(sql: ISql, email: string, password: string) {
  const hash = await hashOf(password)
  found(await sql`update identity.accounts set password_hash = ${hash} where email = ${plain(email)}`)
}

/** Whoever is signed in stays so, and has the new address from his next token on. */
export async function setEmail(sql: ISql, email: string, newEmail: string) {
  found(
    await sql`update identity.accounts set email = ${plain(newEmail)} where email = ${plain(email)}`.catch(
      taken,
    ),
  )
}

/** Signs the account out everywhere too. */
export async function removeAccount(sql: ISql, email: string) {
  found(await sql`delete from identity.accounts where email = ${plain(email)}`)
}

/** An address as it is stored, or a refusal when it can't be one. */
export function plain(email: unknown): string {
  const text = typeof email === 'string' ? email.trim().toLowerCase() : ''
  if (text.length > 254 || !/^[^\s@<>",;]+@[^\s@<>",;]+$/.test(text)) {
    throw new Refusal(400, 'bad_email', 'כתובת האימייל אינה תקינה')
  }
  return text
}

function hashOf(password: unknown): Promise<string> {
  if (typeof password !== 'string' || password.length < SHORTEST_PASSWORD) {
    throw new Refusal(400, 'short_password', `סיסמה קצרה מדי — לפחות ${SHORTEST_PASSWORD} תווים`)
  }
  return hashPassword(password)
}

function found({ count }: { count: number }) {
  if (!count) throw new Refusal(404, 'no_account', 'אין חשבון עם הכתובת הזו')
}

function taken(error: unknown): never {
  if ((error as { code?: string }).code !== '23505') throw error
  throw new Refusal(409, '23505', 'כבר קיים חשבון עם הכתובת הזו')
}
