/** From the lobby to the community of his trainees. */
import { html } from 'lit-html'
import { press } from '../../../ui/button.ts'
import { onIcon } from '../../../ui/icons.ts'
import type { Section } from '../../../ui/sections.ts'
import './way.css'

/**
 * Loads the community's code and styles on the first press. Later presses get the same module, so
 * its draft is still there.
 */
const open = async () => (await import('./community.ts')).openCoachCommunity()

export const communityWay: Section<object> = {
  id: 'community-way',
  view: () => html`
    <button id="community-way" @click=${press(open)}>
      <span class="grow">🌐 קהילת המתאמנים שלי — פרסם ונהל</span>${onIcon}
    </button>`,
}
