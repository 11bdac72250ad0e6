/** The sheet where a coach writes to all trainees at once, now or at a later time. */
import { html, type TemplateResult } from 'lit-html'
import { changed } from '../../../ui/draw.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { tabs } from '../../../ui/tabs.ts'
import { panel, team } from '../../state.ts'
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
    () => html`<div class="stack to-all">${view()}</div>`,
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
  ${forWriters(() => (chosen === 'now' ? nowView() : laterView()))}`

/**
 * Renders a form for writing to all trainees, or says that the coach may only view. Deputies may write even without
 * editing rights, so for coaches without these rights the form waits for the team.
 */
export const forWriters = (form: () => unknown): unknown =>
  panel.canEdit
    ? form()
    : team.view(panel, 'רשימת המתאמנים לא נטענה', () => (panel.isViewOnly ? viewOnly : form()))

const viewOnly = html`<p class="quiet" role="note">👁 מצב צפייה בלבד — אין הרשאת עריכה</p>`

function switchPushTab(tab: PushTab): void {
  chosen = tab
  changed()
}
