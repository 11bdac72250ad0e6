/** What came into a conversation since somebody last had it before his eyes, as far as this page knows. */
import { recordOf } from '../../ui/sections.ts'
import { messages, type Thread } from './thread.ts'

/** The newest line that was seen. Null: nothing was read yet. */
const seenOf = recordOf((_thread: Thread): { newest: number | null } => ({ newest: null }))

/** What is there now counts as seen: only what comes from here on is new. */
export function seeAll(thread: Thread): void {
  seenOf(thread).newest = messages.of(thread)?.at(-1)?.id ?? 0
}

export function unreadIn(thread: Thread): number {
  const rows = messages.of(thread)
  if (!rows) return 0
  // What is there when it is first read is no news, however late that comes.
  if (seenOf(thread).newest === null) seeAll(thread)
  const newest = seenOf(thread).newest!
  return rows.filter(({ id, sender_email }) => id > newest && sender_email !== thread.me).length
}
