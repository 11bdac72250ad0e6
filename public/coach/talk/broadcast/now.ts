/** The tab for a message to all trainees now: posts it in the group chat and sends it as a push notification. */
import { html, type TemplateResult } from 'lit-html'
import { currentDay } from '../../../../domain/calendar.ts'
import { sb } from '../../../backend.ts'
import { succeeded } from '../../../rows/answers.ts'
import { once } from '../../../rows/once.ts'
import { addMessage } from '../../../shared/chat/thread.ts'
import { press } from '../../../ui/button.ts'
import { update } from '../../../ui/draw.ts'
import { bindInput, textArea } from '../../../ui/field.ts'
import { status } from '../../../ui/loading.ts'
import { toast } from '../../../ui/toast.ts'
import { panel } from '../../state.ts'
import { groupMembers } from '../group/members.ts'
import { groupThread } from '../group/thread.ts'
import { canReachAllTrainees, type Scheduled, send } from './scheduled.ts'

/** The message being written. It survives closing the sheet, until it is sent. */
const draft = { text: '', isSending: false, isSent: false }

export const nowView = (): TemplateResult => html`
  ${textArea({
    label: 'הודעה לכל המתאמנים',
    placeholder: 'למשל: יש לך אימון היום — בהצלחה! 💪',
    rows: 5,
    ...bindInput(draft, 'text', show),
  })}
  <div class="sending">
    <button type="button" class="button main tall" @click=${press(sendBroadcastPush)}>
      ${draft.isSending ? 'שולח...' : '📣 שלח לכולם'}
    </button>
    ${status(draft.isSent ? '✓ נשלח!' : null, 'ok')}
  </div>`

const show = (change: Partial<typeof draft>): void => update(draft, change)

async function sendBroadcastPush(): Promise<void> {
  const { text } = draft
  if (!text.trim()) return
  show({ isSending: true, isSent: false })
  try {
    if (!(await canReachAllTrainees()))
      return toast('ההודעה לא נשלחה: רשימת המתאמנים לא נטענה. נסה שוב.', 'err')
    if (!groupMembers().length) return toast('אין מתאמנים', 'err')
    const stored = await store(text.trim())
    if (!succeeded(stored, 'ההודעה לא נשמרה')) return
    const [[row], [notice]] = stored.data
    addMessage(groupThread(), row!)
    if (draft.text === text) show({ text: '' })
    if (!(await ring(notice!))) return
  } finally {
    show({ isSending: false })
  }
  show({ isSent: true })
  setTimeout(() => show({ isSent: false }), 3000)
}

/** Posts a message in the group, together with its notification: if that doesn't reach everybody, the panel tries again. */
const store = (content: string) =>
  once(
    [
      sb
        .from('group_messages')
        .insert({
          coach_email: groupThread().coach,
          sender_email: panel.coachEmail,
          sender_name: panel.coachName || 'מאמן',
          content,
        })
        .returning(),
      sb
        .from('scheduled_messages')
        .insert({
          coach_email: panel.coachEmail,
          message: content,
          recurring: false,
          scheduled_time: 'now',
          is_posted: true,
        })
        .returning(),
    ],
    { name: 'broadcast', again: false },
  )

/** Sends the notification. Returns whether everybody has it. */
async function ring(notice: Scheduled): Promise<boolean> {
  const isSent = await send(notice, currentDay())
  if (isSent) toast('ההודעה נשלחה לכל המתאמנים ✓')
  else toast('ההודעה נכתבה בקבוצה, אבל ההתראה עוד לא הגיעה לכולם. הפאנל ימשיך לנסות.', 'info', { seconds: 6 })
  return isSent
}
