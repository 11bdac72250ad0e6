/** The lobby's first section: an assistant that answers questions about trainees. Its code loads on first use. */
import { html } from 'lit-html'
import { press } from '../../../ui/button.ts'
import { fold } from '../../../ui/fold.ts'
import { later } from '../../../ui/later.ts'
import type { Section } from '../../../ui/sections.ts'

const bring = () => import('./assistant.ts')
const box = later(async () => (await bring()).assistantBox)

export const assistantSection: Section<object> = {
  id: 'assistant',
  view: (lobby) =>
    fold({
      id: 'assistant',
      icon: '🤖',
      title: 'עוזר הפאנל',
      summary: 'שאל אותי כל דבר',
      tools: html`<button type="button" class="button bare" @click=${press(async () => (await bring()).toggleAnswers(lobby))}>🕘 היסטוריה</button>`,
      body: () => box(lobby),
    }),
}
