/** Asks whether a corrected price also applies to months that are paid already. */
import type { Change } from '../../../backend/client/client.ts'
import { hasPeriod } from '../../../domain/coaching-period.ts'
import { pricePerMonth } from '../../../domain/prices.ts'
import { sb } from '../../backend.ts'
import { choose } from '../../ui/ask.ts'
import { inShekels } from '../../ui/numbers.ts'
import { toast } from '../../ui/toast.ts'
import type { ProfileForm } from './form.ts'

/**
 * Returns what to store after the trainee's new price, in the same transaction. Null if nothing may be stored, because the
 * coach has closed the question or the months couldn't be loaded. `prices`: the price list of the trainee's coach.
 */
export async function repricedMonths(
  { stored, typed }: ProfileForm,
  prices: Readonly<Record<string, number>>,
): Promise<Change[] | null> {
  const [was, is] = [stored, typed].map((row) => pricePerMonth(row.subscription_price, row.plan_type, prices))
  const isSamePeriod =
    hasPeriod(stored) &&
    hasPeriod(typed) &&
    typed.periods === stored.periods &&
    typed.coach_email === stored.coach_email
  if (!isSamePeriod || was == null || is == null || isEqual(was, is)) return []
  const { data, error } = await sb
    .from('client_payments')
    .select('amount,list_price')
    .eq('client_email', stored.email)
    .eq('coach_email', stored.coach_email ?? '')
    .eq('period', stored.periods)
    .eq('paid', true)
  if (error) {
    toast(`שגיאה: ${error.message}`, 'err')
    return null
  }
  // Not those that were charged at a price of their own.
  const paid = data.find(({ amount, list_price }) => isEqual(list_price, was) && amount === list_price)
  if (!paid) return []
  const question = `כבר שולמו חודשים לפי ${inShekels(paid.amount)}. המחיר החדש חל גם עליהם?`
  const applies = await choose(question, [
    [false, 'לא'],
    [true, 'כן'],
  ])
  if (applies === null) return null
  return applies ? [sb.rpc('reprice_paid_months', { p_client: stored.email, p_was: paid.list_price })] : []
}

/** Prices of months are stored in agorot. */
const isEqual = (one: number, other: number): boolean => Math.abs(one - other) < 0.01
