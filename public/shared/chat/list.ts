/**
 * A conversation opens on its newest line and stays there as it grows. Whoever reads back keeps his place, and a small
 * arrow leads down. Only what stands in view counts as seen.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { ref } from 'lit-html/directives/ref.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { shortDate } from '../../ui/dates.ts'
import { changed } from '../../ui/draw.ts'
import { downIcon } from '../../ui/icons.ts'
import { countMark } from '../../ui/nav.ts'
import { counted } from '../../ui/numbers.ts'
import { recordOf } from '../../ui/sections.ts'
import type { Message } from './message.ts'
import { messages, type Thread } from './thread.ts'
import './chat.css'

interface Look {
  /** Whose conversation it is, for who can't see it. */
  label: string
  empty: unknown
  line(row: Message): TemplateResult
  /** A line between two days. */
  days?: boolean
  /** The newest line that he has had before his eyes. */
  seen?(newest: Message): unknown
}

interface Place {
  element?: Element
  isAtEnd: boolean
  isInView: boolean
  newest?: Message
  toldSeen?: number
  seen?: Look['seen']
}

const placeOf = recordOf((_thread: Thread): Place => ({ isAtEnd: true, isInView: false }))

/** Another conversation in its place is another list: it begins at its own end, and is seen for itself. */
export const messageList = (thread: Thread, look: Look): unknown => keyed(thread, listOf(thread, look))

function listOf(thread: Thread, look: Look): TemplateResult {
  const place = placeOf(thread)
  place.seen = look.seen
  const settleAfterwards = ref((element) => element && queueMicrotask(() => settle(thread, element)))
  return html`
    <div class="chat-list">
      <div role="log" aria-label=${look.label} tabindex="0" @scroll=${() => scrolled(place)} ${settleAfterwards}>
        ${messages.view(thread, 'השיחה לא נטענה', (rows) => (rows.length ? lines(rows, look) : html`<div class="state">${look.empty}</div>`), 4)}
      </div>
      ${place.isAtEnd ? nothing : wayDown(thread, place)}
    </div>`
}

/** While the user reads older messages, it counts the new ones below. */
function wayDown(thread: Thread, place: Place): TemplateResult {
  const news = newBelow(thread, place)
  const label = `להודעות האחרונות${news ? ` · ${counted(news, 'הודעה חדשה', 'הודעות חדשות')}` : ''}`
  return html`
    <button type="button" class="button icon down" aria-label=${label} @click=${() => goToEnd(place)}>
      ${downIcon}${countMark(news)}
    </button>`
}

const newBelow = (thread: Thread, { toldSeen = Number.POSITIVE_INFINITY }: Place): number =>
  messages.of(thread)?.filter(({ id, sender_email }) => id > toldSeen && sender_email !== thread.me).length ??
  0

const lines = (rows: readonly Message[], { line, days }: Look): unknown =>
  repeat(
    rows,
    ({ id }) => id,
    (row, index) => {
      const day = shortDate(row.created_at)
      const isNewDay = days && (!index || shortDate(rows[index - 1]!.created_at) !== day)
      return isNewDay ? html`<p class="day">${day}</p>${line(row)}` : line(row)
    },
  )

/** After each drawing: the end stays in view for who was there, and for who has just written. */
function settle(thread: Thread, element: Element): void {
  const place = placeOf(thread)
  if (place.element !== element) {
    if (place.element) forget(place.element)
    place.element = element
    place.isAtEnd = true
    places.set(element, place)
    inView.observe(element)
    resized.observe(element)
  }
  const newest = messages.of(thread)?.at(-1)
  if (newest && newest.id !== place.newest?.id && newest.sender_email === thread.me) place.isAtEnd = true
  place.newest = newest
  if (place.isAtEnd) element.scrollTop = element.scrollHeight
  tellSeen(place)
}

/** Pixels: a thumb rarely stops at the very end. */
const NEAR = 48

function scrolled(place: Place): void {
  const { scrollHeight, scrollTop, clientHeight } = place.element!
  const isAtEnd = scrollHeight - scrollTop - clientHeight < NEAR
  if (isAtEnd === place.isAtEnd) return
  place.isAtEnd = isAtEnd
  tellSeen(place)
  changed()
}

function goToEnd(place: Place): void {
  place.isAtEnd = true
  changed()
}

function tellSeen(place: Place): void {
  const { newest, isAtEnd, isInView, toldSeen, seen } = place
  if (!newest || !isAtEnd || !isInView || document.hidden || toldSeen === newest.id) return
  place.toldSeen = newest.id
  seen?.(newest)
}

const places = new WeakMap<Element, Place>()

/** The newest line stands at the foot of the list: a list that only begins on the screen has shown nothing of it. */
const inView = new IntersectionObserver(
  (changes) => {
    for (const { target, isIntersecting, intersectionRect, boundingClientRect } of changes) {
      const place = places.get(target)
      if (!place) continue
      place.isInView = isIntersecting && boundingClientRect.bottom - intersectionRect.bottom < NEAR
      tellSeen(place)
    }
  },
  { threshold: [0, 0.25, 0.5, 0.75, 0.95] },
)

/** A phone's keyboard takes half of the list: its end stays above it. */
const resized = new ResizeObserver((changes) => {
  for (const { target } of changes) if (places.get(target)?.isAtEnd) target.scrollTop = target.scrollHeight
})

function forget(element: Element): void {
  inView.unobserve(element)
  resized.unobserve(element)
}

document.addEventListener('visibilitychange', changed)
