/** Lets trainees report posts, block people, and unblock them. */
import { html, type TemplateResult } from 'lit-html'
import type { Answer } from '../../../../backend/client/client.ts'
import { sb } from '../../../backend.ts'
import { isThereAlready, succeeded } from '../../../rows/answers.ts'
import { reading } from '../../../rows/reading.ts'
import { authorOf, type Post } from '../../../shared/community/posts.ts'
import { ask } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { listRow } from '../../../ui/list-row.ts'
import { empty } from '../../../ui/loading.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { toast } from '../../../ui/toast.ts'
import { app, asTrainee } from '../../state.ts'
import './community.css'
import { loadFeed, reloadFeed } from './feed.ts'

/**
 * The chosen text itself goes into the report's `reason` column, so rewording an entry changes
 * what later reports store. The order affects only the numbers shown.
 */
const REPORT_REASONS = [
  'תוכן פוגעני או מעליב',
  'הטרדה או בריונות',
  'תוכן מיני',
  'ספאם או פרסומת',
  'מידע מטעה / מסוכן',
  'אחר',
]

/** Reports a post. The report doesn't repeat the author and the community, because the post has them. */
export async function reportPost(post: Post): Promise<void> {
  // Null means that the trainee cancelled or closed the sheet without a choice, so nothing is
  // sent.
  const reason = await askReason()
  if (!reason) return
  const report = { post_id: post.id, reporter_email: app.currentEmail, reason }
  const { error } = await sb.from('feed_reports').insert(report)
  // This check comes before the general one because a repeated report also arrives as an error. It
  // ends here, without the offer to block.
  if (isThereAlready(error)) return toast('כבר דיווחת על הפוסט הזה', 'info')
  if (error) return toast('הדיווח נכשל — נסה שוב', 'err')
  toast('✓ הדיווח נשלח. נטפל בו תוך 24 שעות')
  const question = 'הדיווח נשלח.\n\nלחסום גם את המשתמש הזה, כך שלא תראה יותר תוכן ממנו?'
  if (await ask(question, { yes: 'חסום' })) await block(post)
}

/**
 * Waits until the sheet has closed, however that happens, and then reads `chosen`. It stays null
 * unless a reason was pressed.
 */
async function askReason(): Promise<string | null> {
  let chosen: string | null = null
  // `choose(reason)` runs while the list is rendered and returns the click handler. The handler
  // may use `sheet`, declared further down, because it runs only after `openSheet` has returned.
  const choose = (reason: string | null) => () => {
    chosen = reason
    void sheet.close()
  }
  const sheet = openSheet(
    { title: 'דיווח על פוסט — מה הבעיה?' },
    html`
      <ol class="list report-reasons">${REPORT_REASONS.map(
        (reason, index) => html`
        <li><button class="item" @click=${choose(reason)}><span class="num quiet" aria-hidden="true">${index + 1}</span>${reason}</button></li>`,
      )}</ol>
      <button class="button tall wide" @click=${choose(null)}>ביטול</button>`,
  )
  await sheet.closed
  return chosen
}

export async function blockUser(post: Post): Promise<void> {
  const question = `לחסום את ${authorOf(post)}?\n\nלא תראה יותר פוסטים ממנו בקהילה. אפשר לבטל בכל עת.`
  if (await ask(question, { yes: 'חסום' })) await block(post)
}

/**
 * Asks nothing itself: both callers confirm with the trainee first.
 */
async function block(post: Post): Promise<void> {
  const blocks = sb.from('user_blocks')
  const { error } = await blocks.insert({ user_email: app.currentEmail, blocked_email: post.author_email })
  // Someone who is blocked already counts as a success, so the feed still reloads.
  if (error && !isThereAlready(error)) return toast('החסימה נכשלה', 'err')
  toast(`${authorOf(post)} נחסם 🚫`)
  // The feed drops blocked authors only while loading, so their posts stay visible until this has
  // run.
  await loadFeed()
}

interface Blocked {
  email: string
  /** The name on the person's latest post. */
  name?: string | null
}

/**
 * The parameter isn't read by the loader. It is the key under which `openBlockedList` loads, shows
 * and changes the list of one opening.
 */
const blocked = reading((_sheet: object) =>
  asTrainee(async (me): Promise<Answer<Blocked[]>> => {
    const blocks = await sb.from('user_blocks').select('blocked_email').eq('user_email', me).order('id')
    // Without addresses the second query is skipped. A failed first query passes its error on, and
    // an empty one gives an empty list.
    if (!blocks.data?.length) return blocks.error ? blocks : { data: [], error: null }
    const addresses = blocks.data.map(({ blocked_email }) => blocked_email)
    const posts = await sb
      .from('feed_posts')
      .select('author_email,author_name')
      .in('author_email', addresses)
      .order('created_at')
    // Posts come oldest first and a later entry of a Map replaces an earlier one: names A, then B,
    // for one address leave B. If this query fails, the Map is empty and the rows show addresses
    // only.
    const names = new Map(posts.data?.map(({ author_email, author_name }) => [author_email, author_name]))
    return { data: addresses.map((email) => ({ email, name: names.get(email) })), error: null }
  }),
)

const line = ({ email, name }: Blocked, lift: (email: string) => unknown): TemplateResult => {
  const address = html`<bdi dir="ltr">${email}</bdi>`
  return listRow({
    title: name ? html`<bdi>${name}</bdi>` : address,
    note: name ? address : undefined,
    actions: html`<button class="button small" @click=${press(() => lift(email))}>בטל חסימה</button>`,
  })
}

export function openBlockedList(): void {
  const opening = {}
  // Unblocks one person. If the request fails, the row stays in the list.
  const lift = async (email: string) => {
    const query = sb.from('user_blocks').delete().eq('user_email', app.currentEmail)
    // Both filters are needed: without the address, the query would delete all of the trainee's
    // blocks.
    if (!succeeded(await query.eq('blocked_email', email))) return
    toast('החסימה בוטלה')
    blocked.change(opening, (people) => people.filter((one) => one.email !== email))
    // The person's posts were left out at loading, so only a new reading brings them back. It does
    // nothing if the feed hasn't been loaded.
    reloadFeed()
  }
  openSheet({ title: 'משתמשים חסומים' }, () =>
    blocked.view(opening, 'הרשימה לא נטענה', (people) =>
      people.length
        ? html`<ul class="list">${people.map((one) => line(one, lift))}</ul>`
        : empty({ text: 'לא חסמת אף אחד.' }),
    ),
  )
  void blocked.load(opening)
}
