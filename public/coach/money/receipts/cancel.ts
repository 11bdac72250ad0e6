/** Cancels a receipt. It stays on record. Before, the coach reads whether the trainee's debt will change (`effectOf`). */
import { historyOf } from '../../../../domain/debts.ts'
import { sb } from '../../../backend.ts'
import { askText } from '../../../ui/ask.ts'
import { inShekels } from '../../../ui/numbers.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { NO_ACCESS, requireEdit } from '../../edit-rights.ts'
import { changeMoney, type DebtTransaction, money, type Receipt } from '../../money.ts'

const refusals: Readonly<Record<string, string>> = {
  forbidden: NO_ACCESS,
  'not-found': 'הקבלה לא נמצאה',
  'already-cancelled': 'הקבלה כבר בוטלה',
}

/** Cancels a receipt on its trainee's card. */
export async function cancelReceipt(card: Card, receipt: Receipt): Promise<void> {
  const { id, cancelled_at } = receipt
  if (cancelled_at) return
  const change = await askToCancel(receipt, money.of(card)?.ledger ?? [])
  if (!change) return
  changeMoney(card, ({ receipts }) => ({
    receipts: receipts.map((row) => (row.id === id ? { ...row, ...change } : row)),
  }))
  await money.load(card)
}

type Movement = Pick<
  DebtTransaction,
  'id' | 'receipt_id' | 'by_receipt' | 'with_payment' | 'type' | 'status' | 'amount' | 'created_at'
>

const UNCHANGED = 'החוב של הלקוח לא ישתנה'

/** Says what happens to the trainee's debt. */
function effectOf(receipt: number, ledger: readonly Movement[]): string {
  const payment = ledger.find(({ receipt_id, by_receipt }) => receipt_id === receipt && by_receipt)
  if (!payment) return UNCHANGED
  if (ledger.some(({ with_payment }) => with_payment === payment.id)) return 'גם החיוב שנרשם עם הקבלה יימחק'
  const { charged, paid } = historyOf(ledger)
  const isPaidAhead = paid - charged >= payment.amount // nothing was deducted yet
  return isPaidAhead ? UNCHANGED : 'החוב שקוזז יוחזר ללקוח'
}

/**
 * Asks for the reason and cancels the receipt. `ledger`: the trainee's account. Returns the receipt's new values: none if it
 * was already cancelled, or undefined if the coach kept it or no answer came.
 */
export async function askToCancel(
  { id, receipt_number, amount }: Pick<Receipt, 'id' | 'receipt_number' | 'amount'>,
  ledger: readonly Movement[],
): Promise<Partial<Receipt> | undefined> {
  if (!requireEdit()) return undefined
  const effect = effectOf(id, ledger)
  const unbroken = receipt_number.replaceAll('-', '\u2060-\u2060') // keeps phones from wrapping it
  const question = `לבטל את קבלה ${unbroken} על ${inShekels(amount)}?

• הסכום יירד מההכנסות ומהמאזן
• ${effect}
• הקבלה תישמר מסומנת כמבוטלת (לתיעוד)`
  // The same window asks for the reason. Closing it cancels nothing.
  const reason = await askText(question, {
    placeholder: 'סיבת הביטול (אופציונלי):',
    yes: 'בטל קבלה',
    no: 'השאר',
    danger: true,
  })
  if (reason === null) return undefined
  const { data: answer, error } = await sb.rpc('cancel_receipt', { p_id: id, p_reason: reason })
  const refused = error ? error.message : refusals[answer ?? 'not-found']
  if (refused) {
    toast(`שגיאה בביטול: ${refused}`, 'err')
    return error ? undefined : {}
  }
  toast(`קבלה ${receipt_number} בוטלה ✓${answer === 'ok' && effect !== UNCHANGED ? ' · החוב הוחזר' : ''}`)
  return { cancelled_at: new Date().toISOString(), cancelled_reason: reason.trim() || null }
}
