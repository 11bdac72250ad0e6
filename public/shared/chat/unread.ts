/** What came into a conversation since somebody last had it before his eyes, as far as this page knows. */
import { recordOf } from '../../ui/sections.ts'
import { messages, type Thread } from './thread.ts'

/** The newest line that was seen. Null: nothing counts yet. */
const seenOf = recordOf((_thread: Thread): { newest: number | null } => ({ newest: null }))

/** What is there now counts as seen: only what comes from here on is new. */
export function seeAll(thread: Thread): void {
  seenOf(thread).newest = messages.of(thread)?.at(-1)?.id ?? 0
}

export function unreadIn(thread: Thread): number {
  const { newest } = seenOf(thread)
  if (newest === null) return 0
  const rows = messages.of(thread) ?? []
  return rows.filter(({ id, sender_email }) => id > newest && sender_email !== thread.me).length
}
