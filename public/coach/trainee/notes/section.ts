/** The coach's private diary on a trainee. Nobody else reads it: no deputy, no senior, and never the trainee. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Tables } from '../../../../backend/client/client.ts'
import { sb } from '../../../backend.ts'
import { press } from '../../../ui/button.ts'
import { dateTime } from '../../../ui/dates.ts'
import { changed } from '../../../ui/draw.ts'
import { selectInput, textInput } from '../../../ui/field.ts'
import { fold } from '../../../ui/fold.ts'
import { closeIcon } from '../../../ui/icons.ts'
import { loadFailed, skeleton } from '../../../ui/loading.ts'
import { recordOf, type Section } from '../../../ui/sections.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { mayEdit, requireEdit, succeeded } from '../../edit-rights.ts'
import { panel } from '../../state.ts'
import './notes.css'

type Note = Tables['client_notes']['row']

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
const kindOf = ({ kind }: Note) => NOTE_KINDS[kind as Kind] ?? NOTE_KINDS.note

/** How many are in sight before the coach asks for the rest; a single one more is shown at once. */
const IN_SIGHT = 4

interface Diary {
  notes: Note[] | 'loading' | 'failed'
  showsAll: boolean
  /** What is being written. */
  text: string
  kind: Kind
}

const diaryOf = recordOf(
  (_card: Card): Diary => ({ notes: 'loading', showsAll: false, text: '', kind: 'note' }),
)

export const notesSection: Section<Card> = {
  id: 'notes',
  view(card) {
    const { notes } = diaryOf(card)
    const count = Array.isArray(notes) && notes.length ? ` (${notes.length})` : ''
    return fold({
      id: 'notes',
      icon: '📝',
      title: `יומן הערות פרטי${count}`,
      summary: notes === 'failed' ? 'לא נטען' : Array.isArray(notes) ? notes[0]?.body : nothing,
      body: () => [
        html`<small class="quiet">— רק אתה רואה</small>`,
        mayEdit() ? writeNote(card) : nothing,
        noteList(card),
      ],
    })
  },
  load: loadClientNotes,
}

function writeNote(card: Card): TemplateResult {
  const diary = diaryOf(card)
  return html`
    <form class="row wrap write-note" @submit=${press(() => addClientNote(card))}>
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
}

function noteList(card: Card): TemplateResult {
  const diary = diaryOf(card)
  const { notes, showsAll } = diary
  if (notes === 'loading') return skeleton(2)
  if (notes === 'failed') return loadFailed(() => loadClientNotes(card), 'ההערות לא נטענו')
  if (!notes.length) return html`<p class="quiet">אין הערות עדיין</p>`
  const rest = showsAll || notes.length <= IN_SIGHT + 1 ? 0 : notes.length - IN_SIGHT
  const showAll = () => {
    diary.showsAll = true
    changed()
  }
  return html`
    <ul class="list">${notes.slice(0, notes.length - rest).map((note) => noteRow(card, note))}</ul>
    ${rest ? html`<button class="button bare" @click=${showAll}>עוד ${rest} הערות</button>` : nothing}`
}

const noteRow = (card: Card, note: Note): TemplateResult => html`
  <li class="item">
    <span aria-hidden="true">${kindOf(note).icon}</span>
    <span class="text">
      <span class="lines" dir="auto">${note.body}</span>
      <small>${kindOf(note).label} · ${dateTime(note.created_at)}</small>
    </span>
    <button class="button bare icon" aria-label="מחק הערה" @click=${press(() => deleteClientNote(card, note))}>${closeIcon}</button>
  </li>`

async function loadClientNotes(card: Card): Promise<void> {
  const { data } = await sb
    .from('client_notes')
    .select()
    .eq('coach_email', panel.coachEmail)
    .eq('client_email', card.email)
    .order('created_at', 'desc')
    .limit(50)
  diaryOf(card).notes = data ?? 'failed'
  changed()
}

async function addClientNote(card: Card): Promise<void> {
  const diary = diaryOf(card)
  const body = diary.text.trim()
  if (!body || !requireEdit()) return
  const note = { coach_email: panel.coachEmail, client_email: card.email, body, kind: diary.kind }
  if (!succeeded(await sb.from('client_notes').insert(note))) return
  diary.text = ''
  await loadClientNotes(card)
  toast('נשמר ביומן ✓')
}

async function deleteClientNote(card: Card, { id }: Note): Promise<void> {
  const deletion = sb.from('client_notes').delete().eq('id', id).eq('coach_email', panel.coachEmail)
  if (succeeded(await deletion)) await loadClientNotes(card)
}
