/** Issues and prints a receipt. It also records the payment, unless it is for one that is already recorded. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { sumOf } from '../../../../domain/accounting.ts'
import { openDebt } from '../../../../domain/debts.ts'
import { RECEIPT_METHODS } from '../../../../domain/receipts.ts'
import { sb } from '../../../backend.ts'
import { isUnanswered } from '../../../rows/answers.ts'
import { newRequestKey, once, type PressOptions, storedBefore } from '../../../rows/once.ts'
import { press } from '../../../ui/button.ts'
import { date, monthYear } from '../../../ui/dates.ts'
import type { Dialog } from '../../../ui/dialog.ts'
import { update } from '../../../ui/draw.ts'
import { bindInput, moneyField, textArea, textField } from '../../../ui/field.ts'
import { firstFew } from '../../../ui/first-few.ts'
import { status } from '../../../ui/loading.ts'
import { inShekels } from '../../../ui/numbers.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { choice } from '../../../ui/tabs.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { mayEdit } from '../../edit-rights.ts'
import {
  changeMoney,
  type DebtTransaction,
  type Money,
  money,
  paidMonths,
  type Receipt,
} from '../../money.ts'
import { chip, chipGroup } from '../chips.ts'
import { type Dated, dayField, dayToSave } from '../day-field.ts'
import { type Purpose, purposeField, purposeOn, purposeParameters } from '../purpose.ts'
import { missingDetails } from './missing-details.ts'
import { printReceipt } from './print.ts'
import './receipts.css'

interface Draft extends Dated {
  amount: number | null
  description: string
  method: string
  notes: string
  /** What the coach has typed as the amount. The recorded payments of this sum come first. */
  typed: number | null
  /** The ids of the recorded payments that the receipt is for. Empty for a further payment, undefined until chosen. */
  payments?: number[]
  /** What the money is for, unless it is recorded already. */
  purpose?: Purpose
  message: { text: string; kind: 'busy' | 'ok' | 'err' } | null
  issued: Receipt | null
  /** What the trainee owed at the first press. Its answer may get lost, and the card then shows the new debt already. */
  debt?: number
  /** How a press without an answer was sent. The next one follows it, also if the receipt is for something else by then. */
  press?: PressOptions
  sheet?: Dialog
}

/** `payment`: a recorded payment that the receipt is for. */
export function openReceiptModal(card: Card, payment?: DebtTransaction): void {
  const known = money.of(card)
  const draft: Draft = {
    amount: payment?.amount ?? null,
    typed: payment?.amount ?? null,
    payments: payment && [payment.id],
    ...detailsOf(known, payment && [payment.id]),
    notes: '',
    day: null,
    message: null,
    issued: null,
  }
  // A receipt for a payment that isn't known here would record it a second time. So the window waits for the first load,
  // and loads again what another device may have added.
  if (known) void money.load(card)
  draft.sheet = openSheet({ title: '🧾 הנפקת קבלה' }, () =>
    money.view(card, 'התשלומים של המתאמן לא נטענו', (read) => form(card, draft, read), 6),
  )
}

/** Returns what the receipt says about these recorded payments, until the coach writes something else. */
function detailsOf(
  read: Money | undefined,
  ids: readonly number[] = [],
): Pick<Draft, 'description' | 'method'> {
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

function form(card: Card, draft: Draft, read: Money): TemplateResult {
  const { message, issued } = draft
  const type = (change: Partial<Draft>) => update(draft, change)
  return html`
    ${issued ? nothing : missingDetails()}
    <form class="stack receipt-form" novalidate @submit=${press(() => generateReceipt(card, draft, read))}>
      ${moneyField({
        label: 'סכום (₪) *',
        placeholder: '0.00',
        unit: '₪',
        autofocus: true,
        value: draft.amount,
        hint: draft.payments?.length
          ? 'התשלום כבר רשום, והחוב לא ישתנה.'
          : `הקבלה רושמת גם את התשלום${read.balance > 0 ? ', והוא יורד מהחוב' : ''}.`,
        input: (amount) => type({ amount, typed: amount, payments: undefined }),
      })}
      ${recordedAlready(read, draft, type)}
      ${isNewMoney(read, draft) ? purposeField(read, draft, type) : nothing}
      ${textField({
        label: 'תיאור השירות *',
        placeholder: 'לדוגמה: ליווי אישי חודש מאי 2025',
        maxLength: 120,
        ...bindInput(draft, 'description'),
      })}
      ${choice({
        label: 'אמצעי תשלום',
        chosen: draft.method,
        choices: [['', '— לא צוין —'], ...RECEIPT_METHODS.map((name) => [name, name] as const)],
        choose: (method) => type({ method }),
      })}
      ${dayField(draft)}
      ${textArea({
        label: 'הערות (אופציונלי)',
        placeholder: 'הערות נוספות לקבלה...',
        rows: 2,
        maxLength: 200,
        ...bindInput(draft, 'notes'),
      })}
      <footer class="stack tight">
        ${status(message?.text, message?.kind)}
        <div class="buttons">
          <button type="button" class="button" @click=${() => draft.sheet?.close()}>ביטול</button>
          <button class="button main" aria-disabled=${!!issued}>${issued ? `✓ קבלה ${issued.receipt_number}` : message?.kind === 'busy' ? '⏳ שומר...' : '🖨 הנפק והדפס'}</button>
        </div>
      </footer>
    </form>`
}

/** Whether a payment could get a receipt. What the coach has written off is no payment. */
const lacksReceipt = ({ type, origin, receipt_id, amount }: DebtTransaction): boolean =>
  type === 'payment' && origin === null && receipt_id === null && amount > 0

/** Returns the recorded payments without a receipt, newest first. Reported ones wait for the coach's approval. */
const withoutReceipt = ({ ledger }: Money, status = 'approved'): DebtTransaction[] =>
  ledger.filter((row) => row.status === status && lacksReceipt(row))

/** Offers the receipt for a recorded payment that has none. */
export const offerReceipt = (card: Card, payment: DebtTransaction): TemplateResult | undefined =>
  payment.status === 'approved' && lacksReceipt(payment)
    ? html`<button class="button small" ?disabled=${!mayEdit()} @click=${() => openReceiptModal(card, payment)}>🧾 בלי קבלה</button>`
    : undefined

const has = (payments: readonly DebtTransaction[], sum: number | null): boolean =>
  payments.some(({ amount }) => amount === sum)

/** Asks whether the receipt is for recorded payments. If it is, the receipt must not reduce the debt again. */
function recordedAlready(read: Money, draft: Draft, type: (change: Partial<Draft>) => void): unknown {
  const { issued, typed, payments: chosen = [] } = draft
  if (issued) return nothing
  const payments = withoutReceipt(read)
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
  const first = (payment: DebtTransaction) => Number(payment.amount !== typed)
  const { shown, more } = firstFew(
    draft,
    payments.toSorted((one, other) => first(one) - first(other)),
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
              ${shown.map(({ id, amount, txn_date, category }) => {
                const isChosen = chosen.includes(id)
                const next = isChosen ? chosen.filter((other) => other !== id) : [...chosen, id]
                return chip(
                  `${inShekels(amount)} · ${date(txn_date)}${category ? ` · ${category}` : ''}`,
                  isChosen,
                  () => choose(next.length ? next : undefined),
                )
              })}
              ${more}
              ${has(payments, typed) ? chip('לא, זה תשלום נוסף', draft.payments?.length === 0, () => choose([])) : nothing}`,
          )
        : nothing
    }`
}

function problemOf(read: Money, draft: Draft): string | null {
  const { amount, description } = draft
  if (!amount || Math.round(amount * 100) <= 0) return 'יש להזין סכום תקין'
  if (!description.trim()) return 'יש להזין תיאור שירות'
  if (draft.day === '') return 'יש לבחור תאריך'
  if (draft.payments?.length) return null
  if (!isNewMoney(read, draft)) return 'יש לבחור אם התשלום כבר רשום'
  return purposeOn(read, draft) === undefined ? 'יש לבחור על מה התשלום' : null
}

/** Whether the receipt is known to be for a payment that isn't recorded yet. */
const isNewMoney = (read: Money, { payments, typed }: Draft): boolean =>
  payments ? !payments.length : !has(withoutReceipt(read), typed)

/** How long the window shows the receipt's number before it closes, in ms. */
const MOMENT = 1800

async function generateReceipt(card: Card, draft: Draft, read: Money): Promise<void> {
  if (draft.issued) return
  const tell = (text: string, kind: 'busy' | 'ok' | 'err') => update(draft, { message: { text, kind } })
  const problem = problemOf(read, draft)
  if (problem) return tell(problem, 'err')
  draft.debt ??= openDebt(read.balance)
  tell('שומר קבלה...', 'busy')
  const { amount, description, method, notes, payments } = draft
  const isRecorded = !!payments?.length
  const wanted = {
    p_client: card.email,
    p_amount: amount,
    p_description: description.trim(),
    p_date: dayToSave(draft),
    p_method: method || null,
    p_notes: notes.trim() || null,
    p_payments: isRecorded ? payments : null,
    ...purposeParameters(isRecorded ? undefined : purposeOn(read, draft)),
  }
  // No recorded payment can get two receipts, so nobody needs to be asked about one of the same sum.
  draft.press ??= isRecorded ? { name: newRequestKey(), again: false } : {}
  const answer = await once(sb.rpc('issue_receipt', wanted), draft.press)
  if (!isUnanswered(answer)) draft.press = undefined
  const issuedBefore = storedBefore(answer)
  const receipt = answer.data ?? issuedBefore
  if (!receipt) return tell(`שגיאה: ${answer.error?.message ?? 'הקבלה לא נשמרה'}`, 'err')

  draft.issued = receipt
  const saved = `✓ קבלה ${receipt.receipt_number} נשמרה`
  tell(saved, 'ok')
  if (issuedBefore)
    toast('הקבלה הונפקה כבר בלחיצה הקודמת, בלי מה ששינית אחריה. לא הונפקה עוד אחת.', 'info', { seconds: 10 })
  changeMoney(card, ({ receipts }) => ({
    receipts: [receipt, ...receipts.filter(({ id }) => id !== receipt.id)],
  }))
  void money.load(card).then((now) => {
    if (isRecorded || !now) return
    const payment = now.ledger.find(({ receipt_id }) => receipt_id === receipt.id)
    const isDeducted = openDebt(now.balance) < draft.debt!
    tell(saved + (isDeducted ? ' · קוזז מהחוב' : '') + paidMonths(card, payment), 'ok')
  })
  try {
    printReceipt(receipt)
  } catch {
    toast('הקבלה נשמרה. ההדפסה לא נפתחה — אפשר להדפיס מהרשימה', 'err', { seconds: 5 })
  }
  setTimeout(() => draft.sheet?.close(), MOMENT)
}
