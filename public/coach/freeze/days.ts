/** Asks for how many days to freeze. */
import { html, type TemplateResult } from 'lit-html'
import { openDialog } from '../../ui/dialog.ts'
import { numberField } from '../../ui/field.ts'
import { typedDays } from './typed-days.ts'

/**
 * Opens a small dialog with a number field and resolves once that dialog has closed. The answer
 * lives in `days`, which the submit handler sets and `askDays` returns at the end, so cancelling
 * and closing need no code of their own.
 */
const QUESTION = 'הקפאת מנוי — לכמה ימים להקפיא?'
const USUAL = 14

/** Null when the coach thought better of it. */
export async function askDays(): Promise<number | null> {
  let days: number | null = null
  const submit = (event: SubmitEvent) => {
    event.preventDefault()
    // "30" gives 30 and closes the dialog. "0", "366" or an empty field give null, so the dialog
    // stays and is redrawn with the error.
    days = typedDays(String(new FormData(event.currentTarget as HTMLFormElement).get('days')))
    if (days) dialog.close()
    else dialog.draw(view({ error: 'הזן מספר ימים בין 1 ל-365' }))
  }
  const view = (field: { value?: number; error?: string }): TemplateResult => html`
    <form class="stack" novalidate @submit=${submit}>
      <h2>${QUESTION}</h2>
      <p class="quiet">תאריך סיום הליווי יידחה אוטומטית באותה כמות ימים.</p>
      ${numberField({ label: 'ימי הקפאה', name: 'days', whole: true, unit: 'ימים', autofocus: true, ...field })}
      <div class="buttons">
        <button type="button" class="button" @click=${() => dialog.close()}>ביטול</button>
        <button class="button main">❄️ הקפא</button>
      </div>
    </form>`
  const dialog = openDialog({ label: QUESTION, kind: 'ask' }, view({ value: USUAL }))
  await dialog.closed
  return days
}
