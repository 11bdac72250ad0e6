/** Changes to a trainee's account: decides on reported payments, deletes charges and payments, writes off the debt. */
import { sb } from '../../../backend.ts'
import { succeeded } from '../../../rows/answers.ts'
import { once } from '../../../rows/once.ts'
import { ask, choose } from '../../../ui/ask.ts'
import { inShekels } from '../../../ui/numbers.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { requireEdit } from '../../edit-rights.ts'
import { type DebtTransaction, money, paidMonths } from '../../money.ts'
import { eitherOr, type Purpose, purposeParameters } from '../purpose.ts'
import { asReported } from './claim.ts'

/** `recorded`: it is rejected, because the coach has recorded the same payment. */
export type Decision = 'approved' | 'rejected' | 'recorded'

/** Asks whether the payment is recorded already, and what it is for if it could be for a month or for other debts. */
export async function approveDebtClaim(card: Card, claim: DebtTransaction): Promise<void> {
  const read = money.of(card)
  const answer = await asReported(read?.ledger ?? [], claim)
  if (answer !== 'approved') return void (answer && decide(card, claim, answer))
  const purposes = read && eitherOr(read, claim)
  const purpose = purposes ? await choose(`על מה ${inShekels(claim.amount)}?`, purposes) : undefined
  if (purpose !== null) await decide(card, claim, 'approved', purpose)
}

export const askToReject = (): Promise<boolean> =>
  ask('לדחות את התשלום הזה? הוא לא ינוכה מהחוב.', { yes: 'דחה', danger: true })

export async function rejectDebtClaim(card: Card, claim: DebtTransaction): Promise<void> {
  if (await askToReject()) await decide(card, claim, 'rejected')
}

async function decide(card: Card, { id }: DebtTransaction, decision: Decision, purpose?: Purpose) {
  const decided = await decideClaim(id, decision, purpose, (row) => paidMonths(card, row))
  if (!decided) return void money.load(card)
  money.change(card, (now) => ({ ...now, ledger: now.ledger.map((row) => (row.id === id ? decided : row)) }))
  await money.load(card) // the payment may have paid months of the schedule, and the package
}

const DONE = {
  approved: '✓ התשלום אושר וירד מהחוב',
  rejected: 'התשלום נדחה',
  recorded: '✓ הדיווח נסגר. התשלום נשאר רשום פעם אחת',
}
const BEFORE: Readonly<Record<string, string>> = { approved: 'התשלום כבר אושר', rejected: 'התשלום כבר נדחה' }

/**
 * Approves or rejects a reported payment, unless another device has already done so, and tells the coach the result.
 * The payment belongs to the coach to whom it was reported, even if the trainee has changed coaches since. Returns the
 * stored row, or null after a failure. `more`: what else to tell the coach.
 */
export async function decideClaim(
  p_id: number,
  decision: Decision,
  purpose?: Purpose,
  more = (_row: DebtTransaction) => '',
): Promise<DebtTransaction | null> {
  const { p_for_months } = purposeParameters(purpose)
  const p_status = decision === 'approved' ? decision : 'rejected'
  const { data: row, error } = await sb.rpc('decide_claim', { p_id, p_status, p_for_months })
  if (error) toast(`שגיאה: ${error.message}`, 'err')
  else if (!row) toast('הדיווח כבר נמחק', 'err')
  else if (row.status === p_status) toast(DONE[decision] + more(row))
  else toast(BEFORE[row.status] ?? 'הדיווח כבר טופל', 'err')
  return row
}

export async function deleteDebtTransaction(card: Card, { id }: DebtTransaction): Promise<void> {
  if (!requireEdit()) return
  const charge = money.of(card)?.ledger.find(({ with_payment }) => with_payment === id)
  const more = charge ? `\n\nגם החיוב שנרשם איתה יימחק: ${inShekels(charge.amount)}` : ''
  if (!(await ask(`למחוק תנועה זו?${more}`, { yes: 'מחק', danger: true }))) return
  const answer = await once(sb.from('client_debt_transactions').delete().eq('id', id))
  if (!succeeded(answer, 'התנועה כבר נמחקה')) return void money.load(card)
  await money.load(card)
  toast('✓ נמחק')
}

/** Writes off the debt. The database does so only if the balance is still the one that the coach saw. */
export async function resetDebtBalance(card: Card): Promise<void> {
  const balance = money.of(card)?.balance ?? 0
  if (balance <= 0) return
  const question = `לאפס את יתרת החוב (${inShekels(balance)})? הפעולה תתועד כתשלום מלא בהיסטוריה.`
  if (!(await ask(question, { yes: 'אפס חוב', danger: true }))) return
  const answer = await once(sb.rpc('reset_debt', { p_client: card.email, p_shown: balance }))
  if (!succeeded(answer)) return void money.load(card)
  await money.load(card)
  toast('✓ החוב אופס')
}
