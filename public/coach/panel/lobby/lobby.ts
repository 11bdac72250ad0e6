/** The panel's home screen: a summary of the business, and the trainees who need attention. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { areSettled, type Section, settled, shownSections, surfaces } from '../../../ui/sections.ts'
import { intakeSection } from '../../list/intake/intake.ts'
import { painSection } from '../../list/pain/pain.ts'
import { noList, toggleMobileSidebar } from '../../list/trainees/sidebar.ts'
import { coachReferral } from '../../money/referrals/coaches.ts'
import { pendingReferrals } from '../../money/referrals/pending.ts'
import { referralSettings } from '../../money/referrals/programme.ts'
import { winBack } from '../../money/referrals/win-back.ts'
import { knowsTrainees, panel } from '../../state.ts'
import { assistantSection } from '../../talk/assistant/section.ts'
import { invitationSection } from '../../team/invitation/section.ts'
import { attentionSection } from './attention.ts'
import { businessSection } from './business.ts'
import './lobby.css'

/** The sections from top to bottom. Those of one group share a surface. Wide screens show them in two columns. */
const groups: readonly (readonly Section<object>[])[] = [
  [assistantSection],
  [businessSection],
  [invitationSection],
  [referralSettings, coachReferral, pendingReferrals, winBack],
  [intakeSection],
  [painSection],
  [attentionSection],
]

export function lobbyView(lobby: object): TemplateResult {
  const shown = groups.map((group) => shownSections(group, lobby))
  const isWhole = areSettled(shown.flat(), lobby)
  const choose = panel.clients.length ? hint() : html`<div class="only-phone">${noList()}</div>`
  // Coaches without trainees start with adding one.
  const isFirst = !panel.clients.length && knowsTrainees()
  return html`
  ${isFirst ? choose : nothing}
  <div class="columns" @pointerdown=${settle} @keydown=${settle}>
    ${surfaces(settled(shown, lobby))}
  </div>
  ${isWhole && !isFirst ? choose : nothing}`
}

/** The browser balances the columns while sections load. The first press fixes them, so that nothing changes sides. */
function settle({ currentTarget }: Event): void {
  const [first, ...others] = (currentTarget as Element).children
  const leftOf = (group: Element) => group.getBoundingClientRect().left
  others.find((group) => leftOf(group) !== leftOf(first!))?.classList.add('second')
}

/** On a phone, the list of trainees is hidden, so this text is a button that opens it. */
const hint = () => html`
  <p class="choose-hint quiet only-desk">← בחר מתאמן מהרשימה לעריכה</p>
  <button class="choose-hint button bare only-phone" @click=${toggleMobileSidebar}>← בחר מתאמן מהרשימה לעריכה</button>`
