/** The form for income that doesn't come from a trainee, such as a workshop or a single consultation. */
import { html, type TemplateResult } from 'lit-html'
import { sb } from '../../../backend.ts'
import { once } from '../../../rows/once.ts'
import { press } from '../../../ui/button.ts'
import type { Dialog } from '../../../ui/dialog.ts'
import { changed } from '../../../ui/draw.ts'
import { bindInput, formEnd, moneyField, textField } from '../../../ui/field.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { toast } from '../../../ui/toast.ts'
import { type Dated, dayField, dayToSave } from '../day-field.ts'

/**
 * Collects a description, a whole amount and a day in a sheet, and stores them through one
 * database function. The draft lives outside the drawing function, so a redraw keeps what was
 * typed. A save first checks the draft, then writes it; a refusal lands in `mistake` and is drawn
 * at the end of the form. After a successful write the sheet closes, and then the caller's `saved`
 * runs, which is where fresh rows can be read.
 */
interface Draft extends Dated {
  description: string
  amount: number | null
  mistake: string | null
}

export function openIncomeModal(saved: () => unknown): void {
  const draft: Draft = { description: '', amount: null, day: null, mistake: null }
  const sheet: Dialog = openSheet({ title: 'הוסף הכנסה' }, () =>
    form(
      draft,
      () => sheet.close(),
      async () => {
        draft.mistake = await saveManualIncome(draft)
        // A refusal leaves the sheet open with the draft intact, so the coach can correct it and
        // press again.
        if (draft.mistake) return changed()
        await sheet.close()
        toast('✓ הכנסה נשמרה!')
        await saved()
      },
    ),
  )
}

function form(draft: Draft, close: () => unknown, save: () => Promise<unknown>): TemplateResult {
  return html`
    <form class="stack" novalidate @submit=${press(save)}>
      ${textField({
        label: 'תיאור',
        placeholder: 'למשל: ייעוץ חד-פעמי, תוכנית עצמאית...',
        maxLength: 200,
        autofocus: true,
        ...bindInput(draft, 'description'),
      })}
      ${moneyField({ label: 'סכום (₪)', placeholder: '0', unit: '₪', whole: true, ...bindInput(draft, 'amount') })}
      ${dayField(draft)}
      ${formEnd(close, 'שמור', draft.mistake)}
    </form>`
}

/** Stores the income. Returns an error message, or null on success. */
async function saveManualIncome(draft: Draft): Promise<string | null> {
  const amount = draft.amount ?? 0
  if (!draft.description.trim()) return 'יש להזין תיאור'
  // Written as a negated comparison so that NaN is refused too. An empty field became 0 above and
  // fails here as well.
  if (!(amount >= 1)) return 'יש להזין סכום תקין'
  const income = { p_description: draft.description.trim(), p_amount: amount, p_day: dayToSave(draft) }
  const { error } = await once(sb.rpc('add_income', income))
  // Without an error this returns null. The message for `stored_before` stands alone, because the
  // prefix about a failed save wouldn't fit it.
  return error && (error.code === 'stored_before' ? '' : 'שגיאה בשמירה: ') + error.message
}
