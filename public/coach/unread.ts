/** Counts trainees' unread chat messages when the list loads, and updates the counts as messages arrive. */
import { counted } from '../../domain/numbers.ts'
import { sb } from '../backend.ts'
import { whenOnline } from '../device/connection.ts'
import { isTemporary } from '../rows/answers.ts'
import { mapAnswer, reading } from '../rows/reading.ts'
import type { Message } from '../shared/chat/message.ts'
import { endAlarms } from './notices.ts'
import { panel } from './state.ts'

/** Ends when the server knows which chats this page has shown. */
let telling: Promise<unknown> = Promise.resolve()

interface Unread {
  count: number
  /** When the first unread message was written. */
  since: string
}

/** The unread messages from each trainee, by email. */
const clientUnread = reading(async (_: typeof panel) => {
  await telling
  return mapAnswer(
    await sb.rpc('unread_messages', {}),
    (all): ReadonlyMap<string, Unread> => new Map(Object.entries(all as Record<string, Unread>)),
  )
})

export const unreadOf = (email: string): number => clientUnread.of(panel)?.get(email)?.count ?? 0
export const unreadSince = (email: string): string | undefined => clientUnread.of(panel)?.get(email)?.since

export const unreadText = (count: number): string => counted(count, 'הודעה אחת שלא נקראה', 'הודעות שלא נקראו')

/** Unread messages from everyone on the list. Former trainees may write too, but have no row there to show it. */
export const unreadInList = (): number => panel.clients.reduce((sum, { email }) => sum + unreadOf(email), 0)

const count = (email: string, count: number, since: string): void =>
  clientUnread.change(panel, (known) => new Map(known).set(email, { count, since }))

function tellSeen(email: string, until: string): void {
  telling = telling.then(async () => {
    const { error } = await sb.rpc('see_chat', { p_client: email, p_until: until })
    if (error && isTemporary(error)) whenOnline(() => tellSeen(email, until))
  })
}

/** Returns which of a chat's messages are unread, or undefined while that is unknown. */
export function unreadAmong(rows: readonly Message[], email: string): readonly Message[] | undefined {
  if (!clientUnread.of(panel)) return undefined
  const since = unreadOf(email) ? Date.parse(unreadSince(email)!) : Number.POSITIVE_INFINITY
  return rows.filter((row) => row.sender_email === email && Date.parse(row.created_at) >= since)
}

/**
 * Marks messages as seen, on all devices. `until`: the server's time of the last one that could be read. `left`: those
 * after it that are still unread.
 */
export function markChatSeen(email: string, until: string, left: readonly Message[] = []): void {
  tellSeen(email, until)
  // Even if nothing changes: a request that is on its way counts these messages, and this change repeats it.
  count(email, left.length, left[0]?.created_at ?? until)
}

/** The coach's email for which new messages are received. It differs from the current one after a change of address. */
let listeningAs = ''
let stopListening = () => {}

/** Call whenever the list of trainees has loaded. */
export function loadUnreadCounts(): void {
  if (listeningAs === panel.coachEmail) void clientUnread.load(panel)
  else listenForMessages()
}

/** Counts a trainee's new message. */
export function countNew(message: { client_email: string; created_at: string }): void {
  const trainee = message.client_email
  const before = unreadOf(trainee)
  count(trainee, before + 1, (before && unreadSince(trainee)) || message.created_at)
}

/** Counts new messages as they arrive. Those to a senior coach are counted when the list loads, and in the open chat. */
function listenForMessages(): void {
  listeningAs = panel.coachEmail
  const stopPrevious = stopListening
  stopListening = sb.listen(
    'coach-all-msgs',
    'messages',
    { coach_email: panel.coachEmail },
    (message) => {
      const trainee = message.client_email
      if (message.sender_email === trainee) return countNew(message)
      if (!message.is_automatic) endAlarms(trainee)
      if (unreadOf(trainee)) void clientUnread.load(panel) // perhaps answered on another device
    },
    () => clientUnread.load(panel),
  )
  stopPrevious()
}
