/** One number leads, large; what explains it stands at the end of its line, small. */
import { html, nothing, type TemplateResult } from 'lit-html'

interface Figure {
  value: unknown
  /** Beside the number: ק"ג, ימים. */
  unit?: unknown
  label: unknown
  /** good, warn, bad, …; white unless given. */
  tone?: string
}

/** `giant`: for the one number that its whole screen is about. */
export const leads = (
  first: Figure & { giant?: boolean },
  rest: readonly Figure[] = [],
): TemplateResult => html`
  <div class="leads">
    ${figure(first, first.giant ? 'giant' : 'huge')}
    ${rest.length ? html`<div class="rest">${rest.map((one) => figure(one))}</div>` : nothing}
  </div>`

const figure = ({ value, unit, label, tone }: Figure, size = '') => html`
  <p><b class=${`num ${size} ${tone ? `tone ${tone}` : ''}`}>${value}</b>${unit ? html` ${unit}` : nothing}<small>${label}</small></p>`
