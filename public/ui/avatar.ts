/** Shows people by their initials. */
import { html, nothing, type TemplateResult } from 'lit-html'

/** "אורי כהן" → "אכ". Skips quotes, brackets and flags. Empty without a name. */
export function initialsOf(name?: string | null): string {
  const words = (name ?? '').split(/\s+/)
  const letters = words.flatMap((word) => word.match(/[\p{L}\p{N}\p{Extended_Pictographic}]/u)?.[0] ?? [])
  return letters.slice(0, 2).join('').toUpperCase()
}

/** `size` is in pixels. */
export const avatar = (name?: string | null, { size }: { size?: number } = {}): TemplateResult => html`
  <span class="avatar" aria-hidden="true" style=${size ? `--size: ${size}px` : nothing}>${initialsOf(name) || '?'}</span>`
