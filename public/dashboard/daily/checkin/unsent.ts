/** What the trainee typed into a check-in before another device sent one. It can still go to the coach, in the chat. */
import { html, nothing } from 'lit-html'
import { refusal } from '../../../rows/answers.ts'
import { once } from '../../../rows/once.ts'
import { press } from '../../../ui/button.ts'
import { changed } from '../../../ui/draw.ts'
import { toast } from '../../../ui/toast.ts'
import { app, type Today } from '../../state.ts'
import { writeToCoach } from '../../talk/chat/write.ts'
import { forgetDraft } from './draft.ts'
import type { Checkin } from './week.ts'
import { unsentWords } from './words.ts'

/**
 * Compares the draft with the sent row and offers what differs, to send or to delete. The first
 * line of the words is the message's heading, so it is left out on screen but still goes to the
 * chat. Both ways end by clearing the draft, after which unsentWords gives null and the block
 * disappears.
 */
export function unsent(today: Today, sent: Checkin): unknown {
  const words = unsentWords(today, sent)
  if (!words) return nothing
  const [, ...typed] = words.split('\n')
  return html`
    <div class="stack unsent">
      <b>מה שמילאת כאן עוד לא נשלח</b>
      <p class="lines quiet" dir="auto">${typed.join('\n')}</p>
      <div class="buttons">
        <button class="button main" @click=${press(() => sendToChat(today, words))}>💬 שלח בצ'אט</button>
        <button class="button" @click=${() => drop(today)}>מחק</button>
      </div>
    </div>`
}

/**
 * Clears the draft only after the message is stored. On an error it returns first, so the words
 * stay and can be sent again.
 */
async function sendToChat(today: Today, content: string): Promise<void> {
  const answer = await once(writeToCoach(app.clientData!.coach_email!, { content }))
  if (answer.error) return toast(`שגיאה בשליחה — ${refusal(answer, 'לא נשלח')}`, 'err')
  drop(today)
  toast("נשלח בצ'אט ✓")
}

/**
 * Also drops the photos chosen for the form, since forgetDraft clears them too.
 */
function drop(today: Today): void {
  forgetDraft(today)
  changed()
}
