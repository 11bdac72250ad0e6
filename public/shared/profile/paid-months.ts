/** Asks whether a corrected price also applies to months that are paid already. */
import type { Change } from '../../../backend/client/client.ts'
import { earlierPeriod, hasPeriod } from '../../../domain/coaching-period.ts'
import { pricePerMonth } from '../../../domain/prices.ts'
import { sb } from '../../backend.ts'
import { mapAnswer } from '../../rows/reading.ts'
import { choose } from '../../ui/ask.ts'
import { inShekels } from '../../ui/numbers.ts'
import { toast } from '../../ui/toast.ts'
import type { ProfileForm } from './form.ts'
import type { Profile } from './values.ts'

/**
 * Returns what to store after the trainee's new price, in the same transaction. Null if nothing may be stored, because the
 * coach has closed the question or the months couldn't be loaded. `prices`: the price list of the trainee's coach.
 */
export async function repricedMonths(
  { stored, typed }: ProfileForm,
  prices: Readonly<Record<string, number>>,
): Promise<Change[] | null> {
  // Taking a renewal back restores the earlier price, which may be corrected too.
  const before = typed.periods < stored.periods ? { ...stored, ...earlierPeriod(stored) } : stored
  const [was, is] = [before, typed].map((row) => pricePerMonth(row.subscription_price, row.plan_type, prices))
  const isCorrection =
    hasPeriod(stored) &&
    hasPeriod(typed) &&
    typed.periods <= stored.periods &&
    typed.coach_email === stored.coach_email
  if (!isCorrection || was == null || is == null || isEqual(was, is)) return []
  const { data, error } = await paidMonths({ ...stored, periods: typed.periods })
  if (error) {
    toast(`שגיאה: ${error.message}`, 'err')
    return null
  }
  const paid = data.find(({ list_price }) => isEqual(list_price, was))
  if (!paid) return []
  const question = `כבר שולמו חודשים לפי ${inShekels(paid.list_price)}. המחיר החדש חל גם עליהם?`
  const applies = await choose(question, [
    [false, 'לא'],
    [true, 'כן', 'plain'],
  ])
  if (applies === null) return null
  return applies ? [sb.rpc('reprice_paid_months', { p_client: stored.email, p_was: paid.list_price })] : []
}

/**
 * Loads the paid months of a period, but not those with a price of their own: the coach has charged them by hand, or
 * doesn't ask for a part of them. Nor those whose charge was deleted with a trainee who was removed and is back.
 */
async function paidMonths({ email, coach_email, periods }: Profile) {
  const months = await sb
    .from('client_payments')
    .select('list_price,charge_id')
    .eq('client_email', email)
    .eq('coach_email', coach_email ?? '')
    .eq('period', periods)
    .eq('paid', true)
    .eq('is_let_go', false)
    .isNull('written_off')
  const ids = months.data?.flatMap(({ charge_id }) => charge_id ?? []) ?? []
  if (!ids.length) return months
  const charges = await sb.from('client_debt_transactions').select('id,origin').in('id', ids)
  return mapAnswer(charges, (found) =>
    months.data!.filter(
      ({ charge_id }) => !charge_id || found.some(({ id, origin }) => id === charge_id && origin),
    ),
  )
}

/** Prices of months are stored in agorot. */
const isEqual = (one: number, other: number): boolean => Math.abs(one - other) < 0.01
