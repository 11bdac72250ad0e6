/** What the trainee's page shows. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Tables } from '../../backend/client/client.ts'
import { chatLink, internationalPhone } from '../../domain/phone.ts'
import type { Brand } from '../brand/brand.ts'
import { gate } from '../brand/gate.ts'
import { account } from '../session/account.ts'
import { loadFailed } from '../ui/loading.ts'

type Coach = Pick<Tables['coaches']['row'], 'name' | 'phone' | 'whatsapp_number'>

/**
 * The three conditions are independent: a coach who is no trainee sees both the waiting notice and
 * the link to the panel.
 */
export interface Home {
  email: string
  name: string | null | undefined
  isTrainee: boolean
  isCoach: boolean
  coach: Coach | null
  brand: Brand | null
}

/**
 * A missing or blank name falls back to the part of the email before the @.
 */
export const home = ({ email, name, isTrainee, isCoach, coach, brand }: Home): TemplateResult =>
  gate(
    html`שלום, <bdi>${name?.trim() || email.split('@')[0]}</bdi>`,
    html`
    ${isTrainee ? nothing : html`<p>ממתין לאישור מאמן — צור קשר עם המאמן שלך להפעלת האזור האישי שלך.</p>`}
    ${coach ? reach(coach) : nothing}
    ${isCoach ? html`<a class="button tall" href="/coach/">📋 פאנל המאמן</a>` : nothing}
    <hr>
    ${account(email)}`,
    { brand },
  )

/**
 * Needs only the email, since the name, the coach and the brand may be what couldn't be loaded.
 */
export const failed = (email: string, retry: () => unknown, detail: string): TemplateResult =>
  gate(
    'אזור אישי',
    html`
    ${loadFailed(retry, 'לא הצלחנו לטעון את הנתונים שלך כרגע.', detail)}
    <hr>
    ${account(email)}`,
  )

/** His coach, and the ways to reach him. */
const reach = (coach: Coach) => {
  // An empty WhatsApp number also falls back to the phone. The call button has no such fallback,
  // so a coach with only a WhatsApp number gets just the chat button.
  const chat = internationalPhone(coach.whatsapp_number || coach.phone)
  const phone = internationalPhone(coach.phone)
  // The `tel:` link adds the plus itself, so `phone` has to come without one.
  return html`
    <div class="stack">
      <p><small class="quiet">המאמן שלך</small><br><b>${coach.name || 'המאמן'}</b></p>
      <div class="buttons">
        ${chat ? html`<a class="button main tall" href=${chatLink(chat)} target="_blank" rel="noopener">💬 הודעה</a>` : nothing}
        ${phone ? html`<a class="button tall" href=${`tel:+${phone}`}>📞 שיחה</a>` : nothing}
      </div>
    </div>`
}
