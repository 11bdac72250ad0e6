/** The coach's group chat with all trainees. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { shownName } from '../../../../domain/address.ts'
import { mapAnswer, reading } from '../../../rows/reading.ts'
import { boardCard, bubble, sender } from '../../../shared/chat/bubble.ts'
import { composer } from '../../../shared/chat/composer.ts'
import { messageList } from '../../../shared/chat/list.ts'
import { isBoard, type Message } from '../../../shared/chat/message.ts'
import type { Thread } from '../../../shared/chat/thread.ts'
import { markSeen, unreadIn } from '../../../shared/chat/unread.ts'
import { openChatWindow, pollWhileOpen } from '../../../shared/chat/window.ts'
import { time } from '../../../ui/dates.ts'
import { update } from '../../../ui/draw.ts'
import { selectInput } from '../../../ui/field.ts'
import { choice } from '../../../ui/tabs.ts'
import { selectSection } from '../../select-client.ts'
import { panel } from '../../state.ts'
import { forWriters, openPushOverlay } from '../broadcast/overlay.ts'
import './group.css'
import { whenGroupKnown } from './members.ts'
import { offerNames } from './mention.ts'
import { groupThread, readGroup } from './thread.ts'
import { checkAndSendWeeklySummary } from './weekly-summary.ts'

/** One opening of the window. */
interface Opening {
  /**
   * With 'specific', the list of trainees takes the place of the composer, so nothing can be
   * written to the group by mistake.
   */
  target: 'all' | 'specific'
}

/** The group that a window shows. It never changes while the window is open: the coach may be writing to it. */
const shownGroup = reading(async (_opening: Opening) =>
  mapAnswer(await whenGroupKnown(), () => {
    // Must run after `whenGroupKnown`, because `groupThread` picks the group from the panel's
    // trainees and rights as they are at that moment.
    const thread = groupThread()
    readGroup(thread)
    return thread
  }),
)

/**
 * The new `opened` object is both the key for `shownGroup` and the holder of the chosen target. So
 * each opening determines the group anew and starts with writing to everybody.
 */
export function openGroupChat(): void {
  const opened: Opening = { target: 'all' }
  async function choose(email: string) {
    // The window is closed before the trainee's chat is opened, and the text field gets the focus
    // only if that chat was really selected. `dialog` is declared further down, which works
    // because `choose` runs only once the window is drawn.
    await dialog.close()
    if (await selectSection(email, 'chat'))
      document.querySelector<HTMLElement>('#chat textarea')?.focus({ preventScroll: true })
  }
  const dialog = openChatWindow('הקבוצה שלי', {
    head: () => ({
      title: 'הקבוצה שלי',
      note: 'כל המתאמנים',
      sign: '👥',
      isGroup: true,
      tools: html`<button type="button" class="button bare" title="שלח התראת Push לכולם" @click=${openPushOverlay}>📣 Push</button>`,
    }),
    body: () =>
      shownGroup.view(opened, 'הקבוצה לא נטענה', (thread) => [
        messageList(thread, {
          label: 'הקבוצה שלי',
          empty: 'אין הודעות בקבוצה עדיין',
          line: (row) => line(row, thread),
          days: true,
          unread: () => unreadIn(thread),
          seen: (upTo) => markSeen(thread, upTo),
        }),
        forWriters(() => [targetRow(opened, choose), opened.target === 'all' ? write(thread) : nothing]),
      ]),
  })
  // The load starts after the window is open, and `body` shows its progress or failure through
  // `shownGroup.view`.
  void shownGroup.load(opened)
  pollWhileOpen(dialog, () => {
    // There is no thread until the group is known, so earlier polls do nothing. After that, each
    // poll loads the messages again, while `readGroup` makes sure that the thread is listened to
    // only once.
    const thread = shownGroup.of(opened)
    if (thread) readGroup(thread)
  })
  // Not awaited, so the chat doesn't wait for it. A summary that gets posted is added to the
  // group's thread and so appears in this window.
  void checkAndSendWeeklySummary()
}

function line(row: Message, { me }: Thread): TemplateResult {
  // Must come before the check for own messages: the weekly summary is stored with the coach's
  // address as sender and would otherwise be drawn as the coach's own bubble.
  if (isBoard(row)) return boardCard(row)
  // `me` is the signed-in coach, not the group's owner. For a deputy in the senior coach's group,
  // the senior's messages are therefore shown with their sender's name.
  const isOwn = row.sender_email === me
  return bubble(row, {
    isOwn,
    above: isOwn ? undefined : sender(row),
    below: `${time(row.created_at)}${isOwn ? ' ✓' : ''}`,
    onlyPictures: true,
  })
}

/** Lets the coach write to everybody or choose one trainee, which opens their private chat instead. */
const targetRow = (opened: Opening, choose: (email: string) => unknown): TemplateResult => html`
  <div class="row wrap send-to">
    ${choice<Opening['target']>({
      label: 'שלח אל:',
      chosen: opened.target,
      choices: [
        ['all', '👥 כולם'],
        ['specific', '👤 מתאמן ספציפי'],
      ],
      choose: (target) => update(opened, { target }),
    })}
    ${
      opened.target === 'specific' && panel.clients.length
        ? selectInput({
            label: 'בחר מתאמן מהרשימה כדי לפתוח איתו שיחה',
            value: '',
            choices: [
              ['', '— בחר מתאמן —'],
              ...panel.clients.map((one) => [one.email, shownName(one)] as const),
            ],
            change: (email) => email && choose(email),
          })
        : nothing
    }
  </div>`

const write = (thread: Thread): TemplateResult =>
  composer(thread, {
    hint: 'הודעה לכל הקבוצה...',
    send: '↑',
    silent: true,
    // A picked name is written into this thread's draft, so `offerNames` needs the same thread as
    // the composer.
    typed: (field) => offerNames(thread, field),
  })
