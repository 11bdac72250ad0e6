/** Marks months of the payment schedule as paid or unpaid, and drops those that nobody asks for. */
import { currentDay } from '../../../../domain/calendar.ts'
import { counted } from '../../../../domain/numbers.ts'
import { scheduleSums } from '../../../../domain/schedule.ts'
import { sb } from '../../../backend.ts'
import { succeeded } from '../../../rows/answers.ts'
import { isShownNow, once } from '../../../rows/once.ts'
import { ask, choose } from '../../../ui/ask.ts'
import { monthYear } from '../../../ui/dates.ts'
import { inShekels } from '../../../ui/numbers.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { requireEdit } from '../../edit-rights.ts'
import { changeMoney, money, type Payment } from '../../money.ts'

const refusals: Readonly<Record<string, string>> = {
  forbidden: 'אין לך הרשאה לסמן תשלום למתאמן הזה',
  'already-paid': 'התשלום כבר סומן',
  'not-found': 'התשלום לא נמצא — רענן את הדף',
}

/** Says what happens to the receipt. A month that took over a payment recorded before has none. */
function unmarkQuestion(card: Card, { receipt_id, period_start }: Payment): string {
  const isCancelled = money
    .of(card)
    ?.receipts.some(({ id, cancelled_at }) => id === receipt_id && cancelled_at)
  const effect = isCancelled
    ? 'הקבלה שהונפקה כבר בוטלה.'
    : receipt_id
      ? 'הקבלה שהונפקה תסומן כמבוטלת ותרד מההכנסות ומחלוקת הסגן.'
      : 'התשלום עצמו יישאר רשום.'
  return `לבטל את סימון התשלום?\n\n${effect}\n\nהתשלום של ${monthYear(period_start)}`
}

export async function togglePayment(card: Card, month: Payment, mark: boolean): Promise<void> {
  const { id } = month
  if (!requireEdit()) return
  if (!mark && !(await ask(unmarkQuestion(card, month), { yes: 'בטל סימון', no: 'השאר', danger: true })))
    return
  // A receipt for money that never came costs the coach VAT.
  const isPaidAfterAll = () =>
    ask('החודש הזה לא לגבייה. שולם בכל זאת?', { yes: 'כן, שולם', no: 'לא', danger: true })
  if (mark && month.is_dropped && !(await isPaidAfterAll())) return
  const paid = mark ? await paidNow(card, month) : {}
  if (!paid) return
  const name = (isPaid: boolean) => `month ${id}, paid: ${isPaid}`
  isShownNow(name(!mark)) // or the button would still offer that
  const answer = await once(
    mark ? sb.rpc('mark_payment_paid', { p_id: id, ...paid }) : sb.rpc('unmark_payment_paid', { p_id: id }),
    { name: name(mark), again: false },
  )
  if (!succeeded(answer)) return

  const refused = refusals[answer.data ?? 'not-found']
  if (refused) toast(refused, 'err')
  else {
    const change = { paid: mark, paid_at: mark ? currentDay() : null, receipt_id: null }
    changeMoney(card, ({ payments }) => ({
      payments: payments.map((known) =>
        known.id === id ? { ...known, ...change, is_dropped: !mark && known.is_dropped } : known,
      ),
    }))
    const marked = answer.data === 'recorded' ? 'התשלום כבר היה רשום' : `הונפקה קבלה ${answer.data}`
    toast(mark ? `סומן ✓ · ${marked}` : 'הסימון בוטל')
  }
  // Loads the new receipt and payment, or what somebody else has changed.
  await money.load(card)
}

/**
 * Returns how much money comes with the mark, by default the month's price. If money is left over, asks whether it has paid the
 * month: another payment would count it twice. Null if the coach hasn't decided.
 */
async function paidNow(
  card: Card,
  { amount, period_start }: Payment,
): Promise<{ p_paid_now?: number } | null> {
  const left = money.of(card)?.left_over ?? 0
  if (left < 1) return {}
  const missing = Math.round((amount - left) * 100) / 100
  return choose<{ p_paid_now?: number }>(`התשלום של ${monthYear(period_start)} כבר רשום?`, [
    [{}, 'לא, זה תשלום נוסף'],
    ...(missing >= 1
      ? [[{ p_paid_now: missing }, `רק ${inShekels(left)}. עוד ${inShekels(missing)} שולמו עכשיו`] as const]
      : []),
    [{ p_paid_now: 0 }, 'כן, הכול כבר רשום'],
  ])
}

/** Drops open months, after a question that names them. */
export async function dropMonths(card: Card, months: readonly Payment[]): Promise<void> {
  if (!requireEdit()) return
  const { total } = scheduleSums(months)
  const count = counted(months.length, 'חודש אחד שלא סומן', 'חודשים שלא סומנו')
  const names = months.map(({ period_start }) => monthYear(period_start)).join(', ')
  const question = `למחוק ${count}?\n${names}\n\n${inShekels(total)} לא ייגבו. התשלומים והחובות שכבר רשומים לא ישתנו.`
  if (!(await ask(question, { yes: 'מחק', no: 'השאר', danger: true }))) return
  const dropped = await sb.rpc('drop_months', { p_months: months.map(({ id }) => id) })
  if (succeeded(dropped)) await money.load(card)
}
