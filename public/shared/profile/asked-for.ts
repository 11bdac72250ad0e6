/**
 * Confirms that a trainee's profile was saved, and tells what they are asked for now, if that has changed. So a coach sees
 * at once when a date, a plan or a price was mistyped.
 */
import { sb } from '../../backend.ts'
import { inShekels } from '../../ui/numbers.ts'
import { toast } from '../../ui/toast.ts'
import type { Profile } from './values.ts'

/** The payment schedule is calculated from these columns. */
export const scheduled = [
  'plan_type',
  'coaching_start',
  'periods',
  'subscription_price',
  'client_type',
] as const

/** Call before saving a change. Call the returned function once it is stored. */
export async function confirmSaved(email: string, change: Partial<Profile>): Promise<() => Promise<unknown>> {
  // A new coach has an account of their own with the trainee.
  const isScheduled = scheduled.some((column) => column in change) && !('coach_email' in change)
  const before = isScheduled ? await askedFor(email) : null
  return async () => {
    const after = before === null ? null : await askedFor(change.email ?? email)
    if (before === null || after === null || Math.abs(after - before) < 1) return toast('פרטים נשמרו ✓')
    toast(`פרטים נשמרו ✓ · לגבייה: ${inShekels(after)} במקום ${inShekels(before)}`, 'ok', { seconds: 8 })
  }
}

/** Returns the trainee's debts and the months that have begun and aren't paid. Null if that couldn't be loaded. */
async function askedFor(email: string): Promise<number | null> {
  const { data } = await sb.rpc('account_sums', { p_client: email })
  const sums = data?.[0]
  return sums ? Math.max(0, sums.balance ?? 0) + (sums.open_months ?? 0) : null
}
