/** Shows a person's initials: "אורי כהן" → "אכ"; "?" without a name. `size` is in pixels. */
import { html, nothing, type TemplateResult } from 'lit-html'

export function avatar(name?: string | null, { size }: { size?: number } = {}): TemplateResult {
  const words = (name ?? '').split(/\s+/).filter(Boolean)
  const letters = words.slice(0, 2).map((word) => [...word][0])
  return html`
  <span class="avatar" aria-hidden="true" style=${size ? `--size: ${size}px` : nothing}>${letters.join('').toUpperCase() || '?'}</span>`
}
