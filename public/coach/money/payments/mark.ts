/** Marks a month paid, takes the mark back, and remembers which payments are other money than a month's. */
import { currentDay } from '../../../../domain/calendar.ts'
import { sb } from '../../../backend.ts'
import { ask } from '../../../ui/ask.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { NO_ACCESS, requireEdit } from '../../edit-rights.ts'
import { changeMoney, money, onceFor, type Payment } from '../money.ts'

const refusals: Readonly<Record<string, string>> = {
  forbidden: 'אין לך הרשאה לסמן תשלום למתאמן הזה',
  'already-paid': 'התשלום כבר סומן',
  'not-found': 'התשלום לא נמצא — רענן את הדף',
}

const BACK = `לבטל את סימון התשלום?

הקבלה שהונפקה תסומן כמבוטלת ותרד מההכנסות ומחלוקת הסגן.`

export async function togglePayment(card: Card, { id }: Payment, mark: boolean): Promise<void> {
  if (!requireEdit()) return
  if (!mark && !(await ask(BACK, { yes: 'בטל סימון', no: 'השאר', danger: true }))) return
  const { data: answer, error } = mark
    ? await onceFor(card, `month ${id}`)(id, (p_entry) => sb.rpc('mark_payment_paid', { p_id: id, p_entry }))
    : await sb.rpc('unmark_payment_paid', { p_id: id })
  if (error) return toast(`שגיאה: ${error.message}`, 'err')

  const refused = refusals[answer ?? 'not-found']
  if (refused) toast(refused, 'err')
  else {
    const change = { paid: mark, paid_at: mark ? currentDay() : null, receipt_id: null }
    changeMoney(card, ({ payments }) => ({
      payments: payments.map((month) => (month.id === id ? { ...month, ...change } : month)),
    }))
    toast(mark ? `סומן ✓ · הונפקה קבלה ${answer}` : 'הסימון בוטל')
  }
  // Its receipt and its movement, or what somebody else did meanwhile.
  await money.load(card)
}

/** A payment or a receipt as large as the month. */
export type Other = { p_payment: number } | { p_receipt: number }

/** The coach says that it is other money: nobody asks again whether it was counted twice. */
export async function tellApart(card: Card, { id }: Payment, other: Other): Promise<void> {
  if (!requireEdit()) return
  const { data: isNoted, error } = await sb.rpc('tell_apart', { p_month: id, ...other })
  if (error || !isNoted) return toast(`שגיאה: ${error?.message ?? NO_ACCESS}`, 'err')
  await money.load(card)
}
