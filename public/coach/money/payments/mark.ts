/** Marks months of the payment schedule as paid or unpaid, and records which payments are for something else. */
import type { Procedures } from '../../../../backend/client/client.ts'
import { currentDay } from '../../../../domain/calendar.ts'
import { counted } from '../../../../domain/numbers.ts'
import { scheduleSums } from '../../../../domain/schedule.ts'
import { sb } from '../../../backend.ts'
import { once } from '../../../rows/once.ts'
import { ask, choose } from '../../../ui/ask.ts'
import { date, monthYear } from '../../../ui/dates.ts'
import { inShekels } from '../../../ui/numbers.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { NO_ACCESS, requireEdit } from '../../edit-rights.ts'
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
  const recorded = mark ? await recordedMoney(month) : []
  if (!recorded) return
  const marking = sb.rpc('mark_payment_paid', {
    p_id: id,
    p_paid_with: recorded.flatMap((row) => row.id ?? []),
    p_receipts: recorded.flatMap((row) => (row.id ? [] : (row.receipt_id ?? []))),
  })
  const { data: answer, error } = mark
    ? await once(marking)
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
          ? `סומן ✓ · התשלום כבר היה רשום${recorded.every(({ receipt_id }) => receipt_id) ? '' : ', בלי קבלה'}`
          : `סומן ✓ · הונפקה קבלה ${answer}`,
    )
  }
  // Loads the new receipt and payment, or what somebody else has changed.
  await money.load(card)
}

type Recorded = Procedures['money_for_month']['result']
type Answer = [Recorded, string]

/**
 * Asks whether the month's money, or a part of it, is among the payments that are already recorded: marking it would count
 * it twice. Returns these payments, none for new money, or null if the coach hasn't decided or they didn't load.
 */
async function recordedMoney({ id, amount, period_start }: Payment): Promise<Recorded | null> {
  const { data: recorded, error } = await sb.rpc('money_for_month', { p_id: id })
  if (error) {
    toast(`שגיאה: ${error.message}`, 'err')
    return null
  }
  if (!recorded.length) return []
  const unusedIn = (rows: Recorded) => rows.reduce((sum, { unused }) => sum + unused!, 0)
  const isEnough = (rows: Recorded) => unusedIn(rows) > amount - 1
  const whole = recorded.filter((row) => isEnough([row])).slice(0, MOST_SHOWN)
  const small = recorded.filter((row) => !isEnough([row])).slice(0, MOST_SHOWN - whole.length)
  const isObvious = whole.some(({ unused }) => unused! < amount + 1)
  const parts = isObvious ? [] : [...small.map((row) => [row]), ...(small.length > 1 ? [small] : [])]
  return choose<Recorded>(
    `התשלום של ${monthYear(period_start)} כבר רשום?\n\nאולי הוא אחד מהתשלומים האלה. בחר אותו, כדי שהכסף לא ייספר פעמיים.`,
    [
      [[], 'לא, זה תשלום נוסף'],
      ...parts.map((rows): Answer => {
        const sum = unusedIn(rows)
        const words = isEnough(rows)
          ? `כן, ${rows.map(({ unused }) => inShekels(unused!)).join(' + ')}`
          : `רק ${inShekels(sum)}. עוד ${inShekels(amount - sum)} שולמו עכשיו`
        return [rows, words]
      }),
      ...whole.toReversed().map((row): Answer => {
        const payment = [`${inShekels(row.amount!)} מ-${date(row.txn_date!)}`, row.category]
        return [[row], `כן, ${payment.filter(Boolean).join(' · ')}`]
      }),
    ],
  )
}

const MOST_SHOWN = 4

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

/** The id of a payment or receipt with the same amount as the month. */
export type Other = { p_payment: number } | { p_receipt: number }

/** Records that a payment or receipt isn't for this month, so that it no longer shows as a possible duplicate. */
export async function markAsDifferent(card: Card, { id }: Payment, other: Other): Promise<void> {
  if (!requireEdit()) return
  const { data: isNoted, error } = await sb.rpc('tell_apart', { p_month: id, ...other })
  if (error || !isNoted) return toast(`שגיאה: ${error?.message ?? NO_ACCESS}`, 'err')
  await money.load(card)
}
