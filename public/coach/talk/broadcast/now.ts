/** The tab for a message to all trainees now: posts it in the group chat and sends it as a push notification. */
import { html, type TemplateResult } from 'lit-html'
import { storeMessage } from '../../../shared/chat/thread.ts'
import { press } from '../../../ui/button.ts'
import { update } from '../../../ui/draw.ts'
import { bindInput, textArea } from '../../../ui/field.ts'
import { status } from '../../../ui/loading.ts'
import { toast } from '../../../ui/toast.ts'
import { groupMembers, pushToAll } from '../group/members.ts'
import { groupThread } from '../group/thread.ts'
import { canReachAllTrainees, senderTitle } from './scheduled.ts'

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
    const line = { content: text.trim(), file_url: null, file_name: null }
    const { row, failure } = await storeMessage(groupThread(), line, 'broadcast')
    if (!row) return toast(`שגיאה: ${failure.message}`, 'err')
  } finally {
    show({ isSending: false })
  }
  show({ isSent: true, text: draft.text === text ? '' : draft.text })
  setTimeout(() => show({ isSent: false }), 3000)
  void ring(text.trim())
}

/** Trainees without notifications read the message in the group. The coach is warned only if nobody was notified. */
async function ring(text: string): Promise<void> {
  if (await pushToAll(senderTitle(), text)) toast('ההודעה נשלחה לכל המתאמנים ✓')
  else toast('ההודעה נכתבה בקבוצה, אבל ההתראות לא נשלחו', 'err')
}
