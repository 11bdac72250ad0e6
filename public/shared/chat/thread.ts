/**
 * One conversation for as long as the page lives, and what is being written in it. A typed text, a file that is held, a
 * recording and a late answer stay with the thread they began in, whichever is open by then.
 */
import type { Answer, Failure } from '../../../backend/client/client.ts'
import { whenLineIsBack } from '../../device/line.ts'
import { refusal } from '../../rows/answers.ts'
import { isPassing, sendOnce } from '../../rows/once.ts'
import { reading } from '../../rows/reading.ts'
import { changed } from '../../ui/draw.ts'
import { recordOf } from '../../ui/sections.ts'
import { type Message, withMessage } from './message.ts'
import { FILE_CAP, megabytes, upload } from './upload.ts'
import type { Words } from './words.ts'

export interface Thread {
  /** Who writes here. */
  readonly me: string
  readonly words: Words
  /**
   * Where this device remembers up to when the thread was seen. On a new device that is `before`. A thread without it
   * counts as new only what arrives after its first read.
   */
  readonly kept?: { readonly key: string; readonly before: string }
  /** Its newest rows, the newest first. */
  read(): PromiseLike<Answer<Message[]>>
  /** Writes a row into this thread and no other, and asks for it back. */
  store(written: Written): PromiseLike<Answer<Message[]>>
  /** A typed message stands: whoever should hear of it is told. Voice notes tell nobody. */
  sent?(row: Message): unknown
  /** A typed message was refused, and there is more to `say` than the reason. */
  refused?(failure: Failure, say: (problem: string) => void): unknown
}

/** With the key of its press: sent again without an answer, it stands in the thread once. */
type Written = Pick<Message, 'content' | 'file_url' | 'file_name'> & { entry: string }

/** What stands in a thread, oldest first. */
export const messages = reading(async (thread: Thread): Promise<Answer<readonly Message[]>> => {
  const answer = await thread.read()
  return answer.error ? answer : { data: answer.data.toReversed(), error: null }
})

/** It comes by several ways: from one's own writing, live, and with a reload. It is shown once. */
export const arrived = (thread: Thread, row: Message): void =>
  messages.change(thread, (rows) => withMessage(rows, row))

/** A recorded voice note that is not in the thread yet. */
export interface VoiceNote {
  readonly sound: Blob
  /** Address of the uploaded file, so that a second try doesn't upload it again. */
  url: string
  readonly once: ReturnType<typeof sendOnce>
}

interface Draft {
  text: string
  file: File | null
  /** Where the held file lies once it is uploaded: a second try sends it without another upload. */
  fileUrl: string | null
  isSending: boolean
  /** What stood in the field when he pressed again meanwhile. */
  next: string
  /** Why the last try did not reach the thread. */
  problem: string | null
  once: ReturnType<typeof sendOnce>
  /** Oldest first. */
  notes: readonly VoiceNote[]
  /** What happens to the notes. `waiting`: they go out once the connection is back. `refused`: only a press sends them. */
  sendingNotes: 'busy' | 'waiting' | 'refused' | null
}

/** What is being written in a thread; another thread begins empty. */
export const draftOf = recordOf(
  (_thread: Thread): Draft => ({
    text: '',
    file: null,
    fileUrl: null,
    isSending: false,
    next: '',
    problem: null,
    once: sendOnce(),
    notes: [],
    sendingNotes: null,
  }),
)

/** Something waits there to be sent. */
export function isBegun(thread: Thread): boolean {
  const { text, file, notes } = draftOf(thread)
  return !!text.trim() || !!file || notes.length > 0
}

/** Holds a file until the message is sent; null lets go of it. */
export function attach(thread: Thread, file: File | null): void {
  const { words } = thread
  const draft = draftOf(thread)
  if (draft.isSending) return
  if (file && file.size > FILE_CAP) {
    words.stop(words.tooLarge(megabytes(file), file.type.startsWith('video/')))
    return
  }
  draft.file = file
  draft.fileUrl = null
  changed()
}

const LINE_IS_BACK = 'החיבור חזר. ההודעה עוד לא נשלחה.'

/**
 * Sends what is typed and held. While it is on its way nothing sends it again, and a failure leaves both in place. What he
 * has typed behind it, and sent as well, follows.
 */
export async function send(thread: Thread, text = draftOf(thread).text): Promise<void> {
  const draft = draftOf(thread)
  const { file } = draft
  if (draft.isSending) draft.next = text
  if (draft.isSending || (!text.trim() && !file)) return
  let more = ''
  const say = (problem: string | null) => {
    draft.problem = problem
    changed()
  }
  const fail = (problem: string, failure: Failure) => {
    say(problem)
    if (isPassing(failure)) whenLineIsBack(() => draft.problem === problem && say(LINE_IS_BACK))
  }
  draft.isSending = true
  say(null)
  try {
    if (file && !draft.fileUrl) {
      const { data, error } = await upload(thread.me, file, file.name)
      if (error) return fail(error.status ? thread.words.refused(error.message) : thread.words.noLine, error)
      draft.fileUrl = data
    }
    const line = { content: text.trim() || null, file_url: draft.fileUrl, file_name: file?.name ?? null }
    const { row, failure } = await stored(thread, line, draft.once)
    if (!row) {
      fail(thread.words.notSent(failure.message), failure)
      thread.refused?.(failure, say)
      return
    }
    draft.file = draft.fileUrl = null
    if (draft.text.startsWith(text)) draft.text = draft.text.slice(text.length) // he may have typed on
    if (draft.next.startsWith(text)) more = draft.next.slice(text.length)
    thread.sent?.(row)
  } finally {
    draft.isSending = false
    draft.next = ''
    changed()
  }
  if (more.trim()) await send(thread, more)
}

type Stored = { row: Message; failure: null } | { row: null; failure: Failure }

/** The row as it stands in the thread, or why it doesn't. */
export async function stored(
  thread: Thread,
  written: Omit<Written, 'entry'>,
  once: ReturnType<typeof sendOnce>,
): Promise<Stored> {
  const answer = await once(written, (entry) => thread.store({ ...written, entry }))
  const why = refusal(answer, 'ההודעה לא נשמרה')
  if (why !== null) {
    return { row: null, failure: answer.error ?? { code: '42501', status: 403, message: why } }
  }
  const row = answer.data![0]!
  arrived(thread, row)
  return { row, failure: null }
}
