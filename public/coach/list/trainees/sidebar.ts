/** The list of trainees: a sidebar on wide screens, a drawer on phones. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { nameOf } from '../../../../domain/address.ts'
import { isFrozen } from '../../../../domain/calendar.ts'
import { debtStatusColor, OPEN_MONTHS } from '../../../../domain/debts.ts'
import type { Health } from '../../../../domain/health-score.ts'
import { packageStatus } from '../../../../domain/packages.ts'
import { sumText } from '../../../../domain/sums.ts'
import { errorLine } from '../../../rows/load-row.ts'
import { matching } from '../../../shared/profile/order.ts'
import { onBack } from '../../../ui/back.ts'
import { press } from '../../../ui/button.ts'
import { ago } from '../../../ui/dates.ts'
import { changed } from '../../../ui/draw.ts'
import { searchField } from '../../../ui/field.ts'
import { empty, loadFailed, skeleton } from '../../../ui/loading.ts'
import { countMark, drawer } from '../../../ui/nav.ts'
import { inShekels } from '../../../ui/numbers.ts'
import { accounts } from '../../accounts.ts'
import { churn, churnAlertOf } from '../../churn-alerts.ts'
import { exposedAreMissing, loadDeputyState } from '../../deputies.ts'
import { selectClient } from '../../select-client.ts'
import { isOnlyDeputy, knowsTrainees, panel, type Trainee } from '../../state.ts'
import { openAddModal } from '../add-trainee/add-trainee.ts'
import { openChurnModal } from '../churn/churn.ts'
import { healthOf } from './health.ts'
import './sidebar.css'
import { loadClients } from '../../trainees.ts'
import { unreadOf, unreadText } from '../../unread.ts'

let find = ''

/** Whether the drawer is open, on phones. */
let isOpen = false

export const sidebar = (): TemplateResult =>
  drawer({ label: 'המתאמנים שלי', open: isOpen, close: closeMobileSidebar }, view())

export const sidebarIsOpen = (): boolean => isOpen
export const closeMobileSidebar = (): void => openSidebar(false)
export const toggleMobileSidebar = (): void => openSidebar(!isOpen)

let releaseBack: (() => unknown) | undefined

function openSidebar(open: boolean): void {
  if (isOpen === open) return
  isOpen = open
  if (open) releaseBack = onBack(closeMobileSidebar)
  else releaseBack?.()
  changed()
}

/** On phones the list is in a closed drawer: its rows render when the browser is idle or the drawer opens. */
let mayDraw = matchMedia('(min-width: 769px)').matches

export function drawListSoon(): void {
  const draw = () => {
    mayDraw = true
    changed()
  }
  if ('requestIdleCallback' in window) requestIdleCallback(draw, { timeout: 4000 })
  else setTimeout(draw, 1000)
}

/** Closes the drawer, which would otherwise cover the cards that the dashboard opens. */
async function openBizDash(): Promise<void> {
  const dashboard = await import('../../money/business/dashboard.ts')
  closeMobileSidebar()
  dashboard.openBizDash()
}

const view = () => html`
  <header class="head">
    <h2>המתאמנים שלי</h2>
    <button class="button bare icon" title="דשבורד עסקי" aria-label="דשבורד עסקי" @click=${press(openBizDash)}>📈</button>
    ${panel.canEdit ? html`<button class="button small" @click=${addTrainee}>+ הוסף</button>` : nothing}
  </header>
  ${searchField({
    label: 'חיפוש מתאמן',
    placeholder: 'חיפוש מתאמן...',
    value: find,
    input: (text) => {
      find = text
      changed()
    },
  })}
  ${list()}`

function list(): unknown {
  if (!mayDraw && !isOpen) return noList()
  const found = new Set(matching(panel.clients, find))
  return html`
    ${noList()}
    ${panel.clients.length && !found.size ? empty({ text: 'לא נמצאו מתאמנים' }) : nothing}
    <ul class="trainees">${panel.clients.map((trainee) => row(trainee, found.has(trainee)))}</ul>`
}

/** Says why trainees are missing, and what to do next: the list is loading, failed to load, or is empty. */
export function noList(): TemplateResult | typeof nothing {
  const { clients, canEdit } = panel
  const error = panel.clientsLoadError
  if (error) return loadFailed(() => loadClients(), 'הרשימה לא נטענה', errorLine(error))
  if (exposedAreMissing()) return loadFailed(loadDeputyState, 'המתאמנים שהונגשו לך לא נטענו')
  if (!knowsTrainees()) return skeleton(6)
  if (clients.length) return nothing
  if (isOnlyDeputy())
    return empty({ icon: '👥', text: 'אין מתאמנים עדיין', more: 'המאמן הבכיר בוחר אילו מתאמנים תראה כאן' })
  const add = { label: '+ הוסף', run: addTrainee }
  return empty({ icon: '👥', text: 'אין מתאמנים עדיין', action: canEdit ? add : undefined })
}

/** Returns what a trainee's row shows. */
function rowOf(trainee: Trainee) {
  const { email } = trainee
  const known = accounts.of(panel)
  return {
    trainee,
    bought: known?.clientPackageMap.get(email),
    alert: churnAlertOf(email),
    debt: known?.clientDebtMap.get(email) ?? 0,
    openMonths: known?.openMonthsMap.get(email) ?? 0,
    unread: unreadOf(email),
    isActive: email === panel.activeEmail,
  }
}
type Row = ReturnType<typeof rowOf>

/** Hundreds of rows: each renders again only when something that it shows has changed. Searching only hides rows. */
function row(trainee: Trainee, isFound: boolean): TemplateResult {
  const shown = rowOf(trainee)
  const reads = [!!accounts.of(panel), !!churn.of(panel)]
  const minute = Math.floor(Date.now() / 60_000) // "לפני 12 דק׳"
  return html`
    <li class="trainee" ?hidden=${!isFound}>${guard([...Object.values(shown), ...reads, minute], () => content(shown))}</li>`
}

function openTrainee(email: string): Promise<unknown> {
  closeMobileSidebar()
  return selectClient(email)
}
const addTrainee = () => openAddModal(openTrainee)

/** The whole row opens the card, except for the churn badge, which is a button of its own. */
function content(row: Row): TemplateResult {
  const { trainee, bought, openMonths, isActive } = row
  const { email, last_seen, frozen_until } = trainee
  const { label, tone } = packageStatus(bought?.status, isFrozen(frozen_until), 'אין חבילה')
  const open = () => openTrainee(email)
  return html`
    <span class=${`dot ${tone}`} title=${label}></span>
    <button class="open" aria-current=${isActive} @click=${open}>
      <b class="clip" dir="auto">${nameOf(trainee)}</b>
    </button>
    <span class="badges">${badges(row)}</span>
    <small class="quiet">
      ${last_seen ? html`<span>👁 ${ago(last_seen)} ·</span>` : nothing}<span class="clip" dir="ltr">${email}</span>
      ${
        openMonths
          ? html`<span class="num open-months" role="img" title=${OPEN_MONTHS} aria-label=${`${OPEN_MONTHS}: ${inShekels(openMonths)}`}>📅 ${sumText(openMonths)}</span>`
          : nothing
      }
    </small>`
}

/** Only badges that need attention have a colour. The score comes last, so that all scores form a column. */
function badges({ trainee, alert, debt, unread }: Row): unknown[] {
  const { email, gender } = trainee
  if (trainee.is_asked)
    return [html`<span class="tone warn" title="עוד לא אישר שתהיה המאמן שלו">⏳ עוד לא אישר</span>`]
  return [
    alert
      ? html`<button class="num tone bad" title="סיכון נטישה — לחץ לפרטים" @click=${() => openChurnModal(email)}>🚨 ${alert.risk_score ?? 0}%</button>`
      : nothing,
    countMark(unread, unreadText(unread)),
    debt > 0
      ? html`<span class=${`num tone ${debtStatusColor(debt)}`} title="חוב פתוח">₪${sumText(debt)}</span>`
      : nothing,
    score(healthOf(trainee)),
    genderMark(gender),
  ]
}

/** Empty for an unknown gender, so that all scores form a column. */
const genderMark = (gender: string | null): TemplateResult =>
  gender === 'female' || gender === 'male'
    ? html`<span class="gender" role="img" aria-label=${gender === 'female' ? 'אישה' : 'גבר'}>${gender === 'female' ? '♀' : '♂'}</span>`
    : html`<span class="gender"></span>`

function score(health: Health | null): TemplateResult {
  if (!health) return html`<span class="score" title="ציון בריאות: לא ידוע">—</span>`
  const title = health.score === null ? health.label : `ציון בריאות: ${health.label}`
  const tone = health.tone === 'good' ? '' : health.tone
  return html`<span class=${`score num tone ${tone}`} title=${title}>${health.score ?? '❄️'}</span>`
}
