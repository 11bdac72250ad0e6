/** The group's conversation, and what of it came while nobody looked. */
import { sb } from '../../../backend.ts'
import { groupRows } from '../../../shared/chat/rows.ts'
import { arrived, messages, type Thread } from '../../../shared/chat/thread.ts'
import { unreadIn } from '../../../shared/chat/unread.ts'
import { coachWords } from '../../../shared/chat/words.ts'
import { toast } from '../../../ui/toast.ts'
import { panel } from '../../state.ts'
import { inShort } from '../chat/thread.ts'
import { groupCoach, pushToAll } from './members.ts'

const groups = new Map<string, Thread>()

export function groupThread(): Thread {
  const coach = groupCoach()
  const thread = groups.get(coach) ?? newThread(coach)
  groups.set(coach, thread)
  return thread
}

const newThread = (coach: string): Thread => ({
  get me() {
    return panel.coachEmail
  },
  words: coachWords,
  ...groupRows(coach, 150, () => ({
    sender_email: panel.coachEmail,
    sender_name: panel.coachName || 'מאמן',
  })),
  sent({ content }) {
    toast('נשלח לקבוצה ✓')
    void pushToAll(`👥 ${panel.coachName || 'מאמן'}`, inShort(content))
  },
})

const listened = new WeakSet<Thread>()

/** Reads it, and from the first time on hears what is written in it: then it is read once more, when the line stands. */
export function readGroup(): void {
  const thread = groupThread()
  const read = () => messages.load(thread)
  void read()
  if (listened.has(thread)) return
  listened.add(thread)
  sb.listen(
    `coach-grp-${panel.coachEmail}`,
    'group_messages',
    { coach_email: groupCoach() },
    (row) => arrived(thread, row),
    read,
  )
}

/** Nothing counts before he has opened it once. */
export const groupUnread = (): number => unreadIn(groupThread())
