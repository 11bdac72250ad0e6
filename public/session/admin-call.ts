/** Work on sign-in accounts, by the server function `admin`: it knows whose account is whose to manage. */
import { sb } from '../backend.ts'

type Work =
  | { action: 'set_password'; email: string; password: string }
  | { action: 'rename_email'; old_email: string; new_email: string }
  | { action: 'delete_account'; email: string }

/** In seconds. */
const PATIENCE = 60

/** `error`: why it was not done, or null when it was. */
export async function adminCall(work: Work): Promise<{ error: string | null }> {
  const { error } = await sb.call('admin', work, PATIENCE)
  if (work.action === 'rename_email' && (await hasMovedHimself(work))) return { error: null }
  return { error: error?.message ?? null }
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
