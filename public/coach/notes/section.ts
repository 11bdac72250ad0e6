/** The coach's private diary on a trainee. Nobody else reads it: no deputy, no senior, and never the trainee. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Tables } from '../../../backend/client/client.ts'
import { sb } from '../../backend.ts'
import { press } from '../../ui/button.ts'
import { dateTime } from '../../ui/dates.ts'
import { slot } from '../../ui/draw.ts'
import { selectInput, textInput } from '../../ui/field.ts'
import { closeIcon } from '../../ui/icons.ts'
import { loadFailed, skeleton } from '../../ui/loading.ts'
import { toast } from '../../ui/toast.ts'
import type { Card } from '../card/card.ts'
import type { Section } from '../card/section.ts'
import { mayEdit, requireEdit, succeeded } from '../edit-rights.ts'
import { panel } from '../state.ts'
import './notes.css'

/**
 * Keeps a diary of notes on one trainee in the card, where the coach can add and delete them. The
 * section itself draws only an empty slot; `load` creates a `Diary`, and `show` draws it into that
 * slot. The functions change this one object and then draw it again, so a half-written note and
 * the opened list survive a reload. Adding and deleting don't touch the list themselves: after a
 * successful write, the notes are read again from the database.
 */
type Note = Tables['client_notes']['row']

/**
 * The keys are stored with the notes, so renaming one would make older notes fall back to the
 * plain kind. Their order is the order of the choices in the form.
 */
const NOTE_KINDS = {
  note: { icon: '📝', label: 'הערה' },
  call: { icon: '📞', label: 'שיחה' },
  meeting: { icon: '🤝', label: 'פגישה' },
  decision: { icon: '✅', label: 'החלטה' },
}
type Kind = keyof typeof NOTE_KINDS

const kinds = (Object.keys(NOTE_KINDS) as Kind[]).map(
  (kind) => [kind, `${NOTE_KINDS[kind].icon} ${NOTE_KINDS[kind].label}`] as const,
)
/**
 * A stored kind that isn't listed above is shown as a plain note.
 */
const kindOf = ({ kind }: Note) => NOTE_KINDS[kind as Kind] ?? NOTE_KINDS.note

/** How many are in sight before the coach asks for the rest; a single one more is shown at once. */
const IN_SIGHT = 4

interface Diary {
  card: Card
  notes: Note[] | 'loading' | 'failed'
  showsAll: boolean
  /** What is being written. */
  text: string
  kind: Kind
}

export const notesSection: Section = {
  id: 'notes',
  // The slot's name has to be the one that `show` draws into.
  view: () => html`<section id="notes" class="card">${slot('client-notes-block')}</section>`,
  load: (card) => loadClientNotes({ card, notes: 'loading', showsAll: false, text: '', kind: 'note' }),
}

const diaryView = (diary: Diary): TemplateResult => html`
  <header class="head">
    <h2>📝 יומן הערות פרטי${Array.isArray(diary.notes) && diary.notes.length ? ` (${diary.notes.length})` : nothing}</h2>
    <small class="quiet">— רק אתה רואה</small>
  </header>
  ${mayEdit() ? writeNote(diary) : nothing}
  ${noteList(diary)}`

/**
 * The inputs only write into the diary, without a redraw. `addClientNote` reads them from there
 * when the form is submitted.
 */
const writeNote = (diary: Diary): TemplateResult => html`
  <form class="row wrap write-note" @submit=${press(() => addClientNote(diary))}>
    <span class="grow">${textInput({
      label: 'הערה חדשה',
      placeholder: 'הוסף הערה, שיחה, החלטה...',
      value: diary.text,
      input: (text) => {
        diary.text = text
      },
    })}</span>
    ${selectInput({
      label: 'סוג',
      value: diary.kind,
      choices: kinds,
      change: (kind) => {
        diary.kind = kind
      },
    })}
    <button class="button">+ הוסף</button>
  </form>`

function noteList(diary: Diary): TemplateResult {
  const { notes, showsAll } = diary
  if (notes === 'loading') return skeleton(2)
  if (notes === 'failed') return loadFailed(() => loadClientNotes(diary), 'ההערות לא נטענו')
  if (!notes.length) return html`<p class="quiet">אין הערות עדיין</p>`
  // Five notes are all shown, because a button for one more would save no room. With six, four are
  // shown and the button offers the other two.
  const rest = showsAll || notes.length <= IN_SIGHT + 1 ? 0 : notes.length - IN_SIGHT
  return html`
    <ul class="list">${notes.slice(0, notes.length - rest).map((note) => noteRow(note, diary))}</ul>
    ${
      rest
        ? html`<button class="button bare" @click=${() => {
            diary.showsAll = true
            show(diary)
          }}>עוד ${rest} הערות</button>`
        : nothing
    }`
}

const noteRow = (note: Note, diary: Diary): TemplateResult => html`
  <li class="item">
    <span aria-hidden="true">${kindOf(note).icon}</span>
    <span class="text">
      <span class="lines" dir="auto">${note.body}</span>
      <small>${kindOf(note).label} · ${dateTime(note.created_at)}</small>
    </span>
    <button class="button bare icon" aria-label="מחק הערה" @click=${press(() => deleteClientNote(note.id, diary))}>${closeIcon}</button>
  </li>`

const show = (diary: Diary): void => diary.card.draw('client-notes-block', diaryView(diary))

async function loadClientNotes(diary: Diary): Promise<void> {
  // Draws before reading: a skeleton the first time, and on later loads the notes that are already
  // there.
  show(diary)
  const { data } = await sb
    .from('client_notes')
    .select()
    .eq('coach_email', panel.coachEmail)
    .eq('client_email', diary.card.email)
    .order('created_at', 'desc')
    .limit(50)
  // No data means that the read failed, which is kept apart from an empty diary. At most the 50
  // newest notes are loaded, and the number in the heading counts only those.
  diary.notes = data ?? 'failed'
  show(diary)
}

async function addClientNote(diary: Diary): Promise<void> {
  const body = diary.text.trim()
  // A note of nothing but spaces is ignored without a message.
  if (!body || !requireEdit()) return
  const { kind, card } = diary
  const note = { coach_email: panel.coachEmail, client_email: card.email, body, kind }
  if (!succeeded(await sb.from('client_notes').insert(note))) return
  // Cleared only after the note was stored, so a failed attempt keeps the text. It has to happen
  // before the reload, whose first draw empties the field. The chosen kind stays for the next
  // note.
  diary.text = ''
  await loadClientNotes(diary)
  toast('נשמר ביומן ✓')
}

async function deleteClientNote(id: number, diary: Diary): Promise<void> {
  const deletion = sb.from('client_notes').delete().eq('id', id).eq('coach_email', panel.coachEmail)
  if (succeeded(await deletion)) await loadClientNotes(diary)
}
