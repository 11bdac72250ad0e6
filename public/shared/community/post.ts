/** Renders a community post for coaches and trainees. Each page passes in its own buttons. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { isUploadedFile } from '../../../domain/uploaded-file.ts'
import { avatar } from '../../ui/avatar.ts'
import { dayMonth, time } from '../../ui/dates.ts'
import './community.css'
import { authorOf, type Post } from './posts.ts'

interface Look {
  /** Shown beside the author's name, such as their role. */
  mark?: unknown
  /** Shown after the time. */
  more?: unknown
  /** Buttons beside the author's name. */
  actions: unknown
  /** Shown below the post. */
  foot?: unknown
}

export const postView = (post: Post, { mark, more, actions, foot }: Look): TemplateResult => html`
  <article class="stack community-post">
    <header class="row">
      ${avatar(authorOf(post), { size: 40 })}
      <p class="grow">
        <b><bdi>${authorOf(post)}</bdi></b> ${mark ? html`<small class="tone gold">${mark}</small>` : nothing}
        <small class="quiet num">${dayMonth(post.created_at)} · ${time(post.created_at)}${more ?? nothing}</small>
      </p>
      ${actions}
    </header>
    ${post.content ? html`<p class="lines" dir="auto">${post.content}</p>` : nothing}
    ${isUploadedFile(post.image_url) ? photo(post.image_url, post) : nothing}
    ${foot ?? nothing}
  </article>`

const photo = (address: string, post: Post): TemplateResult => html`
  <a href=${address} target="_blank" rel="noopener">
    <img src=${address} alt=${`תמונה של ${authorOf(post)}`} loading="lazy">
  </a>`
