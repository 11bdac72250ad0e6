/** Asks for how many days to freeze. */
import { html, type TemplateResult } from 'lit-html'
import { numberField } from '../../ui/field.ts'
import { openSheet } from '../../ui/sheet.ts'
import { typedDays } from './typed-days.ts'

/** Null when the coach thought better of it. */
export async function askDays(): Promise<number | null> {
  let days: number | null = null
  const submit = (event: SubmitEvent) => {
    event.preventDefault()
    days = typedDays(String(new FormData(event.currentTarget as HTMLFormElement).get('days')))
    if (days) sheet.close()
    else sheet.draw(view({ error: 'הזן מספר ימים בין 1 ל-365' }))
  }
  const view = (field: { value?: number; error?: string }): TemplateResult => html`
    <form class="stack" novalidate @submit=${submit}>
      ${numberField({ label: 'ימי הקפאה', name: 'days', whole: true, unit: 'ימים', ...field })}
      <div class="buttons"><button class="button main">❄️ הקפא</button></div>
    </form>`
  const sheet = openSheet(
    {
      title: 'הקפאת מנוי — לכמה ימים להקפיא?',
      note: 'תאריך סיום הליווי יידחה אוטומטית באותה כמות ימים.',
    },
    view({ value: 14 }),
  )
  await sheet.closed
  return days
}
