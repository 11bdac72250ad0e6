import { currentDay } from '../../../../domain/calendar.ts'
import { counted } from '../../../../domain/numbers.ts'
import { scheduleSums } from '../../../../domain/schedule.ts'
import { sb } from '../../../backend.ts'
import { once } from '../../../rows/once.ts'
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

/** `receipt_id` is null for a month that took over a payment recorded before. */
const unmarkQuestion = ({ receipt_id, period_start }: Payment) => `לבטל את סימון התשלום?

${receipt_id ? 'הקבלה שהונפקה תסומן כמבוטלת ותרד מההכנסות ומחלוקת הסגן.' : 'התשלום עצמו יישאר רשום.'}

התשלום של ${monthYear(period_start)}`

export async function togglePayment(card: Card, month: Payment, mark: boolean): Promise<void> {
  const { id } = month
  if (!requireEdit()) return
  if (!mark && !(await ask(unmarkQuestion(month), { yes: 'בטל סימון', no: 'השאר', danger: true }))) return
  const paidNow = mark ? await askPaidNow(card, month) : null
  if (paidNow === undefined) return
  const { data: answer, error } = mark
    ? await once(sb.rpc('mark_payment_paid', { p_id: id, p_paid_now: paidNow }))
    : await sb.rpc('unmark_payment_paid', { p_id: id })
  if (error) return toast(`שגיאה: ${error.message}`, 'err')

  const refused = refusals[answer ?? 'not-found']
  if (refused) toast(refused, 'err')
  else {
    const change = { paid: mark, paid_at: mark ? currentDay() : null, receipt_id: null }
    changeMoney(card, ({ payments }) => ({
      payments: payments.map((known) => (known.id === id ? { ...known, ...change } : known)),
    }))
    toast(
      !mark
        ? 'הסימון בוטל'
        : answer === 'recorded'
          ? 'סומן ✓ · התשלום כבר היה רשום'
          : `סומן ✓ · הונפקה קבלה ${answer}`,
    )
  }
  // Loads the new receipt and payment, or what somebody else has changed.
  await money.load(card)
}

/**
 * Asks how much of the month's price is in the account already: a receipt for it would count the same money twice. Returns
 * what is paid now: null for the whole price, or undefined if the coach hasn't decided.
 */
async function askPaidNow(card: Card, { amount, period_start }: Payment): Promise<number | null | undefined> {
  const leftOver = money.of(card)?.left_over ?? 0
  if (leftOver < 1) return null
  const missing = Math.round((amount - leftOver) * 100) / 100
  const answers: [number | string, string][] = [['whole', 'לא, זה תשלום נוסף']]
  if (missing >= 1)
    answers.push([missing, `רק ${inShekels(leftOver)}. עוד ${inShekels(missing)} שולמו עכשיו`])
  answers.push([0, 'כן, הכול כבר רשום'])
  const answer = await choose(`התשלום של ${monthYear(period_start)} כבר רשום?`, answers)
  return answer === null ? undefined : answer === 'whole' ? null : Number(answer)
}

/** Drops open months of earlier periods. */
export async function dropMonths(card: Card, months: readonly Payment[]): Promise<void> {
  if (!requireEdit()) return
  const { total } = scheduleSums(months)
  const question = `למחוק ${counted(months.length, 'חודש אחד', 'חודשים')} שלא סומנו?\n\n${inShekels(total)} יירדו מלוח התשלומים. התשלומים והחובות שכבר רשומים לא ישתנו.`
  if (!(await ask(question, { yes: 'מחק', no: 'השאר', danger: true }))) return
  const { error } = await sb.rpc('drop_months', { p_months: months.map(({ id }) => id) })
  if (error) return toast(`שגיאה: ${error.message}`, 'err')
  await money.load(card)
}
