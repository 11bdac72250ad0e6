/** What a coach decides about movements of a trainee's account: reported payments, mistakes, and what he writes off. */
import { getDebtInfo } from '../../../../domain/debts.ts'
import { sb } from '../../../backend.ts'
import { ask } from '../../../ui/ask.ts'
import { money as shekels } from '../../../ui/numbers.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { NO_ACCESS, requireEdit } from '../../edit-rights.ts'
import { changeMoney, type DebtTransaction, money, onceFor } from '../money.ts'

type Decision = 'approved' | 'rejected'

export const approveDebtClaim = (card: Card, claim: DebtTransaction): Promise<void> =>
  decide(card, claim, 'approved')

export const askToReject = (): Promise<boolean> =>
  ask('לדחות את התשלום הזה? הוא לא ינוכה מהחוב.', { yes: 'דחה', danger: true })

export async function rejectDebtClaim(card: Card, claim: DebtTransaction): Promise<void> {
  if (await askToReject()) await decide(card, claim, 'rejected')
}

async function decide(card: Card, { id }: DebtTransaction, decision: Decision): Promise<void> {
  const decided = await decideClaim(id, decision)
  if (!decided) return void money.load(card)
  changeMoney(card, ({ ledger }) => ({ ledger: ledger.map((row) => (row.id === id ? decided : row)) }))
}

const DONE = { approved: '✓ התשלום אושר וירד מהחוב', rejected: 'התשלום נדחה' }
const BEFORE: Readonly<Record<string, string>> = { approved: 'התשלום כבר אושר', rejected: 'התשלום כבר נדחה' }

/**
 * Decides a reported payment, unless another device was first, and says what came of it. The payment belongs to the coach
 * to whom it was reported, also when the trainee has another one by now. Gives its row as it stands; null after a failure.
 */
export async function decideClaim(p_id: number, decision: Decision): Promise<DebtTransaction | null> {
  const { data: row, error } = await sb.rpc('decide_claim', { p_id, p_status: decision })
  if (error) toast(`שגיאה: ${error.message}`, 'err')
  else if (!row) toast('הדיווח כבר נמחק', 'err')
  else if (row.status === decision) toast(DONE[decision])
  else toast(BEFORE[row.status] ?? 'הדיווח כבר טופל', 'err')
  return row
}

export async function deleteDebtTransaction(card: Card, transaction: DebtTransaction): Promise<void> {
  const { id } = transaction
  if (!requireEdit() || !(await ask('למחוק תנועה זו?', { yes: 'מחק', danger: true }))) return
  const { error } = await sb.from('client_debt_transactions').delete().eq('id', id)
  if (error) return toast(`שגיאה: ${error.message}`, 'err')
  // What is gone already is as good as deleted; what may not be deleted is still there.
  const { data } = await sb.from('client_debt_transactions').select('id').eq('id', id)
  if (data?.length) return toast(`שגיאה: ${NO_ACCESS}`, 'err')
  changeMoney(card, ({ ledger }) => ({
    ledger: ledger.filter((row) => row.id !== id && !isAnswer(transaction, row)),
  }))
  toast('✓ נמחק')
}

/** Of a cancelled receipt the payment and the charge that answers it are deleted together. */
const isAnswer = (deleted: DebtTransaction, row: DebtTransaction): boolean =>
  deleted.by_receipt && row.by_receipt && row.receipt_id === deleted.receipt_id

/** The database works out the balance itself, and writes nothing when it is another one than was shown. */
export async function resetDebtBalance(card: Card): Promise<void> {
  const { balance } = getDebtInfo(money.of(card)?.ledger ?? [])
  if (balance <= 0) return
  const question = `לאפס את יתרת החוב (${shekels(balance)})? הפעולה תתועד כתשלום מלא בהיסטוריה.`
  if (!(await ask(question, { yes: 'אפס חוב', danger: true }))) return
  const { data: answer, error } = await onceFor(card, 'reset')(balance, (p_entry) =>
    sb.rpc('reset_debt', { p_client: card.email, p_shown: balance, p_entry }),
  )
  if (error) return toast(`שגיאה: ${error.message}`, 'err')
  await money.load(card)
  if (answer === 'ok') toast('✓ החוב אופס')
  else toast('היתרה השתנתה בינתיים ולא אופסה', 'err', { seconds: 5 })
}
