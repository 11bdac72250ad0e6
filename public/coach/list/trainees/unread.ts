/**
 * Unread chat messages of the trainees: counted when the list loads, then kept up as messages arrive.
 * When the coach last saw a chat is known to this device only.
 */
import { sb } from '../../../backend.ts'
import { remember, remembered } from '../../../device/memory.ts'
import { made, reading } from '../../../rows/reading.ts'
import { panel, team } from '../../state.ts'
import { myThreadCoaches } from '../../talk/chat/thread-coach.ts'
import { countUnread } from './unread-count.ts'

const seenKey = () => `ql_coach_chatseen_${panel.coachEmail}`

/** By trainee: the time at which the coach last saw his chat. */
function getChatSeen(): Record<string, string> {
  try {
    const seen: unknown = JSON.parse(remembered(seenKey()) ?? '{}')
    return seen && typeof seen === 'object' ? (seen as Record<string, string>) : {}
  } catch {
    return {}
  }
}

/** By trainee: how many he has not seen. */
const clientUnread = reading(async (_: typeof panel) => {
  const shown = await team.answer(panel) // he reads in their threads, too
  if (shown.error) return shown
  return made(
    await sb
      .from('messages')
      .select('client_email,sender_email,created_at')
      .in('coach_email', myThreadCoaches())
      .order('created_at', 'desc')
      .limit(1000),
    (messages): ReadonlyMap<string, number> => countUnread(messages, getChatSeen()),
  )
})

export const unreadOf = (email: string): number => clientUnread.of(panel)?.get(email) ?? 0

/** Unread messages of everybody in the coach's list. Former trainees may have written too: their chats have no row there. */
export const unreadInList = (): number => panel.clients.reduce((sum, { email }) => sum + unreadOf(email), 0)

const count = (email: string, messages: number): void =>
  clientUnread.change(panel, (known) => new Map(known).set(email, messages))

/** Up to a message that stood in view, by the server's clock. Another tab may have shown a later one. */
export function markChatSeen(email: string, upTo: string): void {
  const seen = getChatSeen()
  if (!(Date.parse(seen[email] ?? '') > Date.parse(upTo)))
    remember(seenKey(), JSON.stringify({ ...seen, [email]: upTo }))
  if (unreadOf(email)) count(email, 0)
}

/** Under which address new rows are heard. He may change it. */
let heardAs = ''
let leave = () => {}

/** With each list of trainees that was read. */
export function loadUnreadCounts(): void {
  if (heardAs === panel.coachEmail) void clientUnread.load(panel)
  else setupGlobalMsgRealtime()
}

/**
 * The threads of a senior whose trainees he sees as a deputy are counted with the list only. What is
 * written in a conversation that stands in view is seen at once, and counts no longer.
 */
function setupGlobalMsgRealtime(): void {
  heardAs = panel.coachEmail
  const leaveFormer = leave
  leave = sb.listen(
    'coach-all-msgs',
    'messages',
    { coach_email: panel.coachEmail },
    (message) => {
      const trainee = message.client_email
      if (message.sender_email !== trainee) return
      count(trainee, unreadOf(trainee) + 1)
    },
    () => clientUnread.load(panel),
  )
  leaveFormer()
}
