/** The coach's notices: the bell in the top bar with the number of new ones, and the panel behind it. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { sb } from '../../../backend.ts'
import { dayMonth, time } from '../../../ui/dates.ts'
import type { Dialog } from '../../../ui/dialog.ts'
import { changed } from '../../../ui/draw.ts'
import { bellIcon } from '../../../ui/icons.ts'
import { empty, loadFailed, skeleton } from '../../../ui/loading.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { openChurnModal } from '../../list/churn/churn.ts'
import { panel, traineeOf } from '../../state.ts'
import { selectClient } from '../card/select-client.ts'
import './bell.css'
import { dataOf, type Notice, wordsOf } from './notice.ts'

/** The newest notices, newest first. */
let coachNotifs: Notice[] | 'loading' | 'failed' = 'loading'
let sheet: Dialog | undefined

export async function loadNotifications(): Promise<void> {
  const { data } = await sb
    .from('coach_notifications')
    .select()
    .eq('coach_email', panel.coachEmail)
    .order('created_at', 'desc')
    .limit(50)
  if (data) coachNotifs = data
  else if (!Array.isArray(coachNotifs)) coachNotifs = 'failed' // those that are known stay
  changed()
  if (sheet?.isOpen) showNotices()
}

const unread = (): Notice[] => (Array.isArray(coachNotifs) ? coachNotifs.filter(({ read }) => !read) : [])

/** Stands in the top bar. */
export function bellButton(): TemplateResult | typeof nothing {
  if (!panel.coachEmail) return nothing
  const { length } = unread()
  const count = length > 9 ? '9+' : length
  return html`
    <button class="button bare icon bell" aria-label=${length ? `התראות, ${count} חדשות` : 'התראות'} @click=${openNotifPanel}>
      ${bellIcon}${length ? html`<span class="count" dir="ltr">${count}</span>` : nothing}
    </button>`
}

function openNotifPanel(): void {
  sheet = openSheet({ title: '🔔 התראות', place: 'side' }, skeleton())
  showNotices()
}

/** Draws them with their marks, and takes them as read from here on. */
function showNotices(): void {
  sheet?.draw(view())
  void markRead(unread())
}

async function markRead(notices: Notice[]): Promise<void> {
  if (!notices.length) return
  const ids = notices.map(({ id }) => id)
  const { error } = await sb.from('coach_notifications').update({ read: true }).in('id', ids)
  if (error) return
  for (const notice of notices) notice.read = true
  changed()
}

function view(): TemplateResult {
  if (coachNotifs === 'loading') return skeleton()
  if (coachNotifs === 'failed') return loadFailed(loadNotifications, 'ההתראות לא נטענו')
  if (!coachNotifs.length) return empty({ icon: '🔔', text: 'אין התראות עדיין' })
  return html`<ul class="list">${coachNotifs.map((notice) => html`<li>${card(notice)}</li>`)}</ul>`
}

function card(notice: Notice): TemplateResult {
  const { title, lines } = wordsOf(notice)
  const words = html`
    ${notice.read ? html`<span class="dot"></span>` : html`<span class="dot accent" role="img" aria-label="חדש"></span>`}
    <span class="text">
      <b>${title}</b>
      ${lines.map((line) => html`<span>${line}</span>`)}
      <small>${dayMonth(notice.created_at)}, ${time(notice.created_at)}</small>
    </span>`
  const open = wayOn(notice)
  return open
    ? html`<button class="item bell-notice" @click=${open}>${words}</button>`
    : html`<div class="item bell-notice">${words}</div>`
}

/** Where a press leads: to the trainee's card, or to his alert. A lead, and who has left, have none. */
function wayOn(notice: Notice): (() => unknown) | null {
  const email = notice.client_email ?? ''
  if (dataOf(notice).kind === 'churn_risk') {
    return async () => {
      await closeNotifPanel()
      openChurnModal(email)
    }
  }
  return traineeOf(email) ? () => notifGoClient(email) : null
}

const closeNotifPanel = async () => sheet?.close()

async function notifGoClient(email: string): Promise<void> {
  await closeNotifPanel()
  await selectClient(email)
}
