/** Issues a receipt by hand, takes its amount off the trainee's debt, and prints it. */
import { html, type TemplateResult } from 'lit-html'
import { todayStr } from '../../../../domain/calendar.ts'
import { RECEIPT_METHODS } from '../../../../domain/receipts.ts'
import { sb } from '../../../backend.ts'
import { press } from '../../../ui/button.ts'
import type { Dialog } from '../../../ui/dialog.ts'
import { changed } from '../../../ui/draw.ts'
import { dateField, numberField, textArea, textField } from '../../../ui/field.ts'
import { status } from '../../../ui/loading.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { choice } from '../../../ui/tabs.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { changeMoney, money, onceFor, type Receipt } from '../money.ts'
import { printReceipt } from './print.ts'
import './receipts.css'

interface Draft {
  amount: number | null
  description: string
  method: string
  notes: string
  day: string
  told: { text: string; kind: 'busy' | 'ok' | 'err' } | null
  issued: Receipt | null
  sheet?: Dialog
  /** The same in a window that was closed and opened again, until an answer has come. */
  send: ReturnType<typeof onceFor>
}

export function openReceiptModal(card: Card): void {
  const draft: Draft = {
    amount: null,
    description: '',
    method: '',
    notes: '',
    day: todayStr(),
    told: null,
    issued: null,
    send: onceFor(card, 'receipt'),
  }
  draft.sheet = openSheet({ title: '🧾 הנפקת קבלה' }, () => form(card, draft))
}

function form(card: Card, draft: Draft): TemplateResult {
  const { told, issued } = draft
  const type = (change: Partial<Draft>) => {
    Object.assign(draft, change)
    changed()
  }
  return html`
    <form class="stack receipt-form" novalidate @submit=${press(() => generateReceipt(card, draft))}>
      ${numberField({
        label: 'סכום (₪) *',
        placeholder: '0.00',
        unit: '₪',
        autofocus: true,
        value: draft.amount,
        input: (amount) => type({ amount }),
      })}
      ${textField({
        label: 'תיאור השירות *',
        placeholder: 'לדוגמה: ליווי אישי חודש מאי 2025',
        maxLength: 120,
        value: draft.description,
        input: (description) => type({ description }),
      })}
      ${choice({
        label: 'אמצעי תשלום',
        chosen: draft.method,
        choices: [['', '— לא צוין —'], ...RECEIPT_METHODS.map((name) => [name, name] as const)],
        choose: (method) => type({ method }),
      })}
      ${dateField({ label: 'תאריך', value: draft.day, change: (day) => type({ day }) })}
      ${textArea({
        label: 'הערות (אופציונלי)',
        placeholder: 'הערות נוספות לקבלה...',
        rows: 2,
        maxLength: 200,
        value: draft.notes,
        input: (notes) => type({ notes }),
      })}
      <footer class="stack tight">
        ${status(told?.text, told?.kind)}
        <div class="buttons">
          <button type="button" class="button" @click=${() => draft.sheet?.close()}>ביטול</button>
          <button class="button main" aria-disabled=${!!issued}>${issued ? `✓ קבלה ${issued.receipt_number}` : told?.kind === 'busy' ? '⏳ שומר...' : '🖨 הנפק והדפס'}</button>
        </div>
      </footer>
    </form>`
}

function problemOf({ amount, description, day }: Draft): string | null {
  if (!amount || Math.round(amount * 100) <= 0) return 'יש להזין סכום תקין'
  if (!description.trim()) return 'יש להזין תיאור שירות'
  return day ? null : 'יש לבחור תאריך'
}

/** How long its number stands there before the window goes. */
const MOMENT = 1800

async function generateReceipt(card: Card, draft: Draft): Promise<void> {
  if (draft.issued) return
  const tell = (text: string, kind: 'busy' | 'ok' | 'err') => {
    draft.told = { text, kind }
    changed()
  }
  const problem = problemOf(draft)
  if (problem) return tell(problem, 'err')
  tell('שומר קבלה...', 'busy')
  const { amount, description, method, notes, day } = draft
  const wanted = {
    p_client: card.email,
    p_amount: amount,
    p_description: description.trim(),
    p_date: day,
    p_method: method || null,
    p_notes: notes.trim() || null,
  }
  const { data: receipt, error } = await draft.send(wanted, (p_entry) =>
    sb.rpc('issue_receipt', { ...wanted, p_entry }),
  )
  if (error || !receipt) return tell(`שגיאה: ${error?.message ?? 'הקבלה לא נשמרה'}`, 'err')

  draft.issued = receipt
  tell(`✓ קבלה ${receipt.receipt_number} נשמרה · קוזז מהחוב`, 'ok')
  changeMoney(card, ({ receipts }) => ({
    receipts: [receipt, ...receipts.filter(({ id }) => id !== receipt.id)],
  }))
  void money.load(card)
  try {
    printReceipt(receipt)
  } catch {
    toast('הקבלה נשמרה. ההדפסה לא נפתחה — אפשר להדפיס מהרשימה', 'err', { seconds: 5 })
  }
  setTimeout(() => draft.sheet?.close(), MOMENT)
}
