/** The sheet where a coach writes to all trainees at once, now or at a later time. */
import { html, type TemplateResult } from 'lit-html'
import { changed } from '../../../ui/draw.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { tabs } from '../../../ui/tabs.ts'
import { mayWriteToAll } from '../group/members.ts'
import './broadcast.css'
import { laterView } from './later.ts'
import { nowView } from './now.ts'
import { loadScheduledMessages } from './scheduled.ts'

type PushTab = 'now' | 'scheduled'

/** The tab that was open last. */
let chosen: PushTab = 'now'

export function openPushOverlay(): void {
  void loadScheduledMessages()
  openSheet(
    { title: '📣 שלח הודעה למתאמנים', layout: 'side' },
    () => html`<div class="to-all">${view()}</div>`,
  )
}

const view = (): TemplateResult => html`
  ${tabs<PushTab>({
    label: 'מתי לשלוח',
    chosen,
    choices: [
      ['now', 'שלח עכשיו'],
      ['scheduled', 'הודעות מתוזמנות'],
    ],
    choose: switchPushTab,
  })}
  ${mayWriteToAll() ? (chosen === 'now' ? nowView() : laterView()) : viewOnly}`

export const viewOnly = html`<p class="quiet" role="note">👁 מצב צפייה בלבד — אין הרשאת עריכה</p>`

function switchPushTab(tab: PushTab): void {
  chosen = tab
  changed()
}
