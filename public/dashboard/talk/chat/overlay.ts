/** The trainee's chat with the coach, and with the coach's group of trainees. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { boardCard, bubble, sender } from '../../../shared/chat/bubble.ts'
import { composer } from '../../../shared/chat/composer.ts'
import { messageList } from '../../../shared/chat/list.ts'
import { isBoard, type Message } from '../../../shared/chat/message.ts'
import type { Thread } from '../../../shared/chat/thread.ts'
import { markSeen, unreadIn } from '../../../shared/chat/unread.ts'
import { mayLeaveRecording } from '../../../shared/chat/voice.ts'
import { openChatWindow, pollWhileOpen } from '../../../shared/chat/window.ts'
import { openLeague } from '../../../shared/league/league.ts'
import { initialsOf } from '../../../ui/avatar.ts'
import { time } from '../../../ui/dates.ts'
import { changed } from '../../../ui/draw.ts'
import { countMark } from '../../../ui/nav.ts'
import { tabs } from '../../../ui/tabs.ts'
import { coachOrOwner, hasCoach, isCoached, myCoach, noCoach } from '../../coach.ts'
import { type ChatTab, chats, chatWindow, refreshChatMessages, unreadMessages } from './threads.ts'

/**
 * Runs one chat window for two conversations, private and group. The chosen one is kept in a
 * module variable that the head and the body read at each drawing, so switching means setting it
 * and then calling `changed()`. Opening the chat also refreshes the messages, and goes on
 * refreshing them while the window is open. The words that differ between the conversations come
 * from one function, so the title, the hint and the empty text stay in step.
 */
function lookOf(tab: ChatTab) {
  const { name, to, group } = coachOrOwner()
  return tab === 'private'
    ? {
        title: name,
        note: "צ'אט פרטי",
        hint: `הודעה פרטית ${to}...`,
        empty: ['אין הודעות עדיין', 'שלח הודעה ראשונה 👋'],
      }
    : {
        title: 'הקבוצה',
        note: group,
        hint: 'הודעה לקבוצה...',
        empty: ['הקבוצה ריקה עדיין', 'היה הראשון לכתוב! 👋'],
      }
}

/**
 * Outlives the window, but `openChat` sets it each time: opening without an argument starts at the
 * private chat, even if the group was shown last.
 */
let activeChatTab: ChatTab = 'private'

/**
 * Also works while the window is open: it then switches the conversation and refreshes the
 * messages, but opens no second window.
 */
export function openChat(tab: ChatTab = 'private'): void {
  activeChatTab = tab
  changed()
  void refreshChatMessages()
  // Must come after the tab is set and redrawn, or a call for the group would do nothing in an
  // open window. Returning here also avoids a second round of polling.
  if (chatWindow.open?.isOpen) return
  chatWindow.open = openChatWindow('שיחות', { head, body, mayClose: mayLeaveRecording })
  pollWhileOpen(chatWindow.open, refreshChatMessages)
}

const head = () => {
  const { title, note } = lookOf(activeChatTab)
  const isGroup = activeChatTab === 'group'
  // The private chat shows the coach's initials, or a fixed letter if there are none.
  return {
    title,
    note,
    isGroup,
    sign: isGroup ? '👥' : initialsOf(myCoach()?.name) || 'מ',
  }
}

function body(): unknown {
  // Read once, so that the words, the messages and the callbacks of one drawing belong to the same
  // conversation.
  const tab = activeChatTab
  const { title, hint, empty } = lookOf(tab)
  // Undefined until the chats are there. The tabs are drawn all the same, and the list of messages
  // is left out.
  const thread = chats()?.[tab]
  const words = html`<p><b>${empty[0]}</b><small class="quiet">${empty[1]}</small></p>`
  return [
    tabs<ChatTab | 'league'>({
      label: 'שיחות',
      chosen: tab,
      choices: [
        ['private', html`👤 ${coachOrOwner().name} ${countMark(unreadMessages('private'))}`],
        ['group', html`👥 הקבוצה ${countMark(unreadMessages('group'))}`],
        ...(isCoached() ? [['league', '🏆 ליגה'] as const] : []),
      ],
      choose: switchChatTab,
    }),
    thread
      ? messageList(thread, {
          label: title,
          empty: hasCoach() ? words : nothing,
          line: (row) => line(row, thread, tab),
          days: true,
          unread: () => unreadIn(thread),
          seen: (upTo) => markSeen(thread, upTo),
        })
      : nothing,
    thread && hasCoach()
      ? composer(thread, { hint, send: '↑' })
      : html`<div class="row wrap">${noCoach()}</div>`,
  ]
}

/** Switches between the conversations. The league isn't one of them: it opens in its own dialog above. */
function switchChatTab(tab: ChatTab | 'league'): void {
  // Leaves `activeChatTab` as it is, so the conversation underneath stays chosen when the league
  // closes.
  if (tab === 'league') openLeague({ isTrainee: true })
  else activeChatTab = tab
  changed()
}

/** Renders a message. In the private chat, messages from the coach, a deputy and the automatic reply look the same. */
function line(row: Message, { me }: Thread, tab: ChatTab): TemplateResult {
  // Boards have a card of their own, whoever sent them, so they are sorted out before the sender
  // is compared.
  if (isBoard(row)) return boardCard(row)
  // Own messages get a check mark after the time. A sender is named only in the group, and only on
  // messages from others.
  const isOwn = row.sender_email === me
  return bubble(
    { ...row, is_ai_reply: false },
    {
      isOwn,
      above: tab === 'group' && !isOwn ? sender(row) : undefined,
      below: `${time(row.created_at)}${isOwn ? ' ✓' : ''}`,
    },
  )
}
