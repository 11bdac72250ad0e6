/** Renders the panel's frame: the bars, the list of trainees, and the main area with the lobby or the open card. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { settings } from '../../../settings.ts'
import { supportLink } from '../../../shared/support-link.ts'
import { later } from '../../../ui/later.ts'
import { empty } from '../../../ui/loading.ts'
import { cardIsOpen, openCard } from '../../card.ts'
import { goHome } from '../../go-home.ts'
import { sidebar } from '../../list/trainees/sidebar.ts'
import { panel } from '../../state.ts'
import { lobbyView } from '../lobby/lobby.ts'
import { bottomNav } from './bottom-bar.ts'
import './frame.css'
import './room-to-type.css'
import { warnBeforeLeaving } from './leave.ts'
import { scrollTop, watchScroll } from './scroll-top.ts'
import { topBar } from './top-bar.ts'

/** The card is more than half of the panel's code, so it loads separately and doesn't delay the list. */
export const cardView = later(async () => (await import('../card/view.ts')).cardView)

export const frame = (): TemplateResult => html`
  <a class="skip button" href="#main-area">דלג לתוכן</a>
  <div id="page-head">${panel.isViewOnly && !panel.screen ? viewOnly : nothing}<header class="top-bar">${topBar()}</header>${proposals()}</div>
  <div class="desk">
    ${sidebar()}
    <main id="main-area" class="page" tabindex="-1">${mainArea()}</main>
  </div>
  ${scrollTop()}
  <div id="bottom-bar" class="only-phone">${bottomNav()}</div>`

function mainArea(): unknown {
  if (cardIsOpen()) {
    const card = openCard()
    return html`<div id="card" class="stack">${keyed(card, cardView(card))}</div>`
  }
  if (panel.screen) return panel.screen()
  if (panel.lobby) return html`<div id="lobby">${lobbyView(panel.lobby)}</div>`
  return empty({ text: '← בחר לקוח מהרשימה', action: { label: '🏠 בית', run: goHome } })
}

/** Visible on every screen, because a deputy is waiting for the coach's answer. */
function proposals(): unknown {
  const { length } = panel.pendingForMe
  return length
    ? html`<button class="proposals" @click=${openApprovals}>📝 ${length === 1 ? 'שינוי אחד ממתין' : `${length} שינויים ממתינים`} לאישורך</button>`
    : nothing
}
const openApprovals = async () => (await import('../../team/proposals/approvals.ts')).openApprovals()

/** Leads to the platform's owner, who gives coaches their role. */
const viewOnly = html`
  <p class="view-only" role="note">👁 מצב צפייה בלבד — מאמן רגיל אינו יכול לערוך. לעריכה ${settings.supportPhone ? supportLink('פנה למנהל') : 'פנה למנהל'}.</p>`

/** Call once, after the first render. */
export function watchFrame(): void {
  watchHeight()
  watchScroll()
  warnBeforeLeaving()
}

/** The list of trainees starts below the page's header, whose height varies with its number of lines. */
function watchHeight(): void {
  const head = document.getElementById('page-head')!
  new ResizeObserver(() =>
    document.documentElement.style.setProperty('--top-bar', `${head.offsetHeight}px`),
  ).observe(head)
}
