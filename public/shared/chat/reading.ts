/**
 * Detects which unread messages the user could read: those whose end was on the screen for a second, not covered by a
 * sticky header, a dialog or the phone's keyboard. The start doesn't count, because a long message never fits as a whole.
 * Messages don't count as read while nobody uses the page.
 */
import { isInUse, whenUsedAgain } from '../../device/in-use.ts'
import type { Message } from './message.ts'

export interface Reader {
  /** Returns the messages that the user hasn't seen yet, oldest first. Undefined while that is unknown. */
  unread(): readonly Message[] | undefined
  /** Called when the user could read all messages up to this one. */
  seen(upTo: Message): unknown
}

interface WatchedList extends Reader {
  /** Since when the end of a message has been visible, by the message's id. */
  visibleSince: Map<number, number>
  /** Ids of messages that were visible for long enough. */
  read: Set<number>
  /** Ids of messages that the list has scrolled past by itself. */
  skipped: Set<number>
  checkedAt: number
  timer?: ReturnType<typeof setTimeout>
}

/** How long a message must be visible, in ms. */
const LONG_ENOUGH = 1000
/** Time between two checks, in ms. */
const PAUSE = 250

const watched = new WeakMap<Element, WatchedList>()

/** Watches a list of messages. Call it after each render. The times continue, however often the page renders. */
export function watchReading(element: Element, { unread, seen }: Reader): void {
  const known = watched.get(element)
  if (known) Object.assign(known, { unread, seen })
  else {
    watched.set(element, {
      unread,
      seen,
      visibleSince: new Map(),
      read: new Set(),
      skipped: new Set(),
      checkedAt: 0,
    })
    inView.observe(element)
  }
  checkSoon(element)
}

const listsInView = new Set<Element>()
const inView = new IntersectionObserver((changes) => {
  for (const { target, isIntersecting } of changes) {
    if (isIntersecting) listsInView.add(target)
    else listsInView.delete(target)
    checkSoon(target)
  }
})
whenUsedAgain(() => listsInView.forEach(checkSoon))

/** Repeats the check until everything is read, the list is no longer on the screen, or nobody uses the page. */
function checkSoon(element: Element): void {
  const list = watched.get(element)!
  if (list.timer || !listsInView.has(element) || document.hidden || !isInUse()) return
  if (!element.isConnected || !list.unread()?.length) return
  list.timer = setTimeout(() => {
    list.timer = undefined
    check(element, list)
    checkSoon(element)
  }, PAUSE)
}

/**
 * Reports the last message that was read. An earlier one that was neither read nor scrolled past keeps those after it
 * unread.
 */
function check(element: Element, list: WatchedList): void {
  const now = performance.now()
  // Timers stop while the page is hidden or the phone asleep. That time doesn't count.
  if (document.hidden || now - list.checkedAt > 4 * PAUSE) list.visibleSince.clear()
  list.checkedAt = now
  const unread = list.unread() ?? []
  const passed = unread.map((row) => isPassed(element, list, row, now))
  const firstLeft = unread.findIndex((row, index) => !list.read.has(row.id) && !passed[index])
  const upTo = unread.slice(0, firstLeft < 0 ? undefined : firstLeft).findLast(({ id }) => list.read.has(id))
  if (upTo) list.seen(upTo)
}

/** Notes for how long a message has been visible. Returns whether the user has scrolled past it. */
function isPassed(element: Element, { visibleSince, read, skipped }: WatchedList, row: Message, now: number) {
  const end = endOf(element, row)
  const since = visibleSince.get(row.id) ?? now
  if (end?.isVisible) visibleSince.set(row.id, since)
  else visibleSince.delete(row.id)
  if (end?.isVisible && now - since >= LONG_ENOUGH) read.add(row.id)
  if (!end) return false
  const isAbove = end.y < element.getBoundingClientRect().top
  if (!isAbove) skipped.delete(row.id)
  return isAbove && !skipped.has(row.id)
}

/** Call before the list scrolls to its end by itself. The messages that this hides stay unread. */
export function skipUnread(element: Element): void {
  const { unread, skipped } = watched.get(element)!
  const { top } = element.getBoundingClientRect()
  for (const row of unread() ?? []) if ((endOf(element, row)?.y ?? top) >= top) skipped.add(row.id)
}

/** Call when the user asks for the end of the list: they pass the messages before it on purpose. */
export const passUnread = (element: Element): void => watched.get(element)!.skipped.clear()

/** Returns the element of a message in a list. */
export const elementOf = (element: Element, { id }: Message): Element | null =>
  element.querySelector(`[data-message="${id}"]`)

/** Returns where on the screen the last line of a message is, and whether the message is visible to its end. */
function endOf(element: Element, row: Message): { y: number; isVisible: boolean } | undefined {
  const message = elementOf(element, row)
  if (!message) return undefined
  const words = message.querySelector('.bubble') ?? message
  const { left, right, bottom } = words.getBoundingClientRect()
  const lastLine = bottom - Number.parseFloat(getComputedStyle(words).fontSize)
  const { offsetTop, height } = visualViewport! // ends at the phone's keyboard
  const isOnTop = (y: number) =>
    y >= offsetTop &&
    y < offsetTop + height &&
    message.contains(document.elementFromPoint((left + right) / 2, y))
  return { y: lastLine, isVisible: isOnTop(lastLine) && isOnTop(message.getBoundingClientRect().bottom - 2) }
}
