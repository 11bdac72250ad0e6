/** Shows people by their initials. */
import { html, nothing, type TemplateResult } from 'lit-html'

/** "אורי כהן" → "אכ". Empty without a name. */
export function initialsOf(name?: string | null): string {
  const words = (name ?? '').split(/\s+/).filter(Boolean)
  const letters = words.slice(0, 2).map((word) => [...word][0])
  return letters.join('').toUpperCase()
}

/** `size` is in pixels. */
export const avatar = (name?: string | null, { size }: { size?: number } = {}): TemplateResult => html`
  <span class="avatar" aria-hidden="true" style=${size ? `--size: ${size}px` : nothing}>${initialsOf(name) || '?'}</span>`
