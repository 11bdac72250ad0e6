/** A question with chips, of which several can be chosen. For a single answer there is `choice`. */
import { html, type TemplateResult } from 'lit-html'

export const chipGroup = (label: string, chips: unknown): TemplateResult => html`
  <div class="choice" role="group" aria-label=${label}>
    <span class="label" aria-hidden="true">${label}</span>
    <div class="chips">${chips}</div>
  </div>`

export const chip = (text: unknown, isChosen: boolean, press: () => unknown): TemplateResult => html`
  <button type="button" class="chip" aria-pressed=${isChosen} @click=${press}>${text}</button>`
