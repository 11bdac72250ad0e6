/** The trainee's two conversations: with the coach, and in the coach's group. They are kept while the app is open. */
import { localPart } from '../../../../domain/address.ts'
import { sb } from '../../../backend.ts'
import { isInUse } from '../../../device/in-use.ts'
import type { Message } from '../../../shared/chat/message.ts'
import { groupRows, privateRows } from '../../../shared/chat/rows.ts'
import { addMessage, messages, type Thread } from '../../../shared/chat/thread.ts'
import { unreadIn } from '../../../shared/chat/unread.ts'
import { traineeWords } from '../../../shared/chat/words.ts'
import { isMeetingMessage, textOf } from '../../../shared/meetings/notice.ts'
import type { Dialog } from '../../../ui/dialog.ts'
import { recordOf } from '../../../ui/sections.ts'
import { coachOrOwner } from '../../coach.ts'
import { app, ownName, ownTrainee } from '../../state.ts'
import { initTrainee } from '../meetings/sync.ts'
import { notifyOfMessage } from '../notices/switch.ts'

export type ChatTab = 'private' | 'group'
type Threads = Readonly<Record<ChatTab, Thread>>

/** The chat's dialog, once it has been opened. */
export const chatWindow = { open: null as Dialog | null }

/** By the coach's email: a trainee who changes coaches gets new conversations. */
const byCoach = new Map<string, Threads>()

/** Returns null without a coach. Then no messages are loaded, and none can be sent. */
export function chats(): Threads | null {
  const coach = app.clientData?.coach_email
  if (!coach) return null
  const known = byCoach.get(coach) ?? {
    private: threadOf('private', coach, {
      words: traineeWords,
      ...privateRows(coach, () => app.currentEmail),
    }),
    group: threadOf('group', coach, {
      words: { ...traineeWords, notSent: () => 'ההודעה לא נשלחה לקבוצה — נסה שוב' },
      ...groupRows(coach, 100, () => ({ sender_email: app.currentEmail, sender_name: ownName() })),
    }),
  }
  byCoach.set(coach, known)
  return known
}

const threadOf = (tab: ChatTab, coach: string, rows: Omit<Thread, 'me' | 'kept'>): Thread => ({
  ...rows,
  get me() {
    return app.currentEmail
  },
  get kept() {
    return keptFor(tab, coach)
  },
})

/** On a new device, messages since the trainee's last visit count as new, or all since they were added. */
const keptFor = (tab: ChatTab, coach: string): Thread['kept'] => {
  const { last_seen, created_at } = app.clientData!
  return { key: `zv_chatseen_${tab}_${coach}_${app.currentEmail}`, before: last_seen ?? created_at }
}

/** The email under which the app listens for new messages. The coach may correct it. */
const listening = recordOf((_threads: Threads) => ({ as: '', leave: [] as (() => void)[] }))

/** Loads the messages and listens for new ones. Runs at the start and on each new day. */
export async function loadMessages(): Promise<void> {
  const threads = chats()
  if (!threads) return
  const line = listening(threads)
  if (line.as === app.currentEmail) return refreshChatMessages()
  const former = line.leave
  line.as = app.currentEmail
  const coach = app.clientData!.coach_email!
  // Others may write to the trainee too, such as the studio's owner or a former coach.
  const own = sb.listen(
    `prv-${app.currentEmail}`,
    'messages',
    { client_email: app.currentEmail },
    (row) => {
      if (row.coach_email !== coach) return
      addNewMessage(threads.private, row, `💬 הודעה חדשה מ${coachOrOwner().the}`, 'private')
      if (row.is_automatic) void ownTrainee.load(app) // after a reminder, the home screen shows the check-in
    },
    () => readAgain(threads.private),
  )
  const ofAll = sb.listen(
    `grp-${coach}`,
    'group_messages',
    { coach_email: coach },
    (row) => addNewMessage(threads.group, row, `👥 ${senderOf(row)}`, 'group'),
    () => messages.load(threads.group),
  )
  line.leave = [own, ofAll]
  for (const leave of former) leave()
}

const senderOf = ({ sender_name, sender_email }: Message): string =>
  sender_name || localPart(sender_email ?? '') || 'הקבוצה'

function addNewMessage(thread: Thread, row: Message, title: string, tab: ChatTab): void {
  const isKnown = messages.of(thread)?.some(({ id }) => id === row.id)
  const isLookedAt = !document.hidden && chatWindow.open?.isOpen && isInUse()
  addMessage(thread, row)
  if (!isKnown && isMeetingMessage(row.content)) void initTrainee()
  if (isKnown || isLookedAt || row.sender_email === thread.me) return
  void notifyOfMessage(title, textOf(row) || '📎 קובץ', tab)
}

export async function refreshChatMessages(): Promise<void> {
  const threads = chats()
  if (threads) await Promise.all(Object.values(threads).map(readAgain))
}

/** Reloads a conversation. If a new message is about a meeting, the meetings on the home screen reload too. */
async function readAgain(thread: Thread): Promise<void> {
  const newest = messages.of(thread)?.at(-1)?.id
  const rows = await messages.load(thread)
  if (newest && rows?.some(({ id, content }) => id > newest && isMeetingMessage(content))) void initTrainee()
}

/** Counts the unread messages of one conversation, or of both. */
export function unreadMessages(tab?: ChatTab): number {
  const threads = chats()
  if (!threads) return 0
  const shown = tab ? [threads[tab]] : Object.values(threads)
  return shown.reduce((sum, thread) => sum + unreadIn(thread).length, 0)
}
