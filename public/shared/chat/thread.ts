/**
 * One conversation, from its opening to the next one's, and what is being written in it. A file that is held, a
 * recording and a late answer stay with the thread they began in, whichever is open by then.
 */
import type { Answer, Failure } from '../../../backend/client/client.ts'
import { refusal } from '../../session/answers.ts'
import { changed } from '../../ui/draw.ts'
import { recordOf } from '../../ui/sections.ts'
import { toast } from '../../ui/toast.ts'
import { type Message, withMessage } from './message.ts'
import { FILE_CAP, megabytes, upload } from './upload.ts'
import type { Words } from './words.ts'

export interface Thread<Row extends Message = Message> {
  /** Who writes here. */
  readonly me: string
  readonly words: Words
  rows: readonly Row[]
  /** Writes a row into this thread and no other, and asks for it back. */
  store(written: Written): PromiseLike<Answer<Row[]>>
  /** A typed message stands: whoever should hear of it is told. Voice notes tell nobody. */
  sent?(row: Row): unknown
  /** Why a typed message was refused, where there is more to say than the reason. */
  refused?(failure: Failure): unknown
}

type Written = Pick<Message, 'content' | 'file_url' | 'file_name'>

interface Draft {
  text: string
  file: File | null
  /** Where the held file lies once it is uploaded: a second try sends it without another upload. */
  fileUrl: string | null
  isSending: boolean
}

/** What is being written in a thread; another thread begins empty. */
export const draftOf = recordOf(
  (_thread: Thread): Draft => ({ text: '', file: null, fileUrl: null, isSending: false }),
)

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

/** Sends what is typed and held. While it is on its way nothing sends it again, and a failure leaves both in place. */
export async function send<Row extends Message>(thread: Thread<Row>): Promise<void> {
  const draft = draftOf(thread)
  const { text, file } = draft
  if (draft.isSending || (!text.trim() && !file)) return
  draft.isSending = true
  changed()
  try {
    if (file) draft.fileUrl ??= await uploaded(thread, file)
    if (file && !draft.fileUrl) return // never without what he attached
    const row = await stored(
      thread,
      { content: text.trim() || null, file_url: draft.fileUrl, file_name: file?.name ?? null },
      thread.refused,
    )
    if (!row) return
    draft.file = draft.fileUrl = null
    if (draft.text.startsWith(text)) draft.text = draft.text.slice(text.length) // he may have typed on
    thread.sent?.(row)
  } finally {
    draft.isSending = false
    changed()
  }
}

/** The row as it stands in the thread; null when it was refused, which is then told. */
export async function stored<Row extends Message>(
  thread: Thread<Row>,
  written: Written,
  refused: (failure: Failure) => unknown = ({ message }) => toast(`שגיאה: ${message}`, 'err'),
): Promise<Row | null> {
  const answer = await thread.store(written)
  const why = refusal(answer, 'ההודעה לא נשמרה')
  if (why !== null) {
    refused(answer.error ?? { code: '42501', status: 403, message: why })
    return null
  }
  const [row] = answer.data!
  thread.rows = withMessage(thread.rows, row!)
  changed()
  return row!
}

async function uploaded({ me, words }: Thread, file: File): Promise<string | null> {
  const { data, error } = await upload(me, file, file.name)
  if (error) toast(error.status ? words.refused(error.message) : words.noLine, 'err')
  return data
}
