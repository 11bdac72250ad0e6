/** The trainee's journal of one exercise: notes, targets for the next time, and pain. The coach can answer. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { exerciseKey, noteIcon } from '../../../../domain/training/exercise-notes.ts'
import { reading } from '../../../rows/reading.ts'
import { ask } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { shortDate } from '../../../ui/dates.ts'
import type { Dialog } from '../../../ui/dialog.ts'
import { changed, redraw, update } from '../../../ui/draw.ts'
import { textAreaInput } from '../../../ui/field.ts'
import { deleteIcon, editIcon, plusIcon } from '../../../ui/icons.ts'
import { eachRow } from '../../../ui/list-row.ts'
import { empty } from '../../../ui/loading.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { toast } from '../../../ui/toast.ts'
import { suggestAfterNote } from '../workout/live.ts'
import { dictate } from './dictation.ts'
import { loadExerciseNotes } from './marks.ts'
import { addNote, changeNote, type Note, notesOf, removeNote } from './rows.ts'
import './journal.css'
import { coachOrOwner } from '../../coach.ts'

/**
 * Chosen for a new note and stored with it. Only a `target` can be marked as done.
 */
type Kind = 'note' | 'target' | 'pain'

/**
 * The state of one opened sheet. The handlers change this object and the view draws from it. It is
 * also the key under which `notes` holds the loaded list, so the same object has to be passed on
 * everywhere, not a copy.
 */
interface Journal {
  name: string
  /**
   * Derived from `name` by `exerciseKey`. Notes are loaded by this key, and a new note stores both
   * the key and the name.
   */
  key: string
  /** The last entered set, offered as a text. */
  context: string
  /** The text of the new note. */
  text: string
  kind: Kind
  /** The field's placeholder: an example, until a kind is chosen. */
  hint: string
  isAdding: boolean
  /** The note that is being edited. */
  edited: { id: number; text: string } | null
  /**
   * Set while the trainee is dictating, and null otherwise. The microphone button takes its look
   * from it, and a second press calls it to stop.
   */
  endDictation: (() => void) | null
  /**
   * Optional, because the journal has to exist before `openSheet` can be given the functions that
   * use it.
   */
  sheet?: Dialog
}

/**
 * Choosing a kind also replaces the placeholder with its hint. The chosen kind stays after a note
 * was added, so several targets can be entered in a row.
 */
const NOTE_KINDS: readonly (readonly [kind: Kind, label: string, hint: string])[] = [
  ['note', '📝 הערה', 'הערה חדשה...'],
  ['target', '🎯 בפעם הבאה', 'מה לנסות בפעם הבאה? (+2.5 ק"ג / שיפוע 1)'],
  ['pain', '🩹 כאב', 'מה כאב / הרגשה לא תקינה?'],
]

/**
 * Pressing one of these adds it to the text that is already there, and sends nothing.
 */
const PHRASES = ['קל — להעלות', 'כבד מדי', '+2.5 ק"ג', 'עוד חזרה', 'טכניקה'] as const

const notes = reading(({ key }: Journal) => notesOf(key))

export function openExerciseNotes(name: string, context: string): void {
  const journal: Journal = {
    name,
    key: exerciseKey(name),
    context,
    text: '',
    kind: 'note',
    hint: 'הערה חדשה... (למשל: יכולתי להרים עוד — לנסות שיפוע 1)',
    isAdding: false,
    edited: null,
    endDictation: null,
  }
  journal.sheet = openSheet(
    {
      title: `📝 ${name}`,
      note: 'ההערות נשמרות ונשארות לאימונים הבאים',
      layout: 'side',
      // Closes without a question if nothing would be lost. Otherwise the trainee's answer
      // decides.
      mayClose: () =>
        !isWriting(journal) || ask('לצאת בלי לשמור את ההערה?', { yes: 'יציאה', no: 'הישאר', danger: true }),
    },
    () => view(journal),
  )
  // Stops a dictation that is still running when the sheet closes, as its button is then gone.
  void journal.sheet.closed.then(() => journal.endDictation?.())
  void notes.load(journal)
}

/**
 * Tells whether closing would lose text. Spaces alone in the new note don't count. An open editor
 * counts only if its trimmed text differs from the stored note: with "+2.5" stored, "+2.5 " is no
 * change, but "+5" is, and so is an emptied field.
 */
function isWriting(journal: Journal): boolean {
  const { text, edited } = journal
  const stored = notes.of(journal)?.find(({ id }) => id === edited?.id)?.note
  return !!text.trim() || (!!edited && edited.text.trim() !== stored)
}

/** Call after each change. Reloads the list, and the marks on the exercises. Pain changes what a workout suggests. */
async function reload(journal: Journal): Promise<void> {
  // Not awaited, so the list in the sheet doesn't wait for the marks. The suggestion comes after
  // them, because it should see the notes as they are now.
  void loadExerciseNotes().then(() => suggestAfterNote(journal.name))
  await notes.load(journal)
}

const view = (journal: Journal): TemplateResult => html`
  ${notes.view(journal, 'ההערות לא נטענו', (all) => list(all, journal))}
  <footer class="new-note">${addArea(journal)}</footer>`

function list(all: readonly Note[], journal: Journal): unknown {
  if (!all.length) return empty({ text: 'אין הערות עדיין 📝', more: 'כתוב את ההערה הראשונה שלך למטה 👇' })
  return html`<ul class="own-journal">${eachRow(all, (note) => noteView(note, journal))}</ul>`
}

/**
 * Draws the note, or the editor in its place if its id is the one in `journal.edited`. The coach's
 * answer stays visible below in both cases.
 */
function noteView(note: Note, journal: Journal): TemplateResult {
  const { id, kind, done, coach_reply } = note
  const isTarget = kind === 'target'
  return html`
    <li class=${`stack tight ${isTarget && !done ? 'open' : ''}`}>
      <div class="row">
        <small class="grow quiet">${noteIcon(kind)} ${shortDate(note.created_at)}</small>
        ${
          isTarget
            ? html`<button class="button small done" aria-pressed=${!!done} @click=${press(() => toggleTargetDone(note, journal))}>${done ? '✓ בוצע' : 'סמן בוצע'}</button>`
            : nothing
        }
        <button class="button bare icon" title="עריכה" aria-label="עריכה" @click=${press(() => editNote(note, journal))}>${editIcon}</button>
        <button class="button bare icon" title="מחק" aria-label="מחק" @click=${press(() => deleteExerciseNote(id, journal))}>${deleteIcon}</button>
      </div>
      ${journal.edited?.id === id ? editor(journal.edited, journal) : html`<p class="lines" dir="auto">${note.note}</p>`}
      ${coach_reply ? html`<p class="reply lines">💬 <b>${coachOrOwner().the}:</b> <bdi>${coach_reply}</bdi></p>` : nothing}
    </li>`
}

/**
 * Typing changes `edited` itself and doesn't replace it. `saveEditedNote` relies on this: it
 * compares the object to find out whether the same editor is still open.
 */
const editor = (edited: NonNullable<Journal['edited']>, journal: Journal) => html`
  <form class="stack tight" @submit=${press(() => saveEditedNote(edited, journal))}>
    ${textAreaInput({
      label: 'ההערה',
      rows: 3,
      value: edited.text,
      input(text) {
        edited.text = text
      },
    })}
    <div class="buttons">
      <button type="button" class="button" @click=${() => endEdit(journal)}>ביטול</button>
      <button class="button main">שמור</button>
    </div>
  </form>`

function addArea(journal: Journal): TemplateResult {
  const { context, kind, text, hint, isAdding, endDictation } = journal
  // The inserted words and the label can differ: the last set is shown with an icon and from left
  // to right, but only its plain text is inserted.
  const chip = (words: string, label: unknown = words) =>
    html`<button type="button" class="chip" @click=${() => insertPhrase(words, journal)}>${label}</button>`
  return html`
    <div class="chips" role="group" aria-label="סוג ההערה">${NOTE_KINDS.map(
      ([value, label, next]) => html`
        <button type="button" class="chip" aria-pressed=${kind === value} @click=${() => update(journal, { kind: value, hint: next })}>${label}</button>`,
    )}</div>
    <div class="chips">
      ${context ? chip(context, html`📊 <bdi dir="ltr">${context}</bdi>`) : nothing}${PHRASES.map((words) => chip(words))}
    </div>
    <form class="row" @submit=${press(() => addExerciseNote(journal))}>
      <span class="grow">${textAreaInput({
        label: 'הערה חדשה',
        placeholder: hint,
        rows: 2,
        value: text,
        input(typed) {
          journal.text = typed
        },
      })}</span>
      <button type="button" class="button icon" title="הכתבה קולית" aria-label="הכתבה קולית" aria-pressed=${!!endDictation} @click=${() => startDictation(journal)}>${endDictation ? '🔴' : '🎤'}</button>
      <button class="button main" aria-label=${isAdding ? 'מוסיף...' : '＋ הוסף'}>${isAdding ? 'מוסיף...' : html`${plusIcon} הוסף`}</button>
    </form>`
}

const focusInput = (): void =>
  document.querySelector<HTMLElement>('.new-note textarea')?.focus({ preventScroll: true })

/**
 * Joins with exactly one space: "80×8 " and "+2.5" become "80×8 +2.5". An empty part is dropped,
 * so the first phrase gets no space before it, and a dictation that heard nothing adds nothing.
 */
const append = (words: string, journal: Journal): void =>
  update(journal, { text: [journal.text.trimEnd(), words].filter(Boolean).join(' ') })

/**
 * The field is drawn with the new text before it takes the focus, so the trainee can type on after
 * the phrase.
 */
function insertPhrase(words: string, journal: Journal): void {
  append(words, journal)
  redraw()
  focusInput()
}

/**
 * Works as a switch. A second press only asks the recogniser to stop; `endDictation` is cleared
 * later, by `ended`, so a phrase that arrives in between is still added.
 */
function startDictation(journal: Journal): void {
  if (journal.endDictation) {
    journal.endDictation()
    return
  }
  const end = dictate({
    heard: (text) => append(text, journal),
    failed: () => toast('שגיאת הכתבה קולית', 'err'),
    ended: () => update(journal, { endDictation: null }),
  })
  if (!end) toast('הכתבה קולית לא נתמכת בדפדפן הזה', 'err')
  update(journal, { endDictation: end })
}

/**
 * Sends the trimmed text, but remembers the text as typed to compare it after the request. If the
 * note isn't stored, the text stays in the field for another attempt.
 */
async function addExerciseNote(journal: Journal): Promise<void> {
  const { key, name, kind, text } = journal
  const note = text.trim()
  // An empty note isn't sent. The cursor moves to the field instead.
  if (!note) return focusInput()
  update(journal, { isAdding: true })
  const isAdded = await addNote({ exercise_key: key, exercise_name: name, note, kind })
  journal.isAdding = false
  // Text typed during the request belongs to the next note.
  if (isAdded && journal.text === text) journal.text = ''
  // The two assignments above don't go through `update`, so the redraw is requested here, also
  // after a failure, to reset the button.
  changed()
  if (!isAdded) return
  toast(kind === 'target' ? 'יעד נשמר 🎯' : 'הערה נשמרה ✓')
  await reload(journal)
}

/**
 * The redraw has to come first, because the textarea exists only once the editor is drawn. The
 * cursor is then put at the end of the text. Only one note is edited at a time, so the selector
 * finds the right field.
 */
function editNote({ id, note }: Note, journal: Journal): void {
  journal.edited = { id, text: note }
  redraw()
  const field = document.querySelector<HTMLTextAreaElement>('.own-journal textarea')
  field?.focus()
  field?.setSelectionRange(note.length, note.length)
}

const endEdit = (journal: Journal): void => update(journal, { edited: null })

/**
 * The editor closes only after the reload; closing it earlier would briefly show the old text. An
 * empty text is refused with a hint to delete the note instead, and after a failed save the editor
 * stays open with what was typed.
 */
async function saveEditedNote(edited: NonNullable<Journal['edited']>, journal: Journal): Promise<void> {
  const { id, text } = edited
  const note = text.trim()
  if (!note) return toast('הערה ריקה — למחיקה השתמש ב-🗑', 'err')
  if (!(await changeNote(id, { note }))) return
  toast('הערה עודכנה ✓')
  await reload(journal)
  // Stays open if the trainee has typed more since.
  if (journal.edited === edited && edited.text === text) endEdit(journal)
}

/**
 * Needs a confirmation, and reloads only if the row was really deleted.
 */
async function deleteExerciseNote(id: number, journal: Journal): Promise<void> {
  if (!(await ask('למחוק הערה זו?', { yes: 'מחק', danger: true }))) return
  if (await removeNote(id)) await reload(journal)
}

/**
 * Works both ways: pressing a target that is done opens it again, and its reminder returns in the
 * workout.
 */
async function toggleTargetDone({ id, done }: Note, journal: Journal): Promise<void> {
  if (await changeNote(id, { done: !done })) await reload(journal)
}
