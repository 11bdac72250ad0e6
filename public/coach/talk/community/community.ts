/** The coach's view of their trainees' community: the coach posts updates, and deletes unsuitable posts. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { sb } from '../../../backend.ts'
import { succeeded } from '../../../rows/answers.ts'
import { once } from '../../../rows/once.ts'
import { reading } from '../../../rows/reading.ts'
import { postView } from '../../../shared/community/post.ts'
import { newestPosts, type Post, withLikes } from '../../../shared/community/posts.ts'
import { ask } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { bindInput, textInput } from '../../../ui/field.ts'
import { eachRow } from '../../../ui/list-row.ts'
import { empty } from '../../../ui/loading.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { toast } from '../../../ui/toast.ts'
import { accepted, mayEdit, requireEdit } from '../../edit-rights.ts'
import { panel } from '../../state.ts'
import './community.css'

/**
 * The limit passed to `newestPosts`. A post published from this view is put on top of the loaded
 * ones, so the list can grow past it until the next load.
 */
const NEWEST = 50
const HINT = 'פרסם הודעה/עדכון לכל הקהילה...'

/**
 * Reads the posts first and their likes second. A failed first read is returned as it is, and no
 * likes are requested. The result is kept under `panel`, so `view`, `load` and `change` must all
 * be given that same object.
 */
const feed = reading(async (_panel: typeof panel) => {
  const posts = await newestPosts(panel.coachEmail, NEWEST)
  return posts.error ? posts : withLikes(posts.data)
})

export function openCoachCommunity(): void {
  openSheet({ title: '🌐 קהילת המתאמנים שלי', layout: 'side' }, () => [
    mayEdit() ? postForm() : nothing,
    feed.view(panel, 'הקהילה לא נטענה', posts, 8),
  ])
  // Each opening reads the posts again, so what trainees wrote or liked since the last one
  // appears.
  void feed.load(panel)
}

/** The post being written. It survives closing the sheet. */
const draft = { text: '' }

const postForm = () => html`
  <form class="row community-writing" @submit=${press(coachPost)}>
    ${textInput({ label: HINT, placeholder: HINT, ...bindInput(draft, 'text') })}
    <button class="button main">פרסם</button>
  </form>`

const posts = (all: readonly Post[]): unknown =>
  all.length
    ? html`<ul class="list community-posts">${eachRow(all, (post) => html`<li>${view(post)}</li>`)}</ul>`
    : empty({ text: 'אין פוסטים בקהילה עדיין' })

/**
 * The delete button is on trainees' posts as well as the coach's own, because the coach moderates
 * the community. `mark` is false for other authors.
 */
const view = (post: Post): TemplateResult =>
  postView(post, {
    mark: post.author_email === panel.coachEmail && '(אתה)',
    more: ` · ❤️ ${post.likedBy.length}`,
    actions: html`<button class="button bare" @click=${press(() => coachDeletePost(post))}>מחק</button>`,
  })

async function coachPost(): Promise<void> {
  if (!requireEdit()) return
  // The untrimmed text is kept beside the trimmed one: the post stores the trimmed `content`, but
  // the draft can only be compared with what was really in the field.
  const { text } = draft
  const content = text.trim()
  if (!content) return
  const coach = panel.coachEmail
  const answer = await once(
    sb.from('feed_posts').insert({ coach_email: coach, author_email: coach, content }).returning(),
  )
  if (!accepted(answer)) return
  // If "Hello" was sent and the field now holds "Hello all", " all" stays. If the beginning was
  // edited meanwhile, the whole draft stays.
  if (draft.text.startsWith(text)) draft.text = draft.text.slice(text.length) // keep what was typed since
  const post = { ...answer.data[0]!, likedBy: [] }
  // Drops a copy with the same id first, since a load that finished during the insert may already
  // have brought the post.
  feed.change(panel, (posts) => [post, ...posts.filter(({ id }) => id !== post.id)])
  toast('פורסם לקהילה 🌐 ✓')
}

async function coachDeletePost({ id }: Post): Promise<void> {
  if (!(await ask('למחוק את הפוסט מהקהילה?', { yes: 'מחק', danger: true }))) return
  // The second condition limits the deletion to posts of this coach's own community, whatever id
  // is passed.
  const deletion = sb.from('feed_posts').delete().eq('id', id).eq('coach_email', panel.coachEmail)
  if (!succeeded(await deletion)) return
  feed.change(panel, (posts) => posts.filter((post) => post.id !== id))
}
