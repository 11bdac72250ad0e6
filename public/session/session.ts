/** What every signed-in page needs of the server functions, in the name of whoever is signed in. */
import { sb } from '../backend.ts'
import { tokenLine } from './token-line.ts'

/** What the `admin` function does to a sign-in account. */
type AccountWork =
  | { action: 'set_password'; email: string; password: string }
  | { action: 'rename_email'; old_email: string; new_email: string }
  | { action: 'delete_account'; email: string }

interface AccountAnswer {
  ok?: true
  /** After a deletion: how many rows went, by table. */
  deleted?: Record<string, number>
  error?: string
}

/**
 * Asks the AI and hands back its raw answer; fails only when nothing could be sent. Of the options only the
 * body and how long it may take count: the address and the key are the server's business.
 */
export const aiFetch = (_url: string, options: { body?: string; seconds?: number } = {}): Promise<Response> =>
  post('ai', options.body ?? '{}', options.seconds ?? FIVE_MINUTES)

/** A menu of a whole week is long in the writing. */
const FIVE_MINUTES = 300

/** What the `studio-coach` function does for the owner of a studio. */
type StudioCoachWork =
  | { action: 'create'; email: string; name: string; password: string }
  | { action: 'set_password'; email: string; password: string }
  | { action: 'remove'; email: string }

export const studioCoachCall = (work: StudioCoachWork): Promise<AccountAnswer> =>
  workOnAccount('studio-coach', work)

/** Never throws: a refusal, and a request that could not be sent, come back as `error`. */
const workOnAccount = (name: string, work: object): Promise<AccountAnswer> =>
  post(name, JSON.stringify(work), 60)
    .then((response): Promise<AccountAnswer> => response.json())
    .catch(() => ({ error: 'network' }))

export async function adminCall(work: AccountWork): Promise<AccountAnswer> {
  const answer = await workOnAccount('admin', work)
  if (work.action === 'rename_email' && (await hasMovedHimself(work))) return { ok: true }
  return answer.error === 'network' ? { error: 'אין חיבור לשרת. נסה שוב.' } : answer
}

/**
 * Whoever moved his own address goes on under the new one: his rows already have. The answer may have got lost, and a
 * second press is refused then: his session tells what is so.
 */
async function hasMovedHimself(move: { old_email: string; new_email: string }): Promise<boolean> {
  const session = await sb.auth.session()
  if (session?.email === move.old_email) await sb.auth.renew()
  return (await sb.auth.session())?.email === move.new_email
}

/** One line about this page's token, for start-up error screens. Holds nothing that opens anything. */
export const zvTokenDiag = async (): Promise<string> =>
  tokenLine((await sb.auth.session())?.access_token, Math.floor(Date.now() / 1000))

const post = (name: string, body: string, seconds: number): Promise<Response> =>
  sb.fetch(`/functions/v1/${name}`, {
    method: 'POST',
    signal: AbortSignal.timeout(seconds * 1000),
    headers: { 'content-type': 'application/json' },
    body,
  })
