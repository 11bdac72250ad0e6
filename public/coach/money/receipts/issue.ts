/** Issues and prints a receipt. It also records the payment, unless it is for one that is already recorded. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { RECEIPT_METHODS } from '../../../../domain/receipts.ts'
import { sb } from '../../../backend.ts'
import { once, storedBefore } from '../../../rows/once.ts'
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
import {
  changeMoney,
  type DebtTransaction,
  type Money,
  money,
  paidMonths,
  type Receipt,
} from '../../money.ts'
import { type Dated, dayField, dayToSave } from '../day-field.ts'
import { mayRecord, type Purpose, purposeField, purposeOn, purposeParameters } from '../purpose.ts'
import { missingDetails } from './missing-details.ts'
import { printReceipt } from './print.ts'
import './receipts.css'

interface Draft extends Dated {
  amount: number | null
  description: string
  method: string
  notes: string
  /** The id of the recorded payment that the receipt is for. Null for none, undefined until the coach has chosen. */
  payment?: number | null
  /** What the money is for, unless it is recorded already. */
  purpose?: Purpose
  message: { text: string; kind: 'busy' | 'ok' | 'err' } | null
  issued: Receipt | null
  sheet?: Dialog
}

/** `payment`: a recorded payment that the receipt is for. */
export function openReceiptModal(card: Card, payment?: DebtTransaction): void {
  const months = money.of(card)?.payments.filter(({ id }) => payment?.for_months?.includes(id)) ?? []
  const draft: Draft = {
    amount: payment?.amount ?? null,
    description: months.length
      ? `ליווי אישי · ${months.map(({ period_start }) => monthYear(period_start)).join(', ')}`
      : '',
    method: RECEIPT_METHODS.find((name) => name === payment?.category) ?? '',
    payment: payment?.id,
    notes: '',
    day: null,
    message: null,
    issued: null,
  }
  // A receipt for a payment that isn't known here would record it a second time. So the window waits for the first load,
  // and loads again what another device may have added.
  if (money.of(card)) void money.load(card)
  draft.sheet = openSheet({ title: '🧾 הנפקת קבלה' }, () =>
    money.view(card, 'התשלומים של המתאמן לא נטענו', (read) => form(card, draft, read), 6),
  )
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
        hint: draft.payment
          ? 'התשלום כבר רשום, והחוב לא ישתנה.'
          : 'הקבלה רושמת גם את התשלום, והוא יורד מהחוב.',
        input: (amount) => type({ amount, payment: undefined }),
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

/** Payments of the receipt's amount without a receipt, newest first. Reported ones wait for the coach's approval. */
const withoutReceipt = ({ ledger }: Money, { amount }: Draft, status: string): DebtTransaction[] =>
  ledger.filter(
    (row) =>
      row.type === 'payment' && row.status === status && row.amount === amount && row.receipt_id === null,
  )

/** Asks whether the receipt is for a recorded payment. If it is, the receipt must not reduce the debt again. */
function recordedAlready(read: Money, draft: Draft, type: (change: Partial<Draft>) => void): unknown {
  if (draft.issued) return nothing
  const payments = withoutReceipt(read, draft, 'approved')
  if (!payments.length)
    return withoutReceipt(read, draft, 'pending').length
      ? status('דיווח על תשלום בסכום הזה מחכה לאישור. אשר אותו קודם, ואז הנפק עליו קבלה.', 'warn')
      : nothing
  const { shown, more } = firstFew(draft, payments, 4, 'תשלומים')
  return html`
    ${choice<number | null>({
      label: `${inShekels(draft.amount!)} כבר רשומים כתשלום בלי קבלה. הקבלה עליהם?`,
      chosen: draft.payment,
      choices: [
        ...shown.map(
          ({ id, txn_date, category }) =>
            [id, `כן, התשלום מ-${date(txn_date)}${category ? ` · ${category}` : ''}`] as const,
        ),
        [null, 'לא, זה תשלום נוסף'],
      ],
      choose: (payment) => type({ payment }),
    })}
    ${more}`
}

function problemOf(read: Money, draft: Draft): string | null {
  const { amount, description } = draft
  if (!amount || Math.round(amount * 100) <= 0) return 'יש להזין סכום תקין'
  if (!description.trim()) return 'יש להזין תיאור שירות'
  if (draft.day === '') return 'יש לבחור תאריך'
  if (draft.payment) return null
  if (!isNewMoney(read, draft)) return 'יש לבחור אם התשלום כבר רשום'
  return purposeOn(read, draft) === undefined ? 'יש לבחור על מה התשלום' : null
}

/** Whether the receipt is known to be for a payment that isn't recorded yet. */
const isNewMoney = (read: Money, draft: Draft): boolean =>
  draft.payment === null || (draft.payment === undefined && !withoutReceipt(read, draft, 'approved').length)

/** How long the window shows the receipt's number before it closes, in ms. */
const MOMENT = 1800

async function generateReceipt(card: Card, draft: Draft, read: Money): Promise<void> {
  if (draft.issued) return
  const tell = (text: string, kind: 'busy' | 'ok' | 'err') => update(draft, { message: { text, kind } })
  const problem = problemOf(read, draft)
  if (problem) return tell(problem, 'err')
  if (!draft.payment && !(await mayRecord(read, draft))) return
  tell('שומר קבלה...', 'busy')
  const { amount, description, method, notes } = draft
  const wanted = {
    p_client: card.email,
    p_amount: amount,
    p_description: description.trim(),
    p_date: dayToSave(draft),
    p_method: method || null,
    p_notes: notes.trim() || null,
    p_payments: draft.payment ? [draft.payment] : null,
    ...purposeParameters(draft.payment ? undefined : purposeOn(read, draft)),
  }
  const answer = await once(sb.rpc('issue_receipt', wanted))
  const issuedBefore = storedBefore(answer)
  const receipt = answer.data ?? issuedBefore
  if (!receipt) return tell(`שגיאה: ${answer.error?.message ?? 'הקבלה לא נשמרה'}`, 'err')

  draft.issued = receipt
  const saved = `✓ קבלה ${receipt.receipt_number} נשמרה${wanted.p_payments ? '' : ' · קוזז מהחוב'}`
  tell(saved, 'ok')
  if (issuedBefore)
    toast('הקבלה הונפקה כבר בלחיצה הקודמת, בלי מה ששינית אחריה. לא הונפקה עוד אחת.', 'info', { seconds: 10 })
  changeMoney(card, ({ receipts }) => ({
    receipts: [receipt, ...receipts.filter(({ id }) => id !== receipt.id)],
  }))
  void money.load(card).then((now) => {
    const payment = now?.ledger.find(({ receipt_id }) => receipt_id === receipt.id)
    if (!wanted.p_payments) tell(saved + paidMonths(card, payment), 'ok')
  })
  try {
    printReceipt(receipt)
  } catch {
    toast('הקבלה נשמרה. ההדפסה לא נפתחה — אפשר להדפיס מהרשימה', 'err', { seconds: 5 })
  }
  setTimeout(() => draft.sheet?.close(), MOMENT)
}
