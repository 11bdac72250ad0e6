/** Marks months of the payment schedule as paid or unpaid, and records which payments are for something else. */
import { currentDay } from '../../../../domain/calendar.ts'
import { sb } from '../../../backend.ts'
import { ask } from '../../../ui/ask.ts'
import { monthYear } from '../../../ui/dates.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { NO_ACCESS, requireEdit } from '../../edit-rights.ts'
import { changeMoney, money, onceFor, type Payment } from '../money.ts'

const refusals: Readonly<Record<string, string>> = {
  forbidden: 'אין לך הרשאה לסמן תשלום למתאמן הזה',
  'already-paid': 'התשלום כבר סומן',
  'not-found': 'התשלום לא נמצא — רענן את הדף',
}

const QUESTION = `לבטל את סימון התשלום?

הקבלה שהונפקה תסומן כמבוטלת ותרד מההכנסות ומחלוקת הסגן.`

export async function togglePayment(card: Card, month: Payment, mark: boolean): Promise<void> {
  const { id } = month
  if (!requireEdit()) return
  const which = `\n\nהתשלום של ${monthYear(month.period_start)}`
  if (!mark && !(await ask(QUESTION + which, { yes: 'בטל סימון', no: 'השאר', danger: true }))) return
  const { data: answer, error } = mark
    ? await onceFor(card, `month ${id}`)(id, (entry) => sb.rpc('mark_payment_paid', { p_id: id }, entry))
    : await sb.rpc('unmark_payment_paid', { p_id: id })
  if (error) return toast(`שגיאה: ${error.message}`, 'err')

  const refused = refusals[answer ?? 'not-found']
  if (refused) toast(refused, 'err')
  else {
    const change = { paid: mark, paid_at: mark ? currentDay() : null, receipt_id: null }
    changeMoney(card, ({ payments }) => ({
      payments: payments.map((known) => (known.id === id ? { ...known, ...change } : known)),
    }))
    toast(mark ? `סומן ✓ · הונפקה קבלה ${answer}` : 'הסימון בוטל')
  }
  // Loads the new receipt and payment, or what somebody else has changed.
  await money.load(card)
}

/** The id of a payment or receipt with the same amount as the month. */
export type Other = { p_payment: number } | { p_receipt: number }

/** Records that a payment or receipt isn't for this month, so that it no longer shows as a possible duplicate. */
export async function markAsDifferent(card: Card, { id }: Payment, other: Other): Promise<void> {
  if (!requireEdit()) return
  const { data: isNoted, error } = await sb.rpc('tell_apart', { p_month: id, ...other })
  if (error || !isNoted) return toast(`שגיאה: ${error?.message ?? NO_ACCESS}`, 'err')
  await money.load(card)
}
