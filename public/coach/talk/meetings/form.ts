/** The form on a trainee's card that schedules a meeting or changes one. */
import { html, type TemplateResult } from 'lit-html'
import { nameOf } from '../../../../domain/address.ts'
import { addDays, currentDay, dayOf } from '../../../../domain/calendar.ts'
import { changedFields } from '../../../../domain/draft.ts'
import { sb } from '../../../backend.ts'
import { refusal } from '../../../rows/answers.ts'
import { editing } from '../../../rows/editing.ts'
import { once } from '../../../rows/once.ts'
import { endOf, KIND, type Kind, type Meeting, missingTable } from '../../../shared/meetings/meeting.ts'
import { ask } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { time } from '../../../ui/dates.ts'
import { changed, redraw, update } from '../../../ui/draw.ts'
import {
  bindChange,
  bindInput,
  checkField,
  dateField,
  formEnd,
  selectField,
  textField,
  timeField,
} from '../../../ui/field.ts'
import { recordOf } from '../../../ui/sections.ts'
import { choice } from '../../../ui/tabs.ts'
import { toast } from '../../../ui/toast.ts'
import { type Card, watchEditor } from '../../card.ts'
import { NO_ACCESS, requireEdit } from '../../edit-rights.ts'
import { panel, traineeOf } from '../../state.ts'
import { noticeTo } from '../../write-to-trainee.ts'
import { type Described, describe, GONE, meetings } from './meetings.ts'
import './meetings.css'

/** One opening of the form. */
interface Form {
  card: Card
  /** The id of the meeting being changed. Null for a new one. */
  id: number | null
  isSaving?: boolean
  /**
   * Changes the button's label to a retry after a failed save. The form stays open with what was
   * typed.
   */
  hasFailed?: boolean
  /**
   * The values, as JSON, that were already checked for a clash with other meetings. A retry after a lost answer skips
   * the check, because the meeting may be stored and would clash with itself.
   */
  cleared?: string
}

/**
 * Shortcuts that fill the topic field. The coach can still type any other topic.
 */
const TOPICS = ['ניתוח התקדמות', 'בדיקת גוף וצילומים', 'עדכון תוכנית', 'שיחת היכרות']
const MINUTES = [15, 20, 30, 45, 60, 90]

/**
 * Holds at most one open form for each card. Opening another one replaces it.
 */
export const formOf = recordOf((_card: Card) => ({ opened: null as Form | null }))

/**
 * Ties what is typed to the stored meeting, looked up by id in the loaded list. A new meeting has
 * no stored row, so `fieldsOf` gets null and supplies the defaults.
 */
const fields = editing(
  { of: ({ card, id }: Form) => (id === null ? null : meetings.of(card)?.find((one) => one.id === id)) },
  fieldsOf,
)

// Reports a card as being edited only if something was typed in its open form, not merely because
// the form is open.
watchEditor((card) => {
  const form = formOf(card).opened
  return !!form && fields.isTyped(form)
})

export function openForm(card: Card, meeting?: Meeting): void {
  if (!requireEdit()) return
  // Keeps only the id, not the meeting itself, so that the form follows the list when it is loaded
  // again.
  formOf(card).opened = { card, id: meeting?.id ?? null }
  // Has to come before the lookup below, because the form's element exists only once it is drawn.
  redraw()
  document.getElementById('meeting-form')?.scrollIntoView({ block: 'nearest' })
}

type Typed = ReturnType<typeof fieldsOf>
/**
 * Turns a stored meeting into field values, with date and time in the device's time zone. A new
 * meeting starts as a 30-minute video call tomorrow at 18:00.
 */
function fieldsOf(meeting: Meeting | null) {
  const begins = meeting && new Date(meeting.starts_at)
  return {
    date: begins ? dayOf(begins) : addDays(currentDay(), 1),
    time: begins ? time(begins) : '18:00',
    kind: meeting && meeting.kind in KIND ? (meeting.kind as Kind) : 'video',
    minutes: meeting?.duration_min ?? 30,
    location: meeting?.location ?? '',
    topic: meeting?.topic ?? '',
    tells: true, // the trainee, in the chat
  }
}

function close(card: Card): void {
  formOf(card).opened = null
  changed()
}

export function formView(form: Form): TemplateResult {
  const { typed } = fields.draft(form)!
  const { kind, topic } = typed
  const type = (change: Partial<Typed>) => fields.type(form, change)
  // A stored length that isn't offered is added at the end, so that the field can show it: 25
  // gives 15, 20, 30, 45, 60, 90, 25.
  const minutes = MINUTES.includes(typed.minutes) ? MINUTES : [...MINUTES, typed.minutes]
  const submit = form.hasFailed ? 'נסה שוב' : form.id ? 'עדכן' : 'קבע פגישה'
  return html`
    <form class="stack" id="meeting-form" novalidate @submit=${press(() => save(form))}>
      <h3>${form.id ? '✏️ עדכון פגישה' : '📅 פגישה חדשה'}</h3>
      <div class="grid">
        ${dateField({ label: 'תאריך', yearless: 'next', ...bindChange(typed, 'date', type) })}
        ${timeField({ label: 'שעה', ...bindChange(typed, 'time', type) })}
        ${selectField({
          label: 'משך',
          choices: minutes.map((count) => [count, `${count} דק׳`] as const),
          ...bindChange(typed, 'minutes', type),
        })}
      </div>
      ${choice<Kind>({
        label: 'סוג הפגישה',
        chosen: kind,
        choices: Object.entries(KIND).map(
          ([kind, { icon, name }]) => [kind as Kind, `${icon} ${name}`] as const,
        ),
        choose: (kind) => type({ kind }),
      })}
      ${textField({
        label: `${KIND[kind].place} (לא חובה)`,
        placeholder: KIND[kind].example,
        maxLength: 300,
        type: kind === 'phone' ? 'tel' : 'text',
        ltr: kind === 'video',
        ...bindInput(typed, 'location', type),
      })}
      ${textField({
        label: 'מטרת הפגישה',
        placeholder: 'למשל: ניתוח התקדמות',
        maxLength: 200,
        value: topic,
        input: (topic) => type({ topic }),
      })}
      <div class="chips">${TOPICS.map(
        (text) =>
          html`<button type="button" class="chip" aria-pressed=${text === topic} @click=${() => type({ topic: text })}>${text}</button>`,
      )}</div>
      ${checkField({ label: 'שלח למתאמן הודעה בצ׳אט', ...bindChange(typed, 'tells', type) })}
      ${formEnd(() => close(form.card), `💾 ${submit}`, null, form.isSaving && '⏳ שומר...')}
    </form>`
}

/** How far in the past a meeting may be set or moved to, in ms. */
const GRACE = 5 * 60_000

/**
 * Reads the meeting again, checks the time, works out what changed, asks about clashes, and then
 * stores the change together with the chat message. Each early return leaves the form open, except
 * when nothing has changed.
 */
async function save(form: Form): Promise<void> {
  if (!requireEdit()) return
  const { card, id } = form
  // Another device may have moved the meeting to another day, and this one to another hour.
  const meeting = id ? (await meetings.load(card))?.find((one) => one.id === id) : null
  // Tells a failed load, which has its own message, from a load that worked but no longer contains
  // the meeting.
  if (id && !meeting) return toast(`שמירה נכשלה: ${meetings.lastFailure(card)?.message ?? GONE}`, 'err')
  changed()
  // Copied after the load above, so that untouched fields have their latest stored values. Being a
  // copy, it also keeps typing during the later waits out of what is saved and told.
  const typed = { ...fields.draft(form)!.typed }
  if (!typed.date || !typed.time) return toast('בחר תאריך ושעה', 'err')
  // Without a zone the text is read as the device's local time, and `toISOString` below turns it
  // into UTC. At two hours ahead of UTC, 18:00 is stored as 16:00Z.
  const start = new Date(`${typed.date}T${typed.time}`)
  if (Number.isNaN(start.getTime())) return toast('תאריך או שעה לא תקינים', 'err')
  // For a new meeting `Date.parse('')` is NaN, which differs from every number, so it counts as
  // moved and is checked against the past. An existing meeting whose time has passed can still get
  // a new topic or place.
  const isMoved = start.getTime() !== Date.parse(meeting?.starts_at ?? '')
  if (isMoved && start.getTime() < Date.now() - GRACE) return toast('אי אפשר לקבוע פגישה בעבר', 'err')
  // Empty texts become null, so that a field left empty equals a stored null and isn't taken for a
  // change.
  const values = {
    starts_at: start.toISOString(),
    duration_min: typed.minutes,
    kind: typed.kind,
    location: typed.location.trim() || null,
    topic: typed.topic.trim() || null,
  }
  const changes = meeting ? changesOf(meeting, values) : values
  if (!Object.keys(changes).length) {
    close(card)
    return toast('הפגישה עודכנה ✓') // perhaps by an earlier press whose answer got lost
  }
  const wanted = JSON.stringify(values)
  // `cleared` covers exactly these values. Any edit makes the JSON differ, and the check runs
  // again.
  if (form.cleared !== wanted && !(await mayClash(values, meeting))) return
  update(form, { cleared: wanted, isSaving: true })
  // The status condition keeps the update from touching a meeting that was cancelled or marked as
  // done since it was loaded.
  const change = meeting
    ? sb.from('coach_meetings').update(changes).eq('id', meeting.id).eq('status', 'scheduled')
    : sb.from('coach_meetings').insert({
        ...values,
        coach_email: panel.coachEmail,
        client_email: card.email,
        status: 'scheduled',
      })
  const told = typed.tells ? [noticeTo(card.email, notice(values, changes, !meeting))] : []
  // The message goes in the same call as the change, so that the trainee isn't told of a meeting
  // that wasn't stored.
  const answer = await once([change, ...told])
  const why = refusal(answer, meeting ? GONE : NO_ACCESS)
  if (why !== null) {
    // `cleared` is left in place, so pressing again with the same values goes straight to storing.
    update(form, { isSaving: false, hasFailed: true })
    void meetings.load(card)
    const isMissing = answer.error && missingTable(answer.error)
    return toast(isMissing ? 'פיצ׳ר הפגישות עוד לא הופעל במסד הנתונים' : `שמירה נכשלה: ${why}`, 'err')
  }
  await meetings.load(card) // first: cancelling needs the time that is stored now
  close(card)
  toast(meeting ? 'הפגישה עודכנה ✓' : 'הפגישה נקבעה ✓')
}

/** Returns only what the form changed, because another device may have changed the rest of the meeting. */
const changesOf = (meeting: Meeting, values: Described): Partial<Described> =>
  changedFields({ ...meeting, starts_at: new Date(meeting.starts_at).toISOString() }, values)

/**
 * Only a new time is announced as an updated meeting; other edits are called updated details.
 * Either way the message describes the whole meeting, not just the changes.
 */
function notice(meeting: Described, changes: Partial<Described>, isNew: boolean): string {
  if (isNew)
    return `📅 קבעתי לנו פגישה:\n${describe(meeting)}\n\nהיא תופיע לך באפליקציה, ואפשר להוסיף אותה ליומן.`
  const told = 'starts_at' in changes ? 'הפגישה שלנו עודכנה' : 'פרטי הפגישה עודכנו'
  return `📅 ${told}:\n${describe(meeting)}`
}

/** Asks the coach if the meeting overlaps another one. If the others can't be loaded, it is saved without asking. */
async function mayClash(values: Described, edited?: Meeting | null): Promise<boolean> {
  // The range is the local calendar day of the meeting. The next midnight comes from `setDate`
  // rather than from adding 24 hours, because a day on which the clocks change is shorter or
  // longer.
  const midnight = new Date(values.starts_at)
  midnight.setHours(0, 0, 0, 0)
  const nextMidnight = new Date(midnight)
  nextMidnight.setDate(midnight.getDate() + 1)
  // Filtered by coach and not by trainee, since the clash may be with anyone's meeting.
  const { data } = await sb
    .from('coach_meetings')
    .select()
    .eq('coach_email', panel.coachEmail)
    .eq('status', 'scheduled')
    .gte('starts_at', midnight.toISOString())
    .lt('starts_at', nextMidnight.toISOString())
  const [start, end] = [Date.parse(values.starts_at), endOf(values)]
  // Meetings that only touch don't clash: 18:00–18:30 and 18:30–19:00 pass, but one starting at
  // 18:15 overlaps the first. The edited meeting is left out, or a small shift would clash with
  // its own old time.
  const clash = data?.find(
    (other) => other.id !== edited?.id && Date.parse(other.starts_at) < end && endOf(other) > start,
  )
  if (!clash) return true
  // A trainee who isn't in the panel's list is named from the address alone.
  const who = nameOf(traineeOf(clash.client_email) ?? { name: null, email: clash.client_email })
  return ask(`יש לך כבר פגישה עם ${who} ב-${time(clash.starts_at)}\nלקבוע בכל זאת?`, {
    yes: 'קבע',
    no: 'חזור',
  })
}
