/** Says which debts and credits disappear with a trainee, for the question before the deletion. */
import type { Tables } from '../../../backend/client/client.ts'
import { OPEN_MONTHS } from '../../../domain/debts.ts'
import { number } from '../../../domain/numbers.ts'
import { sb } from '../../backend.ts'
import { inShekels } from '../../ui/numbers.ts'
import { toast } from '../../ui/toast.ts'

/** Returns what the trainee owes this coach, and what their open months add up to. Null if that didn't load. */
export async function debtTo(coach: string | null, email: string) {
  if (!coach) return { balance: 0, openMonths: 0 }
  const { data, error } = await sb.rpc('client_debts', { p_clients: [email], p_coach: coach })
  if (error) toast(`שגיאה: ${error.message}`, 'err')
  return error ? null : { balance: data[0]?.balance ?? 0, openMonths: data[0]?.open_months ?? 0 }
}

/** Returns a line for each kind of debt and for credits, or null if the debts didn't load. */
export async function erasedMoney(
  coach: string | null,
  { email, tokens_balance }: Pick<Tables['clients']['row'], 'email' | 'tokens_balance'>,
): Promise<string | null> {
  const debt = await debtTo(coach, email)
  if (!debt) return null
  const { balance, openMonths } = debt
  return [
    balance > 0 && `\nגם חוב פתוח של ${inShekels(balance)} יימחק.`,
    openMonths > 0 && `\nגם ${OPEN_MONTHS} (${inShekels(openMonths)}) יימחקו.`,
    tokens_balance && `\nגם הטוקנים שנשארו לו (${number(tokens_balance)}) יימחקו.`,
  ]
    .filter(Boolean)
    .join('')
}
