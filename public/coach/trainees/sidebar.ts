/** The list of trainees beside the work: on a desk always there, on a phone a drawer. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { errLine } from '../../session/load-row.ts'
import { onBack } from '../../ui/back.ts'
import { ago } from '../../ui/dates.ts'
import { draw } from '../../ui/draw.ts'
import { searchField } from '../../ui/field.ts'
import { empty, loadFailed } from '../../ui/loading.ts'
import { countMark, drawer } from '../../ui/nav.ts'
import { number } from '../../ui/numbers.ts'
import { openAddModal } from '../add-trainee/add-trainee.ts'
import { selectClient } from '../card/select-client.ts'
import { renderBottomBar } from '../chrome/bottom-bar.ts'
import { openChurnModal } from '../churn/churn.ts'
import { nameOf, panel, type Trainee } from '../state.ts'
import { healthOf } from './health.ts'
import { debtStatusColor, pkgStatusColor, pkgStatusLabel } from './money.ts'
import { matching } from './order.ts'
import './sidebar.css'
import { loadClients } from './trainees.ts'

const sidebar = {
  find: '',
  /** The drawer of a phone. */
  open: false,
  /** Grows whenever a row may have changed. */
  version: 0,
}

/** Draws the list from what the panel knows. */
export function renderSidebar(): void {
  sidebar.version += 1
  drawSidebar()
}

const drawSidebar = () =>
  draw('sidebar', drawer({ label: 'המתאמנים שלי', open: sidebar.open, close: closeMobileSidebar }, view()))

export const sidebarIsOpen = (): boolean => sidebar.open
export const closeMobileSidebar = (): void => openSidebar(false)
export const toggleMobileSidebar = (): void => openSidebar(!sidebar.open)

let releaseBack: (() => unknown) | undefined

function openSidebar(open: boolean): void {
  if (sidebar.open === open) return
  sidebar.open = open
  if (open) releaseBack = onBack(closeMobileSidebar)
  else releaseBack?.()
  drawSidebar()
  renderBottomBar()
}

const view = () => html`
  <header class="head">
    <h2>המתאמנים שלי</h2>
    ${panel.canEdit ? html`<button class="button main small" @click=${openAddModal}>+ הוסף</button>` : nothing}
  </header>
  ${searchField({
    label: 'חיפוש מתאמן',
    placeholder: 'חיפוש מתאמן...',
    value: sidebar.find,
    input: (text) => {
      sidebar.find = text
      drawSidebar()
    },
  })}
  ${list()}`

function list(): unknown {
  const found = new Set(matching(panel.clients, sidebar.find))
  return html`
    ${noList()}
    ${panel.clients.length && !found.size ? empty({ text: 'לא נמצאו מתאמנים' }) : nothing}
    <ul class="trainees">${panel.clients.map((trainee) => row(trainee, found.has(trainee)))}</ul>`
}

/** The list could not be loaded, or has nobody in it yet: why, and the way on. */
export function noList(): TemplateResult | typeof nothing {
  const { clientsLoadError: error, clients, canEdit } = panel
  if (error) return loadFailed(loadClients, 'הרשימה לא נטענה', errLine(error))
  if (clients.length) return nothing
  const add = { label: '+ הוסף', run: openAddModal }
  return empty({ icon: '👥', text: 'אין מתאמנים עדיין', action: canEdit ? add : undefined })
}

/**
 * Typing in the search only hides rows and shows them again. Building hundreds of them anew with each letter
 * would be felt on a phone.
 */
const row = (trainee: Trainee, isFound: boolean) => html`
  <li class="trainee" ?hidden=${!isFound}>${guard([trainee, sidebar.version], () => content(trainee))}</li>`

/** The whole row opens the card; the churn badge in it is a button of its own. */
function content(trainee: Trainee): TemplateResult {
  const { email, last_seen } = trainee
  const bought = panel.clientPackageMap.get(email)
  return html`
    <span
      class=${`dot ${pkgStatusColor(bought?.status)}`} title=${bought ? pkgStatusLabel(bought.status) : 'אין חבילה'}
    ></span>
    <button class="open" aria-current=${email === panel.activeEmail} @click=${() => selectClient(email)}>
      <b class="clip" dir="auto">${nameOf(trainee)}</b>
    </button>
    <span class="badges">${badges(trainee)}</span>
    <small class="quiet">
      ${last_seen ? html`<span>👁 ${ago(last_seen)} ·</span>` : nothing}<span class="clip" dir="ltr">${email}</span>
    </small>`
}

function badges(trainee: Trainee): unknown[] {
  const { email, gender } = trainee
  const health = healthOf(trainee)
  const risk = panel.churnAlerts.get(email)?.risk_score
  const debt = panel.clientDebtMap.get(email) ?? 0
  return [
    html`<span class=${`chip ${health.tone}`} title=${health.score === null ? health.label : `ציון בריאות: ${health.label}`}>${health.score ?? '❄️'}</span>`,
    panel.churnAlerts.has(email)
      ? html`<button class="chip bad" title="סיכון נטישה — לחץ לפרטים" @click=${() => openChurnModal(email)}>🚨 ${risk ?? 0}%</button>`
      : nothing,
    countMark(panel.clientUnread.get(email), 'הודעות שלא נקראו'),
    debt > 0
      ? html`<span class=${`chip ${debtStatusColor(debt)}`} title="חוב פתוח">₪${number(debt)}</span>`
      : nothing,
    html`<span class="quiet" aria-label=${gender === 'female' ? 'אישה' : 'גבר'}>${gender === 'female' ? '♀' : '♂'}</span>`,
  ]
}
