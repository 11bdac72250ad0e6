/** The trainee's own notes about an exercise. The coach can read them, and reply to each. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Tables } from '../../../../backend/client/client.ts'
import { exerciseKey, noteIcon } from '../../../../domain/training/exercise-notes.ts'
import { sb } from '../../../backend.ts'
import { reading } from '../../../rows/reading.ts'
import { ask, askText } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { shortDate } from '../../../ui/dates.ts'
import { textAreaInput } from '../../../ui/field.ts'
import { editIcon } from '../../../ui/icons.ts'
import { eachRow } from '../../../ui/list-row.ts'
import { empty } from '../../../ui/loading.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { accepted, mayChange, requireChange } from '../../edit-rights.ts'
import './notes.css'

type Note = Tables['exercise_notes']['row']

/** Which exercises have notes, and whether any of them is about pain. */
const marks = reading((card: Card) =>
  sb.from('exercise_notes').select('exercise_key,kind').eq('client_email', card.email),
)
/**
 * Until this has brought an answer for the card, noteTone returns null, just as it does for an
 * exercise without notes.
 */
export const loadNotedExercises = marks.load

/** The colour of the exercise's dot: red for pain. Null if there are no notes about it. */
export function noteTone(card: Card, name: string): 'bad' | 'warn' | null {
  // The name is turned into the key form that the notes table uses; comparing the raw name with
  // exercise_key could miss notes.
  const key = exerciseKey(name)
  const notes = marks.of(card)?.filter(({ exercise_key }) => exercise_key === key) ?? []
  if (!notes.length) return null
  // A single note about pain outweighs any number of others: one of pain among five gives 'bad',
  // and five without pain give 'warn'.
  return notes.some(({ kind }) => kind === 'pain') ? 'bad' : 'warn'
}

/**
 * One opening of the notes sheet. The same object goes to notes.view and notes.load, and it
 * carries the drafts, so unsent replies last as long as the sheet and are not shared with the next
 * opening.
 */
interface Journal {
  card: Card
  /** The exercise's key in the notes table. */
  key: string
  /** Unsent replies, by the note's id. */
  replies: Map<number, string>
}

/**
 * Whole rows for one trainee and one exercise, newest first, whereas `marks` fetches just two
 * columns across all of the trainee's exercises.
 */
const notes = reading(({ card, key }: Journal) =>
  sb
    .from('exercise_notes')
    .select()
    .eq('client_email', card.email)
    .eq('exercise_key', key)
    .order('created_at', 'desc'),
)

export function openExerciseNotes(card: Card, name: string): void {
  const journal: Journal = { card, key: exerciseKey(name), replies: new Map() }
  const { replies } = journal
  openSheet(
    {
      title: name.trim() ? `📝 ${name}` : '📝 הערות מתאמן',
      note: 'הערות אישיות שהמתאמן רשם לעצמו (קריאה בלבד)',
      layout: 'side',
      // The map is read at the moment of closing, so drafts typed after opening count. With none
      // the sheet closes without a question; otherwise the coach's answer decides.
      mayClose: () => !isWriting(replies) || ask('לצאת בלי לשלוח את התגובה?', { yes: 'יציאה', no: 'הישאר' }),
    },
    () => notes.view(journal, 'ההערות לא נטענו', (rows) => noteList(journal, rows), 4),
  )
  // Not awaited: the sheet is already open, and notes.view shows the rows or the failure text
  // inside it.
  void notes.load(journal)
}

/**
 * Blank drafts do not count: a reply of two spaces trims to nothing and does not hold up closing.
 */
const isWriting = (replies: Journal['replies']) => [...replies.values()].some((text) => text.trim())

const noteList = (journal: Journal, rows: readonly Note[]): TemplateResult =>
  rows.length
    ? html`<ul class="list">${eachRow(rows, (note) => noteRow(note, journal))}</ul>`
    : empty({ icon: '📝', text: 'המתאמן עוד לא רשם הערות לתרגיל זה' })

/**
 * A note shows either the reply already given or a field to write one, never both, so a successful
 * send followed by the reload turns the field into the reply.
 */
const noteRow = (note: Note, journal: Journal): TemplateResult => html`
  <li class=${`stack exercise-note ${note.kind === 'pain' ? 'pain' : ''}`}>
    <small class="quiet">${noteIcon(note.kind)} ${shortDate(note.created_at)}${note.done ? ' · ✓ בוצע' : nothing}</small>
    <p class="lines" dir="auto">${note.note}</p>
    ${note.coach_reply ? replyGiven(note, journal) : replyField(note, journal)}
  </li>`

/** Deputies can only read: replies come from the trainee's own coach. */
const mayReply = ({ card }: Journal): boolean => mayChange(card.email)

const replyGiven = (note: Note, journal: Journal): TemplateResult => html`
  <div class="row">
    <p class="grow lines">💬 <b>התגובה שלך:</b> <bdi>${note.coach_reply}</bdi></p>
    ${
      mayReply(journal)
        ? html`<button class="button bare icon" title="ערוך" aria-label="ערוך" @click=${press(() => changeReply(note, journal))}>${editIcon}</button>`
        : nothing
    }
  </div>`

function replyField({ id }: Note, journal: Journal): TemplateResult | typeof nothing {
  if (!mayReply(journal)) return nothing
  const { replies } = journal
  // The text is looked up in the map when the form is sent, not when it is drawn. Typing only
  // writes to the map and draws nothing, so a value captured here would be out of date.
  return html`
    <form class="row" @submit=${press(() => replyToNote(id, replies.get(id) ?? '', journal))}>
      <span class="grow">${textAreaInput({
        label: 'תגובה למתאמן',
        placeholder: 'הגב למתאמן...',
        rows: 1,
        value: replies.get(id),
        input: (text) => void replies.set(id, text),
      })}</span>
      <button class="button">💬 הגב</button>
    </form>`
}

/**
 * The dialog shows the reply already sent as its placeholder and starts with a draft only if an
 * earlier attempt left one in the map.
 */
async function changeReply({ id, coach_reply }: Note, journal: Journal): Promise<void> {
  const { replies } = journal
  const text = await askText('תגובה למתאמן:', {
    placeholder: coach_reply ?? '',
    rows: 3,
    yes: 'שלח',
    value: replies.get(id),
  })
  // The draft now lives in the dialog's answer. Dropping it before the null check means that a
  // cancelled edit leaves nothing behind that would bring up the question on closing.
  replies.delete(id)
  if (text === null) return
  // Put back before sending, so that a refused write keeps the text for the next attempt;
  // replyToNote removes it on success.
  replies.set(id, text)
  await replyToNote(id, text, journal)
}

async function replyToNote(id: number, text: string, journal: Journal): Promise<void> {
  // Both the reply form and the edit dialog end up here, so the right to change is checked again
  // at the moment of writing rather than taken from what was drawn.
  if (!requireChange(journal.card.email)) return
  // The trimmed text is what gets stored, while the untrimmed `text` is kept for the comparison
  // with the map below, which holds drafts exactly as typed.
  const coach_reply = text.trim()
  if (!coach_reply) return toast('הקלד תגובה', 'err')
  const reply = { coach_reply, coach_reply_at: new Date().toISOString() }
  // The update asks for the ids of the rows it changed, which gives accepted() something to judge
  // by besides an error. A refusal ends here, with the draft still in the map.
  if (!accepted(await sb.from('exercise_notes').update(reply).eq('id', id).returning('id'))) return
  toast('התגובה נשלחה למתאמן ✓')
  if (journal.replies.get(id) === text) journal.replies.delete(id) // otherwise the coach has typed more since
  await notes.load(journal)
}
