/** Knows the messages of a conversation that its reader has not seen yet. */
import { remember, remembered } from '../../device/memory.ts'
import { changed } from '../../ui/draw.ts'
import { recordOf } from '../../ui/sections.ts'
import type { Message } from './message.ts'
import { messages, type Thread } from './thread.ts'

/** Time of the newest message seen on this page, in ms since 1970. Null until messages were read. */
const seenOf = recordOf(({ kept }: Thread): { upTo: number | null } => {
  if (!kept) return { upTo: null }
  const known = remembered(kept.key)
  // Stored at once: by the next start, `before` will have moved past what is still unread now.
  if (known === null) remember(kept.key, kept.before)
  return { upTo: Date.parse(known ?? kept.before) }
})

/** Marks the messages up to this one as seen. */
export function markSeen(thread: Thread, upTo: Message): void {
  if (timeOf(upTo) <= seenUpTo(thread)) return
  seenOf(thread).upTo = timeOf(upTo)
  if (thread.kept) remember(thread.kept.key, upTo.created_at)
  changed()
}

export function unreadIn(thread: Thread): readonly Message[] {
  const upTo = seenUpTo(thread)
  return messages.of(thread)?.filter((row) => timeOf(row) > upTo && row.sender_email !== thread.me) ?? []
}

/** Another tab may have shown more than this page. */
function seenUpTo(thread: Thread): number {
  const seen = seenOf(thread)
  const newest = messages.of(thread)?.at(-1)
  seen.upTo ??= newest ? timeOf(newest) : 0
  const onDevice = thread.kept && remembered(thread.kept.key)
  return onDevice ? Math.max(seen.upTo, Date.parse(onDevice)) : seen.upTo
}

const timeOf = ({ created_at }: Message): number => Date.parse(created_at)
