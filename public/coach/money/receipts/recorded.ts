/** The recorded payments that a receipt may be for. It must not record them again. */
import { html, nothing } from 'lit-html'
import { sumOf } from '../../../../domain/accounting.ts'
import { RECEIPT_METHODS } from '../../../../domain/receipts.ts'
import { date, monthYear } from '../../../ui/dates.ts'
import { firstFew } from '../../../ui/first-few.ts'
import { status } from '../../../ui/loading.ts'
import { inShekels } from '../../../ui/numbers.ts'
import type { DebtTransaction, Money } from '../../money.ts'
import { chip, chipGroup } from '../chips.ts'

export interface Recorded {
  amount: number | null
  /** What the coach has typed as the amount. The recorded payments of this sum come first. */
  typed: number | null
  /** The ids of the payments that the receipt is for. Empty for a further payment, undefined until the coach has chosen. */
  payments?: number[]
  description: string
  method: string
}

/** Whether a payment could get a receipt. What the coach has written off is no payment. */
export const lacksReceipt = ({ type, origin, receipt_id, amount }: DebtTransaction): boolean =>
  type === 'payment' && origin === null && receipt_id === null && amount > 0

/** Returns the recorded payments without a receipt, newest first. Reported ones wait for the coach's approval. */
const withoutReceipt = ({ ledger }: Money, status = 'approved'): DebtTransaction[] =>
  ledger.filter((row) => row.status === status && lacksReceipt(row))

const has = (payments: readonly DebtTransaction[], sum: number | null): boolean =>
  payments.some(({ amount }) => amount === sum)

/** Asks which recorded payments the receipt is for. */
export function recordedPayments(
  read: Money,
  draft: Recorded,
  type: (change: Partial<Recorded>) => void,
): unknown {
  const { typed } = draft
  const payments = withoutReceipt(read)
  const chosen = payments.map(({ id }) => id).filter((id) => draft.payments?.includes(id))
  const isReported = !has(payments, typed) && has(withoutReceipt(read, 'pending'), typed)
  const choose = (ids?: number[]) => {
    const [was, is] = [detailsOf(read, chosen), detailsOf(read, ids)]
    type({
      payments: ids,
      amount: ids?.length ? sumOf(payments.filter(({ id }) => ids.includes(id))) : typed,
      description: draft.description === was.description ? is.description : draft.description,
      method: draft.method === was.method ? is.method : draft.method,
    })
  }
  const isOther = ({ amount }: DebtTransaction) => Number(amount !== typed)
  const { shown, more } = firstFew(
    draft,
    payments.toSorted((one, other) => isOther(one) - isOther(other)),
    4,
    'תשלומים',
  )
  return html`
    ${isReported ? status('דיווח על תשלום בסכום הזה מחכה לאישור. אשר אותו קודם, ואז הנפק עליו קבלה.', 'warn') : nothing}
    ${
      payments.length
        ? chipGroup(
            has(payments, typed)
              ? `${inShekels(typed!)} כבר רשומים כתשלום בלי קבלה. הקבלה עליהם?`
              : 'הקבלה על תשלום שכבר רשום?',
            html`
              ${shown.map(({ id, amount, txn_date }) => {
                const isChosen = chosen.includes(id)
                const next = isChosen ? chosen.filter((other) => other !== id) : [...chosen, id]
                return chip(`${inShekels(amount)} · ${date(txn_date)}`, isChosen, () =>
                  choose(next.length ? next : undefined),
                )
              })}
              ${more}
              ${has(payments, typed) ? chip('לא, זה תשלום נוסף', draft.payments?.length === 0, () => choose([])) : nothing}`,
          )
        : nothing
    }`
}

/** Returns what the receipt says about these recorded payments, until the coach writes something else. */
export function detailsOf(
  read: Money | undefined,
  ids: readonly number[] = [],
): Pick<Recorded, 'description' | 'method'> {
  const chosen = read?.ledger.filter(({ id }) => ids.includes(id)) ?? []
  const months =
    read?.payments.filter(({ id }) => chosen.some(({ for_months }) => for_months?.includes(id))) ?? []
  return {
    description: months.length
      ? `ליווי אישי · ${months.map(({ period_start }) => monthYear(period_start)).join(', ')}`
      : '',
    method:
      RECEIPT_METHODS.find((name) => chosen[0] && chosen.every(({ category }) => category === name)) ?? '',
  }
}

/** Whether the receipt is known to be for a payment that isn't recorded yet. */
export const isNewMoney = (read: Money, { payments, typed }: Recorded): boolean =>
  payments ? !payments.length : !has(withoutReceipt(read), typed)
