/**
 * Tells which unread messages the user could read: those whose end was on the screen for a second, not covered by a
 * sticky header, a dialog or the phone's keyboard. The start doesn't count, because a long message never fits as a whole.
 */
import type { Message } from './message.ts'

export interface Reader {
  /** The messages that the user hasn't seen yet, oldest first. Undefined while that is unknown. */
  unread(): readonly Message[] | undefined
  /** Called when the user could read all messages up to this one. */
  seen(upTo: Message): unknown
}

interface Watched extends Reader {
  isInView: boolean
  /** Since when the end of a message has been visible, by the message's id. */
  visibleSince: Map<number, number>
  read: Set<number>
  /** Messages that the list, not the user, has scrolled past. */
  skipped: Set<number>
  lookedAt: number
  timer?: ReturnType<typeof setTimeout>
}

const LONG_ENOUGH = 1000
/** Time between two looks at the screen, in ms. */
const PAUSE = 250

const watched = new WeakMap<Element, Watched>()

/** Watches a list of messages. Call it after each render: the time that a message was visible goes on. */
export function watchReading(list: Element, { unread, seen }: Reader): void {
  const known = watched.get(list)
  if (known) Object.assign(known, { unread, seen })
  else {
    const fresh = {
      isInView: false,
      visibleSince: new Map(),
      read: new Set<number>(),
      skipped: new Set<number>(),
    }
    watched.set(list, { unread, seen, lookedAt: 0, ...fresh })
    inView.observe(list)
  }
  lookSoon(list)
}

const inView = new IntersectionObserver((changes) => {
  for (const { target, isIntersecting } of changes) {
    watched.get(target)!.isInView = isIntersecting
    lookSoon(target)
  }
})

/** Looks again and again, until everything is read or nothing of the list is on the screen. */
function lookSoon(list: Element): void {
  const one = watched.get(list)!
  if (one.timer || !one.isInView || document.hidden || !list.isConnected || !one.unread()?.length) return
  one.timer = setTimeout(() => {
    one.timer = undefined
    look(list, one)
    lookSoon(list)
  }, PAUSE)
}

function look(list: Element, one: Watched): void {
  const now = performance.now()
  // Timers stand still while the page is hidden or the phone asleep. That time doesn't count.
  if (document.hidden || now - one.lookedAt > 4 * PAUSE) one.visibleSince.clear()
  one.lookedAt = now
  const { top } = list.getBoundingClientRect()
  let upTo: Message | undefined
  let isGap = false
  for (const row of one.unread() ?? []) {
    const end = endOf(list, row)
    if (!end?.isVisible) one.visibleSince.delete(row.id)
    else if (!one.visibleSince.has(row.id)) one.visibleSince.set(row.id, now)
    else if (now - one.visibleSince.get(row.id)! >= LONG_ENOUGH) one.read.add(row.id)
    if (end && end.y >= top) one.skipped.delete(row.id)
    const isPassed = !!end && end.y < top && !one.skipped.has(row.id)
    isGap ||= !one.read.has(row.id) && !isPassed
    if (!isGap && one.read.has(row.id)) upTo = row
  }
  if (upTo) one.seen(upTo)
}

/** Call before the list scrolls by itself. The messages that this hides stay unread. */
export function skipUnread(list: Element): void {
  const one = watched.get(list)!
  const { top } = list.getBoundingClientRect()
  for (const row of one.unread() ?? []) if ((endOf(list, row)?.y ?? top) >= top) one.skipped.add(row.id)
}

/** Call when the user asks for the end of the list: what that hides was passed on purpose. */
export const passUnread = (list: Element): void => watched.get(list)!.skipped.clear()

export const elementOf = (list: Element, { id }: Message): Element | null =>
  list.querySelector(`[data-message="${id}"]`)

/** Returns where the last line of a message is on the screen, and whether it can be read there. */
function endOf(list: Element, row: Message): { y: number; isVisible: boolean } | undefined {
  const message = elementOf(list, row)
  if (!message) return undefined
  const words = message.querySelector('.bubble') ?? message
  const { left, right, bottom } = words.getBoundingClientRect()
  const y = bottom - Number.parseFloat(getComputedStyle(words).fontSize)
  const { offsetTop, height } = visualViewport! // ends at the phone's keyboard
  const isVisible = [y, message.getBoundingClientRect().bottom - 2].every(
    (y) =>
      y >= offsetTop &&
      y < offsetTop + height &&
      message.contains(document.elementFromPoint((left + right) / 2, y)),
  )
  return { y, isVisible }
}
