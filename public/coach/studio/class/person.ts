/** A name in a class: a press on it leads to his phone and his chat. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { internationalPhone, phoneDigits } from '../../../../domain/phone.ts'
import { personOf, studioPersonName } from '../people.ts'

/** For a click-to-chat link; empty when what is stored is no whole number. */
export const whatsAppNumber = (phone: string | null | undefined): string =>
  phoneDigits(phone).length < 9 ? '' : internationalPhone(phone)

interface PersonButton {
  email: string
  absent?: boolean
  /** A chip, for a list where all stand together: is he a trainee of whoever looks? */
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
