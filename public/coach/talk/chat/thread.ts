/** The private conversation of a trainee and his coach: one for as long as the panel is open, with what is typed in it. */
import { sb } from '../../../backend.ts'
import type { Message } from '../../../shared/chat/message.ts'
import { privateRows } from '../../../shared/chat/rows.ts'
import { arrived, messages, type Thread } from '../../../shared/chat/thread.ts'
import { coachWords } from '../../../shared/chat/words.ts'
import { sendPush } from '../../../shared/push/send-push.ts'
import { NO_ACCESS, refreshTrainees } from '../../edit-rights.ts'
import { isDeputyFor, nameFor, panel, traineeOf } from '../../state.ts'
import { missingRight } from './missing-right.ts'
import { threadCoach } from './thread-coach.ts'

interface PrivateThread extends Thread {
  readonly client: string
  readonly coach: string
}

const threads = new Map<string, PrivateThread>()

/** A trainee who got another coach has another conversation with him. */
export function threadWith(client: string): PrivateThread {
  const coach = threadCoach(client)
  const key = `${coach} ${client}`
  const thread = threads.get(key) ?? newThread(client, coach)
  threads.set(key, thread)
  return thread
}

const newThread = (client: string, coach: string): PrivateThread => ({
  client,
  coach,
  get me() {
    return panel.coachEmail
  },
  words: coachWords,
  ...privateRows(
    coach,
    () => panel.coachEmail,
    () => client,
  ),
  sent: ({ content }) => sendPush([client], `💬 הודעה חדשה מ${nameFor(client)}`, inShort(content)),
  async refused({ code, message }, say) {
    if (code !== '42501' && !/policy|permission/i.test(message)) return
    if (isDeputyFor(client)) say('אין הרשאה לשלוח — בודק למה…')
    else {
      await refreshTrainees()
      if (!traineeOf(client)) return say(coachWords.notSent(NO_ACCESS))
    }
    const missing = await missingRight(client)
    if (missing) say(missing)
  },
})

/** What a notice tells of a message. Half a letter would be no text. */
export const inShort = (content: Message['content']): string =>
  content ? [...content].slice(0, 80).join('') : '📎 קובץ'

let leave: (() => void) | null = null

/** Reads it, and hears what is written in it from now on, until another one is opened. `heard`: he wrote something. */
export function openThread(client: string, heard: () => void): void {
  const thread = threadWith(client)
  const leaveFormer = leave
  // The line is there already: the panel hears all that is written to its own coach.
  leave = sb.listen(
    `coach-chat-${client}`,
    'messages',
    { coach_email: thread.coach },
    (row) => {
      if (row.client_email !== client) return
      arrived(thread, row)
      if (row.sender_email === client) heard()
    },
    () => messages.load(thread),
  )
  leaveFormer?.()
}

/** Both sides lose it. Null: done; else why not. */
export async function clearThread(thread: PrivateThread): Promise<string | null> {
  const { coach, client } = thread
  const deletion = sb.from('messages').delete().eq('coach_email', coach).eq('client_email', client)
  const { data, error } = await deletion.returning('id')
  if (error) return error.message
  // Nothing was there any more, or it is not his to clear.
  if (!data.length && (await messages.load(thread))?.length !== 0) return NO_ACCESS
  messages.change(thread, () => [])
  return null
}
