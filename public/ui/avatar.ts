/** Shows a person's picture, or else their initials. */
import { html, type TemplateResult } from 'lit-html'
import { styleMap } from 'lit-html/directives/style-map.js'

export const avatar = (
  name?: string | null,
  options: { image?: string | null; size?: number } = {},
): TemplateResult => html`
  <span class="avatar" aria-hidden="true" style=${styleMap({ '--size': options.size && `${options.size}px` })}>
    ${options.image ? html`<img src=${options.image} alt="" loading="lazy">` : initials(name)}
  </span>`

/** "אורי כהן" → "אכ"; "?" without a name. */
function initials(name?: string | null): string {
  const words = (name ?? '').split(/\s+/).filter(Boolean)
  const letters = words.slice(0, 2).map((word) => [...word][0])
  return letters.join('').toUpperCase() || '?'
}
