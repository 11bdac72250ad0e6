/** A message to his coach: in the top bar, within reach on every screen and on top of nothing. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { messageLink } from '../coaching/coach.ts'

const WORDS = 'הודעה למאמן'

export function chatButton(): TemplateResult | typeof nothing {
  const link = messageLink()
  return link
    ? html`<a class="button icon" id="chat-button" href=${link} target="_blank" rel="noopener" title=${WORDS} aria-label=${WORDS}>💬</a>`
    : nothing
}

/** On the home screen, in words, where the tiles would leave a hole. */
export function chatTile(): TemplateResult | typeof nothing {
  const link = messageLink()
  return link
    ? html`
      <a class="door" href=${link} target="_blank" rel="noopener">
        <span class="emblem" aria-hidden="true">💬</span>${WORDS}
      </a>`
    : nothing
}
