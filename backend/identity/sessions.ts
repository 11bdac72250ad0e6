/** Sessions of signed-in devices. Each device keeps a secret, and uses it to get new short-lived tokens. */
import { createHash, randomBytes } from 'node:crypto'
import type { ISql } from 'postgres'
import { isPhone, phoneDigits } from '../../domain/phone.ts'
import type { Backend } from '../backend.ts'
import { Refusal } from '../refusal.ts'
import { checkedAddress } from './accounts.ts'
import { isCrowded, isPassword } from './passwords.ts'
import { AuthError, issueToken, TOKEN_SECONDS } from './tokens.ts'

/** What a device stores to stay signed in. */
export interface DeviceSession {
  access_token: string
  expires_in: number
  renewal_token: string
  email: string
}

const BORROWED =
  'הסיסמה הזו ניתנה לך לפני שהחשבון עבר לעבוד עם מישהו אחר, והיא כבר לא פותחת אותו. היכנס בקישור למייל, או בקש סיסמה חדשה מהמאמן שלך או ממנהל המערכת'
const MOST_TRIES = 10
/** A device that is not used for this long has to sign in again. */
const UNUSED = '90 days'

/** Signs in by password. A wrong address and a wrong password get the same answer after the same time. */
export async function signIn(
  backend: Backend,
  address: unknown,
  password: unknown,
  /** Returns the device's id if this address has signed in on it before. */
  deviceOf: (email: string) => string | null,
): Promise<DeviceSession> {
  const { sql } = backend
  const email = checkedAddress(address)
  const device = deviceOf(email)
  const guesser = device ? `${email} ${device}` : email
  if (!device && isCrowded()) {
    throw new Refusal(429, 'crowded', 'הרבה אנשים נכנסים כרגע. נסה שוב בעוד רגע או בקש קישור למייל')
  }
  await countTry(sql, guesser)
  const [account] = await sql<
    { id: string; password_hash: string | null; lender: string | null; opens: boolean }[]
  >`
    select id, password_hash, lender, identity.opens(lender, email) as opens from identity.accounts where email = ${email}`
  const isRight = (typed: string) => isPassword(typed, account?.password_hash, { isKnown: device !== null })
  // Coaches often make the digits of a phone number the password, but people read the number with its hyphen.
  const typed = String(password)
  const digits = isPhone(typed) ? phoneDigits(typed) : typed
  const mayOpen = (await isRight(typed)) || (digits !== typed && (await isRight(digits)))
  if (!account || !mayOpen) throw wrongPassword()
  await sql`delete from identity.tries where email = ${guesser}`
  if (!account.opens) throw new Refusal(403, 'borrowed_password', BORROWED)
  return sql.begin(async (sql) => {
    // The check takes a while, and the password may have been replaced since. The lock keeps it until the session is stored.
    const { count } = await sql`
      select from identity.accounts where id = ${account.id} and password_hash = ${account.password_hash} for no key update`
    if (!count) throw wrongPassword()
    return openSession(backend, sql, account.id, email, account.lender)
  }) as Promise<DeviceSession>
}

const wrongPassword = () => new Refusal(400, 'wrong_password', 'אימייל או סיסמה שגויים')

/**
 * Counts a sign-in attempt. Must run before the password is checked, or many simultaneous guesses would all pass. All
 * unknown devices share one count per address, and each known device has its own.
 */
async function countTry(sql: ISql, guesser: string) {
  await sql`delete from identity.tries where since < now() - interval '15 minutes'`
  const [{ count } = { count: 0 }] = await sql<{ count: number }[]>`
    insert into identity.tries as t (email) values (${guesser})
    on conflict (email) do update set count = t.count + 1 returning count`
  if (count > MOST_TRIES) {
    throw new Refusal(429, 'too_many_tries', 'יותר מדי ניסיונות. נסה שוב בעוד רבע שעה או בקש קישור למייל')
  }
}

export async function openSession(
  { settings }: Backend,
  sql: ISql,
  accountId: string,
  email: string,
  /** Who lent the key (`identity.sessions`). Null: it is the person's own. */
  lender: string | null,
): Promise<DeviceSession> {
  const secret = newSecret()
  await sql`delete from identity.sessions where account_id = ${accountId} and renewed_at < now() - ${UNUSED}::interval`
  const [session] = await sql`
    insert into identity.sessions (secret_hash, account_id, lender)
    values (${hashOf(secret)}, ${accountId}, ${lender}) returning id`
  await sql`update identity.accounts set last_sign_in_at = now() where id = ${accountId}`
  return deviceSession(settings.tokenSecret, email, session!.id, secret)
}

export async function renewSession({ sql, settings }: Backend, secret: unknown): Promise<DeviceSession> {
  const [session] = await sql<{ id: string; email: string }[]>`
    update identity.sessions s set renewed_at = now() from identity.accounts a
    where s.secret_hash = ${hashOf(secret)} and s.renewed_at > now() - ${UNUSED}::interval and a.id = s.account_id
      and (s.ends_at is null or s.ends_at > now()) and identity.opens(s.lender, a.email)
    returning s.id, a.email`
  if (!session) throw new AuthError('PGRST301', 'The session has ended')
  return deviceSession(settings.tokenSecret, session.email, session.id, String(secret))
}

export async function endSession({ sql }: Backend, secret: unknown, everywhere: boolean) {
  const hash = hashOf(secret)
  await sql`
    delete from identity.sessions where secret_hash = ${hash}
      or (${everywhere} and account_id = (select account_id from identity.sessions where secret_hash = ${hash}))`
}

const deviceSession = (tokenSecret: string, email: string, id: string, secret: string): DeviceSession => ({
  access_token: issueToken(tokenSecret, email, id),
  expires_in: TOKEN_SECONDS,
  renewal_token: secret,
  email,
})

export const newSecret = () => randomBytes(32).toString('base64url')
/** Hashes a session's secret. A fast hash is enough, because the secret is long and random. */
export const hashOf = (secret: unknown) => createHash('sha256').update(String(secret)).digest()
