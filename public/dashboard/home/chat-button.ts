/** Within a thumb's reach on every screen: a message to his coach. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { messageLink } from '../coaching/coach.ts'
import './chat-button.css'

export function chatButton(): TemplateResult | typeof nothing {
  const link = messageLink()
  return link
    ? html`<a id="chat-button" href=${link} target="_blank" rel="noopener" title="הודעה למאמן" aria-label="הודעה למאמן">💬</a>`
    : nothing
}
