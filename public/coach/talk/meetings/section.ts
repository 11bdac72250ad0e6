/** The meetings on a trainee's card: upcoming ones, the form for a new one, and past ones. */
import { html, nothing, type TemplateResult } from 'lit-html'
import {
  KIND,
  kindOf,
  linkOf,
  type Meeting,
  missingTable,
  whenLabel,
} from '../../../shared/meetings/meeting.ts'
import { press } from '../../../ui/button.ts'
import { fold } from '../../../ui/fold.ts'
import { eachRow, listRow } from '../../../ui/list-row.ts'
import type { Section } from '../../../ui/sections.ts'
import type { Card } from '../../card.ts'
import { mayEdit } from '../../edit-rights.ts'
import { panel } from '../../state.ts'
import { formOf, formView, openForm } from './form.ts'
import { cancel, done, isAhead, meetings } from './meetings.ts'

/**
 * The history is cut to this number before it is counted, so with ten past meetings its heading
 * says 6.
 */
const MOST_PAST = 6

export const meetingsSection: Section<Card> = {
  id: 'meetings',
  view(card) {
    return fold({
      id: 'meetings',
      icon: '📅',
      title: 'פגישות',
      summary: meetings.gist(card, (rows) => {
        // The first match is the nearest meeting only while the rows come earliest first. The
        // history below relies on the same order.
        const next = rows.find((meeting) => isAhead(meeting))
        return next ? whenLabel(next) : 'אין פגישות קרובות.'
      }),
      // The inner `view` is the function further down, not this method, because a method's name is
      // not in scope inside its own body.
      body: () => meetings.view(card, whyNotLoaded(card), (rows) => view(card, rows)),
    })
  },
  load: meetings.load,
  follows: true,
}

/**
 * Worked out on each draw of the body, even if nothing failed. Without a failure, `missingTable`
 * is skipped and the general text comes back.
 */
function whyNotLoaded(card: Card): string {
  const failure = meetings.failure(card)
  return failure && missingTable(failure)
    ? 'פיצ׳ר הפגישות עוד לא הופעל במסד הנתונים.'
    : 'שגיאה בטעינת הפגישות — נסה שוב.'
}

/**
 * An open form takes the place of the add button, so the two are never shown together. Without
 * edit rights and with no form open, neither appears.
 */
function view(card: Card, rows: readonly Meeting[]): unknown {
  const form = formOf(card).opened
  const ahead = rows.filter((meeting) => isAhead(meeting))
  // `filter` makes a new array, so `reverse` leaves the shared rows alone. Reversing before the
  // cut keeps the latest ones: of past meetings 1 to 8, it shows 8 down to 3.
  const past = rows
    .filter((meeting) => !isAhead(meeting))
    .reverse()
    .slice(0, MOST_PAST)
  return [
    ahead.length ? list(card, ahead) : html`<p class="quiet">אין פגישות קרובות.</p>`,
    form ? formView(form) : mayEdit() ? addButton(card) : nothing,
    past.length
      ? html`
        <details>
          <summary>היסטוריה (${past.length})</summary>
          <div class="quiet">${list(card, past)}</div>
        </details>`
      : nothing,
  ]
}

/** Keyed by meeting, so that a button stays with its meeting when the order changes. */
const list = (card: Card, rows: readonly Meeting[]): TemplateResult => html`
  <ul class="list">${eachRow(rows, (meeting) => row(card, meeting))}</ul>`

const addButton = (card: Card): TemplateResult =>
  html`<button class="button" @click=${() => openForm(card)}>➕ קבע פגישה</button>`

/**
 * There is no entry for `scheduled`, so a viewer without edit rights sees no badge on such a
 * meeting.
 */
const badges: Record<string, string> = { done: '✓ בוצעה', cancelled: 'בוטלה' }

function row(card: Card, meeting: Meeting): TemplateResult {
  const { icon, name } = kindOf(meeting)
  const { duration_min, topic, location, status } = meeting
  // Empty facts are dropped first, so that the dot stands only between two facts: the one at place
  // 0 gets none before it.
  const facts = [topic ? html`<bdi>${topic}</bdi>` : null, setByAnother(meeting)].filter((fact) => !!fact)
  return listRow({
    title: html`${icon} ${whenLabel(meeting)} · ${duration_min} דק׳ · ${name}`,
    note: facts.length ? facts.map((fact, place) => [place ? ' · ' : nothing, fact]) : undefined,
    more: location ? html`<bdi dir=${linkOf(location) ? 'ltr' : 'auto'}>${location}</bdi>` : undefined,
    gone: status === 'cancelled',
    actions: mayEdit() ? actions(card, meeting) : badges[status],
  })
}

/** Tells who set the meeting, unless it was the coach who looks at the card. */
function setByAnother({ coach_email }: Meeting): TemplateResult | null {
  if (coach_email === panel.coachEmail) return null
  // With `||`, an empty note also falls back to the address, as does a setter who isn't among the
  // deputies.
  const deputy = panel.myDeputies.find(({ deputy_email }) => deputy_email === coach_email)
  return html`נקבעה על ידי <bdi>${deputy?.note || coach_email}</bdi>`
}

/** Only the coach who set a meeting can edit it. Others can only cancel it or mark it as done. */
function actions(card: Card, meeting: Meeting): unknown {
  // The order of the checks matters. A closed meeting gets its badge and no buttons, even if its
  // time is still to come. A scheduled one whose time has passed can only be marked as done.
  if (meeting.status !== 'scheduled') return html`<small class="quiet">${badges[meeting.status]}</small>`
  if (!isAhead(meeting))
    return html`<button class="button small" @click=${press(() => done(card, meeting))}>✓ בוצעה</button>`
  // Kinds are compared by identity, so `kindOf` has to return the very object held in `KIND`. For
  // other kinds this is false, and no join button is drawn.
  const link = kindOf(meeting) === KIND.video && linkOf(meeting.location)
  return [
    link ? html`<a class="button small" href=${link} target="_blank" rel="noopener">הצטרף</a>` : nothing,
    meeting.coach_email === panel.coachEmail
      ? html`<button class="button bare icon" aria-label="עריכת הפגישה" ?disabled=${formOf(card).opened?.isSaving} @click=${() => openForm(card, meeting)}>✏️</button>`
      : nothing,
    html`<button class="button bare icon" aria-label="ביטול הפגישה" @click=${press(() => cancel(card, meeting))}>✕</button>`,
  ]
}
