/**
 * The parts of a chat: a coach with two trainees, and the group as a trainee sees it. Messages aren't sent anywhere.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { sb } from '../../backend.ts'
import { boardCard, bubble, sender } from '../../shared/chat/bubble.ts'
import { composer } from '../../shared/chat/composer.ts'
import { messageList } from '../../shared/chat/list.ts'
import { isBoard, type Message } from '../../shared/chat/message.ts'
import { messages, type Thread } from '../../shared/chat/thread.ts'
import { coachWords, traineeWords } from '../../shared/chat/words.ts'
import { dayMonth, time } from '../dates.ts'
import { changed } from '../draw.ts'
import { tabs } from '../tabs.ts'

const COACH = 'roni@example.test'
const DANA = 'dana.mizrahi@example.test'
const ITAY = 'itay@example.test'

/** Chats show only uploaded files. These are files of the site itself, so the address leads back out of the uploads. */
const address = (path: string) => `${location.origin}/storage/v1/public/../../../${path}`
/**
 * The id of the newest row, shared by all chats. The two example lists below use up 1 to 13 while
 * the module loads, so the first stored message makes `line` count 14.
 */
let last = 0
/**
 * The rising id also sets the time, so rows made in order are seven minutes apart. Id 1 is (60 −
 * 1) × 7 = 413 minutes old when the module loads, and id 9 is 357. `more` is spread last and can
 * replace any of these defaults.
 */
const line = (sender_email: string, content: string | null, more: Partial<Message> = {}): Message => ({
  id: ++last,
  sender_email,
  content,
  file_url: null,
  file_name: null,
  created_at: new Date(Date.now() - (60 - last) * 7 * 60_000).toISOString(),
  ...more,
})

/**
 * Oldest first, because `line` dates rows in the order of its calls. `read` relies on this when it
 * reverses them.
 */
const withDana = [
  line(DANA, 'היי רוני, הכתף קצת מציקה בלחיצות מעל הראש. להמשיך?'),
  line(COACH, 'לא מעל הראש השבוע.\nבמקום זה לחיצת חזה בשיפוע, 3 סטים של 10, בלי להגיע לכשל.'),
  line(DANA, null, { file_url: address('x/1_42s_voice-note.webm'), file_name: 'voice-note.webm' }),
  line(DANA, '🎥 תיעוד סט לבדיקה — סקוואט (יום ב׳)', {
    file_url: address(new URL('../../../example/videos/squat.mp4', import.meta.url).pathname.slice(1)),
    file_name: 'סקוואט.mp4',
  }),
  line(COACH, 'העומק מצוין. הברכיים החוצה בעלייה 👌'),
  line(DANA, null, { file_url: address('icons/icon-512.png'), file_name: 'ארוחת צהריים.png' }),
  line(COACH, 'אפשר להחליף את האורז בבורגול באותה כמות.', { is_ai_reply: true }),
  line(DANA, 'הבדיקות מהרופא', {
    file_url: address('x/-----.pdf'),
    file_name: 'בדיקות דם — מרץ 2026 — דנה מזרחי.pdf',
  }),
  line(DANA, null, { file_url: 'javascript:alert(1)', file_name: 'לא קישור.pdf' }),
]
/**
 * Continues the same count, with ids 10 to 13. Each row brings its own `sender_name`, which the
 * rows of the chat above leave out.
 */
const group = [
  line(COACH, 'בוקר טוב לכולם! השבוע שמים דגש על שינה 😴', { sender_name: 'רוני לביא' }),
  line(ITAY, '7 שעות, שיא אישי', { sender_name: 'איתי בן־שושן־אברהמוביץ׳ מקריית־ביאליק' }),
  line(ITAY, '🏆 @איתי פרץ שבר שיא בסקוואט!\n120 ק"ג × 5 <b>💪</b>', { sender_name: 'טבלת השיאים' }),
  line(DANA, 'אלוף!!', { sender_name: 'דנה מזרחי' }),
]

/**
 * The keys must match those of `threads`, because `chosen` looks up both. Their order here is the
 * order of the tabs.
 */
const chats = { dana: 'דנה מזרחי', itay: 'איתי פרץ', group: 'הקבוצה' }
type Chat = keyof typeof chats
/**
 * Null until the session is known. Until then `chat` draws the tabs without messages or a
 * composer.
 */
let threads: Record<Chat, Thread> | null = null
let chosen: Chat = 'dana'

/** Sends as the signed-in user, if there is one: files can only be uploaded to that user's own folder. */
async function begin(): Promise<void> {
  const session = await sb.auth.session()
  // `writer` is the example person whose side of the chat is shown. The rows of that person count
  // as the user's own.
  const thread = (rows: Message[], writer: string, words = coachWords): Thread => {
    const me = session?.email ?? writer
    return {
      me,
      words,
      async read() {
        // Puts the user's address on the writer's rows. Otherwise `lineView`, which compares each
        // sender with `me`, would show a signed-in user no message as their own.
        const own = rows.map((row) => (row.sender_email === writer ? { ...row, sender_email: me } : row))
        // Gives the newest row first. `reverse` works in place, but `map` has just made a new
        // array, so `rows` keeps its order for the next read.
        return { data: own.reverse(), error: null }
      },
      // Only returns the written message and doesn't add it to `rows`, so another `read` gives the
      // same examples as before.
      async store(written) {
        await new Promise((done) => setTimeout(done, 300))
        // `created_at` comes last to replace the time from `line`, which would date id 14 back by
        // 46 × 7 = 322 minutes.
        return {
          data: [{ ...line(me, null), ...written, created_at: new Date().toISOString() }],
          error: null,
        }
      },
    }
  }
  // The first two are seen by the coach, the group by a trainee. The second has no rows, which
  // shows the text for an empty chat.
  threads = {
    dana: thread(withDana, COACH),
    itay: thread([], COACH),
    group: thread(group, DANA, traineeWords),
  }
  // Loads all three at once, not just the chosen one, since choosing a tab only sets `chosen` and
  // draws again.
  for (const thread of Object.values(threads)) void messages.load(thread)
  changed()
}

export const chat = (): TemplateResult => {
  // A render can't wait for the session, so this one goes on without threads, and `begin` calls
  // `changed` when they exist.
  if (!threads) void begin()
  const thread = threads?.[chosen]
  return html`
    <main class="page" style="--width: 640px">
      ${tabs({
        label: 'שיחה',
        chosen,
        choices: Object.entries(chats) as [Chat, string][],
        choose: (next) => {
          chosen = next
          changed()
        },
      })}
      <section class="card">
        ${
          thread
            ? messageList(thread, {
                label: chats[chosen],
                empty: 'אין הודעות עדיין',
                line: (row) => lineView(row, thread),
                days: chosen === 'group',
              })
            : nothing
        }
        ${
          thread
            ? composer(
                thread,
                chosen === 'group'
                  ? { hint: 'הודעה לקבוצה...', send: '↑' }
                  : { hint: 'כתוב הודעה למתאמן...', send: html`<span class="only-desk">שלח</span> ←` },
              )
            : nothing
        }
      </section>
    </main>`
}

/**
 * Board rows leave first, whoever sent them. In the group, other people's messages get a sender
 * above, and the user's own get a tick after the time. A chat with one trainee shows the date too
 * and turns `reviews` on.
 */
function lineView(row: Message, { me }: Thread): TemplateResult {
  if (isBoard(row)) return boardCard(row)
  const isOwn = row.sender_email === me
  const inGroup = chosen === 'group'
  return bubble(row, {
    isOwn,
    below: inGroup
      ? `${time(row.created_at)}${isOwn ? ' ✓' : ''}`
      : `${dayMonth(row.created_at)} · ${time(row.created_at)}`,
    above: inGroup && !isOwn ? sender(row) : undefined,
    reviews: !inGroup,
  })
}
