/** Buttons that open the chat: in the top bar of every screen, and wherever writing to the coach is the next step. */
import { html, type TemplateResult } from 'lit-html'
import { press } from '../../../ui/button.ts'
import { countMark } from '../../../ui/nav.ts'
import { coachOrOwner } from '../../coach.ts'
import { loadAndOpen } from '../../soon.ts'
import { unreadMessages } from './threads.ts'

export const openChat = loadAndOpen(async () => (await import('./overlay.ts')).openChat)

export const openGroup = loadAndOpen(async () => {
  const { openChat } = await import('./overlay.ts')
  return () => openChat('group')
})

const words = () => `הודעה ${coachOrOwner().to}`

export const chatButton = (): TemplateResult => html`
  <button class="button icon" id="chat-button" title=${words()} @click=${press(openChat)}>
    <span class="unseen">${words()}</span><span aria-hidden="true">💬</span>${countMark(unreadMessages())}
  </button>`

/** On the home screen, a tile that fills the gap after an odd number of tiles. */
export const chatTile = (): TemplateResult => html`
  <button class="door" @click=${press(openChat)}><span class="emblem" aria-hidden="true">💬</span>${words()}</button>`
