/** The tab for scheduled messages: a form to add one, and the list of waiting and sent ones. */
import { html, type TemplateResult } from 'lit-html'
import { dueNow, isSent } from '../../../../domain/scheduled-message.ts'
import { sb } from '../../../backend.ts'
import { succeeded } from '../../../rows/answers.ts'
import { once } from '../../../rows/once.ts'
import { ask } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { dateInput, timeInput } from '../../../ui/date-input.ts'
import { dateTime } from '../../../ui/dates.ts'
import { update } from '../../../ui/draw.ts'
import { bindChange, bindInput, textArea, timeField } from '../../../ui/field.ts'
import { closeIcon } from '../../../ui/icons.ts'
import { eachRow } from '../../../ui/list-row.ts'
import { empty } from '../../../ui/loading.ts'
import { choice } from '../../../ui/tabs.ts'
import { toast } from '../../../ui/toast.ts'
import { panel } from '../../state.ts'
import { loadScheduledMessages, type Scheduled, scheduled, sendLate } from './scheduled.ts'

type Type = 'once' | 'recurring'

/**
 * What a successful save resets. The kind of schedule isn't part of it, so after adding a daily
 * message the form stays on daily. One-time and daily hours have separate fields, so switching the
 * kind loses neither.
 */
const nothingTyped = { text: '', day: '', time: '', daily: '' }
/** The form's values. They survive closing the sheet, until they are saved. */
const draft = { ...nothingTyped, type: 'once' as Type }
/**
 * The form's fields change the draft through this function, which redraws the view; that is how
 * choosing a kind swaps the time fields.
 */
const type = (change: Partial<typeof draft>): void => update(draft, change)

export const laterView = (): TemplateResult => html`
  <form class="stack" novalidate @submit=${press(saveScheduledMessage)}>
    ${textArea({ label: 'הודעה מתוזמנת', placeholder: 'תוכן ההודעה...', ...bindInput(draft, 'text', type) })}
    ${choice<Type>({
      label: 'סוג תזמון',
      chosen: draft.type,
      choices: [
        ['once', 'חד-פעמי'],
        ['recurring', 'חזרה יומית'],
      ],
      choose: (next) => type({ type: next }),
    })}
    ${draft.type === 'once' ? moment() : timeField({ label: 'שעה יומית', ...bindChange(draft, 'daily', type) })}
    <button class="button main">+ הוסף תזמון</button>
  </form>
  ${scheduled.view(panel, `הטעינה נכשלה: ${scheduled.failure(panel)?.message ?? ''}`, list)}`

const moment = () => html`
  <div class="field">
    <span class="label" aria-hidden="true">תאריך ושעה</span>
    <div class="moment">
      ${dateInput({ label: 'תאריך', yearless: 'next', ...bindChange(draft, 'day', type) })}
      ${timeInput({ label: 'שעה', ...bindChange(draft, 'time', type) })}
    </div>
  </div>`

const list = (messages: readonly Scheduled[]): TemplateResult =>
  messages.length
    ? html`<ul class="list" id="scheduled">${eachRow(messages, line)}</ul>`
    : empty({ icon: '🕘', text: 'אין הודעות מתוזמנות' })

/** Renders one message. A sent one-time message stays on the list, in grey, until the coach deletes it. */
function line(message: Scheduled): TemplateResult {
  const { message: text, recurring, time_of_day, scheduled_time, reached } = message
  // For a daily message this stands for today's sending only, so it changes the chip but doesn't
  // grey out the row.
  const isOut = isSent(message)
  const sentWord = recurring ? '✓ נשלח היום' : '✓ נשלח'
  // A late message has a send button in place of the chip, so a coach who declined the question
  // about it can still send it here. The count of trainees reached is left out when it is 0 or
  // null, and 1 has its own wording because the plural wouldn't fit.
  return html`
    <li class=${`item ${isOut && !recurring ? 'over' : ''}`}>
      <div class="text">
        <b class="lines" dir="auto">${text}</b>
        <small>${recurring ? `🔁 כל יום ב-${time_of_day}` : scheduled_time && dateTime(scheduled_time)}${
          reached ? ` · הגיעה עד עכשיו ל${reached === 1 ? 'מתאמן אחד' : `-${reached} מתאמנים`}` : ''
        }</small>
      </div>
      ${
        dueNow(message)?.isLate
          ? html`<button type="button" class="button small" @click=${press(() => sendLate(message))}>שלח עכשיו</button>`
          : html`<span class=${`chip ${isOut ? 'good' : ''}`}>${isOut ? sentWord : 'ממתין'}</span>`
      }
      <button
        type="button" class="button bare icon" title="מחק" aria-label=${`מחק: ${text}`}
        @click=${press(() => deleteScheduledMessage(message.id))}
      >${closeIcon}</button>
    </li>`
}

/**
 * Checks the draft, stores it as a new row, clears the form and reloads the list. Each failed
 * check returns before anything is stored, and the draft stays as typed.
 */
async function saveScheduledMessage(): Promise<void> {
  // Copies the values before the first wait, because the coach can go on typing during the save.
  // The copy of the text is compared with the draft afterwards.
  const { text, day, time, daily } = draft
  const recurring = draft.type === 'recurring'
  const message = text.trim()
  if (!message) return toast('יש למלא הודעה', 'err')
  if (recurring && !daily) return toast('יש לבחור שעה', 'err')
  // Both parts are needed: with either one empty, the string built below isn't a valid date and
  // `toISOString` would throw.
  if (!recurring && !(day && time)) return toast('יש לבחור תאריך ושעה', 'err')
  // A one-time moment has no zone in its string, so it is read in the device's time zone and
  // stored in UTC: 14:30 on a device two hours ahead of UTC becomes 12:30Z. A daily message keeps
  // its hour as typed.
  const when = recurring
    ? { time_of_day: daily, scheduled_time: 'now' } // when it was created
    : { scheduled_time: new Date(`${day}T${time}`).toISOString() }
  const row = { coach_email: panel.coachEmail, message, recurring, ...when, sent: false }
  // A failed insert leaves the form filled, so the coach can press the button again without
  // retyping.
  if (!succeeded(await once(sb.from('scheduled_messages').insert(row)), undefined, 'שגיאה בשמירה')) return
  if (draft.text === text) type(nothingTyped) // the coach may have typed more since
  toast('התזמון נשמר')
  // Loading also sends what is due, so a message set for a moment that has already come is dealt
  // with now and not at the next regular check.
  await loadScheduledMessages()
}

async function deleteScheduledMessage(id: number): Promise<void> {
  if (!(await ask('למחוק תזמון זה?', { yes: 'מחק', danger: true }))) return
  const { error } = await sb.from('scheduled_messages').delete().eq('id', id)
  // Doesn't return after an error: the list reloads either way, so it shows what is really stored,
  // even if the row was already deleted elsewhere.
  if (error) toast(`שגיאה: ${error.message}`, 'err')
  await loadScheduledMessages()
}
