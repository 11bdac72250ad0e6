/** The form below a chat for writing a message, attaching a file or recording a voice note. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { counted } from '../../../domain/numbers.ts'
import { press } from '../../ui/button.ts'
import { chooseFiles } from '../../ui/choose-file.ts'
import { clock } from '../../ui/dates.ts'
import { bindInput, textAreaInput } from '../../ui/field.ts'
import { attachIcon, closeIcon, microphoneIcon, stopIcon } from '../../ui/icons.ts'
import { attach, draftOf, send, type Thread } from './thread.ts'
import { LARGE, megabytes } from './upload.ts'
import { dropNote, sendNotes, toggleVoiceRecord, voice } from './voice.ts'
import './chat.css'

interface Look {
  /** Label and placeholder of the text field. */
  hint: string
  /** Called on every input and key release, for example to suggest names after an "@". */
  typed?(field: HTMLTextAreaElement): unknown
  /** Label of the send button. Keep it short: phones have little room for it. */
  send: unknown
  /** Hides the microphone, for chats without voice notes. */
  silent?: boolean
}

export function composer(thread: Thread, { hint, typed, send: label, silent }: Look): TemplateResult {
  const draft = draftOf(thread)
  const tell = typed ? (event: Event) => typed(event.target as HTMLTextAreaElement) : undefined
  const release = (event: KeyboardEvent) => event.key !== usedKey && tell?.(event)
  return html`
    <form class="chat-composer" @submit=${submit(thread)}>
      ${draft.problem ? html`<p class="note tone bad" role="alert" dir="auto">${draft.problem}</p>` : nothing}
      ${statusLine(thread)}
      ${voiceNotes(thread)}
      <button
        type="button" class=${`button bare icon ${draft.file ? 'held' : ''}`}
        title=${draft.file ? `📎 ${draft.file.name}` : 'צרף קובץ'} aria-label="צרף קובץ"
        ?disabled=${draft.isSending}
        @click=${press(() => pick(thread))}
      >${attachIcon}</button>
      ${silent ? nothing : microphone(thread)}
      <div class="typed" @keydown=${sendByEnter} @input=${tell} @keyup=${release}>
        ${textAreaInput({ label: hint, placeholder: hint, rows: 1, ...bindInput(draft, 'text') })}
      </div>
      <button
        class="button main" aria-label="שלח" aria-busy=${draft.isSending ? 'true' : nothing}
        @mousedown=${keepFocus}
      >${label}</button>
    </form>`
}

/** The line above the text field: a running recording, an attached file or its upload. */
function statusLine(thread: Thread): unknown {
  const { file, isSending } = draftOf(thread)
  const { recording } = voice
  if (recording?.thread === thread)
    return html`<p class="note">🔴 מקליט... <span class="num">${clock(recording.seconds)}</span> — לחץ ⏹ לשליחה</p>`
  if (!file) return nothing
  if (isSending)
    return file.size > LARGE
      ? html`<p class="note" role="status">${thread.words.uploading(megabytes(file))}</p>`
      : nothing
  return html`
    <p class="note" role="status">
      <span class="grow">${thread.words.held(file.name)}</span>
      <button type="button" class="button bare small icon" aria-label="הסר את הקובץ" @click=${() => attach(thread, null)}>${closeIcon}</button>
    </p>`
}

/** The line about voice notes that are recorded but not sent yet. */
function voiceNotes(thread: Thread): unknown {
  const { notes, sendingNotes } = draftOf(thread)
  const newest = notes.at(-1)
  if (!newest) return nothing
  if (sendingNotes === 'busy') return html`<p class="note" role="status">🎙 שולח את ההקלטה...</p>`
  const text = {
    waiting: `אין חיבור. ${counted(notes.length, 'ההקלטה תישלח', 'הקלטות יישלחו')} כשהוא יחזור`,
    refused: counted(notes.length, 'ההקלטה לא נשלחה', 'הקלטות לא נשלחו'),
  }[sendingNotes ?? 'refused']
  return html`
    <p class="note" role="status">
      <span class="grow">🎙 ${text}</span>
      ${
        sendingNotes === 'waiting'
          ? nothing
          : html`<button type="button" class="button bare small" @click=${press(() => sendNotes(thread))}>נסה שוב</button>`
      }
      <button type="button" class="button bare small icon" aria-label="מחק את ההקלטה האחרונה" @click=${() => dropNote(thread, newest)}>${closeIcon}</button>
    </p>`
}

const microphone = (thread: Thread) => {
  const { recording } = voice
  const elsewhere = recording && recording.thread !== thread
  const title = elsewhere
    ? 'סיים ושלח את ההקלטה בשיחה הקודמת'
    : recording
      ? 'שלח את ההקלטה'
      : 'הקלט הודעה קולית'
  return html`
    <button
      type="button" class=${`button bare icon ${recording ? 'recording' : ''}`} title=${title} aria-label=${title}
      @click=${press(() => toggleVoiceRecord(thread))}
    >${recording ? stopIcon : microphoneIcon}</button>`
}

async function pick(thread: Thread): Promise<void> {
  const [file] = await chooseFiles({ accept: 'image/*,video/*,.pdf' })
  if (file) attach(thread, file)
}

/** Accepts a press while a message is being sent: a fast typist has the next one ready, and `send` queues it. */
const submit = (thread: Thread) => (event: Event) => {
  event.preventDefault()
  const { text, file } = draftOf(thread)
  const isNote = voice.recording?.thread === thread && !text.trim() && !file
  void (isNote ? voice.recording!.stop() : send(thread))
}

/** The last pressed key, if the list of suggested names handled it. Its release must not reopen that list. */
let usedKey = ''

function sendByEnter(event: KeyboardEvent): void {
  usedKey = event.defaultPrevented ? event.key : ''
  if (usedKey) return
  if (event.key !== 'Enter' || event.shiftKey || event.isComposing) return
  event.preventDefault()
  ;(event.target as HTMLTextAreaElement).form?.requestSubmit()
}

/** Keeps the focus in the text field, so that a phone's keyboard stays open for the next message. */
const keepFocus = (event: Event): void => event.preventDefault()
