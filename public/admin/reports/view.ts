/** Community posts that somebody reported. The owner deletes a post or keeps it. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Tables } from '../../../backend/client/client.ts'
import { counted } from '../../../domain/numbers.ts'
import { isUploadedFile } from '../../../domain/uploaded-file.ts'
import { sb } from '../../backend.ts'
import { succeeded } from '../../rows/answers.ts'
import { mapAnswer, reading } from '../../rows/reading.ts'
import { ask } from '../../ui/ask.ts'
import { press } from '../../ui/button.ts'
import { dateTime } from '../../ui/dates.ts'
import { skeleton } from '../../ui/loading.ts'
import { recordOf } from '../../ui/sections.ts'
import { toast } from '../../ui/toast.ts'
import { nameAt, wholePage } from '../people.ts'
import { reports } from '../requests/waiting.ts'

/**
 * Groups the open reports by post and draws a card for each post, with buttons that keep or delete
 * it. The reports are one list for the whole page, while the posts are loaded for one opening of
 * the screen. Drawing compares the list of reports with the one it saw last and loads the posts
 * again if it is another array. A decision goes through `close`, which reloads the reports and so
 * can start the next load of posts.
 */
type Post = Tables['feed_posts']['row']
type Report = Tables['feed_reports']['row']

/** The reported posts that still exist, because a report outlives its post. `asked` has the ids that were looked up. */
const posts = reading(async (_opening: object) => {
  // Collected before the query is sent. A report that arrives during the query is therefore not in
  // `asked`, and its post isn't mistaken for a deleted one.
  const asked = new Set((reports.of(wholePage) ?? []).map(({ post_id }) => post_id))
  const found = await sb
    .from('feed_posts')
    .select()
    .in('id', [...asked])
  return mapAnswer(found, (rows) => ({ asked, rows }))
})
/** The reports whose posts were loaded. New ones may arrive while the screen is open. */
const readFor = recordOf((_opening: object) => ({ reports: null as unknown }))

/**
 * Lists are compared by identity, and the new one is noted before the load starts, so a redraw
 * during the load doesn't start another. Suppose `asked` is {5, 7}, only post 5 was found, and a
 * report on post 9 has just come in: 5 gets its full card, 7 the card of a deleted post, and 9 a
 * skeleton until the next load ends.
 */
export const reportsView = (opening: object): TemplateResult => html`
  <section class="card stack" id="reports">
    <h2>🚩 פוסטים שדווחו</h2>
    ${reports.view(wholePage, 'הדיווחים לא נטענו', (open) => {
      const read = readFor(opening)
      if (read.reports !== open) {
        read.reports = open
        void posts.load(opening)
      }
      if (!open.length) return html`<p class="quiet">אין דיווחים פתוחים</p>`
      const byPost = grouped(open)
      return posts.view(opening, 'הפוסטים לא נטענו', ({ asked, rows }) =>
        [...byPost].map(([id, ofPost]) => {
          if (!asked.has(id)) return skeleton(2)
          const post = rows.find((row) => row.id === id)
          return post ? reportedPost(post, ofPost) : deletedPost(id, ofPost)
        }),
      )
    })}
  </section>`

/**
 * The reports in a group share a post, so the first one names its author, even after the post is
 * gone. A group has at least one report, because `grouped` creates it with one.
 */
const author = (ofPost: readonly Report[]) => person(ofPost[0]!.post_author)

/**
 * The address is shown with or without a name, since `nameAt` finds none before the lists have
 * loaded or for people who have left.
 */
function person(address: string | null): TemplateResult {
  const name = nameAt(address)
  return html`${name ? html`<bdi>${name}</bdi> · ` : nothing}<bdi dir="ltr">${address}</bdi>`
}

const reportedPost = (
  { id, created_at, content, image_url }: Post,
  ofPost: readonly Report[],
): TemplateResult => html`
  <article class="card">
    <small class="quiet">${author(ofPost)} · ${dateTime(created_at)}</small>
    <p class="lines"><bdi>${content}</bdi></p>
    ${isUploadedFile(image_url) ? html`<img src=${image_url} alt="" loading="lazy">` : nothing}
    ${reasons(ofPost)}
    <div class="buttons">
      <button class="button" @click=${press(() => close(id, false))}>השאר וסגור דיווחים</button>
      <button class="button danger" @click=${press(() => close(id, true))}>מחק את הפוסט</button>
    </div>
  </article>`

/**
 * Passes `false` because there is no post left to remove, just its reports to close.
 */
const deletedPost = (id: number, ofPost: readonly Report[]): TemplateResult => html`
  <article class="card">
    <small class="quiet">${author(ofPost)}</small>
    <p class="quiet">הפוסט כבר נמחק</p>
    ${reasons(ofPost)}
    <div class="buttons"><button class="button" @click=${press(() => close(id, false))}>סגור דיווחים</button></div>
  </article>`

const reasons = (ofPost: readonly Report[]): TemplateResult => html`
  <ul class="list">${ofPost.map(({ reason, reporter_email }) => html`<li class="item"><span class="text"><bdi>${reason}</bdi><small>${person(reporter_email)}</small></span></li>`)}</ul>`

/**
 * A Map keeps the order of insertion, so posts stand in the order of their first report. Reports
 * on posts 7, 3 and 7 give 7 with two rows, then 3 with one.
 */
function grouped<Row extends { post_id: number }>(rows: readonly Row[]): Map<number, Row[]> {
  const groups = new Map<number, Row[]>()
  for (const row of rows) groups.set(row.post_id, [...(groups.get(row.post_id) ?? []), row])
  return groups
}

/**
 * Deleting asks first, and a refusal ends here before anything is sent. Keeping the post needs no
 * question.
 */
async function close(post: number, remove: boolean): Promise<void> {
  const question = 'למחוק את הפוסט, עם התמונה שלו?\nהפעולה אינה הפיכה.'
  if (remove && !(await ask(question, { yes: 'מחק', no: 'השאר', danger: true }))) return
  const answer = await sb.rpc('close_reports', { p_post: post, p_remove: remove })
  if (!succeeded(answer)) return
  // The count matters just when the post is kept: zero or null then means that no report was left
  // to close.
  if (remove) toast('הפוסט נמחק')
  else if (!answer.data) toast('הדיווחים כבר נסגרו', 'info')
  else toast(counted(answer.data, 'הדיווח נסגר', 'דיווחים נסגרו'))
  // Runs after "already closed" too, so that outdated cards leave the screen.
  await reports.load(wholePage)
}
