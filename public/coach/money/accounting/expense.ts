/** The form for a new business expense. */
import { html, type TemplateResult } from 'lit-html'
import { emptySaved } from '../../../../domain/draft.ts'
import { sb } from '../../../backend.ts'
import { refusal } from '../../../rows/answers.ts'
import { once } from '../../../rows/once.ts'
import { press } from '../../../ui/button.ts'
import { update } from '../../../ui/draw.ts'
import { bindInput, moneyField, textField } from '../../../ui/field.ts'
import { suggest } from '../../../ui/suggest.ts'
import { toast } from '../../../ui/toast.ts'
import { requireEdit } from '../../edit-rights.ts'
import { panel } from '../../state.ts'
import { type Dated, dayField, dayToSave } from '../day-field.ts'

/**
 * These are only suggestions. The chosen text itself is saved, so renaming an entry here doesn't
 * touch expenses already stored under the old name.
 */
const CATEGORIES = [
  'שכירות',
  'ציוד',
  'שיווק ופרסום',
  'תוכנות ומנויים',
  'רואה חשבון',
  'רכב ודלק',
  'מיסים',
  'השתלמויות',
  'אחר',
]

interface Draft extends Dated {
  amount: number | null
  category: string
  description: string
  /**
   * Holds one mistake at a time. `of` decides where it shows: beside the amount, beside the day,
   * or above the button when the save was refused.
   */
  mistake: { of: 'amount' | 'day' | 'save'; text: string } | null
}

export const newExpense = (): Draft => ({
  day: null,
  amount: null,
  category: '',
  description: '',
  mistake: null,
})

export function expenseForm(draft: Draft, saved: () => unknown): TemplateResult {
  // Every edit also clears the mistake, so a message doesn't linger beside a value that has since
  // been corrected.
  const type = (change: Partial<Draft>) => update(draft, { ...change, mistake: null })
  const wrong = (of: string) => (draft.mistake?.of === of ? draft.mistake.text : null)
  return html`
    <form class="stack" novalidate @submit=${press(() => addExpense(draft, saved))}>
      <div class="grid">
        ${moneyField({ label: 'סכום', unit: '₪', error: wrong('amount'), ...bindInput(draft, 'amount', type) })}
        ${dayField(draft, type, wrong('day'))}
      </div>
      <div @focusin=${(event: FocusEvent) => offer(event, type)} @input=${(event: Event) => offer(event, type)}>
        ${textField({
          label: 'קטגוריה',
          placeholder: 'שכירות, ציוד, שיווק, רו״ח...',
          maxLength: 200,
          ...bindInput(draft, 'category', type),
        })}
      </div>
      ${textField({ label: 'תיאור (אופציונלי)', maxLength: 500, ...bindInput(draft, 'description', type) })}
      ${draft.mistake?.of === 'save' ? html`<p class="error" role="alert">${draft.mistake.text}</p>` : ''}
      <button class="button main">הוסף הוצאה</button>
    </form>`
}

/** Suggests the usual categories. The field accepts any text. */
function offer({ target }: Event, type: (change: Partial<Draft>) => void): void {
  const input = target as HTMLInputElement
  // An empty field offers all nine categories. Typing רכב leaves רכב ודלק, and a category typed in
  // full is no longer offered.
  const fitting = CATEGORIES.filter((name) => name.includes(input.value.trim()) && name !== input.value)
  suggest(
    input,
    fitting.map((category) => ({ text: category, pick: () => type({ category }) })),
  )
}

async function addExpense(draft: Draft, saved: () => unknown): Promise<void> {
  if (!requireEdit()) return
  // The draft can change while the insert is under way, so this copy keeps what was actually sent.
  const sent = { ...draft }
  const { amount } = sent
  const fail = (of: 'amount' | 'day' | 'save', text: string) => update(draft, { mistake: { of, text } })
  // Checks the amount in hundredths, so one that rounds to nothing is refused: 0.004 gives 0,
  // while 0.01 gives 1. Null, zero and negative amounts fail too. The row still gets the amount as
  // typed.
  if (!amount || !(Math.round(amount * 100) > 0)) return fail('amount', 'יש להזין סכום תקין')
  // Only an empty string is refused. Null, the value in a fresh form, passes, and the date then
  // comes from `dayToSave`.
  if (draft.day === '') return fail('day', 'יש לבחור תאריך')
  const row = {
    coach_email: panel.coachEmail,
    expense_date: dayToSave(draft),
    category: draft.category.trim() || null,
    description: draft.description.trim() || null,
    amount,
  }
  const answer = await once(sb.from('coach_expenses').insert(row))
  const why = refusal(answer)
  // What was typed stays in the draft for another try. The code `stored_before` gets its text
  // without the word for "error" in front.
  if (why !== null) return fail('save', (answer.error?.code === 'stored_before' ? '' : 'שגיאה: ') + why)
  emptySaved(draft, sent, { amount: null, category: '', description: '' })
  // The day isn't among the fields emptied above: one that was picked stays for the next expense,
  // and one sent as null goes back to null.
  if (!sent.day) draft.day = null
  draft.mistake = null
  toast('✓ ההוצאה נרשמה')
  await saved()
}
