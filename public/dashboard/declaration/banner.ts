/** Asks for the health declaration until he has signed one. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { sb } from '../../backend.ts'
import { press } from '../../ui/button.ts'
import { changed } from '../../ui/draw.ts'
import type { Place } from '../place.ts'
import { app } from '../state.ts'

export const DOC_TYPE = 'health_declaration'

export const declaration = { isMissing: false }

export const declarationBanner: Place = {
  id: 'health-decl-banner',
  view: () => (declaration.isMissing ? banner() : nothing),
}

const banner = (): TemplateResult => html`
  <section id="health-decl-banner" class="card alarm warn">
    <div class="row wrap">
      <span class="emblem" aria-hidden="true">📝</span>
      <p class="grow">
        <b>נדרשת חתימה על הצהרת בריאות</b><br>
        <small class="quiet">כדי להתחיל להתאמן יש למלא ולחתום — לוקח דקה</small>
      </p>
      <button type="button" class="button" @click=${press(open)}>✍️ לחתימה</button>
    </div>
  </section>`

const open = async (): Promise<void> => (await import('./sign.ts')).openHealthDecl()

/** One that could not be looked up counts as missing: signing twice does no harm, training unsigned may. */
export async function checkHealthDecl(): Promise<void> {
  const own = sb.from('signed_documents').select('id').eq('client_email', app.currentEmail)
  const { data } = await own.eq('doc_type', DOC_TYPE).limit(1)
  declaration.isMissing = !data?.length
  changed()
}
