/** Renders one large number, with small figures that explain it at the end of the line. */
import { html, nothing, type TemplateResult } from 'lit-html'

interface Figure {
  value: unknown
  /** Shown beside the number: ק"ג, ימים. */
  unit?: unknown
  label: unknown
  /** good, warn, bad, …; white by default. */
  tone?: string
}

/** `giant` is for a number that is the whole point of its screen. */
export const keyFigures = (
  first: Figure & { giant?: boolean },
  rest: readonly Figure[] = [],
): TemplateResult => html`
  <div class="key-figures">
    ${figure(first, first.giant ? 'giant' : 'huge')}
    ${rest.length ? html`<div class="rest">${rest.map((one) => figure(one))}</div>` : nothing}
  </div>`

const figure = ({ value, unit, label, tone }: Figure, size = '') => html`
  <p><b class=${`num ${size} ${tone ? `tone ${tone}` : ''}`}>${value}</b>${unit ? html` ${unit}` : nothing}<small>${label}</small></p>`
