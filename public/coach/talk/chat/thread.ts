/** The private chats between trainees and their coach. The panel keeps each one, and its draft, while it is open. */
import { sb } from '../../../backend.ts'
import type { Message } from '../../../shared/chat/message.ts'
import { privateRows } from '../../../shared/chat/rows.ts'
import { addMessage, messages, type Thread } from '../../../shared/chat/thread.ts'
import { coachWords } from '../../../shared/chat/words.ts'
import { isMeetingMessage } from '../../../shared/meetings/notice.ts'
import { sendPush } from '../../../shared/push/send-push.ts'
import { checkOpenTrainee, NO_ACCESS } from '../../edit-rights.ts'
import { endAlarms } from '../../notices.ts'
import { coachNameFor, isDeputyFor, panel, traineeOf } from '../../state.ts'
import { countNew, loadUnreadCounts } from '../../unread.ts'
import { threadCoach } from '../../write-to-trainee.ts'

interface PrivateThread extends Thread {
  readonly client: string
  readonly coach: string
}

const threads = new Map<string, PrivateThread>()

/** Returns the trainee's chat with their current coach. A trainee who changes coaches starts a new chat. */
export function threadWith(client: string): PrivateThread {
  const coach = threadCoach(client)
  const key = `${coach} ${client}`
  const thread = threads.get(key) ?? newThread(client, coach)
  threads.set(key, thread)
  return thread
}

function newThread(client: string, coach: string): PrivateThread {
  return {
    ...privateRows(
      coach,
      () => panel.coachEmail,
      () => client,
    ),
    client,
    coach,
    get me() {
      return panel.coachEmail
    },
    words: coachWords,
    sent: ({ content }) => sendPush([client], `💬 הודעה חדשה מ${coachNameFor(client)}`, inShort(content)),
    async refused({ code, message }, say) {
      if (code !== '42501' && !/policy|permission/i.test(message)) return
      if (isDeputyFor(client)) say('אין הרשאה לשלוח — בודק למה…')
      else {
        await checkOpenTrainee()
        if (!traineeOf(client)) return say(coachWords.notSent(NO_ACCESS))
      }
      const missing = await missingRight(client)
      if (missing) say(missing)
    },
  }
}

/** Says which right the coach lacks to write to the trainee, or that none is missing. Null if the check failed. */
async function missingRight(client: string): Promise<string | null> {
  const { data } = await sb.rpc('deputy_selftest', { p_client: client })
  if (!data) return null
  const missing = data.find(({ תוצאה: isThere }) => !isThere)
  if (!missing) return 'ההרשאות תקינות — נסה לרענן את הדף (🔄)'
  return `חסר: ${[missing.בדיקה, missing.פרטים].filter(Boolean).join(' · ')}`
}

/** Shortens a message for a push notification. Spreading keeps emoji whole. */
export const inShort = (content: Message['content']): string =>
  content ? [...content].slice(0, 80).join('') : '📎 קובץ'

let stopListening: (() => void) | null = null

/** Follows a chat until another one is opened. Calls `heard` when the trainee writes or a meeting changes. */
export function openThread(client: string, heard: () => void): void {
  const thread = threadWith(client)
  const stopPrevious = stopListening
  // The messages load at once, because the connection is already open: the panel listens for messages to its coach.
  stopListening = sb.listen(
    `coach-chat-${client}`,
    'messages',
    { coach_email: thread.coach },
    (row) => {
      if (row.client_email !== client) return
      addMessage(thread, row)
      const isAnswer = row.sender_email !== client
      if (isAnswer && !row.is_automatic) endAlarms(client)
      if (!isAnswer && thread.coach !== panel.coachEmail) countNew(row)
      // Meetings may be set by a deputy, or on another device.
      if (!isAnswer || isMeetingMessage(row.content)) heard()
    },
    () => {
      void messages.load(thread)
      // Messages to a senior coach aren't counted as they arrive, and only a counted message can be marked as read.
      if (thread.coach !== panel.coachEmail) loadUnreadCounts()
    },
  )
  stopPrevious?.()
}

/** Deletes the chat for both sides. Returns null, or why it failed. */
export async function clearThread(thread: PrivateThread): Promise<string | null> {
  const { coach, client } = thread
  const deletion = sb.from('messages').delete().eq('coach_email', coach).eq('client_email', client)
  const { data, error } = await deletion.returning('id')
  if (error) return error.message
  // No row was deleted: the chat was already empty, or this coach may not clear it.
  if (!data.length && (await messages.load(thread))?.length !== 0) return NO_ACCESS
  messages.change(thread, () => [])
  return null
}
