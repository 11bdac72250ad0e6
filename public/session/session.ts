/** Calls the server functions that signed-in pages share, as the signed-in user. */
import type { Tables } from '../../backend/client/client.ts'
import { messageForUsers } from '../../backend/client/request.ts'
import { sb } from '../backend.ts'
import { hasValues } from '../rows/latest.ts'
import { tokenLine } from './token-line.ts'

/** What the `admin` function can do to a sign-in account. */
type AccountWork =
  | { action: 'set_password'; email: string; password: string }
  | Move
  | { action: 'delete_account'; email: string }

/** A coach's new address. The name and phone are stored with it, or nothing is. */
type Move = { action: 'rename_email'; old_email: string; new_email: string } & Partial<
  Pick<Tables['coaches']['row'], 'name' | 'phone'>
>

interface AccountAnswer {
  ok?: true
  /** Why nothing was done, in words for users. */
  error?: string
  /** The same in the server's words, for pages that treat one reason differently. `network`: no answer came. */
  reason?: string
}

/**
 * Sends a request to the AI and returns the raw response. Rejects only when there is none. `_url` is ignored, and so
 * are options other than `body` and `seconds` (the timeout): the server knows the AI's address and key.
 */
export const aiFetch = (_url: string, options: { body?: string; seconds?: number } = {}): Promise<Response> =>
  post('ai', options.body ?? '{}', options.seconds ?? AI_TIMEOUT)

/** In seconds. The AI takes long to write a menu for a whole week. */
export const AI_TIMEOUT = 300

/** What the `studio-coach` function can do for the owner of a studio. */
type StudioCoachWork =
  | { action: 'create'; email: string; name: string; password: string }
  | { action: 'set_password'; email: string; password: string }
  | { action: 'remove'; email: string }

export const studioCoachCall = (work: StudioCoachWork): Promise<AccountAnswer> =>
  workOnAccount('studio-coach', work)

/** Mails people what the platform's owner has decided: they are let in as this, or were refused as a coach. */
export const mailWelcome = (as: 'coach' | 'self-serve' | 'refused', email: string): Promise<AccountAnswer> =>
  workOnAccount('welcome', { as, email })

/** Never rejects: a refusal, or a request that could not be sent, comes back as `error`. */
async function workOnAccount(name: string, work: object, seconds = 60): Promise<AccountAnswer> {
  try {
    const response = await post(name, JSON.stringify(work), seconds)
    const answer: AccountAnswer = await response.json()
    const { error: reason } = answer
    return reason ? { reason, error: WORDS[reason] ?? messageForUsers(reason, '', response.status) } : answer
  } catch {
    return { reason: 'network', error: 'אין חיבור לשרת. נסה שוב.' }
  }
}

const WORDS: Readonly<Record<string, string>> = { forbidden: 'אין לך הרשאה לחשבון הזה' }

/** In seconds. Moving or deleting a person's rows of many years takes long. */
const ROWS_TIMEOUT = 300

export async function adminCall(work: AccountWork): Promise<AccountAnswer> {
  const answer = await workOnAccount('admin', work, work.action === 'set_password' ? undefined : ROWS_TIMEOUT)
  const isStored = work.action === 'rename_email' && (await isRenamed(work))
  return isStored && answer.reason === 'network' ? { ok: true } : answer
}

/** Returns whether the coach has the new address, name and phone, and moves their own session to the address. */
async function isRenamed({ old_email, new_email, name, phone }: Move): Promise<boolean> {
  if ((await sb.auth.session())?.email === old_email) await sb.auth.renew()
  const { data } = await sb.from('coaches').select('email,name,phone').in('email', [old_email, new_email])
  return data?.length === 1 && hasValues(data[0]!, { email: new_email, name, phone })
}

/** Returns one line about this page's token, for start-up error screens. It contains no secret. */
export const describeToken = async (): Promise<string> =>
  tokenLine((await sb.auth.session())?.access_token, Math.floor(Date.now() / 1000))

const post = (name: string, body: string, seconds: number): Promise<Response> =>
  sb.fetch(`/functions/v1/${name}`, {
    method: 'POST',
    signal: AbortSignal.timeout(seconds * 1000),
    headers: { 'content-type': 'application/json' },
    body,
  })
