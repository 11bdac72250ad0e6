/** Freezes trainees' subscriptions, from the card or through the assistant. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { currentDay } from '../../../../domain/calendar.ts'
import { sb } from '../../../backend.ts'
import { ask } from '../../../ui/ask.ts'
import { date } from '../../../ui/dates.ts'
import { openDialog } from '../../../ui/dialog.ts'
import { formEnd } from '../../../ui/field.ts'
import { accepted } from '../../edit-rights.ts'

/** Trainees who ended a freeze themselves can't be frozen again for a month, unless the coach insists. */
export async function mayFreeze(email: string): Promise<boolean> {
  const answer = await sb.from('clients').select('freeze_blocked_until').eq('email', email).maybeOne()
  if (!accepted(answer)) return false
  const blocked = answer.data?.freeze_blocked_until
  if (!blocked || blocked < currentDay()) return true
  return ask(
    `הלקוח הפשיר את הליווי לאחרונה — הקפאה חסומה עד ${date(blocked)}.\nלהקפיא בכל זאת (עקיפת מאמן)?`,
    { yes: 'הקפא' },
  )
}

/** Freezes the trainee through the day `until`, or ends the freeze if it is null. Also moves the end of coaching. */
export const storeFreeze = (email: string, until: string | null) =>
  sb.rpc('set_freeze', { p_client: email, p_today: currentDay(), p_until: until })

const QUESTION = 'הקפאת מנוי — לכמה ימים להקפיא?'

/** Returns null if the coach cancels. `movesEnd`: there is a coaching period, which the freeze makes longer. */
export async function askDays(movesEnd: boolean): Promise<number | null> {
  let days: number | null = null
  const submit = (event: SubmitEvent) => {
    event.preventDefault()
    days = typedDays(String(new FormData(event.currentTarget as HTMLFormElement).get('days')))
    if (days) dialog.close()
    else dialog.draw(view(WRONG_DAYS))
  }
  const view = (error?: string): TemplateResult => html`
    <form class="stack" @submit=${submit}>
      <h2>${QUESTION}</h2>
      ${movesEnd ? html`<p class="quiet">תאריך סיום הליווי יידחה אוטומטית באותה כמות ימים.</p>` : nothing}
      <div class="field">
        <label class="number">
          <input
            class="input num" name="days" value="14" inputmode="numeric" autocomplete="off" autofocus
            aria-label="ימי הקפאה" aria-invalid=${!!error}
            @focus=${(event: Event) => (event.currentTarget as HTMLInputElement).select()}
          >
          <span class="unit" aria-hidden="true">ימים</span>
        </label>
        ${error ? html`<p class="error" role="alert">${error}</p>` : nothing}
      </div>
      ${formEnd(() => dialog.close(), '❄️ הקפא')}
    </form>`
  const dialog = openDialog({ label: QUESTION, kind: 'ask' }, view())
  await dialog.closed
  return days
}

/** "ליום אחד", "ל-7 ימים": how long a freeze lasts. */
export const forDays = (days: number): string => (days === 1 ? 'ליום אחד' : `ל-${days} ימים`)

export const WRONG_DAYS = 'הזן מספר ימים בין 1 ל-365'

/** Returns the number at the start of the answer, such as "14" or "14 ימים". Null unless it is from 1 to 365. */
export function typedDays(text: string): number | null {
  const days = Number.parseInt(text, 10)
  return days >= 1 && days <= 365 ? days : null
}
