/** What came into a conversation since somebody last had it before his eyes, as far as this page knows. */
import { changed } from '../../ui/draw.ts'
import { recordOf } from '../../ui/sections.ts'
import { messages, type Thread } from './thread.ts'

/** The newest line that was seen. Null: nothing was read yet. */
const seenOf = recordOf((_thread: Thread): { newest: number | null } => ({ newest: null }))

/** What is there now counts as seen: only what comes from here on is new. Whoever shows a count of it follows. */
export function seeAll(thread: Thread): void {
  const hadUnread = unreadIn(thread) > 0
  seenOf(thread).newest = newestIn(thread)
  if (hadUnread) changed()
}

const newestIn = (thread: Thread): number => messages.of(thread)?.at(-1)?.id ?? 0

export function unreadIn(thread: Thread): number {
  const rows = messages.of(thread)
  if (!rows) return 0
  // What is there when it is first read is no news, however late that comes.
  const seen = seenOf(thread)
  seen.newest ??= newestIn(thread)
  const { newest } = seen
  return rows.filter(({ id, sender_email }) => id > newest && sender_email !== thread.me).length
}
