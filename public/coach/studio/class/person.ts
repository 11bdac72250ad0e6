/** Renders a trainee's name as a button that opens their contact details. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { internationalPhone, phoneDigits } from '../../../../domain/phone.ts'
import { personOf, studioPersonName } from '../people.ts'

/** Returns the number for a WhatsApp link, or an empty text if the stored phone number is incomplete. */
export const whatsAppNumber = (phone: string | null | undefined): string =>
  phoneDigits(phone).length < 9 ? '' : internationalPhone(phone)

interface PersonButton {
  email: string
  absent?: boolean
  /** Renders the name as a chip. `mine`: a trainee of the signed-in coach. `other`: another coach's trainee. */
  chip?: 'mine' | 'other'
  open(): unknown
}

export function personButton({ email, absent, chip, open }: PersonButton): TemplateResult {
  const look = absent ? 'absent' : chip === 'mine' ? 'mine' : ''
  return html`
    <button type="button" class=${`studio-person ${chip ? 'chip' : ''} ${look}`} title=${tooltip(absent, chip)} @click=${open}>
      <span class="clip">${absent ? '🚫 ' : nothing}<bdi>${studioPersonName(email)}</bdi></span>
      ${whatsAppNumber(personOf(email).phone) ? nothing : html`<span class="no-phone" title="אין טלפון שמור">•</span>`}
    </button>`
}

const tooltip = (absent?: boolean, chip?: 'mine' | 'other'): string => {
  if (!chip) return absent ? 'נעדר · פרטי קשר' : 'פרטי קשר ונוכחות'
  if (absent) return 'נעדר'
  return chip === 'mine' ? 'המתאמן שלך' : 'מתאמן של מאמן אחר בסטודיו'
}
