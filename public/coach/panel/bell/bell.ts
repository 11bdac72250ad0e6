/** The coach's notices: the bell in the top bar with the number of new ones, and the sheet that lists them. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { localPart } from '../../../../domain/address.ts'
import { sb } from '../../../backend.ts'
import { dataOf, type Notice, type Place, wordsOf } from '../../../shared/bell/notice.ts'
import { press } from '../../../ui/button.ts'
import { dayMonth, time } from '../../../ui/dates.ts'
import type { Dialog } from '../../../ui/dialog.ts'
import { changed } from '../../../ui/draw.ts'
import { bellIcon } from '../../../ui/icons.ts'
import { eachRow } from '../../../ui/list-row.ts'
import { empty } from '../../../ui/loading.ts'
import { refreshSections } from '../../../ui/sections.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { toast } from '../../../ui/toast.ts'
import { cardIsOpen, openCard } from '../../card.ts'
import { churnAlertOf } from '../../churn-alerts.ts'
import { openChurnModal } from '../../list/churn/churn.ts'
import { alarmsOn, handledButton, loadNotifications, notices } from '../../notices.ts'
import { selectClient, selectSection } from '../../select-client.ts'
import { isDeputyFor, ownTrainees, panel, traineeOf } from '../../state.ts'
import { isStillListed } from '../card/still-listed.ts'
import { openActivity } from '../chrome/leave.ts'
import './bell.css'

/** Reloads the notices. If a new one is about the trainee on screen, reloads their card. */
export async function reloadNotices(): Promise<void> {
  const before = notices.of(panel)
  const read = await loadNotifications()
  if (!read || !before || !cardIsOpen()) return
  const card = openCard()
  const known = new Set(before.map(({ id }) => id))
  const isNew = read.some(({ id, client_email }) => !known.has(id) && client_email === card.email)
  if (isNew && (await isStillListed(card))) refreshSections(card)
}

/** Ids of notices that were new when the sheet opened. They keep their dot until they are pressed or the page closes. */
const looked = new Set<number>()
const pressed = new Set<number>()
let sheet: Dialog | undefined

const unseen = (): Notice[] => (notices.of(panel) ?? []).filter(({ id, read }) => !read && !looked.has(id))

/** Alarms stay on the bell, however often it is opened. */
const alarms = (): Notice[] => alarmsOn(panel)

export function bellButton(): TemplateResult | typeof nothing {
  if (!panel.coachEmail) return nothing
  const urgent = alarms().length
  const length = new Set([...alarms(), ...unseen()]).size
  const count = length > 9 ? '9+' : length
  const name = length ? `התראות: ${count}` : 'התראות' // says what is seen, too
  const alarm = urgent ? `, ${urgent === 1 ? 'אחת דחופה' : `${urgent} דחופות`}` : ''
  return html`
    <button class="button bare icon bell" aria-label=${name + alarm} @click=${openNotices}>
      ${bellIcon}${length ? html`<span class=${`count ${urgent ? 'bad' : ''}`} dir="ltr">${count}</span>` : nothing}
    </button>`
}

/** Shows the known notices at once, and reloads them. Those that arrive while the sheet is open count as read. */
async function openNotices(): Promise<void> {
  const opening = {}
  const opened = openSheet({ title: '🔔 התראות', layout: 'side' }, () =>
    notices.view(panel, 'ההתראות לא נטענו', (known) => list(known, opening), 5),
  )
  sheet = opened
  void markRead()
  await loadNotifications()
  if (opened.isOpen) void markRead()
}

/** Marks the new notices as read. The bell's count disappears at once, here and on the coach's other devices. */
async function markRead(): Promise<void> {
  const opened = unseen()
  if (!opened.length) return
  const ids = opened.map(({ id }) => id)
  for (const id of ids) looked.add(id)
  changed()
  await sb.from('coach_notifications').update({ read: true }).in('id', ids)
}

function list(known: readonly Notice[], opening: object): TemplateResult {
  if (!known.length) return empty({ icon: '🔔', text: 'אין התראות עדיין' })
  const inOrder = new Set([...alarmsOn(opening), ...known])
  return html`<ul class="list">${eachRow([...inOrder], (notice) => html`<li>${card(notice, opening)}</li>`)}</ul>`
}

function card(notice: Notice, opening: object): TemplateResult {
  const { title, lines, place, asks } = wordsOf(notice)
  const isNew = looked.has(notice.id) && !pressed.has(notice.id)
  const lead = wayOn(notice, place)
  const open = async () => {
    pressed.add(notice.id)
    if (place === 'debts' && !(await knowsOwnTrainees())) return
    await sheet?.close()
    await lead?.()
  }
  const handled = handledButton(notice, opening)
  // A notice with a button or a link in it can't be a button. Its title is one, and covers the whole notice.
  const holdsMore = place === 'leads' || handled !== nothing
  const words = html`
    ${isNew ? html`<span class="dot accent" role="img" aria-label="חדש"></span>` : html`<span class="dot"></span>`}
    <span class="text">
      ${holdsMore && lead ? html`<button class="opener" @click=${open}><b>${title}</b></button>` : html`<b>${title}</b>`}
      ${lines.map((line) => html`<span>${line}</span>`)}
      <small>${dayMonth(notice.created_at)}, ${time(notice.created_at)}</small>
    </span>`
  const look = `item bell-notice ${asks ? `asks ${asks}` : ''}`
  if (!lead || holdsMore) return html`<div class=${look}>${words}${handled}</div>`
  return html`<button class=${look} @click=${press(open)}>${words}</button>`
}

/** Waits for the list: without it, every trainee looks like a former one. False if it failed, or the sheet is closed. */
async function knowsOwnTrainees(): Promise<boolean> {
  const opened = sheet
  const { error } = await ownTrainees.answer(panel)
  if (!opened?.isOpen) return false
  if (error) toast(`רשימת המתאמנים לא נטענה: ${error.message}`, 'err')
  return !error
}

/** Returns the action that opens a notice's place. Null if it is on the card of a trainee who is no longer on the list. */
function wayOn(notice: Notice, place: Place | undefined): (() => unknown) | null {
  const email = notice.client_email ?? ''
  if (place === 'leads') return openLeads
  if (place === 'activity') return openActivity
  if (place === 'debts') return () => openClaims(notice)
  if (place === 'class') return panel.isStudioOwner ? () => openClass(notice) : null
  if (place === 'package' && panel.isStudioOwner) return () => openPunchCard(email)
  if (!place || !traineeOf(email)) return null
  if (place === 'churn') return () => (churnAlertOf(email) ? openChurnModal(email) : selectClient(email))
  if (place === 'declaration') return () => selectClient(email) // the declaration is in the card's header
  if (place === 'workouts') return () => openFinishedWorkout(notice)
  return () => selectSection(email, place)
}

async function openFinishedWorkout(notice: Notice): Promise<void> {
  const card = await selectSection(notice.client_email!, 'workouts')
  if (!card) return
  const { openWorkout } = await import('../../training/log/log.ts')
  await openWorkout(card, dataOf(notice).log_id)
}

/** Opens a window, because members who train with another coach have no trainee card here. */
async function openPunchCard(email: string): Promise<void> {
  if (traineeOf(email)) {
    await selectClient(email)
    if (panel.activeEmail !== email) return
  }
  await (await import('../../studio/packages/assign.ts')).openAssignPackage(email)
}

async function openClass(notice: Notice): Promise<void> {
  const { slot_id, slot_start } = dataOf(notice)
  await (await import('../../studio/screen.ts')).openStudioClass(Number(slot_id), String(slot_start))
}

const openLeads = async () => (await import('../../money/sale-plans/window.ts')).openPlans('leads')

/**
 * Opens the trainee's debts, where the coach answers a payment claim. Trainees who now have another coach have no card
 * here, or only a deputy's, so their account opens in a window.
 */
async function openClaims(notice: Notice): Promise<void> {
  const email = notice.client_email!
  if (!traineeOf(email) || isDeputyFor(email)) {
    const { openFormerAccount } = await import('../../money/debts/former.ts')
    return openFormerAccount({ email, name: notice.client_name || localPart(email) })
  }
  const card = await selectSection(email, 'debts')
  if (card) await (await import('../../money.ts')).showMoney(card, 'debts')
}
