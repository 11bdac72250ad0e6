/** The coach's private notes on a trainee. Nobody else can read them: no deputy, no senior coach, no trainee. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Tables } from '../../../../backend/client/client.ts'
import { sb } from '../../../backend.ts'
import { once } from '../../../rows/once.ts'
import { reading } from '../../../rows/reading.ts'
import { press } from '../../../ui/button.ts'
import { dateTime } from '../../../ui/dates.ts'
import { bindChange, bindInput, selectInput, textInput } from '../../../ui/field.ts'
import { firstFew } from '../../../ui/first-few.ts'
import { fold } from '../../../ui/fold.ts'
import { closeIcon } from '../../../ui/icons.ts'
import { recordOf, type Section } from '../../../ui/sections.ts'
import { toast } from '../../../ui/toast.ts'
import { type Card, watchEditor } from '../../card.ts'
import { accepted, mayEdit, requireEdit } from '../../edit-rights.ts'
import { panel } from '../../state.ts'
import './notes.css'

type Note = Tables['client_notes']['row']

/**
 * The keys are what the column `kind` stores, so renaming one would turn older notes of that kind
 * into plain notes through kindOf. Their order here is the order of the choices in the form.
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
 * A stored kind that isn't in NOTE_KINDS is shown as a plain note.
 */
const kindOf = ({ kind }: Note) => NOTE_KINDS[kind as Kind] ?? NOTE_KINDS.note

/** How many notes are shown at first. If only one more is left, it is shown too, instead of a button. */
const SHOWN_FIRST = 4

/**
 * Newest first, which the section's summary relies on: it takes the first row as the latest note.
 * At most 50 rows are read, so the count in the title stops at 50 as well.
 */
const notes = reading((card: Card) =>
  sb
    .from('client_notes')
    .select()
    .eq('coach_email', panel.coachEmail)
    .eq('client_email', card.email)
    .order('created_at', 'desc')
    .limit(50),
)

/** The note that the coach is writing. */
const draftOf = recordOf((_card: Card) => ({ text: '', kind: 'note' as Kind }))

// Only text counts as unsaved: spaces alone, or another kind chosen without text, don't.
watchEditor((card) => !!draftOf(card).text.trim())

export const notesSection: Section<Card> = {
  id: 'notes',
  view(card) {
    const known = notes.of(card)
    // No number while the notes aren't loaded, nor for an empty list.
    const count = known?.length ? ` (${known.length})` : ''
    return fold({
      id: 'notes',
      icon: '📝',
      title: `יומן הערות פרטי${count}`,
      summary: notes.gist(card, ([newest]) => newest?.body),
      body: () => [
        html`<small class="quiet">— רק אתה רואה</small>`,
        mayEdit() ? writeNote(card) : nothing,
        notes.view(card, 'ההערות לא נטענו', (rows) => noteList(card, rows)),
      ],
    })
  },
  load: notes.load,
}

/**
 * The fields are bound to the card's draft, and addClientNote reads that draft rather than the
 * form element.
 */
function writeNote(card: Card): TemplateResult {
  const draft = draftOf(card)
  return html`
    <form class="row wrap write-note" @submit=${press(() => addClientNote(card))}>
      <span class="grow">${textInput({
        label: 'הערה חדשה',
        placeholder: 'הוסף הערה, שיחה, החלטה...',
        ...bindInput(draft, 'text'),
      })}</span>
      ${selectInput({ label: 'סוג', choices: kinds, ...bindChange(draft, 'kind') })}
      <button class="button">+ הוסף</button>
    </form>`
}

function noteList(card: Card, rows: readonly Note[]): TemplateResult {
  if (!rows.length) return html`<p class="quiet">אין הערות עדיין</p>`
  // With 5 notes all 5 are shown; with 6, the first 4 and a button for the rest.
  const { shown, more } = firstFew(draftOf(card), rows, SHOWN_FIRST, 'הערות')
  return html`
    <ul class="list">${shown.map((note) => noteRow(card, note))}</ul>
    ${more}`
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

/**
 * Stores the draft as a note, then reloads the list instead of adding the row here. The kind isn't
 * reset, so the next note starts with the same one.
 */
async function addClientNote(card: Card): Promise<void> {
  const draft = draftOf(card)
  // Keeps the text exactly as typed for the comparison after the insert: " call back " is stored
  // as "call back", but the draft is cleared only if it still equals the untrimmed text.
  const { text } = draft
  const body = text.trim()
  if (!body || !requireEdit()) return
  const note = { coach_email: panel.coachEmail, client_email: card.email, body, kind: draft.kind }
  const answer = await once(sb.from('client_notes').insert(note))
  if (!accepted(answer)) return
  if (draft.text === text) draft.text = '' // otherwise the coach has typed more since
  await notes.load(card)
  toast('נשמר ביומן ✓')
}

/**
 * Deletes on the press, without a question. The note leaves the list only through the reload, so
 * it stays visible if the deletion is refused.
 */
async function deleteClientNote(card: Card, { id }: Note): Promise<void> {
  const deletion = sb.from('client_notes').delete().eq('id', id).eq('coach_email', panel.coachEmail)
  if (accepted(await deletion)) await notes.load(card)
}
