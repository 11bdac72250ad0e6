/** The messages of the coach's group chat, and the number of unread ones. */
import { sb } from '../../../backend.ts'
import { groupRows } from '../../../shared/chat/rows.ts'
import { addMessage, messages, type Thread } from '../../../shared/chat/thread.ts'
import { unreadIn } from '../../../shared/chat/unread.ts'
import { coachWords } from '../../../shared/chat/words.ts'
import { toast } from '../../../ui/toast.ts'
import { panel } from '../../state.ts'
import { inShort } from '../chat/thread.ts'
import { groupCoach, pushToGroup } from './members.ts'

interface GroupThread extends Thread {
  /** The coach whose group it is. */
  readonly coach: string
}

const groups = new Map<string, GroupThread>()

/** Returns the group's chat. To write there, wait for `whenGroupKnown` first. */
export function groupThread(): GroupThread {
  const coach = groupCoach()
  const thread = groups.get(coach) ?? newThread(coach)
  groups.set(coach, thread)
  return thread
}

const newThread = (coach: string): GroupThread => ({
  coach,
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
    void pushToGroup(`👥 ${panel.coachName || 'מאמן'}`, inShort(content), coach)
  },
})

const listened = new WeakSet<Thread>()

/** The first call also listens for new messages. It loads again once connected, so that none is missed. */
export function readGroup(thread: GroupThread): void {
  const read = () => messages.load(thread)
  void read()
  if (listened.has(thread)) return
  listened.add(thread)
  sb.listen(
    `coach-grp-${panel.coachEmail}`,
    'group_messages',
    { coach_email: thread.coach },
    (row) => addMessage(thread, row),
    read,
  )
}

/** Returns the number of unread messages. It is 0 until the coach has opened the group on this page. */
export const groupUnread = (): number => unreadIn(groupThread()).length
