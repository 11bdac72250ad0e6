/**
 * The scrolling list of messages. It opens at the newest message and follows new ones. While the user reads older
 * messages, it keeps its scroll position and shows an arrow that leads back down. Messages count as seen only when the
 * end of the list is visible on the screen.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { ref } from 'lit-html/directives/ref.js'
import { counted } from '../../../domain/numbers.ts'
import { shortDate } from '../../ui/dates.ts'
import { changed, update } from '../../ui/draw.ts'
import { downIcon } from '../../ui/icons.ts'
import { eachRow } from '../../ui/list-row.ts'
import { countMark } from '../../ui/nav.ts'
import { recordOf } from '../../ui/sections.ts'
import type { Message } from './message.ts'
import { messages, type Thread } from './thread.ts'
import './chat.css'

interface Look {
  /** Names the conversation for screen readers. */
  label: string
  empty: unknown
  line(row: Message): TemplateResult
  /** Shows the date above the first message of each day. */
  days?: boolean
  /** Called when the newest message has been visible on the screen. */
  seen?(newest: Message): unknown
}

interface ScrollState {
  element?: Element
  isAtEnd: boolean
  isInView: boolean
  newest?: Message
  toldSeen?: number
  seen?: Look['seen']
}

const scrollStateOf = recordOf((_thread: Thread): ScrollState => ({ isAtEnd: true, isInView: false }))

/** Renders a thread's messages. Each thread gets its own DOM element, so none inherits another's scroll position. */
export const messageList = (thread: Thread, look: Look): unknown => keyed(thread, listOf(thread, look))

function listOf(thread: Thread, look: Look): TemplateResult {
  const state = scrollStateOf(thread)
  state.seen = look.seen
  const settleAfterwards = ref((element) => element && queueMicrotask(() => settle(thread, element)))
  return html`
    <div class="chat-list">
      <div role="log" aria-label=${look.label} tabindex="0" @scroll=${() => handleScroll(state)} ${settleAfterwards}>
        ${messages.view(thread, 'השיחה לא נטענה', (rows) => (rows.length ? lines(rows, look) : html`<div class="state">${look.empty}</div>`), 4)}
      </div>
      ${state.isAtEnd ? nothing : wayDown(thread, state)}
    </div>`
}

/** The button that scrolls to the end, with the number of new messages below. */
function wayDown(thread: Thread, state: ScrollState): TemplateResult {
  const news = newBelow(thread, state)
  const label = `להודעות האחרונות${news ? ` · ${counted(news, 'הודעה חדשה', 'הודעות חדשות')}` : ''}`
  return html`
    <button type="button" class="button icon down" aria-label=${label} @click=${() => goToEnd(state)}>
      ${downIcon}${countMark(news)}
    </button>`
}

const newBelow = (thread: Thread, { toldSeen = Number.POSITIVE_INFINITY }: ScrollState): number =>
  messages.of(thread)?.filter(({ id, sender_email }) => id > toldSeen && sender_email !== thread.me).length ??
  0

const lines = (rows: readonly Message[], { line, days }: Look): unknown =>
  eachRow(rows, (row, index) => {
    const day = shortDate(row.created_at)
    const isNewDay = days && (!index || shortDate(rows[index - 1]!.created_at) !== day)
    return isNewDay ? html`<p class="day">${day}</p>${line(row)}` : line(row)
  })

/** Runs after each render. Scrolls to the end if the user was there before, or has just sent a message. */
function settle(thread: Thread, element: Element): void {
  const state = scrollStateOf(thread)
  if (state.element !== element) {
    if (state.element) forget(state.element)
    state.element = element
    state.isAtEnd = true
    scrollStates.set(element, state)
    inView.observe(element)
    resized.observe(element)
  }
  const newest = messages.of(thread)?.at(-1)
  if (newest && newest.id !== state.newest?.id && newest.sender_email === thread.me) state.isAtEnd = true
  state.newest = newest
  if (state.isAtEnd) element.scrollTop = element.scrollHeight
  tellSeen(state)
}

/** Distance from the end, in pixels, that still counts as the end: a thumb rarely scrolls all the way. */
const NEAR = 48

function handleScroll(state: ScrollState): void {
  const { scrollHeight, scrollTop, clientHeight } = state.element!
  const isAtEnd = scrollHeight - scrollTop - clientHeight < NEAR
  if (isAtEnd === state.isAtEnd) return
  state.isAtEnd = isAtEnd
  tellSeen(state)
  changed()
}

const goToEnd = (state: ScrollState): void => update(state, { isAtEnd: true })

function tellSeen(state: ScrollState): void {
  const { newest, isAtEnd, isInView, toldSeen, seen } = state
  if (!newest || !isAtEnd || !isInView || document.hidden || toldSeen === newest.id) return
  state.toldSeen = newest.id
  seen?.(newest)
}

const scrollStates = new WeakMap<Element, ScrollState>()

/** Watches whether the bottom edge of a list is on the screen: the newest message is there. */
const inView = new IntersectionObserver(
  (changes) => {
    for (const { target, isIntersecting, intersectionRect, boundingClientRect } of changes) {
      const state = scrollStates.get(target)
      if (!state) continue
      state.isInView = isIntersecting && boundingClientRect.bottom - intersectionRect.bottom < NEAR
      tellSeen(state)
    }
  },
  { threshold: [0, 0.25, 0.5, 0.75, 0.95] },
)

/** Keeps the end of the list visible when a phone's keyboard opens and shrinks it. */
const resized = new ResizeObserver((changes) => {
  for (const { target } of changes)
    if (scrollStates.get(target)?.isAtEnd) target.scrollTop = target.scrollHeight
})

function forget(element: Element): void {
  inView.unobserve(element)
  resized.unobserve(element)
}

document.addEventListener('visibilitychange', changed)
