/** Counts trainees' unread chat messages when the list loads, and updates the counts as messages arrive. */
import { sb } from '../backend.ts'
import { whenOnline } from '../device/connection.ts'
import { isTemporary } from '../rows/answers.ts'
import { mapAnswer, reading } from '../rows/reading.ts'
import { panel } from './state.ts'

/** Ends when the server knows which chats this page has shown. */
let telling: Promise<unknown> = Promise.resolve()

/** By email: the number of unread messages from each trainee. */
const clientUnread = reading(async (_: typeof panel) => {
  await telling
  return mapAnswer(
    await sb.rpc('unread_messages', {}),
    (counts): ReadonlyMap<string, number> => new Map(Object.entries(counts as Record<string, number>)),
  )
})

export const unreadOf = (email: string): number => clientUnread.of(panel)?.get(email) ?? 0

/** Unread messages from everyone on the list. Former trainees may write too, but have no row there to show it. */
export const unreadInList = (): number => panel.clients.reduce((sum, { email }) => sum + unreadOf(email), 0)

const count = (email: string, messages: number): void =>
  clientUnread.change(panel, (known) => new Map(known).set(email, messages))

/** Marks messages as seen, on all devices. `until`: the server's time of the last visible one. */
export function markChatSeen(email: string, until: string): void {
  telling = telling.then(async () => {
    const { error } = await sb.rpc('see_chat', { p_client: email, p_until: until })
    if (error && isTemporary(error)) whenOnline(() => markChatSeen(email, until))
  })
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
      if (message.sender_email === trainee) count(trainee, unreadOf(trainee) + 1)
      else if (unreadOf(trainee)) void clientUnread.load(panel) // perhaps answered on another device
    },
    () => clientUnread.load(panel),
  )
  stopPrevious()
}
