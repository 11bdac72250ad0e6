/**
 * The scrolling list of messages. It opens at the newest message and follows new ones, but never scrolls an unread one
 * out of sight: if they don't all fit, it stops at the first. While the user reads older messages, it keeps its scroll
 * position and shows an arrow that leads back down.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { ref } from 'lit-html/directives/ref.js'
import { counted } from '../../../domain/numbers.ts'
import { shortDate } from '../../ui/dates.ts'
import { changed } from '../../ui/draw.ts'
import { downIcon } from '../../ui/icons.ts'
import { eachRow } from '../../ui/list-row.ts'
import { countMark } from '../../ui/nav.ts'
import { recordOf } from '../../ui/sections.ts'
import type { Message } from './message.ts'
import { elementOf, passUnread, type Reader, skipUnread, watchReading } from './reading.ts'
import { messages, type Thread } from './thread.ts'
import './chat.css'

interface Look extends Reader {
  /** Names the conversation for screen readers. */
  label: string
  empty: unknown
  line(row: Message): TemplateResult
  /** Shows the date above the first message of each day. */
  days?: boolean
}

interface ScrollState {
  element?: Element
  isAtEnd: boolean
  /** It has been known which messages are unread since the list appeared. */
  isPlaced: boolean
  unread: Look['unread']
  newest?: Message
  /** Id of the newest message when the user was last at the end. */
  lastAtEnd?: number
}

const scrollStateOf = recordOf(
  (_thread: Thread): ScrollState => ({ isAtEnd: true, isPlaced: false, unread: () => undefined }),
)

/** Renders a thread's messages. Each thread gets its own DOM element, so none inherits another's scroll position. */
export const messageList = (thread: Thread, look: Look): unknown => keyed(thread, listOf(thread, look))

function listOf(thread: Thread, look: Look): TemplateResult {
  const state = scrollStateOf(thread)
  state.unread = look.unread
  const settleAfterwards = ref((element) => element && queueMicrotask(() => settle(thread, element, look)))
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
  const goDown = () => {
    passUnread(state.element!)
    goToEnd(state)
  }
  return html`
    <button type="button" class="button icon down" aria-label=${label} @click=${goDown}>
      ${downIcon}${countMark(news)}
    </button>`
}

function newBelow(thread: Thread, { unread, lastAtEnd = Number.POSITIVE_INFINITY }: ScrollState): number {
  const isUnread = new Set(unread())
  const isNew = (row: Message) => isUnread.has(row) || (row.id > lastAtEnd && row.sender_email !== thread.me)
  return messages.of(thread)?.filter(isNew).length ?? 0
}

const lines = (rows: readonly Message[], { line, days }: Look): unknown =>
  eachRow(rows, (row, index) => {
    const day = shortDate(row.created_at)
    const isNewDay = days && (!index || shortDate(rows[index - 1]!.created_at) !== day)
    return isNewDay ? html`<p class="day">${day}</p>${line(row)}` : line(row)
  })

/** Runs after each render. Scrolls to the end if the user was there before, or has just sent a message. */
function settle(thread: Thread, element: Element, look: Look): void {
  const state = scrollStateOf(thread)
  if (state.element !== element) {
    if (state.element) resized.unobserve(state.element)
    Object.assign(state, { element, isAtEnd: true, isPlaced: false, newest: undefined })
    scrollStates.set(element, state)
    resized.observe(element)
  }
  watchReading(element, look)
  const newest = messages.of(thread)?.at(-1)
  const isAnswer = state.newest && newest?.sender_email === thread.me && newest.id !== state.newest.id
  state.newest = newest
  if (isAnswer) {
    skipUnread(element)
    goToEnd(state)
  } else if (state.isAtEnd) followEnd(state)
}

/** Distance from the end, in pixels, that still counts as the end: a thumb rarely scrolls all the way. */
const NEAR = 48
/** Height of the faded upper edge. */
const FADE = 28

/** Scrolls towards the end, as far as all unread messages that the user hasn't passed stay visible. */
function followEnd(state: ScrollState): void {
  const element = state.element!
  const unread = state.unread()
  if (!state.isPlaced) element.scrollTop = 0 // nothing is passed yet
  state.isPlaced ||= !!unread
  const { top } = element.getBoundingClientRect()
  const below = (unread ?? [])
    .map((row) => (elementOf(element, row)?.getBoundingClientRect().top ?? top) - top)
    .find((distance) => distance > 0)
  element.scrollTop = Math.min(
    element.scrollHeight,
    element.scrollTop + (below ?? Number.POSITIVE_INFINITY) - FADE,
  )
  handleScroll(state)
}

function handleScroll(state: ScrollState): void {
  const { scrollHeight, scrollTop, clientHeight } = state.element!
  const isAtEnd = scrollHeight - scrollTop - clientHeight < NEAR
  if (isAtEnd) state.lastAtEnd = state.newest?.id
  if (isAtEnd === state.isAtEnd) return
  state.isAtEnd = isAtEnd
  changed()
}

function goToEnd(state: ScrollState): void {
  state.element!.scrollTop = state.element!.scrollHeight
  handleScroll(state)
}

const scrollStates = new WeakMap<Element, ScrollState>()

/** Keeps the end of the list visible when a phone's keyboard opens and shrinks it. */
const resized = new ResizeObserver((changes) => {
  for (const { target } of changes) {
    const state = scrollStates.get(target)
    if (state?.isAtEnd) followEnd(state)
  }
})

document.addEventListener('visibilitychange', changed)
