/** The panel's home: how the business stands, and who needs attention. */
import { html, type TemplateResult } from 'lit-html'
import { shownSections, surfaces } from '../../ui/sections.ts'
import { panel } from '../state.ts'
import { noList, toggleMobileSidebar } from '../trainees/sidebar.ts'
import { business, people } from './cards.ts'
import './lobby.css'

export const lobbyView = (lobby: object): TemplateResult => html`
  ${[business, people].map(
    (half) => html`<div class="half">${surfaces(half.map((group) => shownSections(group, lobby)))}</div>`,
  )}
  ${panel.clients.length ? hint() : html`<div class="only-phone">${noList()}</div>`}`

/** On a phone the list is not in sight: the words open it. */
const hint = () => html`
  <p class="way-in quiet only-desk">← בחר מתאמן מהרשימה לעריכה</p>
  <button class="way-in button bare only-phone" @click=${toggleMobileSidebar}>← בחר מתאמן מהרשימה לעריכה</button>`
