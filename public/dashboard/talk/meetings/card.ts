/** The next meetings on the home screen: when they are, how to join, and a button that adds them to a calendar. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { deviceCalendar } from '../../../device/app-shell.ts'
import { within } from '../../../device/connection.ts'
import { kindOf, linkOf, type Meeting, whenLabel } from '../../../shared/meetings/meeting.ts'
import { press } from '../../../ui/button.ts'
import type { View } from '../../../ui/sections.ts'
import { toast } from '../../../ui/toast.ts'
import type { AppSection } from '../../parts.ts'
import { app } from '../../state.ts'
import { downloadIcs } from './calendar-file.ts'
import { comingMeetings, meetings } from './meetings.ts'
import { calendar, disableCalendar, dismissCalendar, enableCalendar } from './sync.ts'
import './card.css'
import { coachOrOwner } from '../../coach.ts'

export const meetingsCard: AppSection = { id: 'hl-meetings', view }

function view(): View {
  const coming = comingMeetings() ?? []
  if (!coming.length) return offer()
  return html`
    <section id="hl-meetings" class="stack tight">
      <h2><i>📅</i> ${coming.length > 1 ? 'הפגישות שלי' : `פגישה עם ${coachOrOwner().the}`}</h2>
      <ul class="list">${coming.map(row)}</ul>
      ${deviceCalendar() ? calendarRow() : nothing}
    </section>`
}

function row(meeting: Meeting): TemplateResult {
  const { icon, name } = kindOf(meeting)
  return html`
    <li class="item">
      <i aria-hidden="true">${icon}</i>
      <span class="text">
        <b>${whenLabel(meeting)}</b>
        <small>${name} · ${meeting.duration_min} דק׳${meeting.topic ? html` · <bdi>${meeting.topic}</bdi>` : nothing}</small>
      </span>
      ${actionFor(meeting)}
      ${deviceCalendar() ? nothing : html`<button class="button small" title="הוסף ליומן" @click=${press(() => addToCalendar(meeting))}>➕ ליומן</button>`}
    </li>`
}

/** How long to wait for the reloaded meetings, in seconds. After that, the known ones are used. */
const TIMEOUT = 3

/** Adds a meeting to the calendar. Reloads it first, because the coach can move one without a message in the chat. */
async function addToCalendar({ id }: Meeting): Promise<void> {
  await within(TIMEOUT, meetings.load(app))
  const current = comingMeetings()?.find((meeting) => meeting.id === id)
  if (current) downloadIcs(current)
  else toast('הפגישה הזאת בוטלה')
}

/** Renders a link to join, call or navigate. Nothing without a location. */
function actionFor({ kind, location }: Meeting): TemplateResult | typeof nothing {
  const outside = (address: string, text: string) =>
    html`<a class="button small" href=${address} target="_blank" rel="noopener">${text}</a>`
  if (kind === 'phone' && location)
    return html`<a class="button small" href=${`tel:${location.replace(/[^\d+]/g, '')}`}>התקשר</a>`
  if (kind === 'in_person' && location)
    return outside(`https://maps.google.com/?q=${encodeURIComponent(location)}`, 'ניווט')
  const link = linkOf(location)
  return link ? outside(link, 'הצטרף') : nothing
}

function calendarRow(): TemplateResult {
  if (!calendar.isOn())
    return html`<button class="button" @click=${press(enableCalendar)}>📅 הוסף ליומן שלי — עם תזכורת יום לפני</button>`
  return calendar.isGranted
    ? html`<p class="row quiet"><span class="grow">✓ מסונכרן ליומן · תזכורת יום לפני</span><button class="button bare small" @click=${press(disableCalendar)}>הפסק</button></p>`
    : html`<p class="tone bad">הגישה ליומן בוטלה. אפשר להחזיר אותה ב<b>הגדרות ← Zorvane ← יומנים</b>.</p>`
}

/** Without meetings, the phone app offers to sync the calendar for the weekly update and studio classes. */
function offer(): View {
  const { checkin_day, studio_owner_email } = app.clientData ?? {}
  const hasDay = checkin_day != null
  const hasStudio = !!studio_owner_email
  if (!deviceCalendar() || !(hasDay || hasStudio) || calendar.isOn() || calendar.isDismissed()) return nothing
  const what = [hasDay ? 'העדכון השבועי' : '', hasStudio ? 'שיעורי הסטודיו' : ''].filter(Boolean).join(' ו')
  return html`
    <section id="hl-meetings" class="stack">
      <p>📅 <b>הכל ביומן שלך</b><br><span class="quiet">${what}, עם תזכורת מראש</span></p>
      <div class="buttons">
        <button class="button" @click=${dismissCalendar}>לא עכשיו</button>
        <button class="button main" @click=${press(enableCalendar)}>הוסף ליומן</button>
      </div>
    </section>`
}
