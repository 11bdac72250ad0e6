/** Cancels a receipt. It stays on record, and the payment that it recorded is added to the trainee's debt again. */
import { sb } from '../../../backend.ts'
import { askText } from '../../../ui/ask.ts'
import { inShekels } from '../../../ui/numbers.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { NO_ACCESS, requireEdit } from '../../edit-rights.ts'
import { changeMoney, money, type Receipt } from '../money.ts'

const refusals: Readonly<Record<string, string>> = {
  forbidden: NO_ACCESS,
  'not-found': 'הקבלה לא נמצאה',
  'already-cancelled': 'הקבלה כבר בוטלה',
}

export async function cancelReceipt(card: Card, receipt: Receipt): Promise<void> {
  const { id, receipt_number, amount, cancelled_at } = receipt
  if (!requireEdit() || cancelled_at) return
  const hasPayment = (money.of(card)?.ledger ?? []).some((row) => row.receipt_id === id && row.by_receipt)
  const unbroken = receipt_number.replaceAll('-', '\u2060-\u2060') // keeps phones from wrapping it
  const question = `לבטל את קבלה ${unbroken} על ${inShekels(amount)}?

• הסכום יירד מההכנסות ומהמאזן
• ${hasPayment ? 'החוב שקוזז יוחזר ללקוח' : 'החוב של הלקוח לא ישתנה'}
• הקבלה תישמר מסומנת כמבוטלת (לתיעוד)`
  // The same window asks for the reason. Closing it cancels nothing.
  const reason = await askText(question, {
    placeholder: 'סיבת הביטול (אופציונלי):',
    yes: 'בטל קבלה',
    no: 'השאר',
    danger: true,
  })
  if (reason === null) return
  const { data: answer, error } = await sb.rpc('cancel_receipt', { p_id: id, p_reason: reason })
  if (error) return toast(`שגיאה בביטול: ${error.message}`, 'err')
  const refused = refusals[answer ?? 'not-found']
  const isOwed = answer === 'ok'
  if (refused) toast(`שגיאה בביטול: ${refused}`, 'err')
  else {
    const change = { cancelled_at: new Date().toISOString(), cancelled_reason: reason.trim() || null }
    changeMoney(card, ({ receipts }) => ({
      receipts: receipts.map((row) => (row.id === id ? { ...row, ...change } : row)),
    }))
    toast(`קבלה ${receipt_number} בוטלה ✓${isOwed ? ' · החוב הוחזר' : ''}`)
  }
  await money.load(card)
}
