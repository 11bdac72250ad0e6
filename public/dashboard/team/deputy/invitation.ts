/** Shows that a coach has invited the trainee to be a deputy. It takes effect in the coach panel. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { sb } from '../../../backend.ts'
import { reading } from '../../../rows/reading.ts'
import { ownCoachRow } from '../../coach.ts'
import type { AppSection } from '../../parts.ts'
import { type App, app } from '../../state.ts'

const seniorsWhoAsk = reading((_: App) => sb.rpc('seniors_who_ask'))

export const loadInvitation = (): Promise<unknown> => seniorsWhoAsk.load(app)

/**
 * The id must stay equal to the one on the section in `invitation`, which is the element this
 * entry stands for.
 */
export const invitationCard: AppSection = { id: 'hl-deputy', view: invitation }

export function invitation(): TemplateResult | typeof nothing {
  // `of` only reads what `loadInvitation` has fetched and is undefined before that. `||` rather
  // than `??` lets an empty name fall back to the email, too.
  const seniors = seniorsWhoAsk.of(app)?.map(({ name, email }) => name || email!)
  // Covers both a list that hasn't loaded and an empty one.
  if (!seniors?.length) return nothing
  return html`
    <section id="hl-deputy" class="card">
      <div class="row wrap">
        <div class="grow">
          <h2>👥 הוזמנת להיות סגן של <bdi>${seniors.join(', ')}</bdi></h2>
          <p class="quiet">${ownCoachRow.of(app) ? 'אפשר לאשר או לדחות בפאנל המאמן.' : 'הכניסה לפאנל המאמן היא ההסכמה שלך.'}</p>
        </div>
        <a class="button" href="/coach/">לפאנל המאמן</a>
      </div>
    </section>`
}
