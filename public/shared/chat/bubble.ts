/** Renders a chat message: a bubble on its sender's side, or a card for news from the records board. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { shownName } from '../../../domain/address.ts'
import { isUploadedFile } from '../../../domain/uploaded-file.ts'
import { avatar } from '../../ui/avatar.ts'
import { shortMonth, time } from '../../ui/dates.ts'
import { videoPlayer, voiceNote } from '../../ui/player.ts'
import { withRanges } from '../../ui/range.ts'
import { type MeetingNotice, meetingIn, textOf } from '../meetings/notice.ts'
import { avatarColor, fileKind, type Message, noteSeconds, partsOf, RECORDS_BOARD } from './message.ts'
import './chat.css'

interface Look {
  /** The viewer wrote it. */
  isOwn: boolean
  /** Shown under the bubble: the time, and in some chats the sender. */
  below: unknown
  /** Shown above the bubble, such as the sender's name in a group. */
  above?: unknown
  /** Shows only pictures inline. Every other file becomes a link. */
  onlyPictures?: boolean
  /** For coaches who review exercise videos: labels those videos, and adds a full-screen link to every video. */
  reviews?: boolean
}

export const bubble = (message: Message, { isOwn, below, above, ...look }: Look): TemplateResult => html`
  <article data-message=${message.id} class=${`chat-message ${isOwn ? 'mine' : ''} ${message.is_ai_reply ? 'automatic' : ''}`}>
    ${message.is_ai_reply ? html`<small class="tag">🤖 מאמן אוטומטי</small>` : (above ?? nothing)}
    <div class="bubble">
      ${message.file_url ? fileView(message.file_url, message, look) : nothing}
      ${message.content ? words(message) : nothing}
    </div>
    <small class="below">${below}</small>
  </article>`

const words = (message: Message): TemplateResult => {
  const meeting = meetingIn(message)
  return meeting ? meetingView(meeting) : html`<p class="lines" dir="auto">${withLinks(textOf(message))}</p>`
}

const link = (address: string, shown: unknown, look?: string): TemplateResult =>
  html`<a class=${look ?? nothing} href=${address} target="_blank" rel="noopener">${shown}</a>`

/** Turns the web addresses in a text into links. */
const withLinks = (text: string): unknown =>
  partsOf(text).map((part, index) =>
    index % 2 ? link(part, html`<bdi dir="ltr">${part}</bdi>`) : withRanges(part),
  )

const meetingView = ({ title, day, when, details, place, more }: MeetingNotice): TemplateResult => html`
  <div class="row meeting">
    <time datetime=${day}><b class="num">${Number(day.slice(8))}</b>${shortMonth(day)}</time>
    <p><small>${title}</small><b>${when}</b> <span class="quiet">${details}</span></p>
  </div>
  ${place ? html`<p class="place">${place.link ? link(place.link, place.label) : `${place.label}: ${place.value}`}</p>` : nothing}
  ${more ? html`<small class="quiet">${more}</small>` : nothing}`

/** The sender's avatar and name, in the colour that belongs to their email address. */
export const sender = ({ sender_name, sender_email }: Message): TemplateResult => {
  const name = shownName({ name: sender_name, email: sender_email })
  return html`
    <small class="sender branded" style=${`--accent: ${avatarColor(sender_email)}`}>
      ${avatar(name, { size: 24 })}<bdi class="clip">${name}</bdi>
    </small>`
}

export const boardCard = ({ id, content, created_at }: Message): TemplateResult => html`
  <article data-message=${id} class="chat-board">
    <header>🏆 ${RECORDS_BOARD} 🏆</header>
    <p class="lines">${(content ?? '').split(/(@\S+)/).map((part, index) => (index % 2 ? html`<b>${part}</b>` : part))}</p>
    <small>${time(created_at)}</small>
  </article>`

function fileView(
  url: string,
  { file_name, content }: Message,
  { onlyPictures, reviews }: Pick<Look, 'onlyPictures' | 'reviews'>,
): unknown {
  const file = html`<i aria-hidden="true">📎</i> <bdi class="grow">${file_name || 'קובץ'}</bdi>`
  if (!isUploadedFile(url)) return html`<p class="row file">${file}</p>`
  const kind = fileKind(url, file_name)
  if (kind === 'image') return link(url, html`<img src=${url} alt=${file_name || 'תמונה'} loading="lazy">`)
  if (kind === 'other' || onlyPictures) return link(url, file, 'row file')
  if (kind === 'voice') return html`${voiceNote(url, noteSeconds(url))}`
  const toReview = reviews && /תיעוד סט|טכניקה/.test(content ?? '')
  return html`
    ${videoPlayer({ address: url, label: file_name || 'סרטון', mark: toReview ? '🎥 סרטון לביקורת' : undefined })}
    ${reviews ? link(url, '↗ פתח במסך מלא') : nothing}`
}
