/** A coach asked him to be his deputy. Nothing changes until he enters the coach panel: with that he agrees. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { sb } from '../../../backend.ts'
import { changed } from '../../../ui/draw.ts'
import type { Place } from '../../place.ts'

let seniors: string[] = []

export async function loadInvitation(): Promise<void> {
  const { data } = await sb.rpc('seniors_who_ask')
  seniors = data?.map(({ name, email }) => name || email!) ?? []
  changed()
}

export const invitationCard: Place = { id: 'hl-deputy', view: invitation }

export function invitation(): TemplateResult | typeof nothing {
  if (!seniors.length) return nothing
  return html`
    <section id="hl-deputy" class="card">
      <div class="row wrap">
        <div class="grow">
          <h2>👥 הוזמנת להיות סגן של <bdi>${seniors.join(', ')}</bdi></h2>
          <p class="quiet">הכניסה לפאנל המאמן היא ההסכמה שלך.</p>
        </div>
        <a class="button" href="/coach/">לפאנל המאמן</a>
      </div>
    </section>`
}
