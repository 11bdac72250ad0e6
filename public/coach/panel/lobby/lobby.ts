/** The panel's home: how the business stands, and who needs attention. */
import { html, type TemplateResult } from 'lit-html'
import { type Section, shownSections, surfaces } from '../../../ui/sections.ts'
import { intakeSection } from '../../list/intake/intake.ts'
import { painSection } from '../../list/pain/pain.ts'
import { noList, toggleMobileSidebar } from '../../list/trainees/sidebar.ts'
import { panel } from '../../state.ts'
import { attentionSection } from './attention.ts'
import { businessSection } from './business.ts'
import './lobby.css'

type Groups = readonly (readonly Section<object>[])[]

/** From top to bottom; sections of one group share a surface. On a desk the business stands beside the people. */
const business: Groups = [[businessSection]]
const people: Groups = [[intakeSection], [painSection], [attentionSection]]

export const lobbyView = (lobby: object): TemplateResult => html`
  ${[business, people].map(
    (half) => html`<div class="half">${surfaces(half.map((group) => shownSections(group, lobby)))}</div>`,
  )}
  ${panel.clients.length ? hint() : html`<div class="only-phone">${noList()}</div>`}`

/** On a phone the list is not in sight: the words open it. */
const hint = () => html`
  <p class="way-in quiet only-desk">← בחר מתאמן מהרשימה לעריכה</p>
  <button class="way-in button bare only-phone" @click=${toggleMobileSidebar}>← בחר מתאמן מהרשימה לעריכה</button>`
