/** Asks the trainee to sign the health declaration, until it is signed. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { press } from '../../../ui/button.ts'
import { homeLine } from '../../home-line.ts'
import type { AppSection } from '../../parts.ts'
import { loadAndOpen } from '../../soon.ts'
import './banner.css'
import { declarationIsMissing, isUnsigned } from './signed.ts'

/**
 * Uses the wider of the two tests in signed.ts: declarationIsMissing also holds after a failed
 * load, so the banner then shows although no declaration could be read. declarationLine uses
 * isUnsigned alone, which is false as long as nothing was read.
 */
export const declarationBanner: AppSection = {
  id: 'health-decl-banner',
  view: () => (declarationIsMissing() ? banner() : nothing),
}

/** On the home screen, because the coach's reminder leads there. */
export const declarationLine: AppSection = {
  id: 'hl-declaration',
  view: () =>
    isUnsigned()
      ? homeLine({
          id: 'hl-declaration',
          icon: '📝',
          note: html`<b>נדרשת חתימה על הצהרת בריאות</b>`,
          end: 'לחתימה',
          go: () => open(),
        })
      : null,
}

/**
 * Has the same id as the section, and its button opens the same form as the home line.
 */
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

/**
 * The import runs inside the callback, so importing the banner doesn't bring in the form and its
 * canvas code.
 */
const open = loadAndOpen(async () => (await import('./sign.ts')).openHealthDeclaration)
