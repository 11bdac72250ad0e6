/** A message to his coach: a tile on the home screen, and within a thumb's reach on every tab. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { messageLink } from '../coaching/coach.ts'
import './chat-button.css'

const WORDS = 'הודעה למאמן'

export function chatButton(): TemplateResult | typeof nothing {
  const link = messageLink()
  return link
    ? html`<a id="chat-button" href=${link} target="_blank" rel="noopener" title=${WORDS} aria-label=${WORDS}>💬</a>`
    : nothing
}

/** The home screen has no bar at its foot: floating there, the button would lie on what stands lowest. */
export function chatTile(): TemplateResult | typeof nothing {
  const link = messageLink()
  return link
    ? html`
      <a class="door" href=${link} target="_blank" rel="noopener">
        <span class="emblem" aria-hidden="true">💬</span>${WORDS}
      </a>`
    : nothing
}
