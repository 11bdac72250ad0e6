/** What the trainee noted about an exercise for himself. His coach reads it, and may answer each note. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import type { Tables } from '../../../../backend/client/client.ts'
import { exerciseKey, noteIcon } from '../../../../domain/training/exercise-notes.ts'
import { sb } from '../../../backend.ts'
import { ask, askText } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { shortDate } from '../../../ui/dates.ts'
import type { Dialog } from '../../../ui/dialog.ts'
import { changed } from '../../../ui/draw.ts'
import { textAreaInput } from '../../../ui/field.ts'
import { editIcon } from '../../../ui/icons.ts'
import { empty, loadFailed, loading } from '../../../ui/loading.ts'
import { recordOf } from '../../../ui/sections.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { mayChange, requireChange, succeeded } from '../../edit-rights.ts'
import './notes.css'

type Note = Tables['exercise_notes']['row']

/** The exercises that the trainee wrote about. */
const notedOn = recordOf((_card: Card) => ({ exercises: new Set<string>() }))

/** Marks the exercises with notes; without an answer there are no marks. */
export async function loadCoachExNoteKeys(card: Card): Promise<void> {
  const { data } = await sb.from('exercise_notes').select('exercise_key').eq('client_email', card.email)
  if (!data?.length) return
  notedOn(card).exercises = new Set(data.map((note) => note.exercise_key))
  changed()
}

export const hasExerciseNotes = (card: Card, name: string): boolean =>
  notedOn(card).exercises.has(exerciseKey(name))

interface Journal {
  card: Card
  /** The exercise, as the notes name it. */
  key: string
  notes: Note[]
  /** Replies that are being written, by note. */
  replies: Map<number, string>
  sheet: Dialog
}

export function openExNotesCoach(card: Card, name: string): void {
  const replies: Journal['replies'] = new Map()
  const sheet = openSheet(
    {
      title: name.trim() ? `📝 ${name}` : '📝 הערות מתאמן',
      note: 'הערות אישיות שהמתאמן רשם לעצמו (קריאה בלבד)',
      place: 'side',
      mayClose: () => !isWriting(replies) || ask('לצאת בלי לשלוח את התגובה?', { yes: 'יציאה', no: 'הישאר' }),
    },
    loading(),
  )
  void refreshExNotesCoach({ card, key: exerciseKey(name), notes: [], replies, sheet })
}

const isWriting = (replies: Journal['replies']) => [...replies.values()].some((text) => text.trim())

async function refreshExNotesCoach(journal: Journal): Promise<void> {
  const { card, key, sheet } = journal
  const { data, error } = await sb
    .from('exercise_notes')
    .select()
    .eq('client_email', card.email)
    .eq('exercise_key', key)
    .order('created_at', 'desc')
  if (error) return sheet.draw(loadFailed(() => refreshExNotesCoach(journal), undefined, error.message))
  journal.notes = data
  show(journal)
}

function show(journal: Journal): void {
  const { notes, sheet } = journal
  sheet.draw(
    notes.length
      ? html`<ul class="list">${repeat(
          notes,
          ({ id }) => id,
          (note) => noteRow(note, journal),
        )}</ul>`
      : empty({ icon: '📝', text: 'המתאמן עוד לא רשם הערות לתרגיל זה' }),
  )
}

const noteRow = (note: Note, journal: Journal): TemplateResult => html`
  <li class=${`stack exercise-note ${note.kind === 'pain' ? 'pain' : ''}`}>
    <small class="quiet">${noteIcon(note.kind)} ${shortDate(note.created_at)}${note.done ? ' · ✓ בוצע' : nothing}</small>
    <p class="lines" dir="auto">${note.note}</p>
    ${note.coach_reply ? replyGiven(note, journal) : replyField(note, journal)}
  </li>`

/** A deputy reads; the answer is given by the trainee's own coach. */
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
  return html`
    <form class="row" @submit=${press(() => replyExNoteCoach(id, replies.get(id) ?? '', journal))}>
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

async function changeReply({ id, coach_reply }: Note, journal: Journal): Promise<void> {
  const text = await askText('תגובה למתאמן:', { placeholder: coach_reply ?? '', rows: 3, yes: 'שלח' })
  if (text !== null) await replyExNoteCoach(id, text, journal)
}

async function replyExNoteCoach(id: number, text: string, journal: Journal): Promise<void> {
  if (!requireChange(journal.card.email)) return
  const coach_reply = text.trim()
  if (!coach_reply) return toast('הקלד תגובה', 'err')
  const reply = { coach_reply, coach_reply_at: new Date().toISOString() }
  if (!succeeded(await sb.from('exercise_notes').update(reply).eq('id', id).returning('id'))) return
  toast('התגובה נשלחה למתאמן ✓')
  journal.replies.delete(id)
  await refreshExNotesCoach(journal)
}
