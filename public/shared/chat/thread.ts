/**
 * The state of one conversation while the page is open: its messages, and the draft being written. Drafts, attached
 * files, recordings and late server answers stay with the thread they began in, even if the user has opened another.
 */
import type { Answer, Failure } from '../../../backend/client/client.ts'
import { whenOnline } from '../../device/connection.ts'
import { isTemporary, refusal } from '../../rows/answers.ts'
import { isShownNow, newRequestKey } from '../../rows/once.ts'
import { reading } from '../../rows/reading.ts'
import { update } from '../../ui/draw.ts'
import { recordOf } from '../../ui/sections.ts'
import { type Message, withMessage } from './message.ts'
import { FILE_CAP, megabytes, upload } from './upload.ts'
import type { Words } from './words.ts'

export interface Thread {
  /** Email address of the signed-in user. */
  readonly me: string
  readonly words: Words
  /**
   * `key` is where this device stores the time of the newest seen message; a new device starts with the time `before`.
   * Without `kept`, only messages that arrive after the first read count as unread.
   */
  readonly kept?: { readonly key: string; readonly before: string }
  /** Reads the latest messages, newest first. */
  read(): PromiseLike<Answer<Message[]>>
  /** Inserts a message into this thread and returns the stored row. `draft` is the id of its draft, see `once`. */
  store(written: Written, draft: string): PromiseLike<Answer<Message[]>>
  /** Called when a typed message is stored, to notify its recipients. Not called for voice notes. */
  sent?(row: Message): unknown
  /** Called when a typed message could not be stored. `say` replaces the error text that the user sees. */
  refused?(failure: Failure, say: (problem: string) => void): unknown
}

type Written = Pick<Message, 'content' | 'file_url' | 'file_name'>

/** The messages of a thread, oldest first. */
export const messages = reading(async (thread: Thread): Promise<Answer<readonly Message[]>> => {
  const known = messages.of(thread)
  const { data, error } = await thread.read()
  if (error) return { data: null, error }
  if (known) for (const row of data) if (!known.some(({ id }) => id === row.id)) delivered(thread, row)
  return { data: data.toReversed(), error: null }
})

/** Adds a message unless it is there already: the same row can come from sending, the live connection and a reload. */
export function addMessage(thread: Thread, row: Message): void {
  delivered(thread, row)
  messages.change(thread, (rows) => withMessage(rows, row))
}

/** A recorded voice note that is not in the thread yet. */
export interface VoiceNote {
  readonly sound: Blob
  readonly seconds: number
  /** Address of the uploaded file, so that a second try doesn't upload it again. */
  url: string
  readonly id: string
}

interface Draft {
  text: string
  file: File | null
  /** Address of the attached file once it is uploaded, so that a retry doesn't upload it again. */
  fileUrl: string | null
  isSending: boolean
  /** Text of the field when the user pressed "send" again during a send. */
  next: string
  /** Error text of the last failed send. */
  problem: string | null
  readonly id: string
  /** What was sent and hasn't arrived in the thread yet. `text` is the field's text. */
  sent: (Written & { text: string }) | null
  /** Oldest first. */
  notes: readonly VoiceNote[]
  /** `waiting`: the notes are sent when the connection is back. `refused`: they are sent only when the user retries. */
  sendingNotes: 'busy' | 'waiting' | 'refused' | null
}

/** The draft of a thread. Each thread has its own. */
export const draftOf = recordOf(
  (_thread: Thread): Draft => ({
    text: '',
    file: null,
    fileUrl: null,
    isSending: false,
    next: '',
    problem: null,
    id: newRequestKey(),
    sent: null,
    notes: [],
    sendingNotes: null,
  }),
)

/** Whether the thread has an unsent text, file or voice note. */
export function hasUnsent(thread: Thread): boolean {
  const { text, file, notes } = draftOf(thread)
  return !!text.trim() || !!file || notes.length > 0
}

/** Attaches a file to the draft. Null removes it. */
export function attach(thread: Thread, file: File | null): void {
  const { words } = thread
  const draft = draftOf(thread)
  if (draft.isSending) return
  if (file && file.size > FILE_CAP) {
    words.stop(words.tooLarge(megabytes(file), file.type.startsWith('video/')))
    return
  }
  update(draft, { file, fileUrl: null })
}

const LINE_IS_BACK = 'החיבור חזר. ההודעה עוד לא נשלחה.'

/**
 * Sends the typed text and the attached file. Both stay in the draft if that fails. A press during a send doesn't send
 * them twice: only the text that the user has added since then follows, as a message of its own.
 */
export async function send(thread: Thread, text = draftOf(thread).text): Promise<void> {
  const draft = draftOf(thread)
  const { file } = draft
  if (draft.isSending) draft.next = text
  if (draft.isSending || (!text.trim() && !file)) return
  let more = ''
  const say = (problem: string | null) => update(draft, { problem })
  const fail = (problem: string, failure: Failure) => {
    say(problem)
    if (isTemporary(failure)) whenOnline(() => draft.problem === problem && say(LINE_IS_BACK))
  }
  draft.isSending = true
  say(null)
  try {
    if (file && !draft.fileUrl) {
      const { data, error } = await upload(thread.me, file, file.name)
      if (error) return fail(error.status ? thread.words.refused(error.message) : thread.words.offline, error)
      draft.fileUrl = data
    }
    const line = { content: text.trim() || null, file_url: draft.fileUrl, file_name: file?.name ?? null }
    draft.sent = { ...line, text }
    const { failure } = await storeMessage(thread, line, draft.id)
    if (failure && draft.sent) {
      fail(thread.words.notSent(failure.message), failure)
      thread.refused?.(failure, say)
      return
    }
    isShownNow(draft.id) // also without an answer: the message has arrived in the meantime
    if (draft.next.startsWith(text)) more = draft.next.slice(text.length)
  } finally {
    update(draft, { isSending: false, next: '' })
  }
  if (more.trim()) await send(thread, more)
}

/**
 * Empties the draft if this is its message. The message may arrive in the thread although the answer to its request got
 * lost.
 */
function delivered(thread: Thread, row: Message): void {
  const draft = draftOf(thread)
  const { sent } = draft
  if (!sent || row.sender_email !== thread.me) return
  if (row.content !== sent.content || row.file_url !== sent.file_url) return
  draft.sent = draft.problem = null
  isShownNow(draft.id)
  if (sent.file_url) draft.file = draft.fileUrl = null
  if (draft.text.startsWith(sent.text)) draft.text = draft.text.slice(sent.text.length) // keeps what was typed since
  thread.sent?.(row)
}

type Stored = { row: Message; failure: null } | { row: null; failure: Failure }

/** Stores a message and shows it in the thread. Returns the stored row, or the reason why there is none. */
export async function storeMessage(thread: Thread, written: Written, draft: string): Promise<Stored> {
  const answer = await thread.store(written, draft)
  const why = refusal(answer, 'ההודעה לא נשמרה')
  if (why !== null) {
    return { row: null, failure: answer.error ?? { code: '42501', status: 403, message: why } }
  }
  const row = answer.data![0]!
  addMessage(thread, row)
  return { row, failure: null }
}
