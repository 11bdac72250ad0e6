/** Issues and prints a receipt. It also records the payment, unless it is for one that is already recorded. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { openDebt } from '../../../../domain/debts.ts'
import { RECEIPT_METHODS } from '../../../../domain/receipts.ts'
import { sb } from '../../../backend.ts'
import { isUnanswered } from '../../../rows/answers.ts'
import { newRequestKey, once, type PressOptions, storedBefore } from '../../../rows/once.ts'
import { press } from '../../../ui/button.ts'
import type { Dialog } from '../../../ui/dialog.ts'
import { update } from '../../../ui/draw.ts'
import { bindInput, moneyField, textArea, textField } from '../../../ui/field.ts'
import { status } from '../../../ui/loading.ts'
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
import { type Dated, dayField, dayToSave } from '../day-field.ts'
import { type Purpose, purposeField, purposeOn, purposeParameters } from '../purpose.ts'
import { missingDetails } from './missing-details.ts'
import { printReceipt } from './print.ts'
import { detailsOf, isNewMoney, lacksReceipt, type Recorded, recordedPayments } from './recorded.ts'
import './receipts.css'

interface Draft extends Dated, Recorded {
  notes: string
  /** What the money is for, unless it is recorded already. */
  purpose?: Purpose
  message: { text: string; kind: 'busy' | 'ok' | 'err' } | null
  issued: Receipt | null
  /** The account at the first press. The window shows it until it closes, so that nothing moves. */
  before?: Money
  /** The options of a press that got no answer. The next press needs the same ones, or `once` would not find the first. */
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

function form(card: Card, draft: Draft, read: Money): TemplateResult {
  const { message, issued } = draft
  const shown = issued ? draft.before! : read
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
          : `הקבלה רושמת גם את התשלום${shown.balance > 0 ? ', והוא יורד מהחוב' : ''}.`,
        input: (amount) => type({ amount, typed: amount, payments: undefined }),
      })}
      ${recordedPayments(shown, draft, type)}
      ${isNewMoney(shown, draft) ? purposeField(shown, draft, type) : nothing}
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

/** Offers the receipt for a recorded payment that has none. */
export const offerReceipt = (card: Card, payment: DebtTransaction): TemplateResult | undefined =>
  payment.status === 'approved' && lacksReceipt(payment)
    ? html`<button class="button small" ?disabled=${!mayEdit()} @click=${() => openReceiptModal(card, payment)}>🧾 בלי קבלה</button>`
    : undefined

function problemOf(read: Money, draft: Draft): string | null {
  const { amount, description } = draft
  if (!amount || Math.round(amount * 100) <= 0) return 'יש להזין סכום תקין'
  if (!description.trim()) return 'יש להזין תיאור שירות'
  if (draft.day === '') return 'יש לבחור תאריך'
  if (draft.payments?.length) return null
  if (!isNewMoney(read, draft)) return 'יש לבחור אם התשלום כבר רשום'
  return purposeOn(read, draft) === undefined ? 'יש לבחור על מה התשלום' : null
}

/** How long the window shows the receipt's number before it closes, in ms. */
const MOMENT = 1800

async function generateReceipt(card: Card, draft: Draft, read: Money): Promise<void> {
  if (draft.issued) return
  const tell = (text: string, kind: 'busy' | 'ok' | 'err') => update(draft, { message: { text, kind } })
  const problem = problemOf(read, draft)
  if (problem) return tell(problem, 'err')
  draft.before ??= read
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
  if (answer.error) void money.load(card) // another device may have issued it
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
    const isDeducted = openDebt(now.balance) < openDebt(draft.before!.balance)
    tell(saved + (isDeducted ? ' · קוזז מהחוב' : '') + paidMonths(card, payment), 'ok')
  })
  try {
    printReceipt(receipt)
  } catch {
    toast('הקבלה נשמרה. ההדפסה לא נפתחה — אפשר להדפיס מהרשימה', 'err', { seconds: 5 })
  }
  setTimeout(() => draft.sheet?.close(), MOMENT)
}
