/**
 * Counts trainees' unread chat messages when the list loads, and updates the counts as messages arrive. Only this
 * device knows when the coach last saw a chat.
 */
import { sb } from '../backend.ts'
import { parsed, remember, remembered } from '../device/memory.ts'
import { mapAnswer, reading } from '../rows/reading.ts'
import { panel } from './state.ts'

const seenKey = () => `ql_coach_chatseen_${panel.coachEmail}`

/** By email: when the coach last saw each trainee's chat. */
const getChatSeen = (): Record<string, string> => parsed(remembered(seenKey())) ?? {}

/** By email: the number of unread messages from each trainee. */
const clientUnread = reading(async (_: typeof panel) => {
  const key = `ql_coach_chatsince_${panel.coachEmail}`
  const answer = await sb.rpc('unread_messages', { p_seen: getChatSeen(), p_since: remembered(key) })
  return mapAnswer(answer, (counted): ReadonlyMap<string, number> => {
    if (!remembered(key)) remember(key, counted!.since!)
    return new Map(Object.entries(counted!.unread as Record<string, number>))
  })
})

export const unreadOf = (email: string): number => clientUnread.of(panel)?.get(email) ?? 0

/** Unread messages from everyone on the list. Former trainees may write too, but have no row there to show it. */
export const unreadInList = (): number => panel.clients.reduce((sum, { email }) => sum + unreadOf(email), 0)

const count = (email: string, messages: number): void =>
  clientUnread.change(panel, (known) => new Map(known).set(email, messages))

/** Marks messages as seen. `upTo`: the server's time of the last visible one. Another tab may have shown later ones. */
export function markChatSeen(email: string, upTo: string): void {
  const seen = getChatSeen()
  if (!(Date.parse(seen[email] ?? '') > Date.parse(upTo)))
    remember(seenKey(), JSON.stringify({ ...seen, [email]: upTo }))
  count(email, 0) // even if it is 0: a request that is on its way counts these messages, and this change repeats it
}

/** The coach's email for which new messages are received. It differs from the current one after a change of address. */
let listeningAs = ''
let stopListening = () => {}

/** Call whenever the list of trainees has loaded. */
export function loadUnreadCounts(): void {
  if (listeningAs === panel.coachEmail) void clientUnread.load(panel)
  else listenForMessages()
}

/**
 * Counts new messages as they arrive. Threads of a senior coach are counted only when the list loads. An open chat
 * marks its messages as seen, which resets its count.
 */
function listenForMessages(): void {
  listeningAs = panel.coachEmail
  const stopPrevious = stopListening
  stopListening = sb.listen(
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
  stopPrevious()
}
