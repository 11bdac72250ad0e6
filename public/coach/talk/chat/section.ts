/** The private chat on a trainee's card. Deputies use the senior coach's chat, but write under their own name. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { nameOf } from '../../../../domain/address.ts'
import { bubble } from '../../../shared/chat/bubble.ts'
import { composer } from '../../../shared/chat/composer.ts'
import { messageList } from '../../../shared/chat/list.ts'
import type { Message } from '../../../shared/chat/message.ts'
import { hasUnsent, messages, type Thread } from '../../../shared/chat/thread.ts'
import { coachNameOf } from '../../../shared/coach-names.ts'
import { textOf } from '../../../shared/meetings/notice.ts'
import { ask } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { dayMonth, time } from '../../../ui/dates.ts'
import { fold } from '../../../ui/fold.ts'
import { menuButton } from '../../../ui/menu.ts'
import { refreshSections, type Section } from '../../../ui/sections.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { mayEdit, requireEdit } from '../../edit-rights.ts'
import { traineeOf } from '../../state.ts'
import { markChatSeen, unreadAmong, unreadOf } from '../../unread.ts'
import { clearThread, openThread, threadWith } from './thread.ts'
import './chat.css'

export const chatSection: Section<Card> = {
  id: 'chat',
  jump: "💬 צ'אט",
  news: ({ email }) => unreadOf(email),
  entered: () => document.querySelector<HTMLElement>('#chat textarea')?.focus({ preventScroll: true }),
  view(card) {
    const thread = threadWith(card.email)
    const rows = messages.of(thread)
    return fold({
      id: 'chat',
      icon: '💬',
      title: html`צ'אט פרטי עם <bdi>${nameOf(card.trainee)}</bdi>`,
      summary: messages.gist(thread, (rows) => gist(rows.at(-1))),
      startsOpen: unreadOf(card.email) > 0 || hasUnsent(thread),
      editor: true,
      tools: rows?.length && mayEdit() && !card.isDeputy ? clearButton(card) : nothing,
      body: () => conversation(card),
    })
  },
  // The trainee's app also posts here what the trainee submits, such as a check-in. The card's other sections show that
  // data too, so they reload.
  load: (card) => openThread(card.email, () => refreshSections(card)),
}

const BOTH = 'מוחק אצל שני הצדדים'

/** Renders the button that clears the chat. On a phone the title needs the room, so the button is in a menu there. */
const clearButton = (card: Card): TemplateResult => html`
  <button class="button small bare only-desk" title=${BOTH} @click=${press(() => clearChatWithClient(card))}>🗑 נקה היסטוריה</button>
  <span class="only-phone">${menuButton("עוד על הצ'אט", () => [
    { icon: '🗑', label: 'נקה היסטוריה', hint: BOTH, danger: true, run: () => void clearChatWithClient(card) },
  ])}</span>`

const gist = (newest: Message | undefined): string =>
  newest ? textOf(newest) || `📎 ${newest.file_name ?? 'קובץ'}` : 'אין הודעות עדיין'

function conversation({ email, trainee }: Card): TemplateResult {
  const thread = threadWith(email)
  const unread = () => unreadAmong(messages.of(thread) ?? [], email)
  return html`
    <div class="stack private-chat" @focusin=${showWholeComposer}>
      ${messageList(thread, {
        label: `צ'אט פרטי עם ${nameOf(trainee)}`,
        empty: 'אין הודעות עדיין',
        line: (row) => line(row, thread),
        unread,
        seen: ({ id, created_at }) =>
          markChatSeen(
            email,
            created_at,
            unread()?.filter((row) => row.id > id),
          ),
      })}
      ${
        mayEdit()
          ? composer(thread, {
              hint: 'כתוב הודעה למתאמן...',
              send: '↑',
            })
          : nothing
      }
    </div>`
}

/**
 * Scrolls to the whole composer when a phone's keyboard shrinks the page, and when the field grows with its text.
 * Browsers show only the line with the cursor, and cut off the field's lower edge.
 */
function showWholeComposer({ target }: FocusEvent): void {
  const composer = (target as Element).closest('.chat-composer')
  const left = new AbortController()
  const show = () => composer?.scrollIntoView({ block: 'nearest' })
  addEventListener('resize', show, { signal: left.signal })
  target!.addEventListener('input', () => requestAnimationFrame(show), { signal: left.signal })
  target!.addEventListener('focusout', () => left.abort(), { once: true })
}

function line(row: Message, { me }: Thread): TemplateResult {
  const isOwn = row.sender_email === me
  const writer = isOwn
    ? nothing
    : html` · <bdi>${traineeOf(row.sender_email)?.name?.trim() || coachNameOf(row.sender_email)}</bdi>`
  return bubble(row, {
    isOwn,
    below: html`${dayMonth(row.created_at)} · ${time(row.created_at)}${writer}`,
    reviews: true,
  })
}

async function clearChatWithClient(card: Card): Promise<void> {
  if (!requireEdit()) return
  const question = `לנקות את כל היסטוריית הצ'אט עם המתאמן?
ההודעות יימחקו אצל שני הצדדים (גם אצלך וגם אצל המתאמן) — הפעולה אינה הפיכה.`
  if (!(await ask(question, { yes: 'נקה', danger: true }))) return
  const thread = threadWith(card.email)
  const newest = messages.of(thread)?.at(-1)
  const problem = await clearThread(thread)
  if (problem !== null) return toast(`שגיאה במחיקה: ${problem}`, 'err')
  if (newest) markChatSeen(card.email, newest.created_at)
  toast("היסטוריית הצ'אט נוקתה")
}
