/**
 * Unread chat messages of the trainees: counted when the list loads, then kept up as messages arrive.
 * When the coach last saw a chat is known to this device only.
 */
import { sb } from '../../../backend.ts'
import { remember, remembered } from '../../../device/memory.ts'
import { changed } from '../../../ui/draw.ts'
import { panel } from '../../state.ts'
import { myThreadCoaches } from '../../team/deputies/threads.ts'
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

/** Up to a message that stood in view, by the server's clock; without one, all that there was. */
export function markChatSeen(email: string, upTo = new Date().toISOString()): void {
  if (panel.clientUnread.delete(email)) changed()
  remember(seenKey(), JSON.stringify({ ...getChatSeen(), [email]: upTo }))
}

export async function loadUnreadCounts(): Promise<void> {
  const { data } = await sb
    .from('messages')
    .select('client_email,sender_email,created_at')
    .in('coach_email', myThreadCoaches())
    .order('created_at', 'desc')
    .limit(1000)
  if (!data) return
  panel.clientUnread = countUnread(data, getChatSeen())
  changed()
}

let isListening = false

/**
 * Once a page. The threads of a senior whose trainees he sees as a deputy are counted with the list only. What is
 * written in a conversation that stands in view is seen at once, and counts no longer.
 */
export function setupGlobalMsgRealtime(): void {
  if (isListening) return
  isListening = true
  sb.listen(
    'coach-all-msgs',
    'messages',
    { coach_email: panel.coachEmail },
    (message) => {
      const trainee = message.client_email
      if (message.sender_email !== trainee) return
      panel.clientUnread.set(trainee, (panel.clientUnread.get(trainee) ?? 0) + 1)
      changed()
    },
    loadUnreadCounts,
  )
}
