/** The community of all trainees of the same coach: a form for a new post, and the posts. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { counted } from '../../../../domain/numbers.ts'
import { postView } from '../../../shared/community/post.ts'
import type { Post } from '../../../shared/community/posts.ts'
import { avatar } from '../../../ui/avatar.ts'
import { press } from '../../../ui/button.ts'
import { textAreaInput } from '../../../ui/field.ts'
import { firstFew } from '../../../ui/first-few.ts'
import { foldCard } from '../../../ui/fold.ts'
import { closeIcon } from '../../../ui/icons.ts'
import { eachRow } from '../../../ui/list-row.ts'
import { empty } from '../../../ui/loading.ts'
import { menuButton } from '../../../ui/menu.ts'
import { hasCoach } from '../../coach.ts'
import { where } from '../../go.ts'
import type { AppSection } from '../../parts.ts'
import { app } from '../../state.ts'
import './community.css'
import { deletePost, feed, loadFeed, toggleLike } from './feed.ts'
import { blockUser, reportPost } from './protect.ts'
import { attachFeedPhoto, draft, openDraft, setPhoto, submitPost } from './publish.ts'

const TITLE = 'קהילת המתאמנים'
/**
 * Serves as the form's label and placeholder, and as the invitation's text while the draft is
 * empty.
 */
const HINT = 'שתף עדכון, ניצחון או שאלה עם הקהילה...'
/**
 * How many posts show at first. The feed loads up to 40, and `firstFew` supplies the control for
 * the others.
 */
const FIRST = 10

/** On the workouts tab it is a line that opens. The community's own screen shows all of it. */
export const communityCard: AppSection = {
  id: 'community-card',
  load: loadFeed,
  view() {
    // Loading and publishing both need the coach's email, so without a coach there is no card.
    if (!hasCoach()) return null
    // Both layouts use the id `community-card`, by which `openDraft` finds the textarea to focus.
    if (where.workoutScope)
      return html`<section id="community-card"><h2>🌐 ${TITLE}</h2>${community()}</section>`
    // The feed's first post is taken as the newest, which is why `submitPost` puts a new one at
    // the front. The summary is empty without posts, or if that post is only a photo.
    const summary = feed.gist(app, ([newest]) => newest?.content)
    return foldCard({ id: 'community-card', icon: '🌐', title: TITLE, summary, body: community })
  },
}

/**
 * The form stands outside `feed.view`, so a draft can be written whether or not the posts have
 * loaded.
 */
const community = (): TemplateResult => html`
  <div class="stack community">
    ${draft.isOpen ? postForm() : invitation()}
    ${feed.view(app, 'הקהילה לא נטענה', posts, 6)}
  </div>`

function posts(all: readonly Post[]): unknown {
  if (!all.length) return empty({ text: 'עדיין אין פוסטים — היה הראשון לשתף! 👋' })
  const { shown, more } = firstFew(feed, all, FIRST, 'פוסטים')
  return [eachRow(shown, (post) => html`<div class="card">${view(post)}</div>`), more]
}

const invitation = () => html`
  <div class="row">
    ${avatar(app.clientData?.name, { size: 40 })}
    <button class="input invitation grow clip" @click=${openDraft}>${draft.text || HINT}</button>
  </div>`

/**
 * Typing goes straight into `draft`, which `submitPost` reads. The photo buttons need
 * `type="button"`, since a button in a form submits it by default; the last button relies on that
 * default.
 */
const postForm = () => html`
  <form class="card" @submit=${press(submitPost)}>
    ${textAreaInput({
      label: HINT,
      placeholder: HINT,
      rows: 3,
      value: draft.text,
      input: (text) => {
        draft.text = text
      },
    })}
    <div class="row">
      <button type="button" class=${`button photo ${draft.photo ? 'held' : ''}`} @click=${press(attachFeedPhoto)}>
        📷 <bdi class="clip">${draft.photo ? inShort(draft.photo.file.name) : 'תמונה'}</bdi>
      </button>
      ${
        draft.photo
          ? html`<button type="button" class="button bare icon" aria-label="הסר את התמונה" @click=${() => setPhoto(null)}>${closeIcon}</button>`
          : nothing
      }
      <button class="button main">פרסם</button>
    </div>
    <small class="quiet">
      בפרסום בקהילה אתה מאשר את <a href="/terms/" target="_blank">תנאי השימוש</a>. תוכן פוגעני, מטריד או מסחרי אסור
      ויוסר. אפשר לדווח על פוסט (🚩) או לחסום משתמש (🚫).
    </small>
  </form>`

/**
 * Spreading splits by code points, so the cut can't halve an emoji's surrogate pair. A name of 14
 * stays whole, while one of 15 becomes its first 12 and an ellipsis.
 */
function inShort(name: string): string {
  const letters = [...name]
  return letters.length > 14 ? `${letters.slice(0, 12).join('')}…` : name
}

/**
 * Draws one post from the feed's current data. `toggleLike` derives the direction from the
 * `likedBy` of the post passed here, and its change to the feed supplies a new post object for the
 * next drawing.
 */
function view(post: Post): TemplateResult {
  const { likedBy } = post
  const isLiked = likedBy.includes(app.currentEmail)
  const likes = likedBy.length ? counted(likedBy.length, 'לייק אחד', 'לייקים') : 'אהבתי'
  // The author's own posts can only be deleted, and those of others only reported or blocked.
  // `deletePost` also filters by author in its query.
  return postView(post, {
    mark: post.author_email === post.coach_email && 'מאמן',
    actions: menuButton('עוד על הפוסט', () =>
      post.author_email === app.currentEmail
        ? [{ icon: '🗑', label: 'מחק', danger: true, run: () => deletePost(post) }]
        : [
            { icon: '🚩', label: 'דווח', hint: 'דיווח על תוכן פוגעני', run: () => reportPost(post) },
            { icon: '🚫', label: 'חסום', hint: 'חסימת המשתמש', run: () => blockUser(post) },
          ],
    ),
    foot: html`
      <button class="button bare like" aria-pressed=${isLiked} @click=${press(() => toggleLike(post))}>
        ${isLiked ? '❤️' : '🤍'} ${likes}
      </button>`,
  })
}
